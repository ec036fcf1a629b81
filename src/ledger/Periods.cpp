#include "ledger/Follow.h"
#include "ledger/Posting.h"

// The periods of a converted policy tell on which terms it was sold, and what conversions have made of them. The ledger writes them here at each
// posting, and TermsHeld reads them.
namespace ledger {
namespace {
using Rows = std::vector<Row>;

// What a policy pays as a pension on each of its terms, by its last posting. It grows and shrinks with the sum. One that begins on another day, since
// the term has changed, is not known until somebody enters it in the policy.
class Pensions {
public:
    Pensions(Row policy, const Rows& periods);
    QVariant On(const Terms& terms) const;

private:
    struct Pension {
        int term = 0;
        Money sum;
        std::optional<Money> annuity;
        bool operator==(const Pension&) const = default;
    };
    std::vector<Pension> known;
};

// What the policy's own row tells stands in one of its periods as well. If it doesn't, somebody has just put it right on the row.
Pensions::Pensions(Row policy, const Rows& periods)
{
    const auto in = [](Row terms) {
        const bool isKnown = !terms.Value("Annuity").isNull();
        return Pension{terms.Int("Term"), terms.Amount("SumAssured"), isKnown ? std::optional(terms.Amount("Annuity")) : std::nullopt};
    };
    const Pension own = in(policy);
    for (const Row& period : periods) known.push_back(in(period));
    if (std::ranges::find(known, own) != known.end()) return;
    std::erase_if(known, [&](const Pension& pension) { return pension.term == own.term; });
    known.push_back(own);
}

QVariant Pensions::On(const Terms& terms) const
{
    const auto isOfTerm = [&](const Pension& pension) { return pension.term == terms.term; };
    const auto isSame = [&](const Pension& pension) { return isOfTerm(pension) && pension.sum == terms.sumAssured; };
    auto found = std::ranges::find_if(known, isSame);
    const bool hasOtherSum = found == known.end();
    if (hasOtherSum) found = std::ranges::find_if(known, isOfTerm);
    if (found == known.end() || !found->annuity) return {};
    const bool grows = hasOtherSum && found->sum > 0 && terms.sumAssured > 0;
    return QVariant::fromValue(grows ? Money::MulDiv(*found->annuity, terms.sumAssured, found->sum) : *found->annuity);
}

// By the month, the mode says who pays. For longer instalments the user says so, and his mark holds until premiums fall due by the month. Who changes
// from those to longer ones pays himself again, unless the user has marked these since: a policy is monthly, then quarterly, and a bank order was
// entered for the quarters. Its last monthly premium is deleted and entered again, and the order is still there.
std::vector<bool> PaidByEcs(Row policy, const Rows& stored, const std::vector<Period>& periods)
{
    bool ecs = stored.empty() ? policy.Bit("ECS") : stored.front().Bit("ECS"), hasOrder = false;
    const auto beginsLonger = [](const QString& before, const QString& mode) { return SaysWhoPays(before) && !SaysWhoPays(mode); };
    for (size_t i = 1; i < stored.size(); ++i)
        if (beginsLonger(stored[i - 1].Text("Mode"), stored[i].Text("Mode"))) hasOrder = stored[i].Bit("ECS");
    std::vector<bool> all{ecs};
    for (size_t i = 1; i < periods.size(); ++i) {
        const QString &before = periods[i - 1].terms.mode, &mode = periods[i].terms.mode;
        all.push_back(ecs = beginsLonger(before, mode) ? hasOrder : KeepsEcs(ecs, before, mode));
    }
    return all;
}

// The terms as they stand in a row of the policy or of one of its periods.
void SetTerms(Row row, const Terms& terms, bool ecs, const Pensions& pensions)
{
    row["PlanInternalNo"] = terms.plan;
    row["Term"] = terms.term;
    row["PremiumPayiTerm"] = terms.payingYears;
    row["Mode"] = terms.mode;
    if (row.Bit("ECS") != ecs) row["ECS"] = ecs;
    row["SumAssured"] = terms.sumAssured;
    row["AccidentAmount"] = terms.accidentAmount;
    row["Annuity"] = pensions.On(terms);
    row["Premium"] = terms.premium;
    if (row.Amount("Premium2") != terms.premium2) row["Premium2"] = terms.premium2;
}
}

void KeepPeriods(RecordSet& set, Row policy, const Rows& stored, const Schedule& made)
{
    const std::vector<bool> ecs = PaidByEcs(policy, stored, made.periods);
    const Pensions pensions(policy, stored);
    const size_t count = made.periods.size() > 1 ? made.periods.size() : 0;    // A policy that stands as it was sold needs no periods.
    for (size_t i = 0; i < count; ++i) {
        const Row row = i < stored.size() ? stored[i] : set.Add();
        if (row.IsNew()) {
            row["PolicyPropInternalNo"] = policy.Value("PolicyPropInternalNo");
            row["PeriodNo"] = int(i) + 1;
        }
        row["FromDate"] = made.periods[i].from;
        SetTerms(row, made.periods[i].terms, ecs[i], pensions);
    }
    for (size_t i = stored.size(); i > count; --i) set.Remove(stored[i - 1]);
    SetTerms(policy, made.Now(), ecs[made.inForce], pensions);
}

// A value that is put right on the row of a converted policy was wrong from its sale on: the periods that had it get the right one, too. A mark for
// ECS holds for all premiums for longer than a month, since by the month the mode tells who pays. A second premium is that of one mode, with which
// the policy was sold or which a conversion has brought.
void PutPeriodsRight(Database& db, Row policy)
{
    if (policy.IsNew() || policy.IsRemoved()) return;
    const auto put = [&](const QString& table, const QString& column, const QString& where) {
        if (Touched(policy, column))
            db.Run("update " + table + " set " + column + " = :now where PolicyPropInternalNo = :policy and " + where,
                   {{"now", policy.Value(column)}, {"before", policy.Before(column)}, {"policy", policy.Value("PolicyPropInternalNo")}});
    };
    const QString own = "(select p.Mode from PolicyProposal as p where p.PolicyPropInternalNo = :policy)", monthly = "('M', 'E', 'S')";
    for (const QString column : {"PlanInternalNo", "Term", "PremiumPayiTerm"}) put("PolicyPeriod", column, column + " = :before");
    put("PolicyPeriod", "ECS", "Mode not in " + monthly + " and " + own + " not in " + monthly);
    for (const QString table : {"PolicyPeriod", "Conversion"})
        put(table, "Premium2", "Mode = " + own + " and coalesce(Premium2, 0) = coalesce(:before, 0)");
}

}
