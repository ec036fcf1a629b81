#pragma once
#include "plans/Plan.h"
#include "plans/units/StoredFund.h"
#include "worth/Figure.h"
#include "worth/PolicyOn.h"

bool PriceIsUnknown(const plans::TDMPlan& plan, const plans::BenefitArgs& args);    // Of a fund that has units.
// Whether a pension has vested before the as-on date and the maturity claim has paid all of it, so that none is left for the holder or his heirs.
bool WasPaidInCash(Row policy, const plans::BenefitArgs& args);

// What a policy is worth on a day. Whoever shows a value, a cover or a loan of a policy asks here, so that all agree.
class Worth {
public:
    // A query on the policy p, its header t and its holder h adds these columns and joins. They include FUP and LoanAmount, the running loan.
    static QString Columns();
    static QString Joins();

    // Of a stored policy as it is paid now; after a death, as it stood then. On a day ahead, a fund whose premiums are kept up goes on: without them,
    // it would be paid out before. PolicyOverTime tells what comes of any policy if its premiums are kept up.
    static Worth Of(Row policy, QDate asOn);
    static Worth Of(Row policy, QDate asOn, const PolicyParts& parts);
    static Worth Of(int policy, QDate asOn);                                          // By its key. An unknown one is worth nothing.
    explicit Worth(const plans::BenefitArgs& entered, plans::FundNotes fund = {});    // Of one that somebody types.

    QString WhyEnded() const;    // Why nobody can surrender it or borrow on it any more, though it was worth something. Else empty.
    bool HasMatured() const;
    bool IsOver() const;    // It has matured, and the plan doesn't go on covering the life for a value.

    // The policy as GrowFund takes it: an account whose units aren't known is worked out from its beginning, for later days too.
    plans::BenefitArgs ForProjection() const;

    Figure RiskCover() const;                     // On a normal death.
    Figure AccidentCover(Money benefit) const;    // On one by accident, for which the policy pays this benefit besides.
    // The maturity value or the survival benefit that falls due on the day. A pension that vests pays nothing yet: what is told is one instalment of
    // it. Where its price comes back with the last instalment, that is the price alone.
    Figure Payout() const;
    Figure VestedBonus() const;    // With the guaranteed additions.
    Figure InterimBonus() const;
    Figure FinalBonus(int years) const;
    Figure PaidUpValue() const;
    Figure GuaranteedValue() const;
    Figure SpecialValue() const;
    Figure SurrenderValue(plans::Working& working = plans::NoWorking) const;
    Figure Loan() const;

    // Whether a figure can be told is decided here alone. Use it for rules that stand elsewhere.
    using Rule = std::function<Money(const Worth&)>;
    Figure Ask(const Rule& rule) const;

    plans::BenefitArgs args;
    const plans::TDMPlan* plan;
    enum State {
        Open,
        LeftToClaim,    // A death has ended it: the cover is due, and nobody can surrender it or borrow on it any more.
        Closed,         // It was surrendered, or a claim has paid all: nothing is left but what it paid before.
    } state = Open;
    plans::FundNotes fund;

private:
    Worth(Row policy, QDate asOn, const PolicyParts& parts);
    plans::BenefitArgs Saving() const;
    plans::BenefitArgs Paying() const;      // as the payouts go by it
    Money AtMostLeft(Money value) const;    // the value, or what the policy still pays in life, if that is less
    Figure Part(const std::function<Money(const plans::BenefitArgs&)>& part) const;    // of the surrender value
    Figure Left(const Rule& rule) const;                                               // 0 for a closed policy
    Figure InLife(const Rule& rule) const;                                             // nor after a death
    bool IsPaidOut() const;    // Its premiums have stopped, and the insurer has paid out its fund.
    bool AgeIsUnknown() const { return !args.HolderBirthDate.isValid() && args.DOC.isValid(); }
    Figure AtAnyAge(const std::function<Figure(const Worth&)>& figure) const;

    plans::Assumptions expected;    // the loyalty addition at its maturity
    bool runsForLife = false;       // It has no term of its own.
};
