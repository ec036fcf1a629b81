#pragma once
#include "platform/entity/Screens.h"
#include "platform/print/RichText.h"

namespace letters {

Entity Letter();     // The templates.
Entity Letters();    // The report that prints them.

// What the editor's menu offers.
std::vector<print::MergeItem> MergeFields();

// A letter as the table Letter has it.
struct Template {
    QString name;
    QByteArray body;
    QString letterHeadType;
    bool isPolicyLetter;    // It goes to holders and knows their policies; otherwise it goes to clients and prospects.
    bool isForWeddings = false;

    static Template Of(Row letter);
    static Template Stored(int key);
};

// What the user has typed for the blanks, by the key of policy or member and then by the name of the blank in lower case.
using Blanks = QHash<int, QHash<QString, QString>>;

// Whom it goes to is told by the keys of policies for a policy letter, else of members. One row for each, in the order of the letters; the key is in
// the column LetterKey: no blank is called so.
std::unique_ptr<RecordSet> OpenLetterData(const Template& letter, const QVariantList& keys);
// The tags that are neither a column of the letter data nor the current date, in the order of the text.
QStringList FillInNames(const Template& letter);

// One letter for each holder or person, each from a new page.
print::Report MergedLetters(const Template& letter, const QVariantList& keys, const Blanks& blanks = {});
print::Report LetterTo(const Template& letter, int member);    // With all his policies, where it is a policy letter.
print::Report UnmergedLetter(const Template& letter);

}
