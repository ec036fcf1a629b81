/*
 * Looks up the remarks stored for a plan's message numbers and puts them to the user as
 * objections, ending the action with Abort unless they are passed over.
 */
#include "clients/UnderwritingWarning.h"
#include "platform/data/Database.h"
#include "platform/system/Ask.h"

void WarnOfUnderwriting(const plans::Messages& messages)
{
    // Without messages nothing is queried and nobody is asked.
    if (messages.empty()) return;
    QSqlQuery remarks = Db().Run("select ShortRemark, LongRemark from Underwritting where IndexNo in (:numbers) order by IndexNo",
                                 {{"numbers", QVariantList(messages.begin(), messages.end())}});
    std::vector<Ask::Objection> objections;
    while (remarks.next()) objections.push_back({remarks.value(0).toString(), remarks.value(1).toString()});
    if (!ask->PassesOver(objections)) throw Abort{};
}
