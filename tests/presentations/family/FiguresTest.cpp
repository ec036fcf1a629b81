/*
 * Tests what a family is told about its policies: values, covers, premiums due, payments and
 * yearly cash flow. Most tests store policies with Add and read them through ReadPolicies and
 * BuildPolicyDetail, whose results feed the builders of returns, dues, covers and summaries. A
 * detail doesn't follow later changes in the tables, so it is read again after each. Dates and
 * ages rest on a today of 26 December 2026. Several tests hold the figures against presentations,
 * registers, letters and the calculator. The last two hand dues and returns straight to
 * BuildCashFlow.
 */
#include "fixtures/EveryPlan.h"
#include "illustration/Steps.h"
#include "platform/data/Show.h"
#include "presentations/family/FamilyBook.h"
#include "presentations/family/GlancePages.h"
#include "quotations/calculator/Calculator.h"
#include "reports/Settings.h"
#include "reports/common/Worth.h"
#include "reports/policies/Reports.h"
#include "worth/PaidToHeirs.h"

using namespace family;

namespace {
// Gives each return as day, kind, age and amount, for example "15/06/2021 Survival Benefit 35
// 20000". A maturity stands without its amount, as does a return whose amount can't be told, and
// trimmed() removes the blank left at the end. The age 0 means that none is told.
QStringList ReturnsOf(int policy, const ReturnOptions& options = {})
{
    const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
    QStringList rows;
    for (const Return& row : BuildReturns(policies, BuildPolicyDetail(policies), options).rows)
        rows << QString("%1 %2 %3 %4")
                    .arg(FormatDate(row.date), row.type)
                    .arg(row.age)
                    .arg(row.type == "Maturity" || !row.amount ? "" : row.amount->ToText())
                    .trimmed();
    return rows;
}
}

class Figures : public FamilyBook {
protected:
    // Compares what the family's papers and a presentation with previous policies say that a policy pays in each year, and deletes it. Returns the
    // day of its first payment.
    QDate PaysLikeInAPresentation(int policy)
    {
        // Both maps go by the day of payment. Several returns of one day are added up in "told",
        // as the presentation has a single sum for each year of a policy.
        std::map<QDate, double> told, shown;
        for (const auto& line : illustration::Illustrate(illustration::StoredPolicies(client, false), {}).Lines)
            for (const auto& year : line.Years)
                if (year.LicReturn > 0) shown[year.Date] = year.LicReturn.ToDouble();
        const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
        for (const Return& row : BuildReturns(policies, BuildPolicyDetail(policies)).rows)
            if (row.amount)
                told[row.date] += row.amount->ToDouble();
            else
                shown.erase(row.date);    // It lacks a rate for this client's age. A presentation goes on without.
        // It may pay a pension for one year more.
        if (!told.empty() && policies[0].IsAnnuity()) std::erase_if(shown, [&](const auto& year) { return year.first > told.rbegin()->first; });
        // Compared before the loop, because shown[date] adds a day that is missing there. Such a
        // day then also fails below, as an amount of 0.
        EXPECT_EQ(told.size(), shown.size());
        for (const auto& [date, amount] : told) {
            EXPECT_NEAR(amount, shown[date], 2) << FormatDate(date).toStdString();
            // Ends with the first wrong year, or one error would be reported again for each year
            // after it.
            if (std::abs(amount - shown[date]) > 2) break;
        }
        // The presentation takes in all policies of the client, so one that stayed would mix its
        // payments with those of the next policy compared.
        for (const char* table : {"PremiumDue", "PolicyProposal"}) db->Run(QString("delete from ") + table);
        // The empty day tells that the policy paid nothing. Callers count the valid ones, to
        // notice when hardly anything was compared.
        return told.empty() ? QDate() : told.begin()->first;
    }
};
BOTH_ENGINES(Figures);

TEST_P(Figures, OnlyLivePoliciesAreListedAndAMembersIncludeHisJointOnes)
{
    // Of the policies added here four are live: these two, the wife's own, and the one for life,
    // which goes on covering after its maturity was paid. Those surrendered, matured in 2020 or
    // ended by a death must be missing.
    const int running = Add({}), joint = Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}}});
    Add({.holder = wife});
    Add({.status = "S"});
    Add({.doc = {2000, 1, 1}, .status = "M", .fup = {}});
    AddMember(15, "Suresh Patil", {1950, 1, 1});
    AddClaim(Add({.holder = 15}), "DT", {2026, 1, 1}, 1);
    const int coveredForLife = Add({.plan = 149, .doc = {2005, 1, 1}, .status = "M", .fup = {}});
    AddClaim(coveredForLife, "MA", {2025, 1, 1}, 5'90'000);

    std::vector<int> listed;
    for (const PolicyDetail& detail : Details({Selection::Member, client})) listed.push_back(detail.policy.key);
    // The one begun in 2005 comes first, though it was added last.
    EXPECT_EQ(listed, (std::vector{coveredForLife, running, joint}));

    // Four policies make five rows, since the joint one gets a second row for the client. The sums
    // still have to add up to 4 × 1,00,000.
    std::vector<PolicyDetail> details = Details();
    AddJointHolderRows(details);
    ASSERT_EQ(details.size(), 5u);
    EXPECT_EQ(details[2].holder, "Ramesh Patil");
    EXPECT_TRUE(details[2].isJointRow);
    const std::vector<HolderSummary> holders = BuildPolicySummary(details);
    EXPECT_EQ(holders[0].sumAssured + holders[1].sumAssured, 4'00'000) << "the joint policy counts once";

    // With a family as its second argument the summary lists members without a policy, too. The
    // "(2)" that tells namesakes apart isn't shown.
    AddMember(13, "Asha Patil (2)", {2015, 1, 1});
    EXPECT_EQ(BuildPolicySummary(details, 1).back().holder, "Asha Patil");

    AddMember(14, "Ramesh Patil", {2012, 1, 1});
    Add({.holder = 14});
    // Rows go by name here: a second Ramesh Patil with a policy of his own adds no row.
    EXPECT_EQ(BuildPolicySummary(Details()).size(), holders.size()) << "the grandson bears the name, and shares the row";
}

TEST_P(Figures, AnAssumedBirthDateIsNotShown)
{
    Add({});
    Add({.holder = wife});
    const std::vector<HolderSummary> known = BuildPolicySummary(Details(), 1);
    // Moves every birth date to the assumed one. The figures and the order of the holders must
    // still use it, though the summary leaves the date empty.
    db->Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null");
    const std::vector<HolderSummary> assumed = BuildPolicySummary(Details(), 1);
    ASSERT_EQ(assumed.size(), known.size());
    for (size_t i = 0; i < known.size(); ++i) {
        EXPECT_TRUE(known[i].birthDate.isValid() && !assumed[i].birthDate.isValid());
        EXPECT_EQ(assumed[i].holder, known[i].holder) << "the eldest first, as before";
        EXPECT_EQ(assumed[i].maturityAmount, known[i].maturityAmount);
    }
}

// Some imports bring neither a birth date nor an age.
TEST_P(Figures, AnUnknownAgeHidesOnlyWhatGoesByIt)
{
    // The benefits of the first policy follow from its term, so they are listed with the age 0.
    // The other two run to an age: with no birth date their end isn't known, and nothing may be
    // listed for them.
    const int moneyBack = Add({.plan = 75, .doc = {2016, 6, 15}}), whole = Add({.plan = 2, .doc = {2022, 3, 1}, .term = 0, .ppt = 45}),
              pension = Add({.plan = 147, .doc = {2014, 6, 15}, .term = 10, .ppt = 10, .status = "M", .fup = {}, .more = {{"Annuity", 1'000}}});
    db->Run("update Member set BirthDate = null");
    EXPECT_EQ(ReturnsOf(moneyBack).join(", "), "15/06/2021 Survival Benefit 0 20000, 15/06/2026 Survival Benefit 0 20000, "
                                               "15/06/2031 Survival Benefit 0 20000, 15/06/2036 Maturity 0");
    for (const YearCover& year : BuildRiskCover({DetailOf(moneyBack)})) EXPECT_FALSE(year.age);
    EXPECT_EQ(ReturnsOf(whole) + ReturnsOf(pension), QStringList()) << "not up to the age of 100";
    EXPECT_FALSE(DetailOf(whole).maturityDate.isValid());
    // Two years at most, for there is no end up to which the cover could be listed.
    EXPECT_LE(BuildRiskCover({DetailOf(whole)}).size(), 2u);
    for (const YearCover& year : BuildRiskCover({DetailOf(Add({.plan = 149, .doc = {2016, 6, 15}}))}))
        EXPECT_EQ(year.accident, year.normal) << "for life, which may have ended by " << year.date.year();
}

TEST_P(Figures, PremiumsFollowAChangeAndEndWithTheLastOne)
{
    // Twelve half-yearly premiums lie between June 2021 and the unpaid one of June 2027. Eight
    // fall before 15 June 2025 and cost 5,000, the other four cost 4,000: 56,000 in all. A year
    // costs twice the premium now in force.
    const PolicyDetail changed = DetailOf(Add({.mode = "H", .more = {{"Premium2", 4'000}, {"Premium2DOC", QDate(2025, 6, 15)}}}));
    EXPECT_EQ(changed.instalment, 4'000);
    EXPECT_EQ(changed.annualPremium, 8'000);
    EXPECT_EQ(changed.premiumPaid, 8 * 5'000 + 4 * 4'000);
    // SellOn takes the terms that held before the given day. The premiums already paid are
    // therefore counted with the second premium of 4,500 named here: 40,000 + 18,000.
    SellOn(*db, changed.policy.key, {{"Premium2", 4'500}}, {2027, 6, 15});
    EXPECT_EQ(DetailOf(changed.policy.key).premiumPaid, 8 * 5'000 + 4 * 4'500) << "what the conversion changed was the second premium";

    // The paying term of ten years ended with the premium of June 2020, so no yearly cost is left.
    const PolicyDetail reduced = DetailOf(Add({.doc = {2011, 6, 15}, .ppt = 10, .status = "R", .fup = {2018, 6, 15}}));
    EXPECT_EQ(reduced.annualPremium, 0) << "nobody pays it after its paying term";

    // One policy has paid five premiums, 25,000, the other its single one of 5,000. The second
    // keeps the status of a running policy, so the figures can't go by the status alone.
    for (const Held& paidUp : {Held{.ppt = 5, .status = "F", .fup = {}}, Held{.plan = 817, .ppt = 1, .mode = "P", .fup = {}}}) {
        const PolicyDetail detail = DetailOf(Add(paidUp));
        EXPECT_EQ(detail.annualPremium, 0);
        EXPECT_EQ(detail.premiumPaid, paidUp.ppt * 5'000);
        EXPECT_FALSE(detail.nextDue.isValid());
    }
}

TEST_P(Figures, TheMaturityGoesByTheStatus)
{
    const Money full = *DetailOf(Add({.plan = 14})).maturityAmount;
    EXPECT_GE(full, 1'00'000);
    // One premium was paid, too few for any value.
    EXPECT_EQ(DetailOf(Add({.plan = 14, .status = "L", .fup = {2022, 6, 15}})).maturityAmount, 0);
    // Premiums of 2021 to 2024 are paid. Four twentieths of 1,00,000 are 20,000, the least that
    // the reduced policy may bring.
    const Money reduced = *DetailOf(Add({.plan = 14, .status = "R", .fup = {2025, 6, 15}})).maturityAmount;
    EXPECT_TRUE(reduced >= 20'000 && reduced < full / 2) << "four premiums of twenty: " << reduced.ToDouble();
    EXPECT_EQ(DetailOf(Add({.plan = 2, .term = 0, .ppt = 45})).maturityDate, QDate(2086, 6, 15)) << "a whole life from the age of 35";
}

// Plan 830 is worth something after two years already, though the policy counts as lapsed.
TEST_P(Figures, ALapsedPolicyMaturesForWhatItIsWorth)
{
    // Paid are the premiums of 2021 and 2022. The maturity must be more than nothing and also be
    // the first return listed.
    const PolicyDetail detail = DetailOf(Add({.plan = 830, .term = 16, .ppt = 9, .status = "L", .fup = {2023, 6, 15}}));
    EXPECT_GT(detail.maturityAmount, 0);
    EXPECT_EQ(BuildReturns({detail.policy}, {detail}).rows.at(0).amount, detail.maturityAmount);
}

// The tariff of a new book has no rates of these plans.
TEST_P(Figures, AChildsPolicyThatLapsedEarlyCoversNothing)
{
    // Makes the holder a child of three when the policies begin.
    db->Run("update Member set BirthDate = '2016-06-12' where MemberInternalNo = :child", {{"child", client}});
    for (const int plan : {101, 102, 109, 113, 159})
        for (const int paid : {1, 2}) {
            const PolicyDetail detail =
                DetailOf(Add({.plan = plan, .doc = {2019, 6, 15}, .term = 25, .ppt = 15, .status = "L", .fup = {2019 + paid, 6, 15}}));
            // Asks whether the figures are known, not how high they are. A figure that needed a
            // missing rate would be empty, but after one or two premiums these need none.
            EXPECT_TRUE(detail.riskCover && detail.accidentCover && detail.vestedBonus) << plan << ", paid for " << paid;
        }
}

// Plan 109 pays its sum with the last premium, plan 152 a tenth of it every fifth year for life.
TEST_P(Figures, WhatAPolicyPaysBeforeItsEndIsListedWhateverItsTerm)
{
    // The benefit falls on the anniversary that ends the paying term: 5 December 2023 for 12
    // years, 2028 for 17. Three words of the row are compared, its day and its kind.
    for (const int ppt : {12, 17})
        EXPECT_EQ(ReturnsOf(Add({.plan = 109, .doc = {2011, 12, 5}, .term = 48, .ppt = ppt, .fup = {2027, 12, 5}})).value(0).section(' ', 0, 2),
                  QString("05/12/%1 Survival Benefit").arg(2011 + ppt));
    // The benefits come in the years 5, 10 and so on, without the one in which the policy ends: 5
    // to 35 for a term of 40 makes 7. The term 0 means for life, here 75 years up to the age of
    // 100, so 5 to 70 makes 14.
    for (const auto& [term, benefits] : {std::pair(0, 14), {40, 7}, {55, 10}, {70, 13}}) {
        const int policy = Add({.plan = 152, .doc = {2011, 12, 5}, .term = term, .ppt = 20, .fup = {2027, 12, 5}});
        EXPECT_EQ(ReturnsOf(policy).filter("Survival Benefit").size(), benefits) << term;
        EXPECT_EQ(DetailOf(policy).survivalAmount, 10'000 * benefits) << term;
    }
    // The amount of each benefit is 8,000, and the detail has to count as many of them as the list
    // of returns does. A policy begun on 29 February could lose one where its anniversary is cut
    // to the 28th.
    const int leap = Add({.plan = 845, .doc = {2016, 2, 29}, .term = 69, .ppt = 15, .fup = {2027, 2, 28}});
    EXPECT_EQ(DetailOf(leap).survivalAmount, 8'000 * int(ReturnsOf(leap).filter("Survival Benefit").size())) << "also that of 29 February 2084";
}

TEST_P(Figures, TheRegisterNamesTheSameMaturity)
{
    for (const Held& held :
         {Held{.plan = 165, .status = "R", .fup = {2026, 6, 15}}, Held{.plan = 75, .status = "R", .fup = {2025, 6, 15}}, Held{.plan = 814}}) {
        const int policy = Add(held);
        // With such an uneven sum the reduced amounts don't come out round, so any difference in
        // rounding between register and detail would show.
        db->Run("update PolicyProposal set SumAssured = 104167");
        const print::Report report = Make(reports::MaturityRegister(), {{"from", Today()}, {"to", Today().addYears(30)}});
        EXPECT_EQ(Printed(report.body.at(0), "Amount Receivable").value(0),
                  print::ShownText(reports::Shown(DetailOf(policy).maturityAmount).value, "#,0.00"))
            << held.plan;
        // The register is read in its first row, so just one policy may be stored at a time.
        db->Run("delete from PolicyProposal");
    }
}

TEST_P(Figures, APolicyThatMaturesTodayIsStillToBePaid)
{
    // Twenty years before today and a day earlier than that. Both have the status of a running
    // policy, so the day alone decides.
    const int today = Add({.doc = {2006, 12, 26}, .fup = {}}), yesterday = Add({.doc = {2006, 12, 25}, .fup = {}});
    EXPECT_EQ(DetailOf(today).maturityDate, QDate(2026, 12, 26));
    // Leaving out the past must keep a maturity of today.
    EXPECT_EQ(ReturnsOf(today, {.past = false}), QStringList{"26/12/2026 Maturity 41"});
    EXPECT_TRUE(Details({Selection::Policy, yesterday}).empty());
}

TEST_P(Figures, ADetailNamesItsBranchAndATaxThatTheClientPays)
{
    const int policy = Add({});
    EXPECT_EQ(DetailOf(policy).policy.branchNo, "962") << "the policy names none, so it is that of its agency";
    // 5,000 with a tax of 4.5 % makes 5,225. For a client who pays no tax the figure is 0, not the
    // bare premium.
    EXPECT_EQ(DetailOf(policy).firstWithTax, 5'225) << "the tax of 2021";
    db->Run("update Client set IsServiceTaxApplicable = 0");
    EXPECT_EQ(DetailOf(policy).firstWithTax, 0);
}

TEST_P(Figures, OnlyARunningLoanCounts)
{
    const int policy = Add({});
    Put(*db, "Loan", {{"LoanInternalNo", AddHeader("LON", {2025, 1, 1})}, {"PolicyPropInternalNo", policy}, {"Amount", 9'000}});
    EXPECT_EQ(DetailOf(policy).loanTaken, 9'000);
    // A loan counts until an interest payment is entered as the one that closed it.
    db->Run("update Loan set InterestPaymentInternalNo = 1");
    EXPECT_EQ(DetailOf(policy).loanTaken, 0);
}

TEST_P(Figures, AMoneyBackPolicyReturnsItsBenefitsUntilItEnds)
{
    const Held moneyBack{.plan = 75, .doc = {2016, 6, 15}};
    // A fifth of the sum after 5, 10 and 15 years, and the maturity after 20. Two of the benefits
    // lie before today, so leaving out the past drops the first two rows.
    const QStringList all{"15/06/2021 Survival Benefit 35 20000", "15/06/2026 Survival Benefit 40 20000", "15/06/2031 Survival Benefit 45 20000",
                          "15/06/2036 Maturity 50"};
    const int policy = Add(moneyBack);
    EXPECT_EQ(ReturnsOf(policy), all);
    EXPECT_EQ(DetailOf(policy).survivalAmount, 60'000);
    EXPECT_EQ(ReturnsOf(policy, {.past = false}), all.mid(2));

    // A claim replaces the computed amount of its benefit and adds no row: 35,000 + 20,000 +
    // 20,000 makes 75,000.
    AddClaim(policy, "SB", {2021, 6, 15}, 35'000);
    EXPECT_EQ(ReturnsOf(policy)[0], "15/06/2021 Survival Benefit 35 35000") << "what was paid, when the sum assured was another";
    EXPECT_EQ(DetailOf(policy).survivalAmount, 75'000);
    db->Run("delete from Maturity");
    // This claim belongs to none of the benefits, so it gets a row of its own between them, and
    // all that follows stays.
    AddClaim(policy, "PD", {2024, 1, 10}, 31'000);
    EXPECT_EQ(ReturnsOf(policy), all.mid(0, 1) + QStringList("10/01/2024 Permanent Disability 38 31000") + all.mid(1)) << "it goes on";
    db->Run("delete from Maturity");

    // After a surrender nothing more is paid. The benefit of 2021 stays, for it came before.
    db->Run("update PolicyProposal set PolicyStatus = 'S'");
    AddClaim(policy, "SU", {2024, 1, 10}, 31'000);
    EXPECT_EQ(ReturnsOf(policy), (QStringList{all[0], "10/01/2024 Surrender 38 31000"}));
    EXPECT_EQ(ReturnsOf(Add({.plan = 2, .doc = {2022, 3, 1}, .term = 0, .ppt = 45})), QStringList{"01/03/2086 Maturity 100"})
        << "he was 36 at his nearest birthday";
}

TEST_P(Figures, WhoStoppedPayingGetsNoLaterBenefits)
{
    // Two premiums were paid. No benefit is listed, not even that of 2021, which came after the
    // policy had stopped.
    const int lapsed = Add({.plan = 75, .doc = {2016, 6, 15}, .status = "L", .fup = {2018, 6, 15}});
    EXPECT_EQ(DetailOf(lapsed).survivalAmount, 0);
    EXPECT_EQ(ReturnsOf(lapsed), QStringList());

    // Paid for five years, and unpaid for less than one.
    const Held reduced{.plan = 14, .doc = {2012, 3, 12}, .status = "R", .fup = {2026, 3, 12}};
    // The same policy with the status of one that has just missed a premium. Both must promise the
    // same maturity, since nothing more is paid on either.
    Held lately = reduced;
    lately.status = "E";
    const PolicyDetail later = DetailOf(Add(reduced)), early = DetailOf(Add(lately)), running = DetailOf(Add({.plan = 14, .doc = {2012, 3, 12}}));
    EXPECT_EQ(early.maturityAmount, later.maturityAmount);
    const std::vector<YearCover> covers = BuildRiskCover({early}), covered = BuildRiskCover({running});
    ASSERT_EQ(covers.size(), covered.size());
    // Fourteen of twenty premiums are paid, a share of 0.7. The fifth year listed must therefore
    // show less than three quarters of the cover that the running policy has.
    EXPECT_LT(covers[4].normal, *covered[4].normal * 3 / 4);
}

TEST_P(Figures, ASettledMaturityShowsWhatWasPaid)
{
    // Has the amount of the last return, which ReturnsOf leaves out for a maturity.
    const auto lastOf = [](int policy) {
        const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
        const std::vector<Return> rows = BuildReturns(policies, BuildPolicyDetail(policies)).rows;
        return rows.empty() ? QString() : FormatDate(rows.back().date) + ' ' + rows.back().type + ' ' + rows.back().amount->ToText();
    };
    for (const int plan : {75, 147}) {
        // It matured on 26 August 2024 and was paid a week later. The day and the amount of the
        // claim count, not the computed ones.
        const int policy = Add({.plan = plan, .doc = {2004, 8, 26}, .status = "M", .fup = {}});
        AddClaim(policy, "MA", {2024, 9, 2}, 5'90'000);
        EXPECT_EQ(lastOf(policy), "02/09/2024 Maturity 590000") << plan;
    }
    // The sum is paid once more when the holder has outlived his cover.
    const int policy = Add({.plan = 149, .doc = {2004, 8, 26}, .status = "M", .fup = {}});
    AddClaim(policy, "MA", {2024, 9, 2}, 5'90'000);
    const std::vector<PolicyDetail> details = Details({Selection::Policy, policy});
    ASSERT_EQ(details.size(), 1u);
    // The sum was paid at the end of the term, so none is left to mature, but the cover for life
    // goes on at the full sum.
    EXPECT_EQ(details[0].riskCover, Figure(details[0].sumAssured));
    EXPECT_EQ(details[0].maturityAmount, Figure(0));
    EXPECT_TRUE(ReturnsOf(policy).value(0).startsWith("02/09/2024 Maturity")) << qPrintable(ReturnsOf(policy).join('|'));
}

// Nobody is told the age of a holder who has died.
TEST_P(Figures, TheHeirsAreToldWhatIsStillPaid)
{
    const int policy = Add({.plan = 833, .status = "C"});
    AddClaim(policy, "DT", {2026, 9, 1}, 3'000);
    const QStringList told = ReturnsOf(policy);
    // One row for the death, fourteen for the benefits of 2027 to 2040, and one for the maturity
    // of 2041.
    ASSERT_EQ(told.size(), 16);
    EXPECT_EQ(told.mid(0, 2), QStringList({"01/09/2026 Normal Death 40 3000", "15/06/2027 Survival Benefit 0 10000"}));
    EXPECT_EQ(told.back(), "15/06/2041 Maturity 0");
    EXPECT_TRUE(Details({Selection::Policy, policy}).empty()) << "it covers nobody, and has no other value";
    // The two claims take the place of their computed rows, so there are still 16. The benefit was
    // paid in July, yet it keeps the day on which it fell due.
    AddClaim(policy, "SB", {2028, 7, 1}, 9'000);
    AddClaim(policy, "MA", {2041, 6, 15}, 1'20'000);
    EXPECT_EQ(ReturnsOf(policy)[2], "15/06/2028 Survival Benefit 0 9000");
    EXPECT_EQ(ReturnsOf(policy).size(), 16);

    // The premiums of the months between the death and its cheque weren't paid any more.
    const int monthly = Add({.plan = 833, .mode = "M", .status = "C", .fup = {2026, 6, 15}});
    AddClaim(monthly, "DT", {2026, 9, 1}, 3'000);
    EXPECT_EQ(ReturnsOf(monthly).value(1), "15/06/2027 Survival Benefit 0 10000");

    // Sure for 20 years from June 2014, the pension goes on until June 2034. After the death in
    // June 2026 that leaves eight yearly rows, each of 12 × 1,000, and the row of the death itself
    // makes nine.
    const int sureFor20 = 145, pension = AddPension({2014, 6, 15}, sureFor20, "M", 1'000, "C");
    AddClaim(pension, "DT", {2026, 6, 20}, 1'000);
    const QStringList sure = ReturnsOf(pension);
    ASSERT_EQ(sure.size(), 9);
    EXPECT_EQ(sure[1], "15/07/2026 Pension 0 12000");
    // Turns the pension into one bought by a fund. The annuity on record still counts, and
    // removing the charges from the tariff must not change it either.
    db->Run("update PolicyProposal set PlanInternalNo = 172, Term = 2 where PolicyPropInternalNo = :key", {{"key", pension}});
    EXPECT_EQ(ReturnsOf(pension).value(1), "15/07/2026 Pension 0 12000") << "its fund has bought the pension";
    db->Run("delete from Mortality where PlanInternalNo = 172");
    plans::ForgetTariff();
    EXPECT_EQ(ReturnsOf(pension).value(1), "15/07/2026 Pension 0 12000") << "whatever charges of the fund are missing";
}

// Another policy tells of his death. The maturity that fell due before it is still his.
TEST_P(Figures, WhoDiesAfterAMaturityHasNoPensionNorCoverToCome)
{
    sample::LoadTariffOfEveryPlan(*db);
    const int pension = Add({.plan = 818, .doc = {2014, 6, 15}, .term = 10, .ppt = 10, .status = "M", .fup = {}, .more = {{"AnnuityMode", "Y"}}}),
              covered = Add({.plan = 149, .doc = {2004, 8, 26}, .status = "M", .fup = {}});
    // Names both options, so the lists hold everything that either policy has paid or will pay.
    const ReturnOptions all{.past = true, .annuities = true};
    EXPECT_GT(ReturnsOf(pension, all).size(), 30);
    EXPECT_EQ(ReturnsOf(covered, all).size(), 2);
    // The death is entered on a third policy. It reaches the other two because they have the same
    // holder.
    AddClaim(Add({.status = "C"}), "DT", {2026, 9, 1}, 3'000);
    EXPECT_EQ(ReturnsOf(pension, all), QStringList());
    EXPECT_EQ(ReturnsOf(covered, all), QStringList("26/08/2024 Maturity 38"));
    EXPECT_EQ(DetailOf(pension).annuity, Figure(0));
    // The maturity of 2024 fell due in his lifetime, so the amount stays, while the pension that
    // would have followed is 0.
    EXPECT_GT(DetailOf(covered).maturityAmount.value_or(0), 1'00'000);
    EXPECT_GT(DetailOf(covered).riskCover.value_or(0), 0) << "They have still to claim it.";
    EXPECT_TRUE(BuildRiskCover(Details()).empty());
}

// He died with all premiums paid. Those that have fallen due since leave the heirs what he had.
TEST_P(Figures, APolicyLeftToClaimDoesNotLapse)
{
    // Paid for 2024 and 2025 and unpaid since June 2026: too little for any value, hence no cover.
    const int young = Add({.doc = {2024, 6, 15}, .status = "L", .fup = {2026, 6, 15}});
    EXPECT_EQ(DetailOf(young).riskCover, Figure(0));
    // He died six weeks before the premium of June fell due. The policy was in force that day, and
    // this decides.
    AddClaim(Add({.status = "C"}), "DT", {2026, 5, 1}, 3'000);
    // The status is stored, so it has to be worked out again before the detail can show the policy
    // as running.
    ledger::SetStatus(*db);
    EXPECT_GE(DetailOf(young).riskCover.value_or(0), 1'00'000);
    EXPECT_EQ(DetailOf(young).policy.status, "I");
    EXPECT_FALSE(DetailOf(young).nextDue.isValid()) << "The heirs pay no premiums.";
    EXPECT_FALSE(DetailOf(young).lastPremiumDate.isValid());
}

// Nothing tells that he died before the premium of September fell due.
TEST_P(Figures, ADeathRevivesNoPolicyThatHasLapsed)
{
    const int lapsed = Add({.doc = {2024, 9, 1}, .status = "L", .fup = {2026, 9, 1}});
    // The death comes after the missed premium of 1 September, so the policy had lapsed already
    // and stays so.
    AddClaim(Add({.status = "C"}), "DT", {2026, 12, 20}, 3'000);
    EXPECT_EQ(DetailOf(lapsed).policy.status, "L");
    EXPECT_EQ(DetailOf(lapsed).riskCover, Figure(0));
}

// Premiums end with the first death, and whoever is left gets the whole maturity.
TEST_P(Figures, ACouplesPolicyLeftToClaimIsNotReduced)
{
    for (const int died : {client, wife}) {
        const int policy = Add({.plan = 89, .doc = {2013, 1, 10}, .fup = {2026, 1, 10}, .more = {{"JointHolderInternalNo", wife}}});
        // Reads the values on the day of the death, the measure for all that follows. The clock is
        // set back as the lambda ends.
        const PolicyDetail before = [&] {
            const ClockAt death(QDate(2025, 12, 20));
            return DetailOf(policy);
        }();
        // Three weeks before the premium of 10 January 2026, so all that was due had been paid.
        AddClaim(Add({.status = "C", .holder = died}), "DT", {2025, 12, 20}, 3'000);
        // Far enough apart for the policy to be reduced and then to run out of its time for
        // revival, if the missing premiums counted.
        for (const QDate day : {QDate(2026, 12, 26), QDate(2028, 6, 1)}) {
            const ClockAt later(day);
            ledger::SetStatus(*db);
            const PolicyDetail detail = DetailOf(policy);
            EXPECT_EQ(detail.policy.status, "I");
            EXPECT_FALSE(detail.nextDue.isValid());
            EXPECT_EQ(detail.riskCover, before.riskCover);
            EXPECT_EQ(detail.maturityAmount, before.maturityAmount);
            // The list of returns must promise the same maturity as the detail.
            EXPECT_EQ(PaidOn(policy, detail.maturityDate), before.maturityAmount);
            std::vector<PolicyDetail> both = Details({Selection::Policy, policy});
            AddJointHolderRows(both);
            // A joint row for the one who died would tell of a cover that has ended.
            for (const PolicyDetail& row : both) EXPECT_FALSE(row.isJointRow && row.holderKey == died);
            EXPECT_FALSE(BuildRiskCover(both).empty());
            for (const YearCover& year : BuildRiskCover(both)) EXPECT_NE(year.holderKey, died) << "who is covered no more";
        }
        // Or the husband's death would still stand in the second round, in which the wife dies.
        db->Run("delete from Maturity");
    }
}

// The accident benefit ends at an age that he hasn't reached.
TEST_P(Figures, TheAccidentCoverOfAPolicyLeftToClaimStays)
{
    const int policy = Add({.plan = 149, .more = {{"AccidentAmount", 1'00'000}}});
    AddClaim(Add({.status = "C"}), "DT", {2026, 12, 20}, 3'000);
    // At least the cover for any death and the accident sum of 1,00,000 on top of it.
    const Figure then = DetailOf(policy).accidentCover;
    EXPECT_GE(then.value_or(0), 1'00'000 + DetailOf(policy).riskCover.value_or(0));
    // By then he would have passed the age at which the benefit ends. What the heirs may claim was
    // settled by his death, so the figure must not move.
    const ClockAt later(QDate(2060, 1, 1));
    EXPECT_EQ(DetailOf(policy).accidentCover, then);
}

TEST_P(Figures, OfACoupleTheOneIsNamedWhoHasDied)
{
    const int policy = Add({.plan = 89, .status = "C", .more = {{"JointHolderInternalNo", wife}}});
    // The wife dies in September and her husband in October.
    for (const int died : {wife, client}) AddClaim(policy, "DT", {2026, died == wife ? 9 : 10, 1}, 3'000);
    // Keys rise with each claim, so the lowest belongs to the wife's. The other claim names nobody
    // and therefore counts for the holder of the policy.
    db->Run("update Maturity set DiedInternalNo = :wife where MaturityInternalNo = (select min(MaturityInternalNo) from Maturity)", {{"wife", wife}});
    const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
    QStringList told;
    // Returns that come from claims need no details, so an empty list is enough.
    for (const Return& row : BuildReturns(policies, {}).rows) told << row.holder + ' ' + QString::number(row.age);
    EXPECT_EQ(told, QStringList({"Sunita Patil 39", "Ramesh Patil 40"}));
}

TEST_P(Figures, AFundForBothCoversTheHusbandAfterTheWifesSumWasPaid)
{
    const int policy = Add({.plan = 197, .more = {{"FundInternalNo", 1}}});
    AddClaim(policy, "DT", {2026, 9, 1}, 1'00'000);
    for (const int died : {wife, client}) {
        // The same claim is first the wife's death and then the husband's. Her death pays a sum
        // and the policy stays; his ends it.
        db->Run("update Maturity set DiedInternalNo = :died", {{"died", died}});
        // The change was made by SQL, past AddClaim, so what follows from the claim has to be
        // renewed here.
        FollowClaims(*db);
        EXPECT_EQ(Details().size(), died == wife ? 1u : 0u);
        EXPECT_EQ(BuildRiskCover(Details()).empty(), died == client);
    }
}

TEST_P(Figures, AFundGrowsFromTheUnitsThatThePolicyHas)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", QDate(2026, 12, 25)}, {"NAV", 35}});
    const int policy = Add({.plan = 802,
                            .doc = {2013, 2, 18},
                            .term = 15,
                            .ppt = 15,
                            .mode = "H",
                            .fup = {2027, 2, 18},
                            .more = {{"FundInternalNo", 2}, {"Unit", 92'370.406}, {"AnnualReturn", 8}}});
    // Add stores a fixed sum and premium, so the real ones are set afterwards.
    db->Run("update PolicyProposal set Premium = 49500, SumAssured = 1600000");
    const PolicyDetail detail = DetailOf(policy);
    // The value is units times the latest price: 92,370.406 × 35, about 32,32,964. With two
    // premiums of 49,500 and a year's growth of 8 %, the maturity comes to about 35,98,521. The
    // allowance of 2 % covers the growth over the exact months.
    const double today = 92'370.406 * 35;
    EXPECT_NEAR(detail.surrenderValue->ToDouble(), today, 1);
    // It matures in fourteen months, after two more premiums.
    EXPECT_NEAR(detail.maturityAmount->ToDouble(), (today + 2 * 49'500) * 1.08, today * 0.02);
    const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
    EXPECT_EQ(BuildReturns(policies, {detail}).rows.back().amount, detail.maturityAmount);

    // A policy without units still has a value. The maturity may then not be below what a
    // surrender brings today.
    db->Run("update PolicyProposal set Unit = 0");
    EXPECT_GE(DetailOf(policy).maturityAmount, *DetailOf(policy).surrenderValue) << "without units, the account is worked out from its beginning";
}

// Twenty premiums, of which four are paid.
TEST_P(Figures, AFundThatHasLostValueStillGetsItsPremiums)
{
    const QDate begun{2023, 6, 26};
    // Premiums of 2023 to 2026 are paid, sixteen are still to come.
    const int policy = Add({.plan = 802, .doc = begun, .fup = {2027, 6, 26}, .more = {{"FundInternalNo", 2}, {"Unit", 7'500}}});
    db->Run("update PolicyProposal set Premium = 20000, SumAssured = 420000");
    std::vector<Money> amounts;
    // The price went from 10 to 10.1 or to 9. The return found from these prices is then applied
    // to the policy.
    for (const double price : {10.1, 9.0}) {
        db->Run("delete from InsurancePlanNAV");
        for (const auto& [day, nav] : {std::pair{begun, 10.0}, {Today(), price}})
            Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", day}, {"NAV", nav}});
        // Comes after the prices are stored, so that each round works with its own.
        plans::ForgetTariff();
        std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
        UseFundValues(policies, BuildPlanNAVReturn({Selection::Policy, policy}));
        const PolicyDetail detail = BuildPolicyDetail(policies).at(0);
        // Three ways to the same figure: the detail, the list of returns and the presentation.
        EXPECT_EQ(detail.maturityAmount, PaidOn(policy, detail.maturityDate));
        EXPECT_EQ(detail.maturityAmount, illustration::Illustrate(illustration::StoredPolicies(client, false), {}).Lines.at(0).FullMaturityAmount);
        amounts.push_back(detail.maturityAmount.value_or(0));
    }
    // The fallen fund has lost about a tenth against the other on what was paid so far. Carried on
    // as a yearly loss, that would eat up the sixteen later premiums as well.
    EXPECT_GT(amounts[1], Percent(amounts[0], 90));
}

// The first price is on record or isn't, and the fund has risen or fallen in its first month.
TEST_P(Figures, AFundsFirstWeeksAreNotTakenForAYear)
{
    const QDate begun = Today().addDays(-30);
    for (const int units : {0, 1'900}) {
        const int policy = Add({.plan = 802, .doc = begun, .fup = begun.addYears(1), .more = {{"FundInternalNo", 2}, {"Unit", units}}});
        db->Run("update PolicyProposal set Premium = 20000, SumAssured = 420000");
        // Collects six estimates, before and after the fund's return is applied, for each of three
        // first prices. A set keeps equal ones once, so a size of 1 means that they all agree.
        std::set<Money> told;
        // The 0 stands for a first day without a price; no row is stored for it.
        for (const double first : {0.0, 9.94, 10.5}) {
            db->Run("delete from InsurancePlanNAV");
            for (const auto& [day, nav] : {std::pair{begun, first}, {Today(), 10.0}})
                if (nav > 0) Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", day}, {"NAV", nav}});
            plans::ForgetTariff();
            std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
            told.insert(BuildPolicyDetail(policies).at(0).maturityAmount.value_or(0));
            UseFundValues(policies, BuildPlanNAVReturn({Selection::Policy, policy}));
            told.insert(BuildPolicyDetail(policies).at(0).maturityAmount.value_or(0));
        }
        EXPECT_EQ(told.size(), 1u) << units;
        // More than the twenty premiums of 20,000 that are paid in.
        EXPECT_GT(*told.begin(), 20 * 20'000) << units;
    }
}

TEST_P(Figures, AFundThatHasStoppedGrewPremiumByPremium)
{
    sample::LoadTariffOfEveryPlan(*db);
    // Twelve premiums were paid, from 2014 to 2025, and they have bought the 50,000 units bit by
    // bit.
    Add({.plan = 180, .doc = {2014, 7, 5}, .status = "R", .fup = {2026, 7, 5}, .more = {{"Unit", 50'000}, {"FundInternalNo", 2}}});
    db->Run("update PolicyProposal set Premium = 40000, SumAssured = 400000");
    const auto years = illustration::Illustrate(illustration::StoredPolicies(client, false), {}).Lines.at(0).Years;
    // Four premiums make 1,60,000, and the limit allows 40 % of growth, 2,24,000. With all the
    // units counted from the beginning, the fourth year would be far above that.
    EXPECT_LT(years[3].SurrenderValue, 4 * 40'000 * 1.4) << "it has its units by and by";
    EXPECT_GT(years[12].SurrenderValue, 10 * 50'000);
}

TEST_P(Figures, AFundThatHasMaturedPaysThePriceOfThatDay)
{
    const QDate end{2026, 3, 10};
    // One price from shortly before the maturity and a higher one from yesterday.
    for (const auto& [day, nav] : {std::pair{end.addDays(-9), 30}, {Today().addDays(-1), 35}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", day}, {"NAV", nav}});
    const int policy = Add(
        {.plan = 802, .doc = end.addYears(-13), .term = 13, .ppt = 13, .status = "M", .fup = {}, .more = {{"FundInternalNo", 2}, {"Unit", 1'000}}});
    // The last price up to the day of maturity counts: 1,000 units at 30, not at 35. The register
    // must go by the same price.
    EXPECT_EQ(BuildReturns(ReadPolicies({Selection::Policy, policy}), {}).rows.at(0).amount, 30'000);
    const print::Report report = Make(reports::MaturityRegister(), {{"from", end}, {"to", end}});
    EXPECT_EQ(Printed(report.body.at(0), "Amount Receivable").value(0), "30,000.00");
}

// The tariff prices plan 814, but not plan 14.
TEST_P(Figures, WhatARiderCostsEarnsNoValue)
{
    calculator::Calculator calculator(*db);
    for (const int plan : {814, 14}) {
        SCOPED_TRACE(plan);
        // Without its rider the second policy costs 6,900 − 2,000 = 4,900, as much as the first.
        // All values must therefore be equal.
        const int plain = Add({.plan = plan}), withRider = Add({.plan = plan});
        db->Run("update PolicyProposal set Premium = 4900 where PolicyPropInternalNo = :policy", {{"policy", plain}});
        db->Run("update PolicyProposal set Premium = 6900 where PolicyPropInternalNo = :policy", {{"policy", withRider}});
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", withRider},
             {"PolicyPropInternalNo", withRider},
             {"HolderInternalNo", client},
             {"RiderInternalNo", 1},
             {"Term", 20},
             {"PremiumPayingTerm", 20},
             {"SumAssured", 1'00'000},
             {"Premium", 2'000}});
        const PolicyDetail expected = DetailOf(plain);
        EXPECT_GT(*expected.surrenderValue, 5'000);
        EXPECT_GT(*expected.loanAvailable, 4'000);
        // Each policy is asked three times, through the family's detail, the calculator and the
        // printed letter, and each answer is held against that of the plain one.
        for (const int policy : {plain, withRider}) {
            const PolicyDetail detail = DetailOf(policy);
            EXPECT_EQ(*detail.surrenderValue, *expected.surrenderValue);
            EXPECT_EQ(*detail.loanAvailable, *expected.loanAvailable);
            calculator.ShowPolicy(policy);
            const Row page = calculator.Module(calculator.IndexOf("tsSurrenderValue")).Set().Current();
            EXPECT_EQ(page.Amount("SurrenderValue"), *expected.surrenderValue);
            EXPECT_EQ(page.Amount("LoanAvailable"), *expected.loanAvailable);
            const print::Report letter = Make(reports::SurrenderValueLetter(), {{"record", policy}});
            const QString value = print::ShownText(QVariant::fromValue(*expected.surrenderValue), {});
            EXPECT_EQ(After(letter.body, "Surrender Value :"), QStringList{value});
        }
    }
}

TEST_P(Figures, APensionIsListedYearByYearAlsoWhenItHasBegun)
{
    const Values pension{{"Annuity", 1'000}, {"AnnuityMode", "Q"}};
    // It vests in June 2046. Four instalments of 1,000 make one row, dated by the first of them
    // three months later. The forty rows run up to the age of 100.
    const int deferred = Add({.plan = 147, .doc = {2026, 6, 15}, .more = pension});
    const QStringList rows = ReturnsOf(deferred).filter("Pension");
    ASSERT_EQ(rows.size(), 40);
    EXPECT_EQ(rows[0], "15/09/2046 Pension 60 4000");
    EXPECT_TRUE(ReturnsOf(deferred, {.annuities = false}).filter("Pension").isEmpty());

    const int running = Add({.plan = 147, .doc = {2014, 6, 15}, .term = 10, .ppt = 10, .status = "M", .fup = {}, .more = pension});
    // The row that began on 15 September 2026 counts as past, although some of its instalments are
    // still to come. The list goes on with the next row.
    EXPECT_EQ(ReturnsOf(running, {.past = false}).value(0), "15/09/2027 Pension 41 4000");

    // The first one was paid on the 28th.
    const int sureFor20 = 145, sinceLeapDay = AddPension({2016, 2, 29}, sureFor20, "Y", 1'000);
    // The rows of 2017 to 2019 fall on the 28th. In the leap year the day must return to the 29th
    // instead of staying cut.
    EXPECT_TRUE(ReturnsOf(sinceLeapDay).value(3).startsWith("29/02/2020"));
    db->Run("update PolicyProposal set PolicyStatus = 'C' where PolicyPropInternalNo = :key", {{"key", sinceLeapDay}});
    AddClaim(sinceLeapDay, "DT", {2026, 9, 1}, 1'000);
    // Here the first row is the death and the second the payment of 2027.
    EXPECT_TRUE(ReturnsOf(sinceLeapDay).value(2).startsWith("29/02/2028")) << "to the heirs";
}

TEST_P(Figures, APensionTakenInCashIsPaidOnce)
{
    const Values pension{{"Annuity", 1'000}, {"AnnuityMode", "Y"}, {"AnnuityOptionInternalNo", 149}, {"CashOption", true}};
    for (const int plan : {147, 812}) {
        // With the cash option the whole price is paid when the pension would begin, so there is
        // one row and no pension after it.
        EXPECT_EQ(ReturnsOf(Add({.plan = plan, .more = pension})), QStringList{"15/06/2041 Maturity 55"}) << plan;
        const PolicyDetail begun =
            DetailOf(Add({.plan = plan, .doc = {2014, 6, 15}, .term = 10, .ppt = 10, .status = "M", .fup = {}, .more = pension}));
        EXPECT_GT(begun.maturityAmount, 0) << plan;
        // Vested in 2024 and paid out, so nothing is left that a death could bring.
        EXPECT_EQ(begun.riskCover, 0) << plan;
    }
}

// The claim tells of that part. A larger one was for all of it.
TEST_P(Figures, APensionOfWhichAPartWasTakenInCashIsPaidOn)
{
    // After 30,000 in cash the pension goes on: one row for the maturity and 62 for the years from
    // 38 to 100. The larger amount covers the whole price and leaves the maturity alone.
    for (const auto& [taken, rows] : {std::pair(30'000, 63), {1'40'000, 1}}) {
        const int sureFor20 = 145, policy = Add({.plan = 147,
                                                 .doc = {2014, 6, 15},
                                                 .term = 10,
                                                 .ppt = 10,
                                                 .status = "M",
                                                 .fup = {},
                                                 .more = {{"Annuity", 1'000}, {"AnnuityMode", "Q"}, {"AnnuityOptionInternalNo", sureFor20}}});
        AddClaim(policy, "MA", {2024, 6, 15}, taken);
        const QStringList told = ReturnsOf(policy);
        EXPECT_EQ(told.value(0), "15/06/2024 Maturity 38");
        EXPECT_EQ(told.size(), rows) << taken;
        // A presentation takes the policy in as long as something is still to come of it.
        EXPECT_EQ(illustration::StoredPolicies(client, false).size(), rows > 1 ? 1u : 0u) << "in a presentation with his earlier policies";
        EXPECT_EQ(Worth::Of(policy, Today()).RiskCover() == 0, rows == 1);
        // Worth is asked for a day, so what was taken in 2024 must not change the figures of
        // earlier days.
        EXPECT_GT(Worth::Of(policy, {2020, 6, 15}).RiskCover(), 0) << "before it vested";
        EXPECT_GT(Worth::Of(policy, {2024, 6, 15}).VestedBonus(), 0) << "a part of what was paid";
        // A death within the twenty sure years. The heirs get the rest of the pension, provided
        // that it wasn't all taken in cash.
        AddClaim(policy, "DT", {2026, 1, 10}, 0);
        ledger::SetStatus(*db);
        EXPECT_EQ(ReturnsOf(policy).filter("Pension").isEmpty(), rows == 1) << "to the heirs";
        db->Run("delete from Maturity");
        db->Run("delete from PolicyProposal");
    }
}

// Two thirds of the price are left to buy the annuity and to come back, also where the record holds the annuity of the whole or the
// policy was converted.
TEST_P(Figures, WhatWasTakenOfAPensionInCashBuysNone)
{
    sample::LoadTariffOfEveryPlan(*db);
    const int fund = plans::FindPlan(172)->GetDefaultFund();
    // The price of the day of vesting: 10,000 units at 20 make a fund of 2,00,000 for plan 172.
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 172}, {"FundInternalNo", fund}, {"Date", QDate(2024, 6, 15)}, {"NAV", 20}});
    for (const int plan : {147, 172, 812})
        for (const auto& [onRecord, isConverted] : {std::pair(0, false), {0, true}, {12'000, false}, {12'000, true}}) {
            SCOPED_TRACE(testing::Message() << "plan " << plan << ", annuity " << onRecord << (isConverted ? ", converted" : ""));
            Values pension{{"Annuity", onRecord}, {"AnnuityMode", "Y"}, {"AnnuityOptionInternalNo", 149}};
            if (plan == 172) pension.insert(pension.end(), {{"Unit", 10'000}, {"FundInternalNo", fund}});
            const int policy = Add({.plan = plan, .doc = {2004, 6, 15}, .status = "M", .fup = {}, .more = pension});
            // Changes nothing that the pension depends on, but it gives the policy an earlier
            // period, so its terms stand in two tables.
            if (isConverted) SellOn(*db, policy, {{"AccidentAmount", 1'000}}, {2010, 6, 15});
            const PolicyDetail whole = DetailOf(policy);
            const double price = whole.riskCover->ToDouble(), annuity = whole.annuity->ToDouble();
            // Takes a third of the price. The detail is read before and after, so the test needs
            // no amounts of its own.
            AddClaim(policy, "MA", {2024, 6, 15}, int(price / 3));
            const PolicyDetail rest = DetailOf(policy);
            EXPECT_NEAR(rest.riskCover->ToDouble(), price * 2 / 3, 2);
            const bool isOfRest = plan == 172 && onRecord;    // What a fund buys is known when it vests, and then without the cash.
            EXPECT_NEAR(rest.annuity->ToDouble(), isOfRest ? annuity : annuity * 2 / 3, 2);
            const auto shown = illustration::Illustrate(illustration::StoredPolicies(client, false), {});
            // This year lies beyond the term of twenty, so what it pays is the pension.
            EXPECT_EQ(shown.Lines.at(0).Years.at(21).LicReturn, *rest.annuity) << "in a presentation with his earlier policies";
            if (!onRecord) {    // The tariff tells that this is what the insurer pays for the rest.
                // Enters the annuity of the rest as if somebody had typed it. It must be taken as
                // it stands; a second cut would leave four ninths of the whole.
                for (const QString table : {"PolicyProposal", "PolicyPeriod"})
                    db->Run("update " + table + " set Annuity = :rest", {{"rest", QVariant::fromValue(*rest.annuity)}});
                EXPECT_EQ(*DetailOf(policy).annuity, *rest.annuity) << "typed once it is paid";
            }
            // Clears all that this round has stored, as the presentation reads every policy of the
            // client.
            db->Run("delete from PolicyPeriod");
            db->Run("delete from Maturity");
            db->Run("delete from PolicyProposal");
        }
}

// Its price has risen to five times as much since then.
TEST_P(Figures, AFundThatWasPaidInCashLeavesNoPension)
{
    const int plan = 191, fund = plans::FindPlan(plan)->GetDefaultFund();
    // At the price of 2019 the 10,000 units were worth 2,00,000, just what the claim paid. At that
    // of 2026 they would be worth 10,00,000, and the claim would look like a fifth of the fund.
    for (const auto& [day, price] : {std::pair(QDate(2019, 6, 15), 20), {QDate(2026, 6, 15), 100}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", fund}, {"Date", day}, {"NAV", price}});
    const int policy = Add({.plan = plan, .doc = {2009, 6, 15}, .term = 10, .ppt = 10, .status = "M", .fup = {}, .more = {{"Unit", 10'000}}});
    AddClaim(policy, "MA", {2019, 6, 15}, 2'00'000);
    EXPECT_EQ(ReturnsOf(policy), QStringList{"15/06/2019 Maturity 33"});
    EXPECT_TRUE(illustration::StoredPolicies(client, false).empty());
}

// Its premiums stopped after five years, and the fund of that time has bought it. What funds are expected to earn changes nothing any more.
TEST_P(Figures, APensionOfADiscontinuedFundHasOnePrice)
{
    const int policy = Add({.plan = 803, .doc = {2016, 6, 15}, .status = "R", .fup = {2021, 6, 15}, .more = {{"AnnuityMode", "Y"}}});
    db->Run("update PolicyProposal set SumAssured = 0");
    std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
    // Gives the policy another expected return. If the price of the pension still depended on it,
    // the cover, the sum and next year's cover would differ.
    policies[0].fundReturn = 3;
    const PolicyDetail pension = BuildPolicyDetail(policies).at(0);
    EXPECT_GT(pension.riskCover.value_or(0), 0);
    EXPECT_NEAR(pension.sumAssured.ToDouble(), pension.riskCover->ToDouble(), 1);
    EXPECT_EQ(BuildRiskCover({pension}).at(1).normal, pension.riskCover) << "next year";
}

// It was in force when it vested. One whose premiums stopped earlier pays its share in cash.
TEST_P(Figures, APensionIsPaidThoughItsLastPremiumWasMissed)
{
    const Values pension{{"Annuity", 1'000}, {"AnnuityMode", "Y"}, {"AnnuityOptionInternalNo", 149}};
    // Half-yearly for 15 years since June 2011, so the premium of December 2025 is the last. It
    // alone is missing when the pension vests in June 2026.
    Held missed{.plan = 812, .doc = {2011, 6, 15}, .term = 15, .ppt = 15, .mode = "H", .status = "R", .fup = {2025, 12, 15}, .more = pension};
    const int policy = Add(missed);
    EXPECT_EQ(ReturnsOf(policy).value(0), "15/06/2027 Pension 41 1000");
    EXPECT_GE(DetailOf(policy).riskCover, 1'00'000);
    // Now four premiums are missing. The policy was already reduced when it vested, so it has a
    // maturity and neither pension nor cover.
    missed.fup = {2024, 6, 15};
    const int reduced = Add(missed);
    EXPECT_EQ(ReturnsOf(reduced), QStringList{"15/06/2026 Maturity 40"});
    EXPECT_EQ(DetailOf(reduced).riskCover, 0);
    EXPECT_EQ(illustration::StoredPolicies(client, false).size(), 1u) << "Nothing more comes of the reduced one.";

    const int fund =
        Add({.plan = 803, .doc = {2017, 1, 5}, .term = 10, .ppt = 10, .mode = "E", .fup = {2026, 12, 5}, .more = {{"AnnuityMode", "Q"}}});
    ledger::SetStatus(*db);
    EXPECT_TRUE(ReturnsOf(fund).value(0).startsWith("05/04/2027 Pension"));
}

// In June of 2027 to 2034.
TEST_P(Figures, TheHeirsGetAPensionThatIsSureForYears)
{
    const int sureFor20 = 145, policy = AddPension({2014, 6, 15}, sureFor20, "Y", 10'000);
    // Eight payments of 10,000 are left of the twenty sure years.
    EXPECT_EQ(DetailOf(policy).riskCover, 80'000);
    AddMember(31, "Baba Patil", {1930, 1, 1});
    // Moves the pension to a man of 96. What is sure for twenty years must not be cut at the age
    // where his own pension would end.
    db->Run("update PolicyProposal set HolderInternalNo = 31, PlanInternalNo = 810, AnnuityOptionInternalNo = 154");
    EXPECT_EQ(DetailOf(policy).riskCover, 80'000) << "also once he would be older than 100, when this plan pays him no more";
}

// Half of it, as long as she may live.
TEST_P(Figures, AWidowGetsThePensionThatGoesOnForHer)
{
    const int halfToSpouse = 147, policy = AddPension({2014, 6, 15}, halfToSpouse, "M", 1'000, "C");
    AddClaim(policy, "DT", {2026, 6, 20}, 1);
    EXPECT_EQ(ReturnsOf(policy).size(), 1) << "nobody is known to be his wife";
    // Once the family relations are known, his wife can be found as the one who gets the rest of
    // the pension.
    db->Run("update Client set Relation = case when MemberInternalNo = :client then 'Self' else 'Wife' end", {{"client", client}});
    db->Run("update Member set Sex = 'F' where MemberInternalNo = :wife", {{"wife", int(wife)}});
    // The claim was entered before she was known as his wife, so what follows from it is worked
    // out again.
    FollowClaims(*db);
    const QStringList told = ReturnsOf(policy);
    // Half of 1,000 for twelve months makes 6,000. The last row has just the seven months from
    // July 2087 to January 2088, before she would be 100 on 1 February: 7 × 500.
    EXPECT_EQ(told.value(1), "15/07/2026 Pension 0 6000");
    EXPECT_EQ(told.back(), "15/07/2087 Pension 0 3500") << "until she would be 100";
    // This option also pays the price back, at the end of the widow's pension and not at the
    // husband's death.
    const int withPriceBack = 159, paidBack = AddPension({2014, 6, 15}, withPriceBack, "M", 1'000, "C");
    AddClaim(paidBack, "DT", {2026, 6, 20}, 1);
    EXPECT_EQ(ReturnsOf(paidBack).back(), "01/02/2088 Maturity 0");
    EXPECT_EQ(PaidToHeirs(paidBack).back().amount, 1'00'000);
    AddClaim(Add({.status = "C", .holder = wife}), "DT", {2026, 12, 1}, 1);
    // From July to November there were five payments of 500 before she died on 1 December. On that
    // day the price comes back on the other pension.
    EXPECT_EQ(ReturnsOf(policy).value(1), "15/07/2026 Pension 0 2500") << "until she has died, too";
    EXPECT_EQ(ReturnsOf(policy).size(), 2);
    EXPECT_EQ(ReturnsOf(paidBack).back(), "01/12/2026 Maturity 0");
}

// One that rises is suggested as it began, and one that a fund buys with the premiums to come.
TEST_P(Figures, ThePolicyDialogSuggestsThePensionThatTheFamilyIsTold)
{
    sample::LoadTariffOfEveryPlan(*db);
    const int rising = Add({.plan = 189, .doc = {2020, 6, 15}, .term = 0, .ppt = 1, .mode = "P", .status = "F", .fup = {}});
    const int linked = Add({.plan = 172, .more = {{"Unit", 2'000}, {"FundInternalNo", plans::FindPlan(172)->GetDefaultFund()}}});
    db->Run("update PolicyProposal set Premium = 100000, AnnuityMode = 'Y', AnnuityOptionInternalNo = 155 where PlanInternalNo = 189");
    db->Run("update PolicyProposal set AnnuityMode = 'Y', AnnuityOptionInternalNo = 141 where PlanInternalNo = 172");
    // The dialog works the suggestion out from the record that it shows, the detail from the
    // stored policy. Both must find the same annuity within 1.
    for (const int policy : {rising, linked}) {
        EntityModule module{*db, Policy()};
        module.FormShowRecord(policy);
        const Figure annuity = DetailOf(policy).annuity;
        EXPECT_GT(annuity, 0);
        EXPECT_NEAR(module.Set().Current().Amount("SuggestedAnnuity").ToDouble(), annuity.value_or(-1).ToDouble(), 1);
    }
}

// The insurer holds it until the policy has run for five years. Then it is paid out, or buys an annuity.
TEST_P(Figures, TheFundOfAStoppedPolicyIsPaidWhenAPresentationSays)
{
    sample::LoadTariffOfEveryPlan(*db);
    // All began on 5 July 2022, so the five years end in 2027. Plan 803 buys an annuity instead,
    // whose first yearly payment comes a year later, in 2028.
    for (const auto& [plan, paid] : {std::pair(802, 2027), {804, 2027}, {811, 2027}, {835, 2027}, {803, 2028}})
        for (const int unpaid : {2023, 2025})
            for (const int units : {0, 5'000}) {
                if (plan == 803 && (units || unpaid == 2023)) continue;
                SCOPED_TRACE(QString("%1, unpaid since %2, %3 units").arg(plan).arg(unpaid).arg(units).toStdString());
                const int policy =
                    Add({.plan = plan,
                         .doc = {2022, 7, 5},
                         .status = unpaid == 2023 ? "L" : "R",
                         .fup = {unpaid, 7, 5},
                         .more = {{"AnnuityMode", "Y"}, {"Unit", units}, {"FundInternalNo", plans::FindPlan(plan)->GetDefaultFund()}}});
                db->Run("update PolicyProposal set Premium = 40000, SumAssured = 400000");
                // Compares every payment and also the day of the first one, so a fund paid out too
                // early fails even if both sides agree.
                EXPECT_EQ(PaysLikeInAPresentation(policy), QDate(paid, 7, 5));
            }
}

TEST_P(Figures, AnIncomeForLifeEndsWithWhatIsPaidAt100)
{
    const QStringList income = ReturnsOf(Add({.plan = 178})).filter("Survival Benefit");
    // Each year from 2042 to 2086 has a row. The last one, at the age of 100, brings the whole sum
    // and is listed as a benefit, while the pension below ends with a maturity.
    ASSERT_EQ(income.size(), 45);
    EXPECT_EQ(income.first(), "15/06/2042 Survival Benefit 56 5500");
    EXPECT_EQ(income.last(), "15/06/2086 Survival Benefit 100 100000");
    const int pension =
        Add({.plan = 828, .term = 0, .ppt = 1, .mode = "P", .status = "F", .fup = {}, .more = {{"AnnuityMode", "Y"}, {"Annuity", 9'380}}});
    EXPECT_EQ(ReturnsOf(pension).last(), "15/06/2086 Maturity 100");
}

TEST_P(Figures, OnlyAPensionForSomeYearsHasAnEnd)
{
    const auto endOf = [&](int plan, int term, int option) {
        const std::vector<StoredPolicy> policies =
            ReadPolicies({Selection::Policy, Add({.plan = plan,
                                                  .term = term,
                                                  .ppt = 1,
                                                  .mode = "P",
                                                  .status = "F",
                                                  .fup = {},
                                                  .more = {{"AnnuityMode", "Y"}, {"Annuity", 9'000}, {"AnnuityOptionInternalNo", option}}})});
        return BuildReturns(policies, BuildPolicyDetail(policies)).annuities.at(0).to;
    };
    // Ten years from June 2021. An end that isn't known is an empty day.
    EXPECT_EQ(endOf(842, 10, 162), QDate(2031, 6, 15));
    EXPECT_EQ(endOf(189, 0, 151), QDate()) << "for life, and sure for 5 years";
}

TEST_P(Figures, APensionWithoutAnAnnuityOnRecordIsWhatItsSumBuys)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const int plan : {147, 818}) {
        SCOPED_TRACE(plan);
        const std::vector<StoredPolicy> policies =
            ReadPolicies({Selection::Policy,
                          Add({.plan = plan, .doc = {2012, 3, 10}, .term = 25, .ppt = 25, .fup = {2027, 3, 10}, .more = {{"AnnuityMode", "Y"}}})});
        const Returns returns = BuildReturns(policies, BuildPolicyDetail(policies));
        ASSERT_FALSE(returns.annuities.empty());
        // The first row is a full year of the pension, so it must equal the yearly amount stated
        // for the annuity.
        EXPECT_EQ(*returns.rows.at(0).amount, *returns.annuities[0].yearly);
        const auto shown = illustration::Illustrate(illustration::StoredPolicies(client, false), {});
        // The year after the term of 25, in which the first yearly pension is paid.
        EXPECT_EQ(*returns.rows[0].amount, shown.Lines.back().Years.at(26).LicReturn) << "as in a presentation with his earlier policies";
        db->Run("delete from PolicyProposal");
    }
}

// As it stands on the policy's paper or, without one, as the tariff has it. Some options rise each year.
TEST_P(Figures, APensionPaysInEveryYearWhatAPresentationSays)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate begun(2020, 6, 15);
    int compared = 0;
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        const std::vector<int> terms = plan->IsAnnuity() ? sample::TermsFor(*plan, begun, 40) : std::vector<int>();
        if (terms.empty()) continue;
        // One term for each plan, the middle one of those it offers, keeps the number of cases
        // within bounds.
        const std::vector<plans::BenefitArgs> proposals = sample::ProposalsFor(*plan, begun, 40, terms[terms.size() / 2]);
        const auto sold = std::ranges::find_if(proposals, [](const auto& p) { return p.Mode == "Y" || p.Mode == "P"; });
        if (sold == proposals.end()) continue;
        // The option of the sample proposal, and besides it those that rise, because their amount
        // differs from year to year.
        std::set<int> options{sold->AnnuityOptionInternalNo};
        for (const auto& [option, name] : plan->FillAnnuityOptionList(sold->MaturityAge))
            if (plans::Among(plan->traits.growing, option)) options.insert(option);
        enum Wish { ByTariff, OnPaper, Cash };
        for (const int option : options)
            for (const Wish wish : {ByTariff, OnPaper, Cash}) {
                // Plans that don't offer cash are left out of that case.
                if (wish == Cash && !plan->Row().CashOption) continue;
                SCOPED_TRACE(testing::Message() << "plan " << plan->traits.planNo << ", option " << option << ", case " << wish);
                const bool single = sold->Mode == "P";
                const int policy = Add({.plan = plan->traits.planNo,
                                        .doc = begun,
                                        .term = sold->Term,
                                        .ppt = sold->PremiumPayingTerm,
                                        .mode = sold->Mode,
                                        .status = single ? "F" : "I",
                                        .fup = single ? QDate() : QDate(2027, 6, 15),
                                        .more = {{"AnnuityMode", "Y"},
                                                 {"AnnuityOptionInternalNo", option},
                                                 {"Annuity", wish == OnPaper ? 20'000 : 0},
                                                 {"CashOption", wish == Cash}}});
                // Counts the policies that paid anything at all. Without the check at the end,
                // plans that are skipped or pay nothing could leave the test with hardly a case
                // and still passing.
                compared += PaysLikeInAPresentation(policy).isValid();
            }
    }
    EXPECT_GT(compared, 50);
}

TEST_P(Figures, APolicyPaysInEveryYearWhatAPresentationSays)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate begun(2023, 6, 15);
    int compared = 0;
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        if (plan->IsAnnuity() || plan->traits.switches.FMultiMember || plan->traits.planNo == 140) continue;    // Nobody knows the price of plan 140.
        std::vector<int> terms = sample::TermsFor(*plan, begun, 34);
        // Some plans pay a maturity just for certain terms, so the others are dropped before the
        // middle one is chosen.
        if (const auto& only = plan->traits.maturity.onlyTerms; !only.empty())
            std::erase_if(terms, [&](int term) { return !std::ranges::count(only, term); });
        if (terms.empty() || !terms.back()) continue;
        const std::vector<plans::BenefitArgs> proposals = sample::ProposalsFor(*plan, begun, 34, terms[terms.size() / 2]);
        const auto sold = std::ranges::find(proposals, QString("Y"), &plans::BenefitArgs::Mode);
        if (sold == proposals.end()) continue;
        SCOPED_TRACE(plan->traits.planNo);
        compared += PaysLikeInAPresentation(Add({.plan = plan->traits.planNo,
                                                 .doc = begun,
                                                 .term = sold->Term,
                                                 .ppt = sold->PremiumPayingTerm,
                                                 .more = {{"SurvivalBenefitOption", QVariant::fromValue(sold->SurvivalBenefitOption)}}}))
                        .isValid();
    }
    EXPECT_GT(compared, 60);
}

// Option 158 pays the price back on death, and to those who live to 100. Option 150 pays only the pension.
TEST_P(Figures, APensionThatHasBegunIsWorthItsPriceOrNothingMore)
{
    for (const auto& [option, mode, paysBack] :
         {std::tuple{150, "Y", false}, {158, "Y", true}, {158, "H", true}, {158, "Q", true}, {158, "M", true}}) {
        SCOPED_TRACE(option);
        const int policy = AddPension({2026, 2, 17}, option, mode, 400);
        const PolicyDetail detail = DetailOf(policy);
        EXPECT_EQ(detail.maturityAmount > 0, paysBack);
        EXPECT_EQ(detail.riskCover > 0, paysBack);
        EXPECT_EQ(detail.accidentCover, detail.riskCover);
        // The cover equals the price in every year before 100 and is 0 from then on, when the
        // price has been paid back. For option 150 it is 0 throughout.
        for (const YearCover& year : BuildRiskCover({detail})) EXPECT_EQ(year.normal, year.age < 100 ? *detail.riskCover : Money()) << *year.age;
        const QStringList end = ReturnsOf(policy).filter("Maturity");
        EXPECT_EQ(end, paysBack ? QStringList(FormatDate(detail.maturityDate) + " Maturity 100") : QStringList());
        // Without the pension rows the maturity is all that remains, or nothing.
        EXPECT_EQ(ReturnsOf(policy, {.annuities = false}), end);
    }
}

TEST_P(Figures, DuesRunFromThisFinancialYearAndFillItsCalendar)
{
    db->Run("update Client set IsServiceTaxApplicable = 0");
    // Keys count from 501 in the order of these calls, and the checks below rely on it. The first
    // policy pays 5,000 up to 2029 and 4,000 from 2030.
    Add({.more = {{"Premium2", 4'000}, {"Premium2DOC", QDate(2030, 6, 15)}}});
    Add({.doc = {2026, 5, 10}, .mode = "M", .fup = {2027, 1, 10}, .more = {{"Premium2", 4'000}, {"Premium2DOC", QDate(2027, 1, 10)}}});
    // The single premium of July 2026 falls into this financial year and is listed; that of July
    // 2025 is not.
    for (const int year : {2026, 2025}) Add({.plan = 817, .doc = {year, 7, 1}, .ppt = 1, .mode = "P", .status = "F", .fup = {}});
    Add({.ppt = 10, .status = "F"});
    // A due points to its detail, so the details are kept in a variable while due.detail is read.
    const std::vector<PolicyDetail> details = Details();
    const Premiums premiums = BuildPremiumDue(details);

    std::map<int, std::vector<PremiumDue>> dues;
    for (const PremiumDue& due : premiums.dues) dues[due.detail->policy.key].push_back(due);
    // The policies 501, 502 and 503. The last one added has paid all its premiums.
    ASSERT_EQ(dues.size(), 3u);
    EXPECT_EQ(dues[501].front().date, QDate(2026, 6, 15));
    EXPECT_EQ(dues[501].back().date, QDate(2040, 6, 15));
    EXPECT_EQ(dues[501][3].premium, 5'000);
    EXPECT_EQ(dues[501][4].premium, 4'000);
    EXPECT_EQ(dues[503].size(), 1u);
    ASSERT_EQ(premiums.calendar.size(), 2u);
    // Month 0 is April, so the premium of June stands at 2. Single premiums have no row in the
    // calendar.
    EXPECT_EQ(premiums.calendar[0].months[2], 5'000);
    EXPECT_EQ(premiums.calendar[0].Total(), 5'000);
    // The policy began in May 2026, so its first April is that of 2027. It costs the new premium,
    // which then stands in all twelve months.
    EXPECT_EQ(premiums.calendar[1].months[0], 4'000) << "April of next year is among its first twelve months";
    EXPECT_EQ(premiums.calendar[1].Total(), 12 * 4'000) << "the premium in force stands in every month";
}

TEST_P(Figures, TheFirstDayOfAFinancialYearIsOfThatYear)
{
    Add({.doc = {2021, 4, 1}, .fup = {2026, 4, 1}});
    const std::vector<PolicyDetail> details = Details();
    const Premiums premiums = BuildPremiumDue(details);
    ASSERT_FALSE(premiums.dues.empty());
    EXPECT_EQ(premiums.dues.front().date, QDate(2026, 4, 1));
}

// Half-yearly since 15/9/2026, after 21 quarterly premiums of 2,600. The last two were entered here.
TEST_P(Figures, AChangeOfModeDoesNotChangeWhatWasPaid)
{
    const int policy = Add({.mode = "H", .fup = {2027, 3, 15}});
    // Stores a paid premium as the program keeps it: a deposit, and a due that names it. The month
    // serves as the key of the due, so a test may pay just once in a month.
    const auto pay = [&](QDate due, int amount) {
        const int deposit = AddHeader("PDP", due);
        Put(*db, "PremiumDeposit",
            WithRequired("PremiumDeposit", {{"PremiumDepositInternalNo", deposit},
                                            {"PremiumDepositDetailInternalNo", deposit},
                                            {"PolicyPropInternalNo", policy},
                                            {"NoOfInstallment", 1}}));
        Put(*db, "PremiumDue",
            {{"PolicyPropInternalNo", policy},
             {"PremiumDueInternalNo", due.month()},
             {"DueDate", due},
             {"PremiumAmount", amount},
             {"AdjustAmount", amount},
             {"PremiumDepositInternalNo", deposit},
             {"PremiumDepositDetailInternalNo", deposit}});
    };
    pay({2026, 6, 15}, 2'600);
    // The terms given are those before 15 September 2026. Quarterly premiums from June 2021 to
    // June 2026 are 21, so 54,600 and the first half-yearly 5,000 make 59,600.
    SellOn(*db, policy, {{"Mode", "Q"}, {"Premium", 2'600}}, {2026, 9, 15});
    pay({2026, 9, 15}, 5'000);
    const Money paid = 21 * 2'600 + 5'000;
    EXPECT_EQ(DetailOf(policy).premiumPaid, paid);
    const print::Report status = Make(reports::PolicyStatus(), {{"policies", policy}, {"address", false}});
    EXPECT_EQ(Printed(status.body.at(0), "Premium Paid").value(0), FormatAmount("#,0.00", paid));

    // The rest is paid at once. That stands in its year as any other premium.
    db->Run("delete from PremiumDue where PremiumDepositInternalNo is null");
    db->Run("update PolicyProposal set Mode = 'P', Premium = 80000, PolicyStatus = 'F', LastUnPaidPremium = null");
    pay({2026, 12, 15}, 80'000);
    const Values sold{{"Mode", "H"}, {"Premium", 5'000}};
    // Half-yearly until 15 December 2026, and the rest as one payment of 80,000 on that day.
    SellOn(*db, policy, sold, {2026, 12, 15});
    const std::vector<PolicyDetail> details{DetailOf(policy)};
    const std::vector<PremiumDue> dues = BuildPremiumDue(details).dues;
    ASSERT_FALSE(dues.empty());
    EXPECT_EQ(dues.back().date, QDate(2026, 12, 15));
    EXPECT_GE(dues.back().premium, 80'000);
    db->Run("update PolicyProposal set PremiumPayiTerm = 5");    // The years paid until then were entered with the conversion.
    const std::vector<PolicyDetail> shorter{DetailOf(policy)};
    // The paying term now ends in June 2026, before that payment. It was made all the same, so it
    // must stay in the list.
    EXPECT_EQ(BuildPremiumDue(shorter).dues.back().date, QDate(2026, 12, 15));
    // Where all had been paid before, none is left to be paid at once.
    SellOn(*db, policy, sold, {2026, 6, 15});
    const std::vector<PolicyDetail> paidBefore{DetailOf(policy)};
    EXPECT_EQ(BuildPremiumDue(paidBefore).dues.size(), 0u);
}

TEST_P(Figures, TheRestAsASinglePremiumFallsDueOnce)
{
    const std::vector<PolicyDetail> details = {DetailOf(Add({.mode = "P", .fup = {2027, 6, 15}}))};
    EXPECT_EQ(details[0].annualPremium, 0);
    // It is due once, so it has a next day but no yearly cost, and the next day is also the last.
    EXPECT_EQ(details[0].nextDue, QDate(2027, 6, 15));
    EXPECT_EQ(details[0].lastPremiumDate, details[0].nextDue);
    const std::vector<PremiumDue> dues = BuildPremiumDue(details).dues;
    ASSERT_EQ(dues.size(), 1);
    EXPECT_EQ(dues[0].date, details[0].nextDue);
    EXPECT_EQ(dues[0].premium, 5'000);
}

TEST_P(Figures, AfterAChangeOfModeTheDuesGoOnFromTheNextOne)
{
    const std::vector<PolicyDetail> details = {DetailOf(Add({.mode = "H", .fup = {2027, 3, 15}}))};
    QStringList dues;
    for (const PremiumDue& due : BuildPremiumDue(details).dues) dues << FormatDate(due.date);
    // The policy began on 15 June, but the dues follow the next unpaid one, so they fall in March
    // and September. The list begins with the financial year, after March 2026, and ends before
    // the term does in June 2041.
    EXPECT_EQ(dues.mid(0, 3), (QStringList{"15/09/2026", "15/03/2027", "15/09/2027"}));
    EXPECT_EQ(dues.last(), "15/03/2041");
    EXPECT_EQ(FormatDate(details[0].lastPremiumDate), dues.last());
    // The term ends on 30 December 2026, so the due of September is the last. The yearly cost is
    // still two premiums.
    const PolicyDetail lastUnpaid = DetailOf(Add({.doc = {2006, 12, 30}, .mode = "H", .fup = {2026, 9, 30}}));
    EXPECT_EQ(lastUnpaid.lastPremiumDate, QDate(2026, 9, 30));
    EXPECT_EQ(lastUnpaid.annualPremium, 10'000) << "one is still to be paid";
}

// Posted dues don't spring back to the 31st after a February.
TEST_P(Figures, TheNextDueStandsAmongThePremiumsOfTheYear)
{
    const std::vector<PolicyDetail> details = {DetailOf(Add({.doc = {2021, 5, 31}, .mode = "Q", .fup = {2026, 11, 28}}))};
    QStringList dues;
    for (const PremiumDue& due : BuildPremiumDue(details).dues) dues << FormatDate(due.date);
    // Begun on the 31st, the policy has its next due on the 28th. All dues, the earlier ones
    // included, take their day from that one. Otherwise it wouldn't be found among them.
    EXPECT_EQ(dues.mid(0, 4).join(' '), "28/05/2026 28/08/2026 28/11/2026 28/02/2027");
    EXPECT_EQ(details[0].nextDue, QDate(2026, 11, 28));
}

TEST_P(Figures, TheCoverIsSummedByFinancialYear)
{
    Add({.plan = 164, .doc = {2010, 6, 15}});
    Add({.plan = 164, .doc = {2026, 8, 1}, .term = 10, .ppt = 10});
    const std::vector<YearCover> years = BuildRiskCover(Details());
    // The second policy ends in August 2036, so the years that begin in April of 2026 to 2036 are
    // listed. The cover of a year is the one on its first day: on 1 April 2031 the first policy,
    // ended in June 2030, is gone.
    ASSERT_EQ(years.size(), 11u);
    EXPECT_EQ(years[0].date, QDate(2026, 4, 1));
    EXPECT_EQ(years[0].age, 40);
    EXPECT_EQ(years[0].normal, 1'00'000) << "the second policy has not begun";
    EXPECT_EQ(years[4].normal, 2'00'000);
    EXPECT_EQ(years[5].normal, 1'00'000) << "the first one has ended";
}

TEST_P(Figures, AReducedPolicyIsListedWithTheIncomeThatItGoesOnPaying)
{
    const int policy = Add({.plan = 845, .doc = {2016, 6, 15}, .term = 70, .ppt = 15, .status = "R", .fup = {2024, 6, 15}});
    db->Run("update PolicyProposal set SumAssured = 1000000");
    const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
    const std::vector<PolicyDetail> details = BuildPolicyDetail(policies);
    Money paid;
    for (const Return& one : BuildReturns(policies, details).rows)
        if (one.type == "Survival Benefit") paid += *one.amount;
    EXPECT_GT(paid, 0);
    // The detail's total must count the same benefits as the list, at their reduced amounts.
    EXPECT_EQ(details[0].survivalAmount, paid);
}

TEST_P(Figures, WhenTheAccidentBenefitHasEndedAnAccidentPaysWhatAnyDeathDoes)
{
    const Values covered{{"AccidentAmount", 1'00'000}};
    Add({.plan = 845, .doc = {2020, 6, 15}, .term = 0, .ppt = 15, .more = covered});
    for (const YearCover& year : BuildRiskCover(Details()))
        EXPECT_EQ(*year.accident - *year.normal, year.date < QDate(2057, 4, 1) ? 1'00'000 : 0) << *year.age;

    // He is past that age today, though the policy still carries its accident sum.
    AddMember(31, "Baba Patil", {1950, 1, 1});
    const PolicyDetail old = DetailOf(Add({.plan = 845, .doc = {2004, 6, 15}, .term = 0, .ppt = 15, .holder = 31, .more = covered}));
    EXPECT_GT(old.riskCover, 0);
    EXPECT_EQ(old.accidentCover, old.riskCover);
}

TEST_P(Figures, AnAccidentCoverMayBeARider)
{
    // The rider began with the policy in June 2020. After five years it had ended, so it adds
    // nothing today, while that of twenty years adds its whole sum.
    for (const auto& [term, covered] : {std::pair(20, 1'00'000), {5, 0}}) {
        const int policy = Add({.plan = 845, .doc = {2020, 6, 15}, .term = 0, .ppt = 15});
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", policy},
             {"PolicyPropInternalNo", policy},
             {"HolderInternalNo", client},
             {"RiderInternalNo", plans::accidentRider},
             {"Term", term},
             {"PremiumPayingTerm", term},
             {"SumAssured", 1'00'000},
             {"Premium", 100}});
        const PolicyDetail detail = DetailOf(policy);
        EXPECT_EQ(*detail.accidentCover - *detail.riskCover, covered) << term;
    }
}

TEST_P(Figures, WhoStoppedPayingCostsNothingMoreInTheYearsToCome)
{
    Add({});
    const std::vector<PolicyDetail> paying = Details();
    Add({.status = "L", .fup = {2022, 6, 15}});
    const std::vector<PolicyDetail> details = Details();
    const Premiums premiums = BuildPremiumDue(details), before = BuildPremiumDue(paying);
    EXPECT_EQ(premiums.dues.size(), 2 * before.dues.size()) << "its dues are listed";
    // Adds up what the family has to pay, without returns or interest.
    const auto out = [](const Premiums& of) {
        Money sum;
        for (const CashFlowYear& year : BuildCashFlow(of.dues, {}, 0, false)) sum += year.cashOut;
        return sum;
    };
    // The lapsed policy has as many dues in the list as the running one, but the cash flow must
    // leave them out.
    EXPECT_EQ(out(premiums), out(before));

    // Unpaid since June 2020, too long to be revived. Unlike the one unpaid since 2022, it has no
    // dues at all.
    const std::vector<PolicyDetail> pastRevival{DetailOf(Add({.doc = {2016, 6, 15}, .status = "R", .fup = {2020, 6, 15}}))};
    EXPECT_TRUE(BuildPremiumDue(pastRevival).dues.empty());
    EXPECT_EQ(pastRevival[0].annualPremium, 0);
}

// Plan 833 goes on without premiums when the holder dies: ten percent of the sum each year, and its maturity.
TEST_P(Figures, ACoverThatIsPaidByTheYearIsNamedInAll)
{
    const Values covered{{"AccidentAmount", 1'00'000}};
    const PolicyDetail paying = DetailOf(Add({.plan = 833, .more = covered}));
    // The yearly payments after a death and the maturity are added up to one cover, well above the
    // sum of 1,00,000.
    EXPECT_GE(*paying.riskCover, 2'50'000);
    EXPECT_EQ(*paying.accidentCover, *paying.riskCover + 1'00'000);
    const PolicyDetail lapsed = DetailOf(Add({.plan = 833, .status = "L", .fup = {2022, 6, 15}, .more = covered}));
    EXPECT_EQ(lapsed.riskCover, Money());
    EXPECT_EQ(lapsed.accidentCover, Money()) << "its accident cover has lapsed, too";
    EXPECT_EQ(lapsed.vestedBonus, Money()) << "nobody will get one";
    const PolicyDetail reduced = DetailOf(Add({.plan = 833, .status = "R", .fup = {2025, 6, 15}, .more = covered}));
    // The accident sum shrinks with the premiums paid: 4/20 of 1,00,000.
    EXPECT_EQ(*reduced.accidentCover - *reduced.riskCover, 20'000) << "four premiums of twenty";
}

TEST_P(Figures, BothHoldersOfAJointPolicyAreCovered)
{
    Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}}});
    std::vector<PolicyDetail> details = Details();
    AddJointHolderRows(details);
    const std::vector<HolderSummary> holders = BuildPolicySummary(details, 1);
    ASSERT_EQ(holders.size(), 2u);
    EXPECT_GT(*holders[0].riskCover, 0);
    // Each of the two has the full cover, while the policy itself is counted with one of them.
    EXPECT_EQ(holders[0].riskCover, holders[1].riskCover);
    EXPECT_EQ(holders[0].policies + holders[1].policies, 1);

    std::map<int, int> ages;
    // try_emplace keeps the first age found for a holder, that of the earliest year, and ignores
    // the later ones.
    for (const YearCover& cover : BuildRiskCover(details)) ages.try_emplace(cover.holderKey, *cover.age);
    EXPECT_EQ(ages, (std::map<int, int>{{client, 40}, {wife, 38}})) << "each has his own age";
    std::vector<PolicyDetail> his = Details({Selection::Member, client});
    // Asked for him alone, the policy comes under the wife's name as its holder. This puts it
    // under his, and the covers must carry his key and name.
    ListUnderJointHolder(his);
    for (const YearCover& cover : BuildRiskCover(his))
        EXPECT_EQ(std::pair(cover.holderKey, cover.holder), std::pair(int(client), QString("Ramesh Patil")));
}

// The accident benefit ends at the age of 70.
TEST_P(Figures, AJointHolderIsCoveredForAccidentsByHisOwnAge)
{
    // Makes the wife 76, past the end of the accident benefit, while her husband is 40.
    db->Run("update Member set BirthDate = '1950-01-01' where MemberInternalNo = :wife", {{"wife", int(wife)}});
    Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}, {"AccidentAmount", 1'00'000}}});
    std::vector<PolicyDetail> both = Details(), his = Details({Selection::Member, client});
    AddJointHolderRows(both);
    ListUnderJointHolder(his);
    // Two ways to his row, as the second one of the joint policy and as the policy listed under
    // him. Both must go by his age.
    for (const PolicyDetail& d : {both.at(0), both.at(1), his.at(0)})
        EXPECT_EQ(*d.accidentCover - *d.riskCover, d.holderKey == wife ? 0 : 1'00'000) << qPrintable(d.holder);
}

// Plan 187 costs a quarter after its first year, and its cover goes by the first premium.
TEST_P(Figures, ALaterPremiumThatIsLowerEndsNoCover)
{
    const int policy =
        Add({.plan = 187, .doc = {2022, 6, 15}, .ppt = 5, .fup = {2026, 6, 15}, .more = {{"Premium2", 10'000}, {"Premium2DOC", QDate(2023, 6, 15)}}});
    db->Run("update PolicyProposal set Premium = 40000");
    // The sum is at least 1,00,000 with the first premium of 40,000, and no later year may fall
    // below it.
    for (const YearCover& year : BuildRiskCover({DetailOf(policy)})) EXPECT_GE(year.normal.value_or(0), 1'00'000) << qPrintable(year.date.toString());
}

TEST_P(Figures, AFundsReturnIsThatOfItsPrices)
{
    const int priced = Add({.plan = 802, .doc = {2023, 6, 26}, .more = {{"FundInternalNo", 2}, {"Unit", 1'000}}});
    const int unpriced = Add({.plan = 802, .doc = {2023, 7, 1}, .more = {{"FundInternalNo", 2}}});
    // From 10 to 12.1 in 730 days, two years: 1.1 × 1.1 = 1.21, so 10 % a year.
    for (const auto& [day, nav] : {std::pair{QDate(2023, 6, 26), 10.0}, {QDate(2025, 6, 25), 12.1}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", day}, {"NAV", nav}});
    const std::vector<FundValue> values = BuildPlanNAVReturn({Selection::Family, 1});
    ASSERT_EQ(values.size(), 2u);
    EXPECT_NEAR(values[0].annualReturn.ToDouble(), 10, 0.001);
    // The second policy began five days after the first price. It gets 0, which here means that
    // its return isn't known.
    EXPECT_EQ(values[1].annualReturn, 0) << "its first day has no price";

    std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, priced});
    const Money price = policies[0].args.NAV;
    EXPECT_GE(price, 12.1) << "its units are valued at the price in the book, not at the one that the plan assumes";
    // Changes the expected return and leaves the price of today alone, so surrender values don't
    // move.
    UseFundValues(policies, values);
    EXPECT_EQ(policies[0].AnnualReturn(), values[0].annualReturn);
    EXPECT_EQ(policies[0].args.NAV, price) << "today it is worth what the letters say";
    EXPECT_EQ(TDmFamilyGlance({Selection::Policy, priced}).Details().at(0).maturityAmount, BuildPolicyDetail(policies).at(0).maturityAmount)
        << "the window promises what the printed presentation does";
    const print::Report report = Make(reports::MaturityRegister(), {{"from", Today()}, {"to", Today().addYears(30)}});
    EXPECT_EQ(Printed(report.body.at(0), "Amount Receivable").value(0), FormatAmount("#,0.00", *BuildPolicyDetail(policies).at(0).maturityAmount));
    policies = ReadPolicies({Selection::Policy, unpriced});
    const Money assumed = policies[0].AnnualReturn();
    UseFundValues(policies, values);
    EXPECT_GT(assumed, 0);
    // A return of 0 doesn't replace the one that the plan assumes, or such a fund would be shown
    // without any growth.
    EXPECT_EQ(policies[0].AnnualReturn(), assumed) << "what its fund has earned is not known";
    std::vector<FundValue> typed = values;
    typed[1].annualReturn = 12;
    UseFundValues(policies, typed);
    EXPECT_EQ(policies[0].AnnualReturn(), 12) << "but the agent may name it";
}

TEST(CashFlow, ASurplusGrowsOverTheYearsBetweenAndPaysLaterPremiums)
{
    const ClockAt today({2026, 12, 26});
    // One premium of this financial year and one on the last day of the year 29-30.
    const std::vector<PremiumDue> dues{{nullptr, {2026, 6, 1}, 3'000}, {nullptr, {2030, 3, 31}, 1'20'000}};
    // The return of 31 March 2026 lies a day before the first financial year, so its 999 must not
    // appear anywhere.
    const std::vector<Return> returns{{{2026, 3, 31}, "", "", "", 0, 999}, {{2027, 4, 1}, "", "", "", 0, 1'00'000}};
    const std::vector<CashFlowYear> years = BuildCashFlow(dues, returns, 8, false);
    // A year without movements gets no row: 26-27, 27-28 and 29-30 remain.
    ASSERT_EQ(years.size(), 3u);
    EXPECT_EQ(years[0].Name(), "26-27");
    EXPECT_EQ(years[0].fromOwnFund, 3'000);
    // 1,00,000 grows at 8 % over two years to 1,16,640. The premium of 1,20,000 uses that up and
    // leaves 3,360 for the family to pay.
    EXPECT_EQ(years[2].interest, 16'640);
    EXPECT_EQ(years[2].fromBalance, 1'16'640);
    EXPECT_EQ(years[2].fromOwnFund, 3'360);
    // With the last argument set, the same gap bears the interest of a single year.
    EXPECT_EQ(BuildCashFlow(dues, returns, 8, true).at(2).interest, 8'000);
}

TEST(CashFlow, AReturnThatNobodyCanTellIsNotNothing)
{
    const ClockAt today({2026, 12, 26});
    const std::vector<PremiumDue> dues{{nullptr, {2026, 6, 1}, 3'000}, {nullptr, {2030, 6, 1}, 3'000}};
    // The second year has one known return and one without an amount.
    const std::vector<Return> returns{
        {{2026, 9, 1}, "", "", "", 0, 1'000}, {{2028, 4, 1}, "", "", "", 0, 1'00'000}, {{2028, 5, 1}, "", "", "", 0, Figure()}};
    const std::vector<CashFlowYear> years = BuildCashFlow(dues, returns, 8, false);
    ASSERT_EQ(years.size(), 3u);
    // The first year is fully known: 3,000 to pay, of which the return covers 1,000.
    EXPECT_EQ(years[0].fromOwnFund, 2'000);
    EXPECT_EQ(years[1].cashIn, Figure());
    // An unknown amount makes every sum built on it unknown, and through the balance also those of
    // later years. Counting it as 0 would state a sum that is too low.
    for (const Figure& unknown : {years[1].total, years[1].closing, years[2].opening, years[2].interest, years[2].fromOwnFund})
        EXPECT_EQ(unknown, Figure());
    // Nothing comes in during that year, and this is known, so it is 0 and not empty.
    EXPECT_EQ(years[2].cashIn, 0);
}
