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

    static Template Of(Row letter);
    static Template Stored(int key);
};

// Whom it goes to: the keys of policies for a policy letter, else of members. Without a list it goes to all.
using Keys = std::optional<QVariantList>;
// What the user has typed for the blanks, by the key of policy or member and then by the name of the blank in lower case.
using Blanks = QHash<int, QHash<QString, QString>>;

// One row for each policy or person, in the order of the letters; the key is in the column Id.
std::unique_ptr<RecordSet> OpenLetterData(const Template& letter, const Keys& keys);
// The tags that are neither a column of the letter data nor the current date, in the order of the text.
QStringList FillInNames(const Template& letter);

// One letter for each holder or person, each from a new page.
print::Report MergedLetters(const Template& letter, const Keys& keys, const Blanks& blanks = {});
print::Report LetterTo(const Template& letter, int member);    // With all his policies, where it is a policy letter.
print::Report UnmergedLetter(const Template& letter);

}
