/*
 * Puts the plan modules through the ages, terms and modes they are sold with and holds their
 * answers against the tariff tables and against each other. TrialsOf picks the proposals for a
 * plan; Answers takes one of them through the life of a policy, keeps figures, messages and
 * working lines as text, and boils them down to a hash. The last test does this twice, the second
 * time backwards and with new modules, so that an answer which depends on earlier questions gives
 * itself away. The tests before it compare the modules with plan rows, payout dates, names of
 * annuity options and riders.
 */
#include "fixtures/EveryPlan.h"
#include "fixtures/Products.h"
#include "plans/PlanTest.h"
#include "plans/RateWatch.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <map>
#include <set>

// Every plan in every mode, age and term that it is sold with. Each of them is tried, and the extreme ages and terms in all modes;
//     SWEEP=all ./test plans/Modules
// tries all their combinations, which takes minutes.
namespace plans {
namespace {

const QDate doc(2014, 6, 1);

struct Trial {
    BenefitArgs proposal;
    bool withLists;    // and riders and searches, which go through the whole life of the policy many times
};

// Must give the same trials in the same order each time it is called for a plan, because the last
// test matches two passes by position. Hence the choice below turns on ages and counts and not on
// chance.
std::vector<Trial> TrialsOf(const TDMPlan& plan)
{
    static const bool all = qEnvironmentVariable("SWEEP") == "all";
    std::vector<Trial> trials;
    std::set<int> termsTried;
    std::vector<BenefitArgs> youngest, oldest;
    for (int age = 0; age <= 100; ++age) {
        const std::vector<int> terms = sample::TermsFor(plan, doc, age);
        std::vector<std::vector<BenefitArgs>> byTerm;
        // Terms without a proposal are left out here, so an index into byTerm is not one into
        // terms.
        for (const int term : terms)
            if (auto proposals = sample::ProposalsFor(plan, doc, age, term); !proposals.empty()) byTerm.push_back(std::move(proposals));
        // Ages at which the plan isn't sold must not get further: there is no last or first term
        // to take, and oldest has to keep the last age that had one.
        if (byTerm.empty()) continue;

        for (size_t i = 0; i < byTerm.size(); ++i) {
            const std::vector<BenefitArgs>& proposals = byTerm[i];
            // Recorded for every term, whether or not the trial is taken for another reason.
            const bool isNew = termsTried.insert(proposals.front().Term).second;
            if (all)
                for (const BenefitArgs& proposal : proposals) trials.push_back({proposal, false});
            else if (isNew || i == age % byTerm.size())
                trials.push_back({proposals[trials.size() % proposals.size()], false});
        }
        // Set once, at the first age with proposals, from the last term listed; oldest is
        // overwritten at each age and ends up with the first term of the last one. All proposals
        // of these two are tried with lists, even if some were picked above.
        if (youngest.empty()) youngest = byTerm.back();
        oldest = byTerm.front();
    }
    for (const auto* extreme : {&youngest, &oldest})
        for (const BenefitArgs& proposal : *extreme) trials.push_back({proposal, true});
    return trials;
}

// What a plan answers, one figure after the other.
class Answers {
public:
    // The constructor asks everything, and the order matters: the premium is stored in args, which
    // all later questions receive. The same args then move from date to date.
    Answers(const TDMPlan& plan, const Trial& trial) : plan(plan), args(trial.proposal)
    {
        Add("Premium", [&] { return args.Premium = plan.CalcPremiumWithWorking(args, 0, working); });
        Add("Accident cover", [&] { return plan.GetMaxAccidentSA(args); });
        lines.append(Join(plan.ValidatePolicy(args)));
        if (trial.withLists) AddRiders();

        // Soon after the start, in the middle (with premiums paid and with premiums stopped) and at the end.
        const int years = args.Term ? args.Term : 20;
        // For a term of 10 the policy is looked at after 2, 63, 63 and 120 months. The second
        // number limits the years paid: 99 is no limit, while 10 / 3 + 1 = 4 stops the premiums 15
        // months before the second visit to the middle. FUP never goes beyond the premium paying
        // term.
        for (const auto& [months, paid] : {std::pair(2, 1), {6 * years + 3, 99}, {6 * years + 3, years / 3 + 1}, {12 * years, 99}}) {
            args.AsOnDate = doc.addMonths(months);
            args.FUP = doc.addYears(std::min({args.PremiumPayingTerm, months / 12 + 1, paid}));
            AddValues();
        }
        if (trial.withLists) AddLists();
    }
    // Covers the text of all answers in their order, so the last test can keep one number for each
    // trial instead of the lines.
    size_t Hash() const { return qHash(lines); }
    // The figures for which the tariff had all rates, and those for which it lacked some.
    std::set<std::string> rated, unrated;

private:
    void AddValues()
    {
        Add("Bonus", [&] { return plan.CalcVestedBonus(args); });
        Add("Maturity", [&] { return plan.CalcMaturityValue(args); });
        Add("Death claim", [&] { return plan.CalcDeathClaimValue(args); });
        Add("Second death claim", [&] { return plan.CalcDeathClaimValueAlt(args); });
        Add("Paid-up value", [&] { return plan.CalcPaidUpValue(args); });
        Add("Surrender value", [&] { return plan.CalcSurrenderValue(args, working); });
        Add("Loan", [&] { return plan.CalcLoanAmount(args, working); });
        if (args.FUP < args.AsOnDate) Add("Late fee", [&] { return plan.CalcRevivalLateFee(args, 1); });
    }
    // Runs after the last date of the loop, so args stand at the end of the term.
    void AddLists()
    {
        for (const TCashFlow& flow : plan.FillPlanSummary(args)) {
            Note("A year's premium", flow.Premium);
            Note("A year's benefit", flow.Benefit);
        }
        for (const Money payout : plan.FillPayoutSchedule(args)) Note("Payout", payout);
        Add("Sum for a premium", [&] { return plan.CalcSAFromPremium(args, 25'000, false).value; });
        Add("Sum for a target", [&] { return plan.CalcSAForTargetAmount(args, 5'00'000).value; });
    }
    // Each that the plan offers, as a screen would fill it in.
    void AddRiders()
    {
        for (QSqlQuery offered = Db().Run("select RiderInternalNo from InsurancePlanRider where PlanInternalNo = :plan order by RiderInternalNo",
                                          {{"plan", plan.traits.planNo}});
             offered.next();) {
            TRider rider{.RiderInternalNo = offered.value(0).toInt(), .HolderBirthDate = args.HolderBirthDate};
            // The rider is filled in step by step, since each question gets the rider as it is so
            // far: first the term, then the premium term, then the sum, and the premium and the
            // check last.
            rider.RiderTerm = plan.GetRiderDefaultTerm(args, rider);
            rider.RiderPremiumPayingTerm = plan.GetRiderDefaultPPT(args, rider);
            Add("Rider's sum", [&] { return rider.RiderSumAssured = plan.GetRiderMaxSA(args, rider); });
            Add("Rider's premium", [&] { return plan.CalcRiderPremium(args, rider, working); });
            lines.append(Join(plan.ValidateRider(args, rider)));
        }
    }
    // A negative figure is a failure, but it is still recorded, so both passes see the same lines.
    void Note(const char* name, Money value)
    {
        if (value < 0) Fail(name, value.ToText());
        lines.append(value.ToText());
    }
    // Asks for one figure and notes whether the tariff had the rates for it. The name goes to
    // unrated if a rate was lacking, whatever the result, and to rated only if the figure is above
    // 0; a plain 0 goes to neither, as it proves nothing about rates. An error from the database
    // fails the test without ending the sweep.
    void Add(const char* name, const std::function<Money()>& ask)
    {
        try {
            // Has to exist before the question is asked, as it reports on the lookups made
            // meanwhile.
            RateWatch rates;
            const Money value = ask();
            Note(name, value);
            if (rates.lacks || value > 0) (rates.lacks ? unrated : rated).insert(name);
        } catch (const DatabaseError& error) {
            Fail(name, error.message);
        }
        // Also done after an error, so that lines of a failed question don't stand under the next
        // one.
        lines += working.Lines();
        working.Clear();
    }
    void Fail(const char* name, const QString& answer) const
    {
        ADD_FAILURE() << name << " of plan " << plan.traits.planNo << ": " << answer.toStdString() << ", age "
                      << plan.GetAge(args.HolderBirthDate, doc) << ", " << args << ", paid to " << args.FUP.toString(Qt::ISODate).toStdString()
                      << ", on " << args.AsOnDate.toString(Qt::ISODate).toStdString();
    }

    const TDMPlan& plan;
    BenefitArgs args;
    Working working;
    QStringList lines;
};

class ModulesTest : public PlanTest {
protected:
    // Holds today's date still for the length of a test, so that results don't change with the
    // calendar.
    const ClockAt clock{QDate(2026, 12, 26)};
};

TEST_F(ModulesTest, EveryPlanRowHasItsModule)
{
    std::vector<int> rows, modules;
    for (QSqlQuery row = db->Run("select PlanInternalNo from InsurancePlan order by PlanInternalNo"); row.next();)
        rows.push_back(row.value(0).toInt());
    for (const TDMPlan* plan : sample::EveryPlan()) modules.push_back(plan->traits.planNo);
    // Compares order as well as content: the rows come sorted by number, so EveryPlan has to list
    // its plans in ascending order and without repeats.
    EXPECT_EQ(modules, rows);
}

TEST_F(ModulesTest, OptionsStartWithOneOfThem)
{
    for (const TDMPlan* plan : sample::EveryPlan()) {
        const std::vector<Option>& options = plan->traits.options;
        // A plan without options passes; one that has options must have its default among them.
        EXPECT_TRUE(options.empty() || std::ranges::count(options, plan->traits.defaultOption, &Option::value)) << plan->traits.planNo;
    }
}

TEST_F(ModulesTest, OfferNoTermThatIsOverBeforeItBegins)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const TDMPlan* plan : sample::EveryPlan())
        for (int age = 0; age <= 90; ++age)
            for (const int term : plan->GetEntryTermList(age, 10, doc)) {
                // A term of 0 is allowed, as for a policy without a fixed end, but at least one
                // premium has to be paid.
                EXPECT_GE(term, 0) << plan->traits.planNo << " at " << age;
                for (const int ppt : plan->GetPPTList(age, term, doc)) EXPECT_GE(ppt, 1) << plan->traits.planNo << " at " << age << " for " << term;
            }
}

// Lists of what falls due ask the table SurvivalBenefit, so that a query finds it. The plans' own rules say what belongs there.
TEST_F(ModulesTest, SurvivalBenefitRowsAreThePayouts)
{
    sample::LoadTariffOfEveryPlan(*db);
    const std::vector<sample::Product> products = sample::RatedProducts();
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (plan->IsAnnuity() || (!plan->traits.periodicPayouts && plan->traits.payouts.empty())) continue;
        std::multimap<int, BenefitArgs> policies;    // of each term those with the fewest and the most premiums
        for (int age = 0; age <= 65; ++age)
            for (const int term : sample::TermsFor(*plan, doc, age)) {
                // The first age that offers a term supplies its policies; later ages are skipped
                // for it. Term 0 has no years to go through.
                if (!term || policies.contains(term)) continue;
                const auto proposals = sample::ProposalsFor(*plan, doc, age, term);
                if (proposals.empty()) continue;
                const auto [fewest, most] = std::ranges::minmax(proposals, {}, &BenefitArgs::PremiumPayingTerm);
                policies.emplace(term, fewest);
                if (most.PremiumPayingTerm > fewest.PremiumPayingTerm) policies.emplace(term, most);
            }
        ASSERT_FALSE(policies.empty()) << plan->traits.planNo;
        // A copy, because the loop below changes the policies in the map. It stands in for terms
        // that only the table knows, and lends all policies its birth date.
        const BenefitArgs any = policies.begin()->second;
        for (const auto& row : Rows<tariff::SurvivalBenefit>(plan->traits.planNo))
            if (!policies.contains(row.Term)) policies.emplace(row.Term, any);

        for (auto& [term, policy] : policies) {
            policy.Term = term;
            policy.HolderBirthDate = any.HolderBirthDate;    // One that was put right later changes no payout.
            // All premiums count as paid, so no payout is lost to a lapse.
            policy.FUP = doc.addYears(term);
            // Maturity itself stands in lists of its own. One plan pays an income from then on, to the age of 100.
            const int years = plan->traits.switches.FIncomeAfterMaturity ? 100 - plan->GetAge(policy.HolderBirthDate, doc) : term - 1;
            std::set<int> listed = plan->FillSurvivalBenefitMonths(policy), paid;
            std::erase_if(listed, [&](int month) { return month > 12 * years; });
            // The made-up tariff offers terms that plans no longer sold never had.
            if (listed.empty() && !std::ranges::count(products, plan->traits.planNo, &sample::Product::plan)) continue;
            // Builds the months from the plan's own rules: each anniversary on which
            // CalcMaturityValue pays something counts, except maturity. Since only whole years are
            // asked, a listed month that is no multiple of 12 fails the comparison.
            for (int year = 1; year <= years; ++year) {
                policy.AsOnDate = doc.addYears(year);
                if (year != term && plan->CalcMaturityValue(policy) > 0) paid.insert(12 * year);
            }
            QStringList rows;
            // Writes the rows that the table should have, ready for the message: payouts after 5
            // and 10 years become months 60 and 120, numbered 1 and 2.
            for (int number = 0; const int month : paid)
                rows << QString("%1\t%2\t0\t%3\t%4").arg(plan->traits.planNo).arg(term).arg(month).arg(++number);
            EXPECT_EQ(listed, paid) << "Plan " << plan->traits.planNo << ", term " << term << ", paid for " << policy.PremiumPayingTerm
                                    << " years: resources/data/SurvivalBenefit.tsv should have\n"
                                    << qPrintable(rows.join('\n'));
        }
    }
}

// Pensions may borrow the options of another plan with its rates.
TEST_F(ModulesTest, HeirsGetWhatTheAnnuityOptionIsCalled)
{
    sample::LoadTariffOfEveryPlan(*db);
    static const QRegularExpression sure("sure for (\\d+) years");
    int options = 0;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (!plan->IsAnnuity() || plan->traits.unitLinked) continue;
        // Options can depend on the age, so they are gathered over all ages before each is tested
        // once.
        std::map<int, QString> names;
        for (int age = 30; age <= 85; ++age)
            for (const auto& [option, name] : plan->FillAnnuityOptionList(age)) names[option] = name;
        for (const auto& [option, name] : names) {
            const bool goesOn = name.contains("to the spouse") || name.contains("both lives");
            // The half has to be looked for first, because that wording contains "to the spouse"
            // as well and would otherwise count as 100.
            const int toSpouse = name.contains("half of it to the spouse") ? 50 : goesOn ? 100 : 0;
            EXPECT_EQ(ShareOfSpouse(option), toSpouse) << option << ' ' << qPrintable(name);
            const int years = Answer(plan->traits.guaranteedYears, {.annuityOption = option});
            // A name without such a promise captures nothing, which converts to 0, so the plan
            // must then guarantee no years.
            EXPECT_EQ(years, sure.match(name).captured(1).toInt()) << plan->traits.planNo << ' ' << qPrintable(name);
            const bool isImmediate = plan->traits.vesting.form == Vesting::Start;
            BenefitArgs args{
                {.PlanInternalNo = plan->traits.planNo, .HolderBirthDate = {1960, 1, 1}, .DOC = {2010, 6, 1}, .Mode = isImmediate ? "P" : "Y"}};
            args.Term = isImmediate ? 0 : 10;
            args.PremiumPayingTerm = isImmediate ? 1 : 10;
            args.SumAssured = args.NCO = 5'00'000;
            args.Premium = 40'000;
            args.Annuity = 3'000;
            args.AnnuityMode = "M";
            args.AnnuityOptionInternalNo = option;
            // Needs the term set above. The claim is made a year and three days after vesting,
            // when the annuity is being paid, so money for the heirs can only come from the option
            // itself.
            args.FUP = plan->GetVestingDate(args);
            args.AsOnDate = args.FUP.addYears(1).addDays(3);
            // Plan 842 pays for ten years, and the price with the last instalment.
            EXPECT_TRUE(plan->traits.planNo == 842 || (plan->CalcDeathClaimValue(args) > 0) == name.contains("price back"))
                << plan->traits.planNo << ' ' << qPrintable(name);
            ++options;
        }
    }
    // Makes sure that the loops did find options, as with none of them every check above would
    // pass unseen.
    EXPECT_GT(options, 100);
}

// A term rider that the plan row doesn't allow could be chosen, but would cost nothing.
TEST_F(ModulesTest, TermRidersAreThoseOfThePlanRows)
{
    for (const TDMPlan* plan : sample::EveryPlan()) {
        // The count becomes true or false, so one of the two riders is enough.
        const bool listed = db->Int("select count(*) from InsurancePlanRider where PlanInternalNo = :plan and RiderInternalNo in (1, 11)",
                                    {{"plan", plan->traits.planNo}});
        EXPECT_EQ(listed, plan->Row().TermRider) << plan->traits.planNo;
    }
}

// No figure below 0, no error, no search without an end.
TEST_F(ModulesTest, EveryPlanAnswersTheSameInAnyOrder)
{
    sample::LoadTariffOfEveryPlan(*db);
    const std::vector<const TDMPlan*> plans = sample::EveryPlan();
    std::vector<size_t> answers;
    for (const TDMPlan* plan : plans) {
        std::set<QString> priced;
        std::set<std::string> rated, unrated;
        for (const Trial& trial : TrialsOf(*plan)) {
            if (plan->CalcPremiumWithWorking(trial.proposal) > 0) priced.insert(trial.proposal.Mode);
            Answers given(*plan, trial);
            answers.push_back(given.Hash());
            rated.merge(given.rated);
            unrated.merge(given.unrated);
        }
        const bool isOnSale =
            db->Int("select count(*) from InsurancePlan where PlanInternalNo = :plan and UseInPresentation = 1 and ExpiryDate is null",
                    {{"plan", plan->traits.planNo}});
        // Rates may be lacking for some trials, but for a plan on sale each such figure must have
        // come out above 0 with full rates in at least one other.
        for (const std::string& figure : unrated)
            EXPECT_TRUE(rated.contains(figure) || !isOnSale)
                << figure << " of plan " << plan->traits.planNo << " needs rates that nobody has.\n"
                << "Either a trait such as gsvPlan names a plan without any, or tests/fixtures/Tariff.cpp lacks them.";
        // One trial with a price is enough for a mode, but each mode in the plan's table needs
        // one.
        for (const auto& mode : Rows<tariff::Mode>(plan->traits.planNo))
            EXPECT_TRUE(priced.contains(mode.Letter)) << "plan " << plan->traits.planNo << " has no price in mode " << mode.Letter.toStdString();
    }

    // Backwards, with new modules and a tariff that is read anew.
    ForgetTariff();
    // Plans and trials both run backwards, so the last hash stored always belongs to the trial at
    // hand, and it is dropped as the loop steps on. This holds only while TrialsOf returns as many
    // trials as in the first pass. Each plan gets a fresh module, so nothing remembered in the old
    // one can help or hide a difference.
    for (auto known = plans.rbegin(); known != plans.rend(); ++known) {
        const auto plan = MakePlan((*known)->traits.planNo);
        const std::vector<Trial> trials = TrialsOf(*plan);
        for (auto trial = trials.rbegin(); trial != trials.rend(); ++trial, answers.pop_back())
            EXPECT_EQ(Answers(*plan, *trial).Hash(), answers.back()) << "plan " << plan->traits.planNo << ", " << trial->proposal;
    }
}

}
}
