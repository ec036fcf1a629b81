#pragma once
#include "reports/common/Worth.h"

// What the letters that announce maturities and survival benefits share.
namespace reports {

// The settings: an order (F by family, H by holder), the dates, the agencies, and a tree of whom or what to choose from.
Entity IntimationSettings(const QString& name, const QString& dates, const Field& tree, const std::function<Report(Row)>& make);

// No letter goes to one who has died: what he was owed, his family hears of, if somebody of it lives. What would have fallen due since, on `day`, is
// nobody's: the family claims the death on that policy, too.
void LeaveOutTheDead(Query& query, bool toFamily, const QString& day);
// Nobody pays premiums on a policy that a death has ended, and its claim settles the loan.
void ForgetDebts(Row policy);
// A row with the amount that is paid on a day after the holder's death.
inline const auto PaysHeirsNothing = [](const auto& line) { return line.Text("PolicyStatus") == "C" && line.amount == Figure(0); };

// The wording that stands around a letter's list.
struct Wording {
    QString title, greeting, opening, closing, regards;
    bool ownPage = true;
};
// `first` is a row of the family or the holder that gets the letter.
Letter Intimation(const Wording& wording, Row first, bool toFamily, Blocks list);

// One letter for each family or holder. `list` makes the blocks that list his rows. Nobody is congratulated on nothing, such as what a lapsed
// policy pays; a pension that begins is announced.
template<class Line, class List> Report Intimations(const Wording& wording, std::vector<Line> lines, bool toFamily, const List& list)
{
    std::erase_if(lines, [](const Line& line) { return line.amount.IsNothing(); });
    const Stationery stationery;
    const auto letter = [&](const std::vector<Line>& own) { return stationery.Write(Intimation(wording, own[0], toFamily, list(own))); };
    return LetterReport(wording.title, OnePer(lines, Of(toFamily ? "FamilyInternalNo" : "HolderInternalNo"), letter));
}

}
