/*
 * Checks that an offer which also presents the holder's earlier policies gives the same figures
 * for them as the rest of the program. PresentedTo makes up an offer and illustrates it; the tests
 * then compare its lines and years with the family's papers (PolicyDetail), with Worth, or with
 * PaidOn. The first suites go through the holders of the sample data, while LapsedPolicy and
 * PreviousFund enter policies of their own for one holder. Earlier policies come first in Lines
 * and the offer last, so Lines.at(0) is the policy under test as long as a loop deletes each
 * policy before it enters the next.
 */
#include "core/Amounts.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleTest.h"
#include "fixtures/Tariff.h"
#include "illustration/Illustration.h"
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "platform/data/Dates.h"
#include "platform/data/NewDatabase.h"
#include "presentations/family/PolicyDetail.h"
#include "worth/PaidToHeirs.h"

using family::PolicyDetail;

namespace {
// A new plan for this holder, with the policies that he has before it.
illustration::Illustration PresentedTo(int holder, illustration::Options options = {})
{
    // Set after the caller's options have come in, so a test names just the options that it adds
    // and can't leave the earlier policies out by mistake.
    options.IncludePreviousPolicy = true;
    illustration::Line offer;
    offer.PlanInternalNo = 814;
    offer.HolderInternalNo = offer.ProposerInternalNo = holder;
    // The offer begins on the day that the test's clock shows, so whatever was begun before that
    // day is earlier than the offer.
    offer.DOC = Today();
    offer.Term = offer.PremiumPayingTerm = 12;
    offer.Mode = "Y";
    offer.SumAssured = 1'00'000;
    offer.Premium = 9'000;
    plans::LoadLives(offer);
    return illustration::Illustrate({offer}, options);
}
}

using PreviousPolicies = sample::SampleTest;
BOTH_ENGINES(PreviousPolicies);

// Reads the papers of all families once, by policy, and then looks up each earlier policy of each
// holder in them.
TEST_P(PreviousPolicies, MatureForWhatTheFamilysPapersSay)
{
    std::map<int, PolicyDetail> held;
    for (QSqlQuery families = db.Run("select FamilyInternalNo from Family"); families.next();) {
        const family::Selection selection{family::Selection::Family, families.value(0).toInt()};
        std::vector<family::StoredPolicy> policies = family::ReadPolicies(selection);
        // The values of the funds go into the policies first, because the details are worked out
        // from the policies as they stand at the call.
        family::UseFundValues(policies, family::BuildPlanNAVReturn(selection));
        for (const PolicyDetail& detail : family::BuildPolicyDetail(policies)) held.emplace(detail.policy.key, detail);
    }
    std::map<QString, int> compared;
    for (QSqlQuery holders = db.Run("select distinct HolderInternalNo from PolicyProposal"); holders.next();) {
        const illustration::Illustration figures = PresentedTo(holders.value(0).toInt());
        Money parts;
        for (const illustration::BreakupRow& part : figures.MaturityBreakup) parts += part.Amount;
        // The parts of the breakup may miss the total by up to 5, so roundings don't fail the
        // test.
        EXPECT_NEAR(parts.ToDouble(), figures.TotalReturn.ToDouble(), 5) << holders.value(0).toInt();
        for (const illustration::LineRow& line : figures.Lines) {
            // The offer exists nowhere but in this illustration, so the papers can't know it.
            if (!line.IsPrevious) continue;
            // Stops the test with a message; the lookup below would throw for a policy that the
            // papers don't have.
            ASSERT_TRUE(held.contains(line.Key)) << "it is over";
            const PolicyDetail& detail = held.at(line.Key);
            SCOPED_TRACE(qPrintable(detail.policy.policyNo + ' ' + detail.policy.status + " of plan " + detail.policy.planNo));
            // A running pension is measured by its annuity, anything else by what is paid on the
            // maturity date. A pension whose premiums have stopped belongs to the second kind.
            const bool isPension = line.plan->IsAnnuity() && !detail.policy.HasStopped();
            // The papers name what a lapsed policy still pays among its returns, not as its maturity amount.
            const Money paid = detail.policy.On(detail.maturityDate).Payout().value_or(0);
            EXPECT_EQ(RoundAmount(line.FullMaturityAmount), RoundAmount(isPension ? detail.annuity.value_or(0) : paid));
            // Years counts from 0 at the commencement: a policy begun three years and two months
            // ago stands in Years[3]. It is passed over if it has no such year, or if the papers
            // lack either cover.
            if (const auto now = size_t(WholeYears(line.DOC, Today())); now < line.Years.size() && detail.accidentCover && detail.riskCover) {
                const illustration::LineYear& year = line.Years[now];
                // Compares just what an accident adds to the cover, which is the difference of the
                // two amounts on either side.
                EXPECT_NEAR((year.AccidentRiskCover - year.NormalRiskCover).ToDouble(), (*detail.accidentCover - *detail.riskCover).ToDouble(), 5);
            }
            ++compared[detail.policy.status];
        }
    }
    // Without this the test would pass on data where nothing was compared. A status that never
    // occurred counts as 0 and fails; three policies of each are needed.
    for (const char* status : {"I", "R", "E", "F"}) EXPECT_GT(compared[status], 2) << status;
}

using PreviousPoliciesInYears = sample::SampleTest;
// Runs on the built-in engine alone, unlike the suites under BOTH_ENGINES.
INSTANTIATE_TEST_SUITE_P(On, PreviousPoliciesInYears, testing::Values(Engine::BuiltIn));

// With the premiums of the year paid, a policy covers, saves, lends and pays as much as everywhere else.
TEST_P(PreviousPoliciesInYears, AreWorthWhatTheyAreElsewhere)
{
    // Each line is checked at a few of its years against a Worth taken for the date of that year,
    // and against what PaidOn announces for it.
    int compared = 0;
    for (QSqlQuery holders = db.Run("select distinct HolderInternalNo from PolicyProposal"); holders.next();) {
        for (const illustration::LineRow& line : PresentedTo(holders.value(0).toInt()).Lines) {
            // Funds and pensions are left to the other tests.
            if (!line.IsPrevious || line.plan->traits.unitLinked || line.plan->IsAnnuity()) continue;
            const int now = WholeYears(line.DOC, Today());
            // For a policy in its sixth year with a term of 20 these are the years 5, 6, 9 and 20.
            // Those beyond the term are passed over below, and a year that occurs twice near the
            // end is just checked twice.
            for (const int year : {now, now + 1, now + 4, line.ShownTerm}) {
                if (size_t(year) >= line.Years.size() || year > line.ShownTerm) continue;
                const illustration::LineYear& told = line.Years[size_t(year)];
                Worth worth = Worth::Of(line.Key, told.Date);
                // Both sides have to count the same riders, so Worth takes over those of the line.
                worth.args.Riders = line.Riders;
                // Moves the first unpaid premium behind the year in question, but not beyond the
                // paying term. Begun on 1.2.2015, in year 9, it becomes 1.2.2025 if 20 years are
                // paid for, and 1.2.2020 if only 5 are. A stopped policy keeps the date it has.
                if (!line.StoppedOn.isValid()) worth.args.FUP = std::min(line.DOC.addYears(year + 1), line.DOC.addYears(line.ShownPPT));
                SCOPED_TRACE(QString("policy %1 of plan %2/%3/%4 %5 from %6, year %7")
                                 .arg(line.Key)
                                 .arg(line.plan->traits.planNo)
                                 .arg(line.Term)
                                 .arg(line.PremiumPayingTerm)
                                 .arg(line.Mode, line.DOC.toString(Qt::ISODate))
                                 .arg(year + 1)
                                 .toStdString());
                // The running year is left out, and so is a day for which PaidOn has no figure.
                if (const Figure paid = PaidOn(line.Key, told.Date); paid && year > now) {
                    EXPECT_NEAR(told.LicReturn.ToDouble(), paid->ToDouble(), 2);
                }
                // What has lapsed since the year began covers what it does today.
                Worth covering = line.StoppedOn.isValid() && year == now ? Worth::Of(line.Key, Today()) : worth;
                // In the running year of a lapsed policy this is a new Worth, which hasn't been
                // given the riders of the line yet.
                covering.args.Riders = line.Riders;
                const bool isClaimedBefore = covering.state == Worth::LeftToClaim && year == line.ShownTerm;    // It was due on a death long ago.
                if (const Figure cover = covering.RiskCover(); cover && !isClaimedBefore) {
                    EXPECT_NEAR(told.NormalRiskCover.ToDouble(), cover->ToDouble(), 2);
                }
                if (told.LacksValues || year == line.ShownTerm) continue;    // A policy that matures isn't surrendered.
                if (const Figure value = worth.SurrenderValue()) {
                    EXPECT_NEAR(told.SurrenderValue.ToDouble(), value->ToDouble(), 2);
                }
                // The line shows what can still be borrowed, Worth the whole loan. Of 50'000 with
                // 20'000 taken, 30'000 remain; where more was taken than is available now, the
                // line shows 0 and nothing negative.
                if (const Figure loan = worth.Loan()) {
                    EXPECT_NEAR(told.TotalLoanAvailable.ToDouble(), std::max(0., (*loan - line.LoanTaken).ToDouble()), 2);
                }
                // Counts just the years that got as far as values and loans, so the limit below
                // can't be met by years without them.
                ++compared;
            }
        }
    }
    EXPECT_GT(compared, 100);
}

// Who dies early has received what he would have received until then, and his heirs get the cover of that year. A disability costs nobody more.
TEST_P(PreviousPoliciesInYears, PayInEachCaseWhatTheyCover)
{
    // Years of the offer, not of the earlier policies. The offer runs for 12 years, so each of
    // these deaths comes before its end.
    const std::vector<int> deaths{1, 2, 11};
    for (QSqlQuery holders = db.Run("select distinct HolderInternalNo from PolicyProposal"); holders.next();) {
        const illustration::Illustration figures =
            PresentedTo(holders.value(0).toInt(), {.EarlyDeathYears = deaths, .DisabilityPeriod = 2, .EarlyDeath = true, .Disability = true});
        // Years begins with the oldest policy, so the offer starts some rows further down. It is
        // the last line, and its first row is where the years of death are counted from.
        const auto first = size_t(figures.Lines.back().FirstRow);
        QString held;
        for (const illustration::LineRow& line : figures.Lines) held += QString(" %1 %2").arg(line.PlanInternalNo).arg(line.Status);
        SCOPED_TRACE(QString("holder %1 with plans%2").arg(holders.value(0).toInt()).arg(held).toStdString());
        for (size_t i = 0; i < deaths.size(); ++i) {
            // The number of rows up to and including the year of death. If the offer starts in row
            // 10, a death in its second year gives 12: the cover is that of row 11, and the
            // returns are those of rows 0 to 11.
            const size_t death = first + size_t(deaths[i]);
            Money told, expected = figures.Years.at(death - 1).NormalRiskCover;
            // The cases stand in the order of the years of death that were asked for, so the same
            // index serves both.
            for (const illustration::ScenarioRow& row : figures.EarlyDeath) told += row.Cases[i].Return;
            for (size_t row = 0; row < death; ++row) expected += figures.Years[row].LicReturn;
            // One percent either way is allowed, as the sums run over many years and policies.
            EXPECT_NEAR(told.ToDouble(), expected.ToDouble(), expected.ToDouble() / 100) << "death in year " << deaths[i];
        }
        Money asked, usual;
        for (const illustration::YearRow& row : figures.Disability) asked += row.AnnualPremium;
        for (const illustration::YearRow& row : figures.Years) usual += row.AnnualPremium;
        // Compares the premiums of all years together, again with one percent to spare; they may
        // well be lower, but not higher.
        EXPECT_LE(asked.ToDouble(), usual.ToDouble() * 1.01);
    }
}

using LapsedPolicy = LedgerTest;
BOTH_ENGINES(LapsedPolicy);

// The fifth premium, due on 1.2.2024, wasn't paid, and today lies in the year that began then.
// That is Years[4], and it must already show the reduced cover.
TEST_P(LapsedPolicy, CoversNoMoreInItsRunningYearThanInTheNext)
{
    TodayIs(D("20.12.2024"));
    Policy("Y", D("1.2.2020"), 20, 12'000, D("1.2.2024"), {{"PlanInternalNo", 814}, {"Term", 20}, {"SumAssured", 3'00'000}});
    const illustration::Illustration figures = PresentedTo(1, {.EarlyDeathYears = {1}, .EarlyDeath = true});
    const std::vector<illustration::LineYear>& years = figures.Lines.at(0).Years;
    // Half of the sum assured: a running year that still counted as in force would show more.
    EXPECT_LT(years.at(4).NormalRiskCover, 1'50'000);
    EXPECT_EQ(years[4].NormalRiskCover, years.at(5).NormalRiskCover);
    // The offer begins in row 4, so a death in its first year pays the cover of that row, for both
    // policies together.
    EXPECT_EQ(figures.EarlyDeath.at(4).Cases[0].Return, figures.Years.at(4).NormalRiskCover);
}

// A children's plan pays the heirs a share, and term assurance goes on for some months. Neither has a paid-up value.
TEST_P(LapsedPolicy, IsPresentedWhileItCoversItsHolder)
{
    TodayIs(D("20.12.2024"));
    // The first has been unpaid for almost eight years, the second for half a year.
    for (const auto& [plan, unpaid] : {std::pair(834, "1.2.2017"), {150, "1.6.2024"}}) {
        const int policy = Policy("M", D("1.2.2015"), 20, 1'000, D(unpaid), {{"PlanInternalNo", plan}, {"SumAssured", 3'00'000}});
        const illustration::Illustration figures = PresentedTo(1);
        // Two lines are the policy and the offer. A policy that was taken for finished would leave
        // just one.
        ASSERT_EQ(figures.Lines.size(), 2u) << plan << ' ' << qPrintable(Standing(policy));
        // The year from 1.2.2024 to 1.2.2025, in which today lies.
        EXPECT_GT(figures.Lines[0].Years.at(9).NormalRiskCover, 0) << plan;
        // Otherwise the next plan would be presented together with this one, and the count of two
        // lines would fail.
        ledger::spdPolicyProposal(*db, policy);
    }
}

// Adds the rows for mortality to what LedgerTest prepares. The tariff is forgotten afterwards, so
// that nothing read before they came is used again; the tests do the same after they enter a
// price.
struct PreviousFund : LedgerTest {
    PreviousFund()
    {
        db->Transaction([&] { LoadRows(*db, "Mortality", sample::TariffLines("Mortality")); });
        plans::ForgetTariff();
    }
};
BOTH_ENGINES(PreviousFund);

// Nobody has entered the units of the first premiums. The next one is paid five days early, and so has bought its own.
TEST_P(PreviousFund, GrowsOnFromItsUnits)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("9.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}});
    // Illustrates anew at each call, and so sees the deposit and the change of the day in between.
    const auto maturity = [] { return PresentedTo(1).Lines.at(0).FullMaturityAmount.ToDouble(); };
    const double before = maturity();
    // At 18 each, these units come to 23'274, some 3 % less than the premium of 24'000.
    Deposit(policy, Today(), 1, {{"DepositType", "P"}, {"Unit", 1'293}});
    const double early = maturity();
    EXPECT_NEAR(early / before, 1, 0.1);
    // The day after the anniversary: ten whole years have passed now, where there were nine
    // before.
    TodayIs(D("16.6.2024"));
    EXPECT_NEAR(early / maturity(), 1, 0.08) << "what isn't known of it is estimated by whole years";
}

// A fund without units on record holds what was paid, at the terms of each day, as on the home page.
TEST_P(PreviousFund, WithoutUnitsHoldsAllThatWasPaid)
{
    // The conversion below changes nothing but the premium, from 12'000 to 10'000.
    const Values other{{"Premium", 10'000}};
    for (const int plan : {802, 805, 811, 835}) {
        const int years = plan == 805 ? 7 : 10;
        const int policy =
            Policy("Y", D("1.7.2020"), years, 12'000, D("1.7.2024"), {{"PlanInternalNo", plan}, {"Term", years}, {"SumAssured", 1'20'000}});
        const auto maturity = [] { return PresentedTo(1).Lines.at(0).FullMaturityAmount.ToDouble(); };
        // The same day as the maturity in the illustration, but reckoned by PaidOn, which knows
        // nothing of the offer.
        const auto announced = [&] { return PaidOn(policy, D("1.7.2020").addYears(years))->ToDouble(); };
        const double before = maturity();
        EXPECT_NEAR(maturity() / announced(), 1, 0.02) << plan;
        Deposit(policy, D("3.6.2024"), 0, {{"DepositType", "T"}, {"OtherAmount", 50'000}});
        // Of a top-up of 50'000 at least 45'000 must show at maturity where the plan takes one.
        // Elsewhere the deposit must at least take nothing away.
        EXPECT_GE(maturity(), before + (plans::FindPlan(plan)->traits.topUp ? 45'000 : 0)) << plan;
        EXPECT_NEAR(maturity() / announced(), 1, 0.02) << plan << ", topped up";
        Convert(policy, D("1.7.2024"), other);
        EXPECT_NEAR(maturity() / announced(), 1, 0.02) << plan << ", for less from now on";
        ledger::spdPolicyProposal(*db, policy);
    }
}

// They are in force for some time after the grace. Plan 181 buys all its units at the beginning, plan 194 covers the premiums to come, and plan 806
// covers no more than its fund. Units on record lack a premium in its grace, too.
TEST_P(PreviousFund, HoldsNoUnpaidPremiums)
{
    // Plan, first unpaid premium, and units on record. The last case is the one with units, and
    // its premium has been due for a shorter time than the others.
    const std::tuple<int, QDate, int> cases[] = {
        {181, D("9.2.2024"), 0}, {191, D("9.2.2024"), 0}, {194, D("9.2.2024"), 0}, {806, D("9.2.2024"), 0}, {194, D("1.6.2024"), 5'000}};
    for (const auto& [plan, unpaid, units] : cases) {
        const Values more{{"PlanInternalNo", plan}, {"Term", 15}, {"SumAssured", 4'00'000}, {"FundInternalNo", 2}, {"Unit", units}};
        // Begun five years before the first unpaid premium, so five premiums are paid and the
        // running year is Years[5].
        const int policy = Policy("Y", unpaid.addYears(-5), 15, 40'000, unpaid, more);
        const illustration::Illustration figures = PresentedTo(1);
        // Looked up by its key, since the policies of the earlier cases aren't deleted here and
        // stand among the lines.
        const auto line = std::ranges::find(figures.Lines, policy, &illustration::LineRow::Key);
        EXPECT_NEAR(line->Years.at(5).NormalRiskCover.ToDouble(), Worth::Of(policy, Today()).RiskCover()->ToDouble(), 2)
            << "plan " << plan << ", units " << units;
    }
}

// Also pensions that have vested, whose premiums have stopped, or whose fund is held for an annuity, with or without units on record.
TEST_P(PreviousFund, IsWorthWhatTheFamilysPapersSay)
{
    sample::LoadTariffOfEveryPlan(*db);
    plans::ForgetTariff();
    TodayIs(D("20.12.2024"));
    // Where the first unpaid premium lies after today, the policy is paid up to date; the others
    // have stopped or reached their term. Only the last case has a top-up, so the rest leave it at
    // 0.
    const struct {
        int plan, units;
        const char *begun, *unpaid;
        bool inCash;
        int toppedUp = 0;
    } cases[] = {
        {172, 5'000, "9.2.2006", "9.2.2021", false}, {803, 5'000, "9.2.2006", "9.2.2008", false}, {803, 0, "9.2.2020", "9.2.2021", false},
        {803, 5'000, "9.2.2013", "9.2.2018", true},  {188, 0, "9.2.2020", "9.8.2020", false},     {805, 5'000, "9.2.2020", "9.2.2023", false},
        {811, 5'000, "9.2.2013", "9.2.2025", false}, {802, 5'000, "9.2.2013", "9.2.2025", false}, {191, 0, "9.2.2018", "9.2.2025", false, 50'000}};
    for (const auto& c : cases) {
        SCOPED_TRACE(QString("plan %1 from %2, units %3").arg(c.plan).arg(c.begun).arg(c.units).toStdString());
        const int policy = Policy(
            "H", D(c.begun), 15, 10'000, D(c.unpaid),
            {{"PlanInternalNo", c.plan}, {"Term", 15}, {"SumAssured", 2'00'000}, {"AnnuityMode", "Y"}, {"Unit", c.units}, {"CashOption", c.inCash}});
        if (c.toppedUp) Deposit(policy, D("9.8.2024"), 0, {{"DepositType", "T"}, {"OtherAmount", c.toppedUp}});
        const family::PolicyDetail papers = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy})).at(0);
        const illustration::Illustration figures = PresentedTo(1);
        ASSERT_EQ(figures.Lines.size(), 2u);
        const illustration::LineRow& line = figures.Lines[0];
        // The papers tell either an annuity or an amount at maturity, and a missing one counts as
        // 0, so the larger is the one that applies.
        const double paid = std::max(papers.annuity.value_or(0), papers.maturityAmount.value_or(0)).ToDouble();
        EXPECT_NEAR(line.FullMaturityAmount.ToDouble(), paid, paid / 100);
        for (const illustration::LineYear& year : line.Years)
            if (year.Age < 100) {
                // No year may pay more than the papers say, so neither an annuity nor the maturity
                // is counted twice in one row.
                EXPECT_LE(year.LicReturn.ToDouble(), paid * 1.01) << year.Year;
            }
        const int now = WholeYears(line.DOC, Today());
        const illustration::LineYear& year = line.Years.at(size_t(now));
        EXPECT_NEAR(year.NormalRiskCover.ToDouble(), papers.riskCover->ToDouble(), 2);
        // Comes before the next line can leave the loop, so that each case finds the holder
        // without the policy before it. The papers were read earlier and are still used below.
        ledger::spdPolicyProposal(*db, policy);
        // The next year's value is compared only where the premiums are still being paid.
        if (D(c.unpaid) < Today()) continue;
        const double later =
            papers.policy.On(line.DOC.addYears(now + 2)).SurrenderValue()->ToDouble() - 10'000;    // The premium of that day isn't paid.
        // A row shows the value at the end of its year. Begun on 9.2.2013, the policy stands in
        // year 11, and row 12 is compared with the value on 9.2.2026, less the premium due that
        // same day.
        EXPECT_NEAR(line.Years.at(size_t(now) + 1).SurrenderValue.ToDouble(), later, later / 50);
    }
}

// The fund grows on from its units by 8 % a year, but for the charges on it.
TEST_P(PreviousFund, ThatIsTwiceAsLargeMaturesForTwiceAsMuch)
{
    // Deletes its policy before it returns, so both calls see one policy each, which differ in
    // nothing but their units.
    const auto maturityWith = [&](int units) {
        const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2025"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Unit", units}});
        const illustration::LineRow line = PresentedTo(1).Lines.at(0);
        // Row 20 is the one after the twenty years of the term, and the maturity is paid there.
        EXPECT_EQ(line.Years[20].LicReturn, line.FullMaturityAmount);
        ledger::spdPolicyProposal(*db, policy);
        return std::pair(line.FullMaturityAmount, line.NAV);
    };
    const auto [few, price] = maturityWith(50'000);
    // Ten years remain until 15.6.2034, and 1.08 to the tenth is about 2.16, so each unit should
    // bring a little over twice its price.
    const double grown = 50'000 * price.ToDouble() * std::pow(1.08, 10);
    // Both funds get the same premiums from now on. The difference leaves them out and shows the
    // growth of the additional 50'000 units alone.
    EXPECT_NEAR((maturityWith(1'00'000).first - few).ToDouble(), grown, grown * 0.1);
}

TEST_P(PreviousFund, ThatIsPaidForGrowsFromToday)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("9.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    // A single premium, so there is no date of an unpaid one.
    const int policy = Policy("P", D("15.6.2014"), 1, 1'00'000, {}, {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Unit", 8'000}, {"Term", 20}});
    EXPECT_NEAR(PresentedTo(1).Lines.at(0).FullMaturityAmount.ToDouble() / PaidOn(policy, D("15.6.2034"))->ToDouble(), 1, 0.02);
}

// Its units aren't on record, but they are there.
TEST_P(PreviousFund, IsPresentedWhileItsLapsedPolicyIsWorthSomething)
{
    for (const int plan : {181, 188}) {
        const int policy = Policy("Y", D("9.2.2018"), 15, 40'000, D("9.2.2020"), {{"PlanInternalNo", plan}, {"Term", 15}, {"SumAssured", 4'00'000}});
        const illustration::Illustration figures = PresentedTo(1);
        ASSERT_EQ(figures.Lines.size(), 2u) << plan << ' ' << qPrintable(Standing(policy));
        // Fifteen years after the commencement, though only the premiums of the first two years
        // were paid.
        EXPECT_NEAR(figures.Lines[0].FullMaturityAmount.ToDouble() / PaidOn(policy, D("9.2.2033"))->ToDouble(), 1, 0.02) << plan;
        ledger::spdPolicyProposal(*db, policy);
    }
}

TEST_P(PreviousFund, EarnsLessOncePremiumsHaveStopped)
{
    // Five yearly premiums are paid and none since 15.6.2019, while the fund runs on until
    // 15.6.2029. The illustration has to reckon with the stop as PaidOn does.
    const int policy = Policy("Y", D("15.6.2014"), 15, 30'000, D("15.6.2019"), {{"PlanInternalNo", 806}, {"Unit", 8'000}, {"Term", 15}});
    EXPECT_NEAR(PresentedTo(1).Lines.at(0).FullMaturityAmount.ToDouble() / PaidOn(policy, D("15.6.2029"))->ToDouble(), 1, 0.02);
}

// Plan 902 has no term. The premium of the coming anniversary is added to what the home page says.
TEST_P(PreviousFund, WithoutATermCoversItsHolder)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 902}, {"FundInternalNo", 2}, {"Date", D("9.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy =
        Policy("Y", D("15.6.2014"), 31, 24'000, D("15.6.2024"), {{"PlanInternalNo", 902}, {"FundInternalNo", 2}, {"Unit", 8'000}, {"Term", 0}});
    // The cover of the day, before the premium of 15.6.2024, whereas the row compared below begins
    // on that date.
    const double today = Worth::Of(policy, Today()).RiskCover().value_or(0).ToDouble();
    EXPECT_GT(today, 1'00'000);
    // Half a premium as the middle and 13'000 either way: the row may lie between 1'000 less and
    // 25'000 more than today, which has room for the whole premium of 24'000.
    EXPECT_NEAR(PresentedTo(1).Lines.at(0).Years.at(10).NormalRiskCover.ToDouble(), today + 12'000, 13'000);
}

// What is left of the policy year in which a fund stands earns its share, too: two days more or less make no difference.
TEST_P(PreviousFund, LosesNoPartOfAYear)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("5.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("8.6.2014"), 20, 24'000, D("8.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Unit", 12'000}});
    // Sets the clock before it asks, so that both figures are those of that day.
    const auto matures = [&](const char* today) {
        TodayIs(D(today));
        return std::pair(PaidOn(policy, D("8.6.2034"))->ToDouble(), PresentedTo(1).Lines.at(0).FullMaturityAmount.ToDouble());
    };
    // Two days before the anniversary. The other days are two days and three months after it, and
    // are measured against these figures.
    const auto [announced, shown] = matures("6.6.2024");
    for (const char* day : {"10.6.2024", "8.9.2024"}) {
        EXPECT_NEAR(matures(day).first / announced, 1, 0.01) << day;
        EXPECT_NEAR(matures(day).second / shown, 1, 0.01) << day;
    }
}

TEST_P(PreviousFund, IsNoneThatHasComeOfTheOfferItself)
{
    // Plan, term and sum are those of the offer in PresentedTo, so a policy bought today can be
    // the offer itself, already sold.
    const Values sold{{"PlanInternalNo", 814}, {"Term", 12}, {"SumAssured", 1'00'000}};
    const auto lines = [] { return PresentedTo(1).Lines.size(); };
    // Medical tests go by the sum of both.
    const auto cover = [] { return PresentedTo(1, {.MedicalReport = true}).MedicalReport.at(0).SUC; };
    // Taken while there is no policy yet, so it is the cover of the offer alone.
    const Money offered = cover();
    Policy("Y", Today().addDays(-1), 12, 9'000, Today().addYears(1), sold);
    EXPECT_EQ(lines(), 2u) << "bought before";
    // The first policy bought today is taken for the offer and adds no line, so two remain with
    // the one of yesterday. The second can't be the offer again and makes three.
    for (const size_t count : {2u, 3u}) {
        Policy("Y", Today(), 12, 9'000, Today().addYears(1), sold);
        EXPECT_EQ(lines(), count) << "An offer is sold once.";
        EXPECT_EQ(cover(), offered * int(count));
    }
}

// Where a plan ends at a certain age, its term is longer for a younger holder.
TEST_P(PreviousFund, IsNoneThatWasProposedAfterTheOfferAndDatedBack)
{
    const int proposal = db->GetNextId("InsuranceTransaction");
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", proposal}, {"Type", "PRO"}, {"No", "1"}, {"Date", Today()}});
    Put(*db, "Proposal", {{"ProposalInternalNo", proposal}});
    // Moves the one proposal to the given day and ties it to the given policy, then counts the
    // lines.
    const auto proposedOn = [&](QDate day, int policy) {
        db->Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = :proposal", {{"day", day}, {"proposal", proposal}});
        db->Run("update Proposal set PolicyPropInternalNo = :policy", {{"policy", policy}});
        return PresentedTo(1).Lines.size();
    };
    for (const int younger : {0, 1}) {
        const QDate begun = Today().addDays(-1).addYears(-younger);
        // Dated back by a year, the policy runs for 13 years instead of 12, and so ends on the
        // same day as the other. The offer must be recognised although the terms differ.
        const int years = 12 + younger, policy = Policy("Y", begun, years, 9'000, begun.addYears(younger + 1),
                                                        {{"PlanInternalNo", 814}, {"Term", years}, {"SumAssured", 1'00'000}});
        // The commencement is the same in both checks; only the day of the proposal decides.
        // Proposed yesterday it is an earlier policy, proposed today it has come of the offer.
        EXPECT_EQ(proposedOn(Today().addDays(-1), policy), 2u) << younger << ": bought before";
        EXPECT_EQ(proposedOn(Today(), policy), 1u) << younger;
        // The proposal is used for the next policy, too, and lets go of this one before it is
        // deleted.
        db->Run("update Proposal set PolicyPropInternalNo = null");
        ledger::spdPolicyProposal(*db, policy);
    }
}

// The next premium will be for half of it.
TEST_P(PreviousFund, CountsForMedicalTestsWithWhatItCoversToday)
{
    // The policy is three months old, so its next premium and the conversion are still nine months
    // ahead.
    const QDate begun = Today().addMonths(-3), next = begun.addYears(1);
    const int policy = Policy("Y", begun, 20, 9'000, next, {{"PlanInternalNo", 814}, {"Term", 20}, {"SumAssured", 2'00'000}});
    const auto cover = [] { return PresentedTo(1, {.MedicalReport = true}).MedicalReport.at(0).SUC; };
    const Money before = cover();
    Convert(policy, next, {{"SumAssured", 1'00'000}, {"Premium", 4'500}});
    // The conversion is entered but not yet in effect, so the full sum still counts.
    EXPECT_EQ(cover(), before);
    // From here on it is the day of the conversion, and the reduced premium is paid on it.
    const ClockAt later(next);
    Deposit(policy, next, 1, {{"PremiumAmount", 4'500}});
    EXPECT_LT(cover(), before);
}

TEST_P(PreviousFund, WhosePremiumsHaveStoppedGainsNothingByADisability)
{
    const illustration::Options options{.DisabilityPeriod = 2, .Disability = true};
    // The first has its next premium still to come and can be spared some; the second has paid
    // nothing for three years, so the disability has nothing to show.
    for (const auto& [unpaid, gains] : {std::pair("15.6.2024", true), {"15.6.2021", false}}) {
        const int policy =
            Policy("Y", D("15.6.2014"), 20, 5'000, D(unpaid), {{"PlanInternalNo", 833}, {"AccidentAmount", 1'00'000}, {"SumAssured", 1'00'000}});
        EXPECT_EQ(!PresentedTo(1, options).Disability.empty(), gains) << unpaid;
        ledger::spdPolicyProposal(*db, policy);
    }
}

// What it cost and covered before a conversion is over, whatever comes later.
TEST_P(PreviousFund, ADisabilityToComeChangesNoEarlierYear)
{
    const Values accident{{"PlanInternalNo", 833}, {"AccidentAmount", 1'00'000}, {"SumAssured", 1'00'000}};
    const int policy = Policy("Y", D("15.6.2014"), 20, 5'000, D("15.6.2024"), accident);
    Convert(policy, D("15.6.2021"), {{"SumAssured", 50'000}, {"AccidentAmount", 50'000}, {"Premium", 2'500}});
    const illustration::Illustration figures = PresentedTo(1, {.DisabilityPeriod = 2, .Disability = true});
    // The rows are compared by index, which has a meaning only if both tables begin and end alike.
    ASSERT_EQ(figures.Disability.size(), figures.Years.size());
    // Rows 0 to 10 lie on both sides of the conversion, which takes effect in row 7.
    for (size_t year = 0; year < 11; ++year) {
        EXPECT_EQ(figures.Disability[year].AnnualPremium, figures.Years[year].AnnualPremium) << year;
        EXPECT_EQ(figures.Disability[year].NormalRiskCover, figures.Years[year].NormalRiskCover) << year;
    }
}

// Its years are those of the terms that held: before and after a second premium, a conversion, and a single premium for the rest.
TEST_P(PreviousFund, ShowsAPolicyAsItWasInEachYear)
{
    // Each case gives what is entered with the policy, what a conversion changes, and the yearly
    // premiums expected. The second premium starts on 15.6.2018, in year 4. A half-yearly premium
    // of 2'600 makes 5'200 a year, and a single one of 40'000 shows in year 10 and leaves 0 from
    // year 11.
    const struct {
        Values more, changes;
        std::vector<std::pair<int, int>> premiums;    // from that year on
    } cases[] = {{{{"Premium2", 7'000}, {"Premium2DOC", D("15.6.2018")}}, {}, {{0, 5'000}, {4, 7'000}, {19, 7'000}}},
                 {{}, {{"SumAssured", 50'000}, {"Premium", 2'000}}, {{0, 5'000}, {9, 5'000}, {10, 2'000}, {19, 2'000}}},
                 {{}, {{"Mode", "H"}, {"Premium", 2'600}}, {{0, 5'000}, {9, 5'000}, {10, 5'200}}},
                 {{}, {{"Mode", "P"}, {"Premium", 40'000}}, {{0, 5'000}, {9, 5'000}, {10, 40'000}, {11, 0}}},
                 {{}, {{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", 10}}, {{0, 5'000}, {9, 5'000}, {10, 40'000}, {11, 0}}}};
    for (const auto& c : cases) {
        const int policy = Policy("Y", D("15.6.2014"), 20, 5'000, D("15.6.2024"), c.more);
        // Ten years after the commencement, so year 9 is the last on the old terms and year 10 the
        // first on the new.
        if (!c.changes.empty()) Convert(policy, D("15.6.2024"), c.changes);
        const illustration::Illustration figures = PresentedTo(1);
        const illustration::LineRow& line = figures.Lines.at(0);
        ASSERT_EQ(line.Key, policy);
        for (const auto& [year, premium] : c.premiums) EXPECT_EQ(line.Years.at(size_t(year)).ActualAnnualPremium, premium) << policy << ' ' << year;
        // Also where the sum is halved in the year after, as year 9 was still covered by the old
        // one.
        EXPECT_GE(line.Years.at(9).NormalRiskCover, 1'00'000);
        const QDate later = line.DOC.addYears(15);
        // Year 15 lies behind the conversion, so the loan is that of the new terms. A policy
        // without a loan counts as 0.
        EXPECT_EQ(line.Years.at(15).TotalLoanAvailable, Worth::Of(policy, later).Loan().value_or(0)) << policy;
        ledger::spdPolicyProposal(*db, policy);
    }
}

TEST_P(PreviousFund, MaturesOnTheTermsOfAConversionAhead)
{
    const int policy = Policy("M", D("1.8.2014"), 20, 400, D("1.7.2024"));
    // The new term counts from the commencement: 16 years from 1.8.2014 end on 1.8.2030, not in
    // 2034 as before.
    Convert(policy, D("1.8.2024"), {{"Mode", "Y"}, {"Term", 16}, {"PremiumPayingTerm", 16}, {"Premium", 5'000}});
    const illustration::LineRow presented = PresentedTo(1).Lines.at(0);
    const PolicyDetail held = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy})).at(0);
    EXPECT_EQ(std::pair(presented.MaturityDate(), held.maturityDate), std::pair(D("1.8.2030"), D("1.8.2030")));
    EXPECT_EQ(RoundAmount(presented.FullMaturityAmount), RoundAmount(held.maturityAmount.value_or(0)));
    // Two amounts of zero would agree as well, so the maturity must also be a real sum.
    EXPECT_GT(presented.FullMaturityAmount, 1'00'000);
}

// What falls due before a conversion is a part of the sum that held then, for the family and for whoever announces it.
TEST_P(PreviousFund, ASurvivalBenefitIsThatOfItsDay)
{
    const int policy = Policy("Y", D("15.6.2010"), 20, 5'000, D("15.6.2026"), {{"PlanInternalNo", 75}});
    // Reads the policy anew each time: first the survival benefits in the papers, then what is
    // announced for 15.6.2025.
    const auto told = [&] {
        const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy}));
        return std::pair(details.at(0).survivalAmount, PaidOn(policy, D("15.6.2025")));
    };
    const auto before = told();
    EXPECT_EQ(before.second, 20'000);
    // Takes effect a year after the benefit asked for, so neither figure may change although the
    // sum assured does.
    Convert(policy, D("15.6.2026"), {{"SumAssured", 50'000}, {"Premium", 2'500}});
    EXPECT_EQ(told(), before);
}

TEST_P(PreviousFund, AClaimedBenefitCountsAsItWasPaidWheneverItsChequeCame)
{
    const int policy = Policy("Y", D("15.6.2010"), 20, 5'000, D("15.6.2026"), {{"PlanInternalNo", 75}});
    const auto benefits = [&] {
        const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy}));
        return std::pair(details.at(0).survivalAmount, details.at(0).policy.PaysOn(D("15.6.2015")));
    };
    EXPECT_EQ(benefits(), std::pair(Figure(60'000), Figure(20'000)));
    // The cheque came on 2.7.2015 for the benefit due on 15.6.2015. It replaces the 20'000 of that
    // day by the 19'000 paid, and the total falls from 60'000 to 59'000.
    Enter("Maturity", "CLA", D("2.7.2015"), {{"PolicyPropInternalNo", policy}, {"MaturityType", "SB"}, {"Amount", 19'000}});
    EXPECT_EQ(benefits(), std::pair(Figure(59'000), Figure(19'000)));
}

TEST_P(PreviousFund, ASinglePremiumForTheRestIsDueNextWhateverThePayingTerm)
{
    // A paying term of 1 year would have ended long before the conversion, and one of 20 runs on
    // after it; the single premium is due on the day of the conversion in both cases.
    for (const int years : {1, 20}) {
        const int policy = Policy("Y", D("15.6.2014"), 20, 5'000, D("15.6.2024"));
        Convert(policy, D("15.6.2024"), {{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", years}});
        const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, policy}));
        EXPECT_EQ(details.at(0).nextDue, D("15.6.2024")) << years;
    }
}
