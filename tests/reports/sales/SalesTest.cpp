/*
 * Tests the reports on agencies, targets, activities, bonus rates and proposals, and the proposal
 * form, against known figures. Each test enters its own policies, proposals or rows in the test
 * book, makes a report and reads back a column, the cells of one caption or the value beside it. A
 * finished report keeps what it found, so it has to be made again after the records change.
 */
#include "plans/Tariff.h"
#include "platform/print/Pages.h"
#include "reports/ReportBook.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/Reports.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

class SalesReports : public ReportBook {
protected:
    // What the caller passes in more goes before the defaults, so a HolderInternalNo of 2 replaces
    // holder 1. The result is the key of the new proposal, by which other rows and the choice
    // "record" refer to it. The number is no key and may be entered twice.
    int Propose(const char* number, const char* date, const Values& more = {})
    {
        return Enter("Proposal", "PRO", D(date),
                     Or(more, {{"ProposalNo", number},
                               {"HolderInternalNo", 1},
                               {"ProposerInternalNo", 1},
                               {"PlanInternalNo", 14},
                               {"AgencyInternalNo", 1},
                               {"Mode", "Y"},
                               {"Term", 20},
                               {"PremiumPayingTerm", 15},
                               {"SumAssured", 50'000},
                               {"FatherName", "S"}}));
    }
};
BOTH_ENGINES(SalesReports);

TEST_P(SalesReports, PerformanceGoesByFinancialYears)
{
    // The days stand on both sides of the turn of the year: 31.3.2022 belongs to 2021-22 and
    // 1.4.2022 to 2022-23. The last three fall in 2023-24, one in December and two in March. Each
    // day also serves as the policy number.
    for (const char* day : {"31.3.2022", "1.4.2022", "10.12.2023", "15.3.2024", "20.3.2024"}) Add(day, "Y", day, 10, 1'000, "");
    const print::Report months = Print(AgencyPerformance(), {{"earliest", 2000}});
    EXPECT_EQ(Column(months, "Duration"), "Apr Dec Mar") << "the fourth year is left out";
    EXPECT_THAT(Printed(months.body[0], "01/04/2023-31/03/2024|Policy"), ElementsAre("", "1", "2", "3"));
    EXPECT_EQ(Column(Print(AgencyPerformance(), {{"order", "Y"}}), "01/04/2023-31/03/2024|Lives"), "1");
    // A life counts once in each line, and the total adds up the lines. The two policies of March
    // are one life, so the months give 1 + 1 = 2, while the single line for the whole year above
    // gives 1.
    EXPECT_THAT(Printed(months.body[0], "01/04/2023-31/03/2024|Lives"), ElementsAre("", "1", "1", "2"));
    EXPECT_EQ(Column(months, "01/04/2024-31/03/2025|Lives").simplified(), "") << "there is no total of nothing";
    // From here to the end of the test it is January 2025. The report then already has a column
    // for 2025-26, which begins only in April, and the column has to stay blank.
    const ClockAt january{D("10.1.2025")};
    const print::Report years = Print(AgencyPerformance(), {{"order", "Y"}});
    EXPECT_THAT(Printed(years.body[0], "01/04/2025-31/03/2026|Lives"), ElementsAre("")) << "the first year has not begun yet";
    EXPECT_EQ(Refused([] { Print(AgencyPerformance(), {{"agencies", ""}}); }), "Select Agency ");
}

TEST_P(SalesReports, AConversionLeavesTheSumThatWasSold)
{
    const int policy = Add("1", "Y", "10.6.2023", 10, 12'000, "10.6.2024", {{"SumAssured", 300'000}});
    // Three reports work out the sum sold in 2023-24, each in its own way. The lambda makes them
    // anew at each call, so the same question can be put before and after the conversion. Row 5 is
    // 2023-24, as the seven rows begin with 2018-19.
    const auto sums = [&] {
        return QStringList{Column(Print(AgencyPerformance(), {{"order", "Y"}, {"latest", 2023}}), "01/04/2023-31/03/2024|SA"),
                           Column(Print(TargetVsCompleted(), {{"year", 2023}}), "Sum Assured|Completed"),
                           spAgencyPerformance(*db, 1, true)[5].TotalSumAssured.ToText()};
    };
    const QStringList sold = sums();
    EXPECT_EQ(sold[0], "3,00,000");
    Convert(policy, D("10.6.2024"), {{"SumAssured", 100'000}, {"Premium", 4'000}});
    // Shows that the conversion did change the stored sum; otherwise the comparison below would
    // prove nothing.
    EXPECT_EQ(db->Amount("select SumAssured from PolicyProposal"), 100'000);
    EXPECT_EQ(sums().join('|'), sold.join('|'));
}

TEST_P(SalesReports, AChangeOfModeLeavesTheFirstPremiumAsItWas)
{
    Convert(Add("1", "Y", "10.6.2023", 10, 12'000, "10.6.2024"), D("10.6.2024"), {{"Mode", "M"}, {"Premium", 1'100}});
    EXPECT_EQ(db->Amount("select Premium from PolicyProposal"), 1'100);
    EXPECT_EQ(Column(Print(AgencyPerformance(), {{"order", "Y"}, {"latest", 2023}}), "01/04/2023-31/03/2024|FPI"), "12,000");
    EXPECT_EQ(spAgencyPerformance(*db, 1, true)[5].FPI, 12'000);
    // This policy has a second premium from 10.6.2023 as well as the conversion. Its first year
    // must still show the 20,000 it began with, neither 30,000 nor 2,600.
    const Values later{{"Premium2", 30'000}, {"Premium2DOC", D("10.6.2023")}};
    Convert(Add("2", "Y", "10.6.2021", 10, 20'000, "10.6.2024", later), D("10.6.2024"), {{"Mode", "M"}, {"Premium", 2'600}});
    EXPECT_EQ(Column(Print(AgencyPerformance(), {{"order", "Y"}, {"latest", 2023}}), "01/04/2021-31/03/2022|FPI"), "20,000");
}

TEST_P(SalesReports, TargetsStandBesideWhatWasCompleted)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Amber"}, {"AgencyCode", "2"}});
    Put(*db, "Agency", {{"AgencyInternalNo", 3}, {"AgencyName", "Idle"}, {"AgencyCode", "3"}});
    db->Run("update Target set StartDate = :start where TargetInternalNo = 1", {{"start", D("1.4.2024")}});
    Put(*db, "TargetDetail", {{"TargetInternalNo", 1}, {"AgencyInternalNo", 2}, {"SA", 500'000}});
    const int policy = Add("1", "M", "1.4.2024", 10, 1'000, "1.5.2024");
    // The same premium is deposited twice, since the first cheque bounced on 9.5.2024. Counting
    // both would show 1,000 too much.
    Deposit(policy, D("1.5.2024"), 1, {{"PremiumAmount", 1'000}, {"BounceDate", D("9.5.2024")}});
    Deposit(policy, D("12.5.2024"), 1, {{"PremiumAmount", 1'000}});
    Billed(Bill("MAY", 2024, 1), policy, "1.5.2024", 250, 250);
    const print::Report report = Make(TargetVsCompleted());
    // Kulkarni is listed for the business and Amber for the target alone. Idle has neither and
    // gets no line.
    EXPECT_EQ(Column(report, "Agency Name"), "Kulkarni Amber");
    EXPECT_EQ(Column(report, "Sum Assured|Target"), "0 5,00,000 5,00,000");
    EXPECT_THAT(Printed(report.body[0], "Premium|Completed"), ElementsAre("1,000", "", "1,000")) << "a cheque that came back brought nothing";
    EXPECT_EQ(Total(report, "1st Yr Comm.|Completed"), 250);
}

TEST_P(SalesReports, ActivitiesByWeekAndDay)
{
    Put(*db, "SubAgency", {{"SubAgencyInternalNo", 1}, {"AgencyInternalNo", 1}, {"Name", "Ahire"}});
    int key = 0;
    // Weeks are counted in sevens from the first of the month, so Tuesday the 28th closes week 4
    // and Wednesday the 29th opens week 5. The visit of 1.6.2024 lies outside the month asked for,
    // which leaves 2 * 3 = 6 points and 3 points.
    for (const char* day : {"28.5.2024", "28.5.2024", "29.5.2024", "1.6.2024"}) {    // Visits, of 3 points each.
        Put(*db, "DailyTaskCompleted", {{"DailyTaskCompletedInternalNo", ++key}, {"SubAgencyInternalNo", 1}, {"Date", D(day)}});
        Put(*db, "DailyTaskCompletedDetail",
            {{"DailyTaskCompletedDetailIntNo", key}, {"DailyTaskCompletedInternalNo", key}, {"TaskTypeInternalNo", 3}});
    }
    const print::Report weeks = Print(ActivitiesSummary(), {{"month", 5}}), days = Print(ActivitiesSummary(), {{"month", 5}, {"order", "D"}});
    EXPECT_EQ(Column(weeks, "Week 4|Point") + ", " + Column(weeks, "Week 5|Point") + ", " + Column(weeks, "Sum|Task"), "6 6, 3 3, 3");
    EXPECT_EQ(Column(days, "Sum|Task"), "2 1");
    // By days a line is a week and a column a weekday. The captions are matched as the report
    // spells them, "Wednsday" included.
    EXPECT_EQ(Column(days, "Tuesday|Point").section(' ', 0, 0) + ' ' + Column(days, "Wednsday|Point").simplified(), "6 3 3");

    // Makes the report anew at each call, so the second call sees the other Ahire, who is entered
    // without an agency.
    const auto name = [] { return ListIn(Print(ActivitiesSummary(), {{"month", 5}}).body.at(0)).groups.at(0).name; };
    EXPECT_EQ(name(), "Ahire");
    Put(*db, "SubAgency", {{"SubAgencyInternalNo", 2}, {"Name", "Ahire"}});
    EXPECT_EQ(name(), "Ahire   Kulkarni 0417") << "another agency has a sub-agent of his name";
}

TEST_P(SalesReports, TheBonusChartAddsUpTheDeclaredRates)
{
    const QString type = plans::PlanRow(14).BonusType;
    db->Run("delete from Bonus");
    int key = 0;
    // Only the first tuple names its type; the bare braces after it have none and take it from
    // there. Each year declares 30 for terms up to 2 and 40 for longer ones, for policies begun up
    // to the end of that year.
    for (const int year : {2020, 2021, 2022})
        for (const auto& [from, to, rate] : {std::tuple(QVariant(), 2, 30), {3, 99, 40}})
            Put(*db, "Bonus",
                {{"BonusInternalNo", ++key},
                 {"BonusType", type},
                 {"Revision", 0},
                 {"ValuationOn", QDate(year, 3, 31)},
                 {"FromTerm", from},
                 {"ToTerm", to},
                 {"Rate", rate},
                 {"SumAssuredFrom", 0},
                 {"SumAssuredTo", 9999999},
                 {"DocFrom", D("1.1.1900")},
                 {"DocTo", QDate(year, 12, 31)}});
    // Has to follow the change of the rates, as PlanRow above has already read from the tariff.
    // The change of the plan further down needs it again.
    plans::ForgetTariff();
    const print::Report report = Print(BonusChart(), {{"plan", 14}, {"from", 2020}});
    EXPECT_EQ(Column(report, "Year"), "2020 2021 2022 2020 2021 2022");
    // A policy begun early in 2020 gathers three declarations, 3 * 40 = 120, one of 2021 two and
    // one of 2022 one. The second group has the rate 30, hence 60 and 30. Its first cell is blank:
    // a term of two years at most that began by March 2020 is over by 31.3.2022.
    EXPECT_THAT(Printed(report.body[0], "S.A. Upto 25000|Jan To Mar"), ElementsAre("120.0", "80.0", "40.0", "", "60.0", "30.0"));
    EXPECT_TRUE(ListIn(report.body[0]).groups[1].name.endsWith("For Term (1-2) As On 31/03/2022"));
    const print::Report earlier = Print(BonusChart(), {{"plan", 14}, {"from", 2020}, {"to", 2021}});
    EXPECT_TRUE(ListIn(earlier.body[0]).groups[0].name.endsWith("As On 31/03/2021")) << "the day to which it counts";
    EXPECT_TRUE(Column(Print(BonusChart(), {{"plan", 14}}), "Year").startsWith("1956 1957")) << "the day of its launch is not known";
    EXPECT_EQ(Refused([] { Print(BonusChart()); }), "Plan No must be selected");

    // A plan in which the bonus of a child begins later shows that of an adult.
    db->Run("update InsurancePlan set BonusType = :type where PlanInternalNo = 832", {{"type", type}});
    plans::ForgetTariff();
    EXPECT_EQ(Printed(Print(BonusChart(), {{"plan", 832}, {"from", 2020}}).body[0], "S.A. Upto 25000|Jan To Mar"),
              Printed(report.body[0], "S.A. Upto 25000|Jan To Mar"));
    EXPECT_TRUE(Column(Print(BonusChart(), {{"plan", 832}}), "Year").startsWith("2013 2014")) << "the plan was launched in January 2014";
}

TEST_P(SalesReports, TheRegisterTellsPendingFromCompletedProposals)
{
    Propose("7", "1.2.2024", {{"PolicyPropInternalNo", Add("55", "Y", "5.2.2024", 10, 1'000, "")}});
    Propose("8", "1.1.2023", {{"HolderInternalNo", 2}});
    const Values dates{{"from", D("1.1.2024")}, {"to", D("1.2.2024")}};
    // The states go by whether a proposal has a policy, and an empty choice takes both. Order P
    // lists only proposals with a policy, so with state P nothing is left. The dates count only in
    // order D: without it proposal 8 of 1.1.2023 stays in, and with it 7 remains, as the last day
    // is included.
    const std::pair<Values, const char*> cases[] = {{{}, "7 8"},
                                                    {{{"states", "P"}}, "8"},
                                                    {{{"states", "C"}}, "7"},
                                                    {{{"states", ""}, {"order", "D"}}, "8 7"},
                                                    {{{"order", "P"}}, "7"},
                                                    {{{"order", "P"}, {"states", "P"}}, ""},
                                                    {dates, "7 8"},
                                                    {Or(dates, {{"order", "D"}}), "7"},
                                                    {{{"members", "2"}}, "8"}};
    for (const auto& c : cases) EXPECT_EQ(Column(Print(ProposalRegister(), c.first), "Proposal No"), c.second) << "case " << &c - cases;
}

TEST_P(SalesReports, TwinsBothHaveTheirBirthDateInTheRegister)
{
    // Two holders with equal dates on neighbouring lines: the second date is no repetition of the
    // first and must be printed.
    for (const int member : {1, 2}) Change("Member", member, {{"BirthDate", D("3.4.2010")}});
    Propose("7", "1.2.2024");
    Propose("8", "1.2.2024", {{"HolderInternalNo", 2}});
    EXPECT_EQ(Column(Print(ProposalRegister()), "Birth Date"), "03/04/2010 03/04/2010");
}

TEST_P(SalesReports, APolicyOfTwoProposalsHasItsNumberOnce)
{
    const int policy = Add("55", "Y", "5.2.2024", 10, 1'000, "");
    for (const char* number : {"7", "8"}) Propose(number, "1.2.2024", {{"PolicyPropInternalNo", policy}});
    const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Print(ProposalRegister(), {{"order", "P"}})));
    // Counts the texts on the laid-out page. The policy number belongs to both lines but may stand
    // there once, while each proposal keeps its own.
    for (const char* number : {"7", "8", "55"}) EXPECT_EQ(std::ranges::count(pages.pages.at(0).items, number, &print::Item::text), 1) << number;
}

TEST_P(SalesReports, TheFormIsFilledFromTheRecords)
{
    db->Run("update Member set Name = 'Asha Ramesh Shah' where MemberInternalNo = 1");
    const int confirmed = Add("58", "Y", "5.8.2023", 10, 1'000, "5.8.2025");    // It came of the proposal.
    const int proposal = Propose("7", "1.8.2023",
                                 {{"Nominee", "Bela"},
                                  {"PolicyPropInternalNo", confirmed},
                                  {"AgeProof", "PANCA"},
                                  {"NatureOfDuty", "Clerk"},
                                  {"NameOfEmployer", "Textile mill"}});
    // The client's record goes before the proposal, and the proposal fills what the client leaves
    // empty. So the proof of age becomes the driving licence in place of PANCA, while the empty
    // NatureOfDuty gives way to "Clerk".
    db->Run("update Client set AgeProof = 'DRVLI', NatureOfDuty = '', IncomeTaxNo = 'ABCDE1234F' where MemberInternalNo = 1");
    Propose("8", "1.1.2023");
    Put(*db, "ProposalFemale", {{"ProposalInternalNo", proposal}, {"FemaleDiseaseRemark", "Cyst in 2019"}});
    Add("55", "Y", "5.2.2022", 10, 1'000, "5.2.2023");
    Add("56", "Y", "5.2.2000", 10, 1'000, "5.2.2010");    // It has matured.
    Claim(Add("59", "Y", "5.2.2023", 10, 1'000, "5.2.2025"), "SU", "1.3.2024");
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Others"}, {"DOCode", "0"}});
    const int outside = Add("57", "Y", "5.2.2023", 10, 1'000, "5.2.2025", {{"AgencyInternalNo", 2}, {"DOCode", "1672"}});
    // Gives the same rider to a policy held before and to the proposal itself. The first has to
    // show in the list of policies, the second in the answer on Accident Benefit.
    for (const auto& [table, document, of] :
         {std::tuple("PolicyProposalRider", outside, "PolicyPropInternalNo"), {"ProposalRider", proposal, "ProposalInternalNo"}})
        Put(*db, table,
            {{QString(table) + "InternalNo", 1}, {of, document}, {"HolderInternalNo", 1}, {"RiderInternalNo", 6}, {"SumAssured", 50'000}});
    db->Run("update Client set RelativeAgeAsOnDate = :day", {{"day", D("1.8.2013")}});
    Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", 1}, {"MemberInternalNo", 1}, {"Relationship", "Father"}, {"Age", 60}});
    for (const auto& [question, answer] : {std::pair(1, "Yes"), {3, "A week in 2020"}, {4, ""}})
        Put(*db, "ProposalPersonalHistory",
            {{"ProposalPersonalHistoryInternal", question},
             {"ProposalInternalNo", proposal},
             {"PersonalHistoryInternalNo", question},
             {"Remark", answer}});
    EXPECT_TRUE(Print(ProposalForm()).body.empty());
    // Without a record the form has no body, and with one it has a single block, although the
    // holder has a second proposal. The checks through numbered() further down read this form, so
    // the changes to Term and Name in between don't touch them.
    const print::Report form = Print(ProposalForm(), {{"record", proposal}});
    ASSERT_EQ(form.body.size(), 1u);
    for (const auto& [caption, value] : {std::pair("Short Name", "A R Shah"),
                                         {"Age (nearer birthday)", "44"},
                                         {"Term/PPT", "20 / 15"},
                                         {"BOC No.", "NA"},
                                         {"Nature of Age-proof submitted", "Driving Licence"},
                                         {"Extact Nature of Duties", "Clerk"},
                                         {"Name of present employer", "Textile mill"},
                                         {"Annual Income Rs.", "NA"},
                                         {"Are you an Income Tax Assessee?", "Yes"},
                                         {"Is Accident Benefit required?", "Yes"},
                                         {"", "House 1, Nashik"},
                                         {"Have you had any abortion or miscarriage or Ceasarian Section? If so, give details", ""},
                                         {"Suffered or Suffering from any disease of breast, ovaries or uterus? Give Details", "Cyst in 2019"}})
        EXPECT_EQ(After(form.body, caption).value(0), value) << caption;
    db->Run("update Proposal set Term = 0");
    EXPECT_EQ(After(Print(ProposalForm(), {{"record", proposal}}).body, "Term/PPT"), QStringList{"NA"}) << "an annuity for life";
    db->Run("update Member set Name = 'विठ्ठल श्रीराम शाह' where MemberInternalNo = 1");
    // An initial is a whole syllable with its joined consonants and vowel sign, not the first
    // character: वि and श्री. The last name stays in full.
    EXPECT_EQ(After(Print(ProposalForm(), {{"record", proposal}}).body, "Short Name"), QStringList{"वि श्री शाह"});
    // Finds a question by the text of its first cell, compared as a whole. The full stop therefore
    // matters: "11." and "10." have one, "9" has none.
    const auto numbered = [&](const char* number) {
        return std::ranges::find_if(form.body[0].blocks,
                                    [&](const print::Block& item) { return !item.blocks.empty() && item.blocks[0].text == number; });
    };
    // One answer for each of ten questions. A row with a remark prints the remark, a row with an
    // empty one counts as "Yes" (question 4), and a question without a row gives NA.
    EXPECT_EQ(Line(*numbered("11."), "If 'Yes', Please give full details."), "Yes NA A week in 2020 Yes NA NA NA NA NA NA");
    EXPECT_EQ(Line(*numbered("10."), "Living|Age"), "70") << "ten years after his age was noted";
    const auto held = numbered("9");
    // 56 has matured and 58 came of this very proposal, so neither is listed. Of the rest, 55
    // shows the due date it was left at, 57 is paid up to 2025 and shows NA, and 59 shows the day
    // of its surrender.
    EXPECT_EQ(Line(*held, "Policy Number") + ' ' + Line(*held, "If not give due date of last premium paid or date of surrender"),
              "55 57 59 05/02/2023 NA 01/03/2024");
    EXPECT_EQ(Line(*held, "With or without Accident Benefit"), "No Yes No") << "by a rider";
    EXPECT_EQ(Line(*held, "Office of the Corporation|D. O."), "NA 1672 NA") << "that of the policy, where an outside agent sold it";
}

TEST_P(SalesReports, TheFormHasTheHomeOfTheNomineeWhoIsMeant)
{
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"Add1", "House 2"}, {"City", "Pune"}});
    Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "Joshi"}, {"PrintName", "Joshi"}, {"AddressInternalNo", 2}});
    // All four live in the second family, at House 2. Holder 1 has a Bela in the family already,
    // so that name has two bearers, of whom the relative is meant.
    for (const auto& [key, name] : {std::pair(3, "Bela"), {4, "Dev"}, {5, "Esha"}, {6, "Esha"}}) {
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 2}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"CommunicateAt", "R"}});
    }
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"Bela", "House 1, Nashik", "of the holder's own family"}, {"Dev", "House 2, Pune", "the only one"}, {"Esha", "", "one of two strangers"}};
    for (const auto& [name, home, who] : cases) {
        const int proposal = Propose("7", "1.8.2023", {{"Nominee", name}, {"Appointee", name}});
        // Nominee and appointee are the same person here, and both homes stand under an empty
        // caption. Where no home can be told, the first prints NA and the second stays empty.
        EXPECT_EQ(After(Print(ProposalForm(), {{"record", proposal}}).body, ""), QStringList({*home ? home : "NA", home})) << who;
    }
}
