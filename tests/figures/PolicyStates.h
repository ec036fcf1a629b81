#pragma once
#include "clients/others/OtherPolicy.h"
#include "figures/Places.h"
#include "ledger/Ledger.h"
#include "plans/RiderNo.h"
#include "support/Claims.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/PremiumDeposit.h"

// How a policy of the plans on sale can stand when somebody asks about it. Each got there by the documents that an agent enters.
struct StateOfPolicy {
    QString name;
    QString mode;                               // in which it begins
    int paidMonths;                             // What was paid when it came into the book; below 0, what was missing at the end of premiums.
    std::function<void(Row policy)> typed{};    // what the agent enters in it besides
    std::function<void(int policy)> after{};    // the documents that follow
    bool hasMatured = false;
};

struct PolicyInState {
    const Sale* sale;    // none: it is another insurer's
    QString state;
    int key;
    QDate today;    // the day on which it stands so; hold the clock there when you ask
};

// Use it on both engines:
//     class Values : public PolicyStates {};
//     BOTH_ENGINES(Values);
//     TEST_P(Values, Agree)
//     {
//         for (const PolicyInState& policy : InEveryState()) {
//             const ClockAt day(policy.today);
class PolicyStates : public SoldPlans, public testing::WithParamInterface<Engine> {
protected:
    PolicyStates() : SoldPlans(GetParam()) {}

    // A yearly premium that fell due after seven years is 46 days late.
    static inline const QDate day = firstDay.addYears(7).addDays(46);
    static QDate AfterMonths(int months) { return firstDay.addMonths(months); }

    static int Enter(const Entity& document, const Values& values)
    {
        const auto module = MakeModule(Db(), document);
        module->FormRefresh();
        for (const auto& [column, value] : values) module->Set(column == "Date" ? "InsuranceTransaction" : "").Current()[column] = value;
        module->FormSave();
        return module->Key().toInt();
    }
    static void Pay(int policy, int instalments)
    {
        Enter(PremiumDeposit(), {{"Date", Today().addDays(-1)}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", instalments}});
    }
    static void Convert(int policy, int months, const QString& mode, Money premium)
    {
        Enter(Conversion(),
              {{"PolicyPropInternalNo", policy}, {"Date", AfterMonths(months)}, {"Mode", mode}, {"Premium", QVariant::fromValue(premium)}});
    }
    // A term rider of the same sum. The conversions that follow don't name it.
    static void AddRider(int policy)
    {
        QSqlQuery sold =
            Db().Run("select HolderInternalNo, SumAssured from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}});
        sold.next();
        Put(Db(), "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", policy},
             {"PolicyPropInternalNo", policy},
             {"RiderInternalNo", plans::termRider},
             {"HolderInternalNo", sold.value(0)},
             {"SumAssured", sold.value(1)},
             {"Term", 20},
             {"PremiumPayingTerm", 20}});
    }
    // Its proposer died shortly before the premium after seven years, and a rider waives those that fall due since.
    static void LoseProposer(int policy)
    {
        const int father = 900'001, own = 900'002, claim = 900'003;
        if (!Db().Int("select count(*) from Member where MemberInternalNo = :father", {{"father", father}})) {
            Put(Db(), "Member", {{"MemberInternalNo", father}, {"Name", "Father"}, {"PrintName", "Father"}, {"BirthDate", firstDay.addYears(-40)}});
            Put(Db(), "InsuranceTransaction", {{"TransactionInternalNo", own}, {"Date", firstDay}, {"Type", "POL"}});
            Put(Db(), "PolicyProposal",
                {{"PolicyPropInternalNo", own}, {"PolicyNo", "Father's"}, {"HolderInternalNo", father}, {"PolicyStatus", "C"}});
            PutClaim(Db(), claim, own, "DT", AfterMonths(84).addDays(-9), father);
        }
        AddRider(policy);
        const Values of{{"policy", policy}, {"waiver", plans::premiumWaiver}, {"father", father}};
        Db().Run("update PolicyProposalRider set RiderInternalNo = :waiver, Term = 0 where PolicyPropInternalNo = :policy", of);
        Db().Run("update PolicyProposal set ProposerInternalNo = :father where PolicyPropInternalNo = :policy", of);
        ledger::spPostPremiumDue(Db(), {policy});
    }
    // To a third of its sum and its premium.
    static void Reduce(int policy, int months)
    {
        Values changes{{"PolicyPropInternalNo", policy}, {"Date", AfterMonths(months)}};
        for (const QString column : {"SumAssured", "AccidentAmount", "Premium"}) {
            const Money was = Db().Amount("select " + column + " from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}});
            changes.emplace_back(column, QVariant::fromValue(was / 3));
        }
        Enter(Conversion(), changes);
    }
    static void Claim(int policy, const char* type, QDate date)
    {
        Enter(::Claim(), {{"PolicyPropInternalNo", policy}, {"MaturityType", type}, {"Date", date}, {"Amount", 1'00'000}});
    }

    static std::vector<StateOfPolicy> States()
    {
        const auto premium = [](int policy) {
            return Db().Amount("select Premium from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}});
        };
        return {
            {"paying", "Y", 72, {}, [](int policy) { Pay(policy, 2); }},
            {"overdue by one premium", "Y", 84},
            {"overdue by four premiums", "Q", 75},
            {"left open by the bank", "E", 85},
            {"left open by the employer", "S", 85},
            {"overdue since before its second premium", "H", 66,
             [](Row p) {
                 p["Premium2"] = p.Amount("Premium") * 3;
                 p["Premium2DOC"] = AfterMonths(72);
             }},
            {"overdue, converted to a longer mode", "H", 66, {}, [=](int policy) { Convert(policy, 72, "Y", premium(policy) * 19 / 10); }},
            {"overdue, converted to a shorter mode", "Y", 72, {}, [=](int policy) { Convert(policy, 72, "Q", premium(policy) * 26 / 100); }},
            {"paid ahead", "Q", 84, {}, [](int policy) { Pay(policy, 2); }},
            {"waived since its proposer died", "Y", 84, {}, LoseProposer},
            {"to be reduced to a third later", "Y", 96, {}, [](int policy) { Reduce(policy, 96); }},
            {"reduced to a third, and paid since",
             "Y",
             72,
             {},
             [](int policy) {
                 AddRider(policy);
                 Reduce(policy, 72);
                 Pay(policy, 2);
             }},
            {"owing a single premium", "Y", 84, {}, [=](int policy) { Convert(policy, 84, "P", premium(policy) * 5); }},
            {"reduced", "Y", 60},
            {"unpaid for six years", "Y", 12},
            {"unpaid for four years", "Y", 36},
            {"claimed", "Y", 84, {}, [](int policy) { Claim(policy, "DT", day.addDays(-5)); }},
            {"surrendered", "Y", 60, {}, [](int policy) { Claim(policy, "SU", day.addDays(-5)); }},
            {.name = "matured", .mode = "Y", .paidMonths = 1200, .hasMatured = true},
            {.name = "matured after it was reduced", .mode = "Q", .paidMonths = -36, .hasMatured = true},
        };
    }

    // Where a plan can't come into a state, there is none: it has no such mode, too few premiums, or no end.
    std::optional<PolicyInState> Enter(const StateOfPolicy& state, const Sale& sold)
    {
        Sale sale = sold;
        const int paying = 12 * sale.wish.PremiumPayingTerm;
        if (sale.wish.Mode == "P" || plans::Rows<plans::tariff::Mode>(sale.plan->traits.planNo, state.mode).empty()) return {};
        if (paying <= 96 && !state.hasMatured) return {};
        if (state.hasMatured && !sale.wish.Term) return {};
        const QDate asked = state.hasMatured ? AfterMonths(12 * sale.wish.Term).addDays(46) : day;
        const ClockAt then(asked);
        sale.wish.Mode = state.mode;
        EntityModule policy(Db(), Policy());
        const Row p = places::BeginPolicy(policy, sale, QString::number(++entered));
        p["LastUnPaidPremium"] = AfterMonths(state.paidMonths < 0 ? paying + state.paidMonths : std::min(state.paidMonths, paying));
        if (state.typed) state.typed(p);
        policy.FormSave();
        const int key = policy.Key().toInt();
        if (state.after) state.after(key);
        return PolicyInState{&sold, state.name, key, asked};
    }
    // Quarterly premiums of 1,000, unpaid since the policy was half a year old.
    PolicyInState EnterAnotherInsurers()
    {
        const ClockAt then(day);
        return {nullptr, "another insurer's",
                Enter(OtherPolicy(), {{"CompanyShortName", "PST"},
                                      {"PolicyNo", "RD-1"},
                                      {"HolderInternalNo", firstClient},
                                      {"Date", AfterMonths(78)},
                                      {"PlanName", "Deposit"},
                                      {"SumAssured", 10'000},
                                      {"Premium", 1'000},
                                      {"AgencyInternalNo", 1},
                                      {"Term", 5},
                                      {"PremiumPayiTerm", 5},
                                      {"Mode", "Q"},
                                      {"LastUnPaidPremium", AfterMonths(81)}}),
                day};
    }

    // Each plan on sale in each state.
    std::vector<PolicyInState> InEveryState()
    {
        std::vector<PolicyInState> policies;
        for (const StateOfPolicy& state : States())
            for (const Sale& sale : sales)
                if (const auto policy = Enter(state, sale)) policies.push_back(*policy);
        for (const PolicyInState& policy : policies)
            if (policy.state == "claimed") GiveToTwin(policy.key);
        ledger::FollowDeaths(Db());
        for (const PolicyInState& policy : policies) {
            const ClockAt then(policy.today);
            ledger::SetStatus(Db(), {policy.key});
        }
        return policies;
    }

private:
    // All policies of a plan are on one life, and the others aren't those of a dead man.
    void GiveToTwin(int policy)
    {
        QSqlQuery holder = Db().Run("select MemberInternalNo, BirthDate, Sex from Member join PolicyProposal on HolderInternalNo = MemberInternalNo "
                                    "where PolicyPropInternalNo = :policy",
                                    {{"policy", policy}});
        holder.next();
        const int life = holder.value(0).toInt(), twin = 800'000 + life;
        AddMember(twin, holder.value(1).toDate(), holder.value(2).toString());
        for (const QString table : {"PolicyProposal", "PolicyProposalRider", "PolicyProposalHolder"})
            Db().Run("update " + table + " set HolderInternalNo = :twin where PolicyPropInternalNo = :policy and HolderInternalNo = :life",
                     {{"twin", twin}, {"policy", policy}, {"life", life}});
        Db().Run("update Maturity set DiedInternalNo = :twin where PolicyPropInternalNo = :policy", {{"twin", twin}, {"policy", policy}});
    }

    int entered = 0;
};
