#pragma once
#include "ledger/TermsHeld.h"
#include "plans/Plan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/RecordSet.h"

// An amount that a plan's rules give. There is none where it rests on rates that the tariff doesn't have; every place then says "n/a".
struct Figure : std::optional<Money> {
    using optional::optional;
    bool operator==(const Figure&) const = default;
    bool isTooLow = false;      // It leaves out an addition or what the bonus is worth, since no rates of these are loaded for the plan.
    bool isPension = false;     // It is one instalment of a pension that begins, not all that the policy has come to.
    bool isEstimate = false;    // It rests on a fund whose price or units were never entered.
    bool needsAge = false;      // It is missing since it goes by the holder's age, which nobody knows.
    bool LacksRates() const { return !has_value() || isTooLow; }
};
Figure Rated(const std::function<Money()>& rule);                                   // What a calculation gives.
bool PriceIsUnknown(const plans::TDMPlan& plan, const plans::BenefitArgs& args);    // Of a fund that has units.
// Explains figures that lack rates, beside whatever shows some or in their place.
QString MissingRates(const std::set<QString>& planNumbers);
// Collects what has to be said beside the figures of some policies: that they lack rates or a birth date, or are estimates.
class FigureNotes {
public:
    void Add(const QString& planNo, const Figure& figure);
    QString Text() const;    // A line for each kind, in the user's language. Empty where the figures need none.

private:
    std::set<QString> lacking, ageless, estimated;    // numbers of plans
};
// Explains amounts that are instalments of a pension: else a client takes one for all that his premiums have come to.
QString PensionsThatBegin(const QStringList& policyNumbers);

// The rows that Worth takes: of the policies p that meet a condition, with t and h as below.
std::shared_ptr<RecordSet> ReadForWorth(const QString& condition, const Values& values);
std::shared_ptr<RecordSet> ReadForWorth(int policy);    // One, or none.

// What stands of a stored policy beside its own row. Whoever values several policies reads it for all at once.
struct PolicyParts {
    ledger::TermsHeld terms;
    std::vector<plans::TRider> riders;    // as they were taken, each with its life
    std::vector<plans::THolderDetail> members;
};
QHash<int, PolicyParts> ReadParts(const QVariantList& policies);    // by their keys
PolicyParts ReadParts(Row policy);
// All that the engine asks about a stored policy, as it is in force on a day. The fund is that of today.
plans::BenefitArgs PolicyOn(QDate day, Row policy, const PolicyParts& parts);
// A policy without a term runs to the age of 100. An annuity without one has begun.
void RunForLife(plans::BenefitArgs& args);
// The loyalty addition that stands on the policy. It is what the agent expects of the plan, so it belongs to what is paid one day, but not to today's
// values.
void ExpectLoyalty(Row policy, plans::Assumptions& assumptions);
// Whether the premiums of a stored policy, as it stands in `args`, have ended before their time by its as-on date. Its status today doesn't tell
// of a day in the past, least of all after a claim.
bool HadStoppedPaying(const plans::TPolicyDetail& args, const QString& statusToday);

// Whether a pension has vested before the as-on date and the maturity claim has paid all of it, so that none is left for the holder or his heirs.
bool WasPaidInCash(Row policy, const plans::BenefitArgs& args);

// Whether there is something to tell of a maturity. Term assurance pays nothing in life, and most lapsed policies don't either. An amount that
// can't be worked out is no 0.
bool IsWorthTelling(const Figure& payout, int plan, const QString& status);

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
    using Rule = std::function<Money(const Worth&)>;
    Figure Ask(const Rule& rule) const;
    Figure Left(const Rule& rule) const;      // 0 for a closed policy
    Figure InLife(const Rule& rule) const;    // nor after a death
    bool IsPaidOut() const;                   // Its premiums have stopped, and the insurer has paid out its fund.
    bool AgeIsUnknown() const { return !args.HolderBirthDate.isValid() && args.DOC.isValid(); }
    Figure AtAnyAge(const std::function<Figure(const Worth&)>& figure) const;

    plans::Assumptions expected;    // the loyalty addition at its maturity
    bool runsForLife = false;       // It has no term of its own.
};
