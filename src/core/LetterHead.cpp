/*
 * Chooses the letterhead to print and describes the record and its starting values for the editor.
 */
#include "core/LetterHead.h"
#include "core/LookUps.h"

int GetDefaultLetterHead()
{
    // Of several marked as default, the lowest number wins; 0 stands for no row.
    const int key = Db().Int("select LetterHeadInternalNo from LetterHead order by IsDefault desc, LetterHeadInternalNo limit 1");
    if (!key) throw DatabaseError(noLetterHead);
    return key;
}

Entity LetterHead()
{
    return {.name = "LetterHead", .caption = "Report Customisation", .tables = {{"LetterHead"}}, .newRow = [](Row letterHead) {
                letterHead["LetterHeadName"] = "";
                letterHead["IsDefault"] = true;
                letterHead["Name"] = GetLetterHeadName();
            }};
}
