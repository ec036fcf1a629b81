#pragma once
#include "illustration/Illustration.h"
class Screens;

namespace presentations {

// The top-ups and withdrawals of a presentation, with a row for each line and policy year. Each entry is held to the plan's limits at once.
class TopUpSchedule {
public:
    struct Entry {
        size_t line;
        QDate Date;
        int Age;
        Money NAV{}, Topup{}, WithDrawl{};
        Money Wanted = WithDrawl;    // The withdrawal that was asked for. An earlier one may leave less, and then more again.
        Money WithDrawlPremium{};    // By how much the withdrawal lowers the yearly premium, where it was asked for that way.
    };

    TopUpSchedule() = default;
    explicit TopUpSchedule(std::vector<illustration::Line> lines);
    const std::vector<Entry>& Entries() const { return entries; }    // By their dates.
    const illustration::Line& LineOf(const Entry& entry) const { return lines[entry.line]; }

    // With `copy`, the later years of the line get the same. A top-up above the plan's limit is cleared, and the answer says why.
    QString SetTopUp(size_t index, Money amount, bool copy);
    // A withdrawal is cut back to what the plan allows.
    void SetWithdrawal(size_t index, Money amount, bool copy);
    // Finds the least withdrawal that lowers the yearly premium by so much, or as far as can be.
    void SetPremiumReduction(size_t index, Money reduction, bool copy);
    // Only some funds go by prices that are typed; the others grow by their expected return.
    bool TakesNAV(size_t index) const;
    void SetNAV(size_t index, Money price);
    // From a policy year on, each year's premium is withdrawn.
    void WithdrawPremiums(int fromYear);

    // Gives the lines, which are those that the schedule was made of, their top-ups and withdrawals. Those on other dates stay.
    void ApplyTo(std::vector<illustration::Line>& same) const;
    // For lines of quotations. The save replaces only the dates that the schedule holds, and only if something was entered. The maturity
    // amounts of the lines follow.
    void LoadQuotationTopups();
    bool SaveTopupsToQuotations();    // False: there was nothing to save.

private:
    std::vector<size_t> From(size_t index, bool laterToo) const;
    plans::BenefitArgs Before(const Entry& entry) const;
    void CutToAllowance(Entry& entry) const;
    void Apply(size_t line, illustration::Line& to) const;

    std::vector<illustration::Line> lines;
    std::vector<Entry> entries;
    std::set<size_t> withOwnPrices;    // The lines in which the user has typed a NAV.
    bool changed = false;
};

// Dialogs.cpp
void EditTopUps(TopUpSchedule& schedule, Screens& screens);
// Instalments, the year after which premiums stop, and the age of surrender of each line. True if other instalments were chosen.
bool EditLineDetails(std::vector<illustration::Line>& lines, Screens& screens);

}
