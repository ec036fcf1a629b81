/*
 * Checks the lists of the home screen: which rows premiums due, loan interest, wishes,
 * appointments, claims and agency figures show on a given day, what stands in them, and what their
 * actions and charts make of them. HomeRows fills an empty book with a few records whose results
 * can be worked out by hand, under a clock that is set to one day. HomeSample compares the lists
 * with reports and with a plain calculation over a whole book. In both, Rows makes a list's record
 * set, lets the list read into it and joins the wished columns to texts. Stored facts come first
 * and the posting of dues, loans or statuses after them, since the lists read what was posted.
 */
#include "home/HomeList.h"
#include "clients/policies/TdmPolicy.h"
#include "communication/SmsDesk.h"
#include "communication/appointments/Appointment.h"
#include "communication/contact/Contact.h"
#include "communication/sms/Figures.h"
#include "communication/sms/Templates.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/look/Look.h"
#include "platform/print/Chart.h"
#include "platform/system/Tr.h"
#include "reports/Settings.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "support/Answers.h"
#include "support/Claims.h"
#include "support/Refusal.h"
#include "transactions/loans/Loans.h"

namespace {
// What is chosen on a list that nobody touched yet, but for `other`.
HomeChosen Chosen(const HomeList& list, const HomeChosen& other)
{
    // Starts from the value that each choice has by itself. What the test wants is put in last, so
    // that it replaces the starting value of the same name.
    HomeChosen all;
    for (const HomeChoice& choice : list.choices) all[choice.kept] = choice.start;
    all.insert(other);
    return all;
}

QString Shown(const QVariant& value)
{
    // Years have two digits here, so 2024 and 1924 would look the same.
    return value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText()
           : value.typeId() == QMetaType::QDate   ? value.toDate().toString("d/M/yy")
                                                  : value.toString();
}

// The rows, each as one text: "2 15/6/24".
QStringList Rows(Database& db, const HomeList& list, const QStringList& columns, const HomeChosen& other = {})
{
    const auto set = list.MakeSet(db);
    list.read(*set, Chosen(list, other));
    QStringList rows;
    for (int i = 0; i < set->Count(); ++i) {
        QStringList texts;
        for (const QString& column : columns) texts << Shown(set->At(i).Value(column));
        // An empty column in the middle leaves two spaces, which some expected texts contain,
        // while empty ones at the end are trimmed away. Without any columns a row is an empty
        // text, but it still counts as a row.
        rows << texts.join(' ').trimmed();
    }
    return rows;
}

// A small book with one family and one client, Sunita, whose key is 1. A test adds the policies,
// claims and other papers that it needs.
class HomeRows : public DatabaseTest {
protected:
    HomeRows()
    {
        Put(*db, "Branch", {{"BranchInternalNo", 1}, {"BranchNo", "962"}, {"AddressInternalNo", 1}});
        // The second address has a phone but no mobile number. It is the office, where clients
        // want their letters, so a row shows "phone2" and takes the mobile, "98 1", from the
        // family's address.
        for (int i = 1; i <= 4; ++i)
            Put(*db, "Address",
                {{"AddressInternalNo", i}, {"Phone1", QString("phone%1").arg(i)}, {"Cellular", i == 2 ? "" : QString("98 %1").arg(i)}});
        // The day on which the agent began matters: his own years run from 15 June, not from 1
        // April.
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}, {"AgencyCode", "1"}, {"AgentSince", QDate(2015, 6, 15)}});
        Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Others"}, {"AgencyCode", "2"}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
        AddClient(1, "Sunita", {2015, 6, 10});
    }

    // Without a wedding day the client has an invalid date there, and is wished for his birthday
    // at most.
    void AddClient(int key, const QString& name, QDate wedding = {})
    {
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"FamilyInternalNo", 1}});
        Put(*db, "Client",
            {{"MemberInternalNo", key},
             {"OfficeAddressInternalNo", 2},
             {"PermanentAddressInternalNo", 3},
             {"CommunicateAt", "O"},
             {"WeddingAnniversary", wedding}});
    }

    // Policies, loans, conversions and claims share this table, and each has the key of its
    // document. Policies take 1, 2, 3 and so on, so a test gives its other papers keys well above,
    // such as 50 or 100.
    void AddDocument(int key, QDate date, const QString& type)
    {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", date}, {"No", QString::number(key)}, {"Type", type}});
    }

    // Numbered 1, 2, 3; `other` values replace the usual ones. The ledger makes its dues.
    int AddPolicy(QDate doc, const QString& mode, int ppt, int premium, QDate unpaid, const Values& other = {})
    {
        const int key = ++policies;
        AddDocument(key, doc, "POL");
        Values values = other;
        // A usual value is added only if the test gave none for that column, so no column comes
        // twice.
        for (const auto& usual : Values{{"PolicyPropInternalNo", key},
                                        {"PolicyNo", QString::number(key)},
                                        {"HolderInternalNo", 1},
                                        {"AgencyInternalNo", 1},
                                        {"BranchInternalNo", 1},
                                        {"PlanInternalNo", 14},
                                        {"Mode", mode},
                                        {"Term", ppt},
                                        {"PremiumPayiTerm", ppt},
                                        {"Premium", premium},
                                        {"SumAssured", 100'000},
                                        {"LastUnPaidPremium", unpaid}})
            if (std::none_of(other.begin(), other.end(), [&](const auto& o) { return o.first == usual.first; })) values.push_back(usual);
        Put(*db, "PolicyProposal", values);
        // The dues are worked out from the stored row, so this follows it. A test that changes a
        // policy's terms afterwards has to post again.
        ledger::spPostPremiumDue(*db, {key});
        return key;
    }

    QStringList Due(const QStringList& columns, const HomeChosen& other = {}) { return Rows(*db, PremiumDueList(), columns, other); }

    // Today is 10 June 2024 unless a test sets another clock. Such a clock holds for its own
    // block, after which this day is back.
    ClockAt today{QDate(2024, 6, 10)};
    int policies = 0;
};
BOTH_ENGINES(HomeRows);

// Runs over the sample book, whose own day is called day. Nothing is known by heart here, so the
// expected figures come from elsewhere in the program.
class HomeSample : public sample::SampleTest {};
BOTH_ENGINES(HomeSample);
}

TEST_P(HomeRows, APolicyShowsItsLatestPremiumDue)
{
    AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15});
    AddPolicy({2014, 3, 15}, "Q", 20, 3'000, {2023, 9, 15});
    AddPolicy({2023, 5, 1}, "P", 1, 50'000, {}, {{"Term", 10}});
    AddPolicy({2022, 1, 31}, "M", 2, 1'000, {2022, 2, 28}, {{"Term", 10}});
    AddPolicy({2020, 4, 1}, "H", 15, 2'000, {2023, 10, 1}, {{"Premium2", 2'500}, {"Premium2DOC", QDate(2024, 4, 1)}});
    AddPolicy({2015, 1, 1}, "Y", 20, 700, {2019, 1, 1});    // unpaid for more than five years
    AddPolicy({2015, 1, 1}, "S", 20, 700, {2024, 6, 1});    // collected by the employer
    // The window reaches to 25 June. Policy 2 has been open since September, and its latest due
    // within the window is 15 June. Policy 5 owes 2,500, as its second premium began on 1 April.
    // Policy 4 pays for two years only, so its dues end in December 2023, and they keep to the
    // 28th of its first unpaid one.
    EXPECT_EQ(Due({"PolicyNo", "DueDate", "FUP", "OnlyPremium", "Mode"}, {{"Due", 15}}),
              (QStringList{"2 15/6/24 15/9/23 3000 Qly", "5 1/4/24 1/10/23 2500 Hly", "4 28/12/23 28/2/22 1000 Mly"}));
    // Without the window the due of 15 June is not there yet. The one of March takes its place,
    // and the policy moves behind number 5, because the latest due comes first.
    EXPECT_EQ(Due({"PolicyNo", "DueDate"})[1], "2 15/3/24") << "up to today";
    EXPECT_EQ(Due({"FamilyName", "MemberName", "Phone1", "Mobile", "Agency", "BranchNo", "CompanyShortName"})[0],
              "Patil Sunita phone2 98 1 Kulkarni 962 LIC");

    // Tax in whole rupees, for those who pay it.
    db->Run("update PremiumDue set ServiceTax = 2.25");
    // The tax of 2.25 % on 2,500, 3,000 and 1,000 is 56.25, 67.50 and 22.50; the paise are
    // dropped, not rounded up.
    EXPECT_EQ(Due({"PremiumAmount"}), (QStringList{"2556", "3067", "1022"}));
    db->Run("update Client set IsServiceTaxApplicable = 0");
    EXPECT_EQ(Due({"PremiumAmount"})[0], "2500");

    // This is the permanent address, which the row doesn't show. Neither a key that leads nowhere
    // nor a client without details may take a premium off the list.
    db->Run("delete from Address where AddressInternalNo = 3");
    EXPECT_EQ(Due({"PolicyNo"}), (QStringList{"5", "2", "4"})) << "A missing address hides no premium.";
    db->Run("delete from Client");
    EXPECT_EQ(Due({"PolicyNo", "Mobile"})[0], "5 98 1") << "that of his home";
}

TEST_P(HomeRows, GraceAndItsColours)
{
    // The end is that of the latest due's grace; the colour is that of the due date.
    struct Case {
        const char *mode, *due, *today, *end;
        int plan;
        QColor colour;
    };
    // Fifteen days of grace for monthly premiums, and for plans 153, 164 and 177 in any mode tried
    // here. Otherwise a month, but at least 30 days: from 10 February to 12 March, from 10 March
    // to 10 April. The last day still counts, so it is blue, and the day after is red. On the due
    // date itself there is no colour. The first element names its type so that the others can be
    // read as the same.
    for (const Case& c : {Case{"Q", "2023-02-10", "2023-03-12", "12/3/23", 14, look::blue},
                          {"Q", "2023-03-10", "2023-04-11", "10/4/23", 14, look::red},
                          {"Y", "2023-03-10", "2023-03-10", "10/4/23", 14, {}},
                          {"M", "2023-03-10", "2023-03-25", "25/3/23", 14, look::blue},
                          {"M", "2023-03-10", "2023-03-26", "25/3/23", 14, look::red},
                          {"Y", "2023-03-10", "2023-03-26", "25/3/23", 153, look::red},
                          {"Y", "2023-03-10", "2023-03-26", "25/3/23", 164, look::red},
                          {"Y", "2023-03-10", "2023-03-26", "25/3/23", 177, look::red},
                          {"Y", "2023-03-10", "2023-03-26", "10/4/23", 190, look::blue},
                          {"Y", "2022-03-10", "2023-03-20", "10/4/23", 14, look::red},    // Only its latest due is still in grace.
                          {"E", "2023-03-10", "2023-03-20", "25/3/23", 14, look::blue}}) {
        // Set before the policy is added, because the dues and the list both depend on today.
        const ClockAt then(QDate::fromString(c.today, Qt::ISODate));
        const QDate due = QDate::fromString(c.due, Qt::ISODate);
        AddPolicy(due.addYears(-1), c.mode, 20, 1'000, due, {{"PlanInternalNo", c.plan}});
        const HomeList list = PremiumDueList();
        const auto set = list.MakeSet(*db);
        list.read(*set, Chosen(list, {}));
        // Policies of the earlier cases stay in the book and may be listed too, so the row is
        // looked up by the newest number.
        const Row row = set->Find({{"PolicyNo", QString::number(policies)}});
        ASSERT_TRUE(row) << c.today;
        EXPECT_EQ(Shown(row.Value("ExpiryDate")), c.end) << c.today;
        // The colour is a rule of the column that looks at the whole row; that is why the column
        // is found first and then asked about this row.
        const auto column = std::find_if(list.columns.begin(), list.columns.end(), [](const Field& f) { return f.column == "DueDate"; });
        EXPECT_EQ(column->colour->of(row), c.colour) << c.today;
    }
}

TEST_P(HomeRows, ChoicesLeaveDuesOut)
{
    const QDate due(2024, 6, 1);
    AddPolicy({2020, 6, 1}, "Y", 20, 1'000, due);
    AddPolicy({2020, 6, 1}, "Y", 20, 1'000, due, {{"AgencyInternalNo", 2}});
    AddPolicy({2020, 6, 1}, "Y", 20, 1'000, due, {{"ECS", 1}});
    AddPolicy({2020, 6, 1}, "Y", 20, 1'000, due, {{"SpecialRemark", "Friend"}});
    AddDocument(9, {2020, 6, 1}, "OTP");
    // A policy of another insurer, with premiums that are entered one by one instead of being
    // posted. Its key and number are 9, to tell it from the four others.
    Put(*db, "OtherPolicy",
        {{"OtherPolicyInternalNo", 9},
         {"PolicyNo", "9"},
         {"CompanyShortName", "PST"},
         {"HolderInternalNo", 1},
         {"AgencyInternalNo", 1},
         {"Mode", "Y"},
         {"LastUnPaidPremium", due}});
    for (int i = 0; i < 3; ++i)
        Put(*db, "OtherPolicyPremium",
            {{"OtherPolicyInternalNo", 9}, {"OtherPolicyPremiumInternalNo", i}, {"DueDate", due.addYears(i)}, {"Premium", 500}});

    const auto shown = [&](const HomeChosen& other) { return Due({"PolicyNo"}, other).join(""); };
    // Each of these choices takes away exactly one policy: 2 is of the agency "Others", 3 is
    // marked for ECS, and 9 is of another insurer.
    EXPECT_EQ(shown({}), "12349");
    EXPECT_EQ(shown({{"ExcludeOthers", true}}), "1349");
    EXPECT_EQ(shown({{"ExcludeECS", true}}), "1249");
    EXPECT_EQ(shown({{"ExcludeOtherPolicy", true}}), "1234");
    PutClaim(*db, 8, 1, "DT", QDate(2024, 6, 1));
    EXPECT_EQ(shown({}), "") << "They were his.";
    // Two policies now insure more than him: number 3 becomes a couple's, number 4 gets a second
    // life. The statuses are set again, since both were closed when he died.
    db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = 2 where PolicyPropInternalNo = 3");
    Put(*db, "Member", {{"MemberInternalNo", 2}});
    Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", 4}, {"PolicyProposalHolderInternalNo", 1}, {"HolderInternalNo", 2}});
    ledger::SetStatus(*db);
    EXPECT_EQ(shown({}), "4") << "His family is insured for illness. For a couple the first death pays.";
    // Taking the claim away doesn't reopen the policies by itself; FollowClaims has to look at the
    // claims again.
    db->Run("delete from Maturity");
    FollowClaims(*db);
    // Upper and lower case don't matter: "friend" finds the remark "Friend".
    EXPECT_EQ(shown({{"SpecialRemark", "friend"}}), "49") << "other insurers' policies have no remark";
    // Another insurer's premium has no days of grace here, so its end is the due date. Its
    // commission is empty, which gives the two spaces.
    EXPECT_EQ(Due({"DueDate", "ExpiryDate", "PremiumAmount", "Commission", "CompanyShortName"}).last(), "1/6/24 1/6/24 500  PST");

    // Policy 1 has no ECS mark but the mode E, and goes; policy 3 has the mark and is gone as
    // before.
    db->Run("update PolicyProposal set Mode = 'E' where PolicyPropInternalNo = 1");
    EXPECT_EQ(shown({{"ExcludeECS", true}}), "249") << "this mode is paid by ECS, whatever the policy's mark says";

    const HomeList list = PremiumDueList();
    // The remarks offered are those found in the book, after "All".
    EXPECT_EQ(list.choices.back().offers(*db), (Codes{{"All", "All"}, {"Friend", "Friend"}}));
}

// Another yearly policy has its own premiums, and is asked for none after the last.
TEST_P(HomeRows, AGeneralInsuranceThatWasNotRenewedComesBackEachYear)
{
    // Two policies that are alike but for their insurer, which alone decides whether a new year's
    // due is made up.
    for (const char* company : {"GIC", "PST"}) {
        const int key = *company == 'G' ? 8 : 9;
        AddDocument(key, {2021, 6, 20}, "OTP");
        Put(*db, "OtherPolicy",
            {{"OtherPolicyInternalNo", key},
             {"PolicyNo", company},
             {"CompanyShortName", company},
             {"PlanName", "Motor"},
             {"HolderInternalNo", 1},
             {"AgencyInternalNo", 1},
             {"Mode", "Y"},
             {"LastUnPaidPremium", QDate(2022, 6, 20)}});
        Put(*db, "OtherPolicyPremium",
            {{"OtherPolicyInternalNo", key}, {"OtherPolicyPremiumInternalNo", key}, {"DueDate", QDate(2022, 6, 20)}, {"Premium", 500}});
    }
    // On 10 June 2022 both are asked for the premium that is stored. In March 2023 that one is 254
    // days old and the next lies beyond the window. In 2024 a window of 7 days ends on 17 June,
    // too early, and one of 15 reaches the 20th. In October that due is 103 days old and still
    // shown. In 2027 more than five years have gone by since the stored due.
    for (const auto& [day, window, listed] : {std::tuple(QDate(2022, 6, 10), 45, "GIC 20/6/22 20/6/22|PST 20/6/22 20/6/22"),
                                              {QDate(2023, 3, 1), 45, ""},
                                              {QDate(2024, 6, 10), 7, ""},
                                              {QDate(2024, 6, 10), 15, "GIC 20/6/24 20/6/24"},
                                              {QDate(2024, 10, 1), 0, "GIC 20/6/24 20/6/24"},
                                              {QDate(2027, 7, 1), 45, ""}}) {
        const ClockAt then(day);
        EXPECT_EQ(Due({"PolicyNo", "DueDate", "FUP"}, {{"Due", window}}).join('|'), listed) << qPrintable(Shown(day));
    }
    const HomeList list = PremiumDueList();
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {{"Due", 15}}));
    // The text is cut down to the two figures in question. It must name the due of this year,
    // although the only stored premium is that of 2022.
    db->Run("update SMS set Message = '{NetPremium} {DueDate}' where SMSInternalNo = :key", {{"key", sms::premiumDueTemplate}});
    Answers answers;
    // The question before sending is answered with no. Its text is kept in said, which is where
    // the message is read from.
    answers.yes = false;
    FormFiller screens;
    SmsAction("Due").runAll({{set->At(0)}}, screens, sms::premiumDueTemplate);
    EXPECT_TRUE(answers.said.last().contains("500 20/06/2024")) << answers.said.last().toStdString();
    // Some agents enter each renewal as a new policy, since the insurer gives it another number.
    AddDocument(10, {2022, 6, 22}, "OTP");
    Put(*db, "OtherPolicy", {{"OtherPolicyInternalNo", 10}, {"CompanyShortName", "GIC"}, {"HolderInternalNo", 1}});
    // Policy 10 is moved about instead of entering a new one each time; if it counts as the
    // renewal, the old one leaves the list. For that the plan must be the same and the start must
    // fit: three days before the end of the year fits, ten days before doesn't, nor does a start
    // four months later.
    for (const auto& [day, plan, listed] : {std::tuple(QDate(2022, 6, 22), "Health", "GIC"),
                                            {QDate(2021, 9, 1), "Motor", "GIC"},
                                            {QDate(2022, 10, 20), "Motor", "GIC"},    // his second car
                                            {QDate(2022, 6, 10), "Motor", "GIC"},     // that, too: the first was still insured
                                            {QDate(2023, 6, 10), "Motor", "GIC"},     // its next year
                                            {QDate(2022, 6, 20), "Motor", ""},
                                            {QDate(2022, 6, 17), "Motor", ""},      // renewed some days early
                                            {QDate(2023, 7, 1), "Motor", ""}}) {    // after a year without, or moved on since
        db->Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = 10", {{"day", day}});
        db->Run("update OtherPolicy set PlanName = :plan where OtherPolicyInternalNo = 10", {{"plan", plan}});
        EXPECT_EQ(Due({"PolicyNo"}, {{"Due", 15}}).join('|'), listed) << plan << ' ' << qPrintable(Shown(day));
    }
    // The other policy is renewed as well, once its insurer is a general one and it runs for a year.
    for (const auto& [change, listed] : {std::pair("update Company set CompanyType = 'G' where CompanyShortName = 'PST'", ""),
                                         {"update OtherPolicy set Term = 1 where OtherPolicyInternalNo = 9", "PST 20/6/24"}}) {
        // The changes add up. The new type of insurer isn't enough, and only with a term of one
        // year does the policy come back. The other one stays away, since the last case above left
        // its renewal in place.
        db->Run(change);
        EXPECT_EQ(Due({"PolicyNo", "DueDate"}, {{"Due", 30}}).join('|'), listed);
    }
    // Seen from this day the renewal of July 2023 has not begun, so both policies are asked for
    // their premium again.
    const ClockAt dayOfRenewal(QDate(2022, 6, 20));
    EXPECT_EQ(Due({"PolicyNo"}).join('|'), "GIC|PST");
    // The same record now becomes the renewal of the other insurer's policy, which shows that a
    // renewal is tied to its insurer as well as to its plan.
    db->Run("update OtherPolicy set CompanyShortName = 'PST' where OtherPolicyInternalNo = 10");
    db->Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = 10", {{"day", Today()}});
    EXPECT_EQ(Due({"PolicyNo"}).join('|'), "GIC") << "The renewal was entered as a new policy.";
}

// On 1 June. The policies themselves stand on the terms of their first unpaid premium, of April.
TEST_P(HomeRows, APremiumDueHasTheTermsThatAConversionGaveIt)
{
    for (const auto& [before, since, premium] : {std::tuple("M", "Q", 3'100), {"S", "Q", 3'100}, {"S", "M", 1'050}, {"M", "S", 1'000}}) {
        // Those that begin with mode S also get the ECS mark. Number 2 and 3 still show up when
        // ECS is left out: with the conversion to a mode that is paid by hand, the mark no longer
        // hides them.
        const int policy = AddPolicy({2014, 3, 1}, before, 20, 1'000, {2024, 4, 1}, {{"ECS", *before == 'S'}}), conversion = 100 + policy;
        AddDocument(conversion, {2024, 6, 1}, "CON");
        Put(*db, "Conversion",
            {{"ConversionInternalNo", conversion},
             {"PolicyPropInternalNo", policy},
             {"ApplicableFrom", QDate(2024, 6, 1)},
             {"Mode", since},
             {"Premium", premium}});
        // AddPolicy posted the dues on the old terms; this posts them again with the conversion in
        // place.
        ledger::spPostPremiumDue(*db, {policy});
    }
    // Number 5 stays in mode S throughout and is in neither list below, as his employer pays.
    // Number 4 changed to it in June, but was monthly when the open premiums of April and May fell
    // due.
    AddPolicy({2014, 3, 1}, "S", 20, 1'000, {2024, 4, 1});
    const QStringList paidByHand{"1 1/6/24 1/4/24 3100 Qly", "2 1/6/24 1/4/24 3100 Qly", "3 1/6/24 1/4/24 1050 Mly"};
    EXPECT_EQ(Due({"PolicyNo", "DueDate", "FUP", "OnlyPremium", "Mode"}), paidByHand + QStringList("4 1/6/24 1/4/24 1000 SSS"));
    EXPECT_EQ(Due({"PolicyNo"}, {{"ExcludeECS", true}}).join(""), "1234") << "the fourth client owes the premiums of April and May himself";

    // Monthly until its premium of 25 May, whose grace ended yesterday.
    const int policy = AddPolicy({2014, 3, 25}, "M", 20, 1'000, {2024, 5, 25});
    AddDocument(150, {2024, 6, 25}, "CON");
    Put(*db, "Conversion",
        {{"ConversionInternalNo", 150}, {"PolicyPropInternalNo", policy}, {"ApplicableFrom", QDate(2024, 6, 25)}, {"Mode", "Q"}, {"Premium", 3'100}});
    ledger::spPostPremiumDue(*db, {policy});
    // The due of 25 June is quarterly, but the oldest one was monthly and has 15 days: 25 May and
    // 15 days is 9 June. Under the new mode its grace would seem to run on.
    EXPECT_EQ(Due({"DueDate", "Mode", "OldestGraceEnd"}, {{"Due", 15}})[0], "25/6/24 Qly 9/6/24");
}

TEST_P(HomeRows, CommissionFollowsThePolicyYear)
{
    db->Run("delete from CommissionRate");
    int key = 0;
    // Rates for the first, the second and third, and all later years, for terms from 15 years on.
    for (const auto& [from, to, percent] : {std::tuple{1, 1, 25.0}, {2, 3, 7.5}, {4, 99, 5.0}})
        Put(*db, "CommissionRate",
            {{"CommissionRateInternalNo", ++key},
             {"PlanInternalNo", 14},
             {"Mode", "Q"},
             {"FromTerm", 15},
             {"ToTerm", 99},
             {"FromPolicyYear", from},
             {"ToPolicyYear", to},
             {"Percentage", percent}});
    for (const QDate doc : {QDate(2023, 9, 1), QDate(2023, 6, 1), QDate(2021, 12, 1), QDate(2021, 6, 1)})
        AddPolicy(doc, "Q", 20, 1'000, {2024, 6, 1});
    AddPolicy({2021, 12, 1}, "Q", 10, 1'000, {2024, 6, 1});
    // All have a due on 1 June 2024. Begun on 1 September 2023 it lies in the first year: 25 % of
    // 1,000. Begun on 1 June 2023 it is the anniversary, which belongs to the second year: 75. The
    // third is two and a half years old, the fourth exactly three, so it is in its fourth year:
    // 50. The last has a term of 10, for which there is no rate, and its commission stays empty.
    EXPECT_EQ(Due({"PolicyNo", "Commission"}), (QStringList{"1 250", "2 75", "3 75", "4 50", "5"}));
}

TEST_P(HomeRows, LoanInterest)
{
    const int policy = AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15});
    AddDocument(50, {2022, 10, 1}, "PLN");
    // The first instalment differs from the others, so that a mix-up of the two would show in the
    // sums.
    Put(*db, "Loan",
        {{"LoanInternalNo", 50},
         {"PolicyPropInternalNo", policy},
         {"Amount", 30'000},
         {"FirstUnpaidLoanInstallmentDate", QDate(2023, 9, 15)},
         {"FirstInstallment", 1'350},
         {"RemainingInstallment", 1'380},
         {"ToDate", QDate(2034, 3, 15)}});
    ledger::PostLoans(*db, {policy});
    const auto shown = [&](int days) {
        return Rows(*db, LoanInterestList(),
                    {"DueDate", "FUP", "Amount", "NoOfInterestPending", "InterestAmount", "PrincipalAmount", "ExpiryDate", "LateFee", "NetDueAmount"},
                    {{"Loan", days}});
    };
    // Two instalments are open, 1,350 and 1,380, which makes 2,730. From 15 March to today are 87
    // days, at 9.5 % and 360 days to the year 689. With the late fee that is 30,000 + 2,730 + 689
    // + 256 = 33,675. The end is 30 days after the last due.
    EXPECT_EQ(shown(0), QStringList("15/3/24 15/9/23 1380 2 2730 30000 14/4/24 256 33675")) << "the late fee of today, not that of 15 March";
    EntityModule payment(*db, InterestPayment());
    payment.FormRefresh();
    const Row repaid = payment.Set().Current();
    // The policy comes first, then the number of instalments and the principal, as on the form.
    // What it then works out must equal the list's last column.
    for (const auto& [field, value] : Values{{"PolicyPropInternalNo", policy}, {"NoOfInstallment", 2}, {"Principal", 30'000}}) repaid[field] = value;
    EXPECT_EQ(repaid.Amount("NetAmount"), 33'675) << "what it costs to repay the loan today";
    // With ten years the policy ended on 15 March 2024, while status R alone would keep it on the
    // list.
    db->Run("update PolicyProposal set Term = 10, PolicyStatus = 'R'");
    EXPECT_EQ(shown(0), QStringList()) << "A reduced policy keeps its status when it has matured.";
    // Before the first instalment falls due. The policy, which now has a term of ten years, still
    // runs on this day, so it can be listed again.
    const ClockAt earlier(QDate(2023, 9, 10));
    EXPECT_EQ(shown(0), QStringList());
    // Five days ahead, one instalment and no late fee: 30,000 + 1,350.
    EXPECT_EQ(shown(7), QStringList("15/9/23 15/9/23 1350 1 1350 30000 15/10/23 0 31350"));
}

// The insurer had granted it at 10 %. Since June 2017 loans cost 9.5 %.
TEST_P(HomeRows, LateInterestOnWhatADepositHasLeftOfALoanCostsTheSameInAllPlaces)
{
    const int policy = AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15});
    AddDocument(50, {2016, 10, 1}, "PLN");
    Put(*db, "Loan", {{"LoanInternalNo", 50}, {"PolicyPropInternalNo", policy}, {"Amount", 40'000}});
    AddDocument(51, {2021, 3, 15}, "PLD");
    // The deposit paid back 10,000 of 40,000 and states the new instalments itself: 1,500 is 5 %
    // of the 30,000 that are left, for half a year.
    Put(*db, "InterestPayment",
        {{"InterestPaymentInternalNo", 51},
         {"PolicyPropInternalNo", policy},
         {"Principal", 10'000},
         {"FirstUnpaidLoanInstallmentDate", QDate(2021, 9, 15)},
         {"FirstInstallment", 1'500},
         {"RemainingInstallment", 1'500}});
    ledger::PostLoans(*db, {policy});

    EntityModule payment(*db, InterestPayment());
    payment.FormRefresh();
    const Row deposit = payment.Set().Current();
    for (const auto& [field, value] : Values{{"PolicyPropInternalNo", policy}, {"NoOfInstallment", 6}, {"Principal", 30'000}}) deposit[field] = value;
    // The open half-years end on 15 September and 15 March from 2021 to 2024, six times 1,500. The
    // 87 days since then are reckoned with 360 to the year: 30,000 x 10 % x 87 / 360 = 725.
    EXPECT_EQ(deposit.Amount("InterestAmount"), 9'000 + 725) << "six half-years, and 87 days";
    // Compounded, the debt has grown to about 41,174. Less the principal of 30,000 and the plain
    // interest of 9,725 that leaves the fee.
    EXPECT_EQ(deposit.Amount("LateFee"), 1'450) << "30,000 x 1.05 ^ 6, and 87 days, less all that";
    const QString fee = deposit.Amount("LateFee").ToText(), all = deposit.Amount("NetAmount").ToText();

    EXPECT_EQ(Rows(*db, LoanInterestList(), {"LateFee", "NetDueAmount"}, {{"Loan", 0}}), QStringList(fee + ' ' + all));
    // A message starts with no more than the policy and the due date. Its fee and total are worked
    // out on their own, and have to meet the form's.
    NamedValues message(QVariantMap{{"PolicyPropInternalNo", policy}, {"DueDate", QDate(2024, 3, 15)}, {"NetDueAmount", {}}});
    sms::AddLoanFigures(message);
    EXPECT_EQ(message.Text("LateFee") + ' ' + message.Text("NetDueAmount"), fee + ' ' + all);
    const print::Report reminder = Make(reports::LoanReminder(), {{"order", "P"}, {"from", QDate(2024, 3, 1)}, {"to", Today()}});
    EXPECT_EQ(Printed(reminder.body[0], "Late Fee").value(0), "1,450");
}

TEST_P(HomeRows, Wishes)
{
    // The client is added first, since the birth date is written into the member's record that
    // this makes.
    const auto born = [&](int key, const QString& name, QDate date) {
        AddClient(key, name);
        db->Run("update Member set ActualBirthDate = :date where MemberInternalNo = :key", {{"date", date}, {"key", key}});
    };
    // Today and the seventh day are the edges of the windows tried below, and yesterday lies just
    // outside. The dead client's birthday falls within the week, so that only his death can keep
    // him off the list.
    born(2, "Today", {1980, 6, 10});
    born(3, "Yesterday", {1980, 6, 9});
    born(4, "Soon", {2000, 6, 17});
    born(5, "Dead", {1950, 6, 12});
    // Her birthday is far from both windows, so she appears for her wedding day alone.
    db->Run("update Member set ActualBirthDate = :date where MemberInternalNo = 1", {{"date", QDate(1990, 12, 1)}});
    AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15}, {{"HolderInternalNo", 5}});
    // A survival benefit of nothing is no reason for a good wish.
    AddPolicy({2009, 6, 20}, "Y", 25, 1'000, {2020, 6, 20}, {{"PlanInternalNo", 75}});    // paid-up: its benefit is 0
    // Policy 1 is that of client 5, as it was the first to be added.
    PutClaim(*db, 60, 1, "DT", QDate(2024, 6, 1));
    Put(*db, "Member", {{"MemberInternalNo", 6}, {"Name", "Prospect"}});
    Put(*db, "ProspectiveClient",
        {{"ProspectiveClientInternalNo", 6}, {"AddressInternalNo", 4}, {"WeddingAnniversary", QDate(2020, 6, 11)}, {"Cellular", "77"}});
    // Sunita was a prospect once, and is wished once.
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 1}, {"AddressInternalNo", 4}, {"WeddingAnniversary", QDate(2015, 6, 10)}});

    const auto shown = [&](int days) {
        return Rows(*db, WishingList(), {"Date", "MemberName", "Family", "Description", "Age", "Phone1", "Mobile"}, {{"Wishing", days}});
    };
    // The age in her row is her own, 33, not the years that she has been married. Yesterday's
    // birthday is gone.
    EXPECT_EQ(shown(0), (QStringList{"10/6/24 Sunita Patil Wedding Anniversary 33 phone2 98 1", "10/6/24 Today Patil Birthday 44 phone2 98 1"}));
    // The first two are today's again. The prospect's age isn't known, hence the two spaces before
    // his phone, and the number is his own instead of his address's.
    EXPECT_EQ(shown(7).mid(2),
              (QStringList{"11/6/24 Prospect Prospective Client Wedding Anniversary  phone4 77", "17/6/24 Soon Patil Birthday 24 phone2 98 1"}));

    {
        // The words are translated when the list is read, so the language has to be set before
        // that, and it holds for this block only.
        const InLanguage speaking("GUJ");
        EXPECT_TRUE(shown(7).at(2).contains("સંભવિત ગ્રાહક"));
    }

    // Both come round in the new year.
    const ClockAt yearEnd(QDate(2024, 12, 20));
    db->Run("update Member set ActualBirthDate = :date where MemberInternalNo = 4", {{"date", QDate(2000, 1, 5)}});
    db->Run("update Client set WeddingAnniversary = :date where MemberInternalNo = 1", {{"date", QDate(2015, 1, 5)}});
    // The window of 30 days ends on 19 January, so the day has to be looked for in the next year
    // too. The age is that of the day of the wish: she turns 34 on 1 December, and he is 25 on the
    // 5th.
    EXPECT_EQ(shown(30), (QStringList{"5/1/25 Soon Patil Birthday 25 phone2 98 1", "5/1/25 Sunita Patil Wedding Anniversary 34 phone2 98 1"}));
    // The month and day fit, but the year lies ahead; without a look at it she would be wished
    // before she is married.
    db->Run("update Client set WeddingAnniversary = :date where MemberInternalNo = 1", {{"date", QDate(2026, 1, 5)}});
    EXPECT_EQ(shown(30), QStringList("5/1/25 Soon Patil Birthday 25 phone2 98 1")) << "the wedding is still to come";
}

TEST_P(HomeRows, OfTwoCouplesWithOneWeddingDayTheWidowAloneIsNotWished)
{
    const char* names[] = {"Anil", "Asha", "Ravi", "Rekha"};
    for (int i = 0; i < 4; ++i) AddClient(11 + i, names[i], {2010, 6, 10});
    // All four share the family and the wedding day, so those can't tell who is married to whom.
    // The nominee does: Asha is named on the policy of Anil.
    const int his = AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15}, {{"HolderInternalNo", 11}, {"Nominee", "Asha"}});
    AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15}, {{"HolderInternalNo", 13}, {"Nominee", "Rekha"}});
    PutClaim(*db, 60, his, "DT", QDate(2024, 1, 1));
    // He is left out because he died, she because her husband did. Sunita has the same day in
    // another year and is wished as usual.
    EXPECT_EQ(Rows(*db, WishingList(), {"MemberName"}, {{"Wishing", 0}}), QStringList({"Ravi", "Rekha", "Sunita"}));
}

TEST_P(HomeRows, EachDayHasItsOwnWishes)
{
    // There is one member so far, so the update needs no condition. She now has two rows for the
    // same day.
    db->Run("update Member set ActualBirthDate = :date", {{"date", QDate(1980, 6, 10)}});    // Sunita married on her birthday.
    const HomeList list = WishingList();
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {}));
    QStringList offered;
    // Two rows with two actions each give four offers. Each row must get the one that fits its
    // occasion, by SMS and by letter. They are sorted afterwards, as the order of the rows is not
    // in question.
    for (const Row& row : set->Rows())
        for (const HomeAction& action : {SmsAction("Wishing"), FaxLetterAction()})
            for (const auto& [name, key] : action.offers(row)) offered << row.Text("Description") + ": " + name;
    offered.sort();
    EXPECT_EQ(offered, (QStringList{"Birthday: Birthday Wishes", "Birthday: Birthday Wishes", "Wedding Anniversary: Anniversary Wishes",
                                    "Wedding Anniversary: Anniversary Wishes"}));

    db->Run("delete from Letter");
    // Without a fitting letter the action refuses and says what to do, instead of offering an
    // empty choice.
    EXPECT_EQ(RefusalOf([&] { FaxLetterAction().offers(set->At(0)); }),
              "There is no letter of this type. Please write one under Go > Masters > Letters.");
}

TEST_P(HomeRows, AMessageAsksForThePremiumsThatAreOpen)
{
    // Its payments end after ten years, so April 2024 is the only premium left, though the policy
    // runs for fifteen.
    AddPolicy({2014, 5, 15}, "M", 10, 1'000, {2024, 4, 15}, {{"Term", 15}});    // the last one
    AddPolicy({2014, 3, 15}, "M", 20, 1'000, {2024, 4, 15});
    AddPolicy({2014, 3, 15}, "Y", 20, 1'000, {2024, 6, 15});
    AddPolicy({2014, 5, 15}, "Q", 20, 1'000, {2024, 2, 15}, {{"Premium2", 900}, {"Premium2DOC", QDate(2024, 5, 15)}});
    const HomeList list = PremiumDueList();
    // The window reaches 15 June, so that rows for number 2 and 3 show that due.
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {{"Due", 15}}));
    Answers answers;
    answers.yes = false;
    FormFiller screens;
    QStringList asked;
    for (const Row& row : set->Rows()) {
        SmsAction("Due").runAll({{row}}, screens, sms::premiumDueTemplate);
        // Cuts the amount out of the text: what follows the first "Rs." up to the next space.
        asked << row.Text("PolicyNo") + ' ' + answers.said.last().section("Rs.", 1).section(' ', 0, 0);
    }
    asked.sort();
    // Number 2 is asked for April and May, 2,000 and 28 of interest, but not for 15 June, which
    // hasn't come. Number 3 owes nothing older, so it is asked for the coming one. Number 4 owes
    // 1,000 for February and 900 for May, since its premium changed, and 38 on top.
    EXPECT_EQ(asked, (QStringList{"1 1019", "2 2028", "3 1000", "4 1938"})) << "with interest of 9.5 %, and its tax";
}

// A monthly premium of 1,000 that falls due on the 28th. The debit of 28/5 has failed.
TEST_P(HomeRows, WhoPaysByEcsIsToldOfAllThatHisBankWillTakeOnTheDayThatIsNamed)
{
    AddPolicy({2014, 3, 28}, "E", 20, 1'000, {2024, 5, 28});
    const HomeList list = PremiumDueList();
    Answers answers;
    answers.yes = false;
    FormFiller screens;
    // Up to and on the 28th, that day's debit is named with its single premium. From then on the
    // next debit takes the missed one too: 2,000 and 9 of interest on 28 June, and a month later
    // 3,000 and 28. The days around each 28th are tried because the named day changes there.
    for (const auto& [today, told] : {std::pair{QDate(2024, 5, 25), "1000 28/05/2024"},
                                      {QDate(2024, 5, 28), "1000 28/05/2024"},
                                      {QDate(2024, 5, 31), "2009 28/06/2024"},
                                      {QDate(2024, 6, 27), "2009 28/06/2024"},
                                      {QDate(2024, 6, 28), "2009 28/06/2024"},
                                      {QDate(2024, 6, 29), "3028 28/07/2024"}}) {
        const ClockAt then(today);
        const auto set = list.MakeSet(*db);
        list.read(*set, Chosen(list, {{"Due", 15}}));
        SmsAction("Due").runAll({{set->At(0)}}, screens, sms::premiumDueTemplate);
        const QString text = answers.said.last();
        EXPECT_EQ(text.section("Rs.", 1).section(' ', 0, 0) + ' ' + text.section("account on ", 1).section('.', 0, 0), told)
            << qPrintable(Shown(today));

        // The same message also goes out on a schedule, which finds its rows with a stored query
        // and not with the list. Both ways must name the same sum and day.
        RecordSet scheduled(*db, db->Value("select SQLStatement from SQLStatement where SQLStatementID = 1").toString());
        scheduled.Open({{"FromDay", today.addDays(-60)}, {"UptoDay", today.addDays(7)}, {"ExecOn", today}});
        for (const Row& row : scheduled.Rows()) {
            NamedValues due(row);
            // Fills in the net premium and the day of the debit, which the query's row doesn't
            // bring along in this form.
            sms::AddPremiumFigures(due);
            EXPECT_EQ(due.Amount("NetPremium").ToText() + ' ' + due.Date("ECSDate").toString("dd/MM/yyyy"), told) << qPrintable(Shown(today));
        }
    }
}

TEST_P(HomeRows, AWishCanTellOfNoPremium)
{
    const int anniversary = 3;
    // A wish is tied to no policy, so there is nothing from which this field could be filled.
    db->Run("update SMS set Message = 'Best wishes! {NextDue}' where SMSInternalNo = :key", {{"key", anniversary}});
    const HomeList list = WishingList();
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {}));
    Answers answers;
    answers.yes = false;
    FormFiller screens;
    // The whole sending stops; it doesn't go out with a gap. The reason is told first, which is
    // why the text is looked for at the start of what was said.
    EXPECT_THROW(SmsAction("Wishing").runAll({{set->At(0)}}, screens, anniversary), Abort);
    EXPECT_TRUE(answers.said.value(0).startsWith("{NextDue} cannot be filled in")) << qPrintable(answers.said.join('\n'));
}

TEST_P(HomeRows, Appointments)
{
    Put(*db, "SubAgency", {{"SubAgencyInternalNo", 1}, {"Name", "Ahire"}});
    // Links Sunita to the sub-agent: an appointment has no agent in these records, and is found
    // through the client's policy.
    AddPolicy({2014, 3, 15}, "Y", 20, 12'000, {2025, 3, 15}, {{"SubAgencyInternalNo", 1}});
    int key = 0;
    // Entered out of order, with one of yesterday. The one of the 10th is with the client and is
    // listed under her name, although "Bank" is typed in it as well.
    for (const auto& [day, member] : {std::pair{12, 0}, {10, 1}, {9, 0}})
        Put(*db, "Appointment",
            {{"AppointmentInternalNo", ++key},
             {"AppointmentDate", QDate(2024, 6, day)},
             {"Name", "Bank"},
             {"MemberInternalNo", member ? QVariant(member) : QVariant()}});
    const auto shown = [&](const HomeChosen& other) { return Rows(*db, AppointmentList(), {"AppointmentDate", "Name"}, other); };
    EXPECT_EQ(shown({}), QStringList("10/6/24 Sunita"));
    EXPECT_EQ(shown({{"Appointment", 7}}), (QStringList{"10/6/24 Sunita", "12/6/24 Bank"}));
    // The bank is no client, so no sub-agent leads to it.
    EXPECT_EQ(shown({{"Appointment", 7}, {"AppointmentSelAgent", 1}}), QStringList("10/6/24 Sunita"));
    // The times hold the day on which they were typed.
    for (const auto& [name, typed] : {std::pair{"Late", QDateTime({2024, 6, 1}, {16, 0})}, {"Early", QDateTime({2024, 6, 8}, {9, 30})}})
        Put(*db, "Appointment",
            {{"AppointmentInternalNo", ++key}, {"AppointmentDate", QDate(2024, 6, 11)}, {"Name", name}, {"AppointmentTime", typed}});
    // Both are on the 11th, at 9:30 and 16:00. Sorted by the whole stored time the late one would
    // come first, since it was typed a week before, so only the hours may count.
    EXPECT_EQ(shown({{"Appointment", 7}}), (QStringList{"10/6/24 Sunita", "11/6/24 Early", "11/6/24 Late", "12/6/24 Bank"}));
    db->Run("delete from Appointment where AppointmentInternalNo > 3");

    // The next one is with the same person.
    struct : FormFiller {
        // Takes the place of the form: makes a new appointment, lets the action fill it in through
        // begin, and notes what it then holds. Nothing is stored.
        bool Edit(const QString&, const QVariant&, const QString&, const Begin& begin) override
        {
            EntityModule module(Db(), appointments::Appointment());
            module.FormRefresh();
            begin(module);
            const Row next = module.Set().Current();
            opened << next.Text("AppWith") + ' ' + next.Text("Name") + ' ' + next.Text("Phone1");
            return false;
        }
    } screens;
    // Gives each appointment a number that ends in its key, so that the copied phone shows which
    // one it came from.
    db->Run("update Appointment set Phone1 = '98220' || AppointmentInternalNo");
    const HomeList list = AppointmentList();
    const auto rows = list.MakeSet(*db);
    list.read(*rows, Chosen(list, {{"Appointment", 7}}));
    for (const Row& row : rows->Rows()) ReminderAction().run(row, screens, {});
    // A row from elsewhere may hold two numbers in one field. The first is taken, without its
    // space and with 91 in front: 98220 12345 becomes 919822012345.
    RecordSet twoNumbers(*db, "select 'Asha' as Name, '98220 12345/54321' as Mobile");
    twoNumbers.Open();
    ReminderAction().run(twoNumbers.At(0), screens, {});
    EXPECT_EQ(screens.opened, QStringList({"Client Sunita 982202", "Other Bank 982201", "Other Asha 919822012345"}));
}

TEST_P(HomeRows, Claims)
{
    db->Run("delete from SurvivalBenefit");
    // Benefits of plan 75 after 5 and 10 years for a term of 20, and after 15 years with term 0,
    // which stands for all terms. Policy 4 has a term of 25 and gets its benefit through the last
    // one alone.
    for (int i = 1; i <= 3; ++i)
        Put(*db, "SurvivalBenefit", {{"SurvivalBenefitInternalNo", i}, {"PlanInternalNo", 75}, {"Term", i == 3 ? 0 : 20}, {"Month", 60 * i}});
    AddPolicy({2004, 6, 1}, "Y", 20, 1'000, {2024, 6, 1});                                // matures on the first
    AddPolicy({2004, 7, 2}, "Y", 20, 1'000, {2024, 7, 2});                                // a day too late
    AddPolicy({2019, 6, 30}, "Y", 20, 1'000, {2024, 6, 30}, {{"PlanInternalNo", 75}});    // after 5 years
    AddPolicy({2009, 7, 1}, "Y", 25, 1'000, {2024, 7, 1}, {{"PlanInternalNo", 75}});      // after 15, in every term
    AddPolicy({2004, 6, 5}, "Y", 20, 1'000, {2024, 6, 5});                                // paid already
    Put(*db, "Maturity", {{"MaturityInternalNo", 60}, {"PolicyPropInternalNo", 5}, {"MaturityType", "MA"}});
    // The window counts from the first of the month, not from today. From 1 June, 30 days reach 1
    // July: policy 1 is in though its day has passed, and number 2, of 2 July, needs the longer
    // window.
    const auto shown = [&](int window) { return Rows(*db, ClaimList(), {"PolicyNo", "MaturityDate", "ClaimType", "MobileNo"}, {{"Claim", window}}); };
    const QStringList month{"1 1/6/24 Maturity 981", "3 30/6/24 Survival Benefit 981", "4 1/7/24 Survival Benefit 981"};
    EXPECT_EQ(shown(30), month);
    EXPECT_EQ(shown(60), month + QStringList("2 2/7/24 Maturity 981"));

    // A survival benefit goes once it is claimed, but the next one comes.
    AddDocument(61, {2019, 7, 1}, "CLA");
    Put(*db, "Maturity", {{"MaturityInternalNo", 61}, {"PolicyPropInternalNo", 4}, {"MaturityType", "SB"}});
    // The claim dates from 2019 and belongs to an earlier benefit, so the one of July 2024 is
    // still open.
    EXPECT_EQ(shown(30), month);
    db->Run("update InsuranceTransaction set Date = :date where TransactionInternalNo = 61", {{"date", QDate(2024, 7, 20)}});
    // Dated 20 July 2024 the claim is that of this benefit. It needn't carry the due date, nor lie
    // before today.
    EXPECT_EQ(shown(30), month.mid(0, 2)) << "whenever the cheque came";
    db->Run("delete from Maturity where MaturityInternalNo = 61");

    // Its premiums are paid to next year, and from then on it has another plan and a smaller sum.
    AddDocument(62, {2025, 6, 30}, "CON");
    Put(*db, "Conversion",
        {{"ConversionInternalNo", 62},
         {"PolicyPropInternalNo", 3},
         {"ApplicableFrom", QDate(2025, 6, 30)},
         {"PlanInternalNo", 14},
         {"SumAssured", 50'000}});
    // The date of the first unpaid premium decides on which terms the policy itself stands, so it
    // has to be moved before posting.
    db->Run("update PolicyProposal set LastUnPaidPremium = '2025-06-30' where PolicyPropInternalNo = 3");
    ledger::spPostPremiumDue(*db, {3});
    // Makes sure that the policy has gone over to the new plan. Otherwise the next line would
    // prove nothing.
    EXPECT_EQ(db->Int("select PlanInternalNo from PolicyProposal where PolicyPropInternalNo = 3"), 14);
    // The benefit of 30 June 2024 comes before the change, and is a fifth of the old sum of
    // 100,000.
    EXPECT_EQ(Rows(*db, ClaimList(), {"PolicyNo", "SumAssured", "MaturityAmount"}, {{"Claim", 30}}).value(1), "3 100000 20000");

    // Plan 830 is worth something after two years already, though the policy counts as lapsed.
    const Values lapsed{{"PolicyStatus", "L"}, {"PlanInternalNo", 830}, {"PremiumPayiTerm", 9}};
    // Number 6 has paid for two years and number 7 for one. Both are marked as lapsed and mature
    // on 9 June; only the first has anything coming.
    AddPolicy({2008, 6, 9}, "Y", 16, 1'000, {2010, 6, 9}, lapsed);
    AddPolicy({2008, 6, 9}, "Y", 16, 1'000, {2009, 6, 9}, lapsed);
    EXPECT_EQ(shown(30).value(1), "6 9/6/24 Maturity 981");
    AddPolicy({2004, 6, 3}, "Y", 20, 1'000, {2024, 6, 3}, {{"PlanInternalNo", 822}});    // Term assurance pays nothing in life.
    EXPECT_EQ(shown(30).size(), month.size() + 1);
    // The first five policies are kept for what follows.
    db->Run("delete from PolicyProposal where PolicyPropInternalNo > 5");

    // Next month ends on its last day, which is the 62nd in July.
    const ClockAt july(QDate(2024, 7, 5));
    // A policy's beginning is the date of its document, so moving that moves the maturity to 31
    // August 2024. The status is set again to take this in.
    db->Run("update InsuranceTransaction set Date = :date where TransactionInternalNo = 1", {{"date", QDate(2004, 8, 31)}});
    ledger::SetStatus(*db, {1});
    // From 1 July, 60 days would end on 30 August and miss it by a day. The list goes on to the
    // end of the month.
    EXPECT_EQ(shown(60).value(2), "1 31/8/24 Maturity 981");

    // Nobody is asked to claim a benefit that fell due on the day of the surrender.
    AddDocument(63, {2024, 7, 1}, "CLA");
    // Surrendered on 1 July, the very day of the benefit; so the day itself already belongs to the
    // time after the end.
    Put(*db, "Maturity", {{"MaturityInternalNo", 63}, {"PolicyPropInternalNo", 4}, {"MaturityType", "SU"}});
    ledger::SetStatus(*db, {4});
    EXPECT_EQ(shown(60), QStringList({"2 2/7/24 Maturity 981", "1 31/8/24 Maturity 981"}));
}

// Another of his policies tells that he has died.
TEST_P(HomeRows, OfACouplesPolicyTheWidowGetsTheMaturity)
{
    Put(*db, "Member", {{"MemberInternalNo", 2}});
    // Three policies with the same maturity: one of his alone, one of a couple, and one with two
    // lives insured.
    AddPolicy({2004, 6, 20}, "Y", 20, 1'000, {2024, 6, 20});
    AddPolicy({2004, 6, 20}, "Y", 20, 1'000, {2024, 6, 20}, {{"PlanInternalNo", 89}, {"JointHolderInternalNo", 2}});
    AddPolicy({2004, 6, 20}, "Y", 20, 1'000, {2024, 6, 20}, {{"PlanInternalNo", 197}, {"Unit", 1'000}});
    for (const int life : {1, 2})
        Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", 3}, {"PolicyProposalHolderInternalNo", life}, {"HolderInternalNo", life}});
    // Is over since 2019 and is on no list. It serves to carry the news of his death, which was in
    // 2018.
    AddPolicy({2004, 1, 1}, "Y", 15, 1'000, {2019, 1, 1}, {{"PolicyStatus", "C"}});
    const auto shown = [&] { return Rows(*db, ClaimList(), {"PolicyNo"}).join(""); };
    EXPECT_EQ(shown(), "123");
    PutClaim(*db, 60, 4, "DT", QDate(2018, 7, 1));
    // His own policy goes, though the claim was made on another. The other two still have someone
    // who can receive the money.
    EXPECT_EQ(shown(), "23");
}

TEST_P(HomeRows, APensionThatBeginsIsNotToldAsAllThatThePolicyPays)
{
    AddPolicy({2014, 6, 20}, "Y", 10, 10'000, {2024, 6, 20}, {{"PlanInternalNo", 818}, {"Annuity", 7'500}, {"AnnuityMode", "Y"}});
    const HomeList list = ClaimList();
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {}));
    ASSERT_EQ(set->Count(), 1);
    // The list warns below its rows, as the amount in the column looks like that of any maturity.
    EXPECT_EQ(list.note(*set), "The amount of policy 1 is one instalment of the pension that begins.");
    // A scheduled message comes with an empty amount, which AddMaturityAmount fills in. It must
    // read like the row of the list, with the mode of the pension behind the sum.
    NamedValues scheduled(QVariantMap{{"PolicyPropInternalNo", 1}, {"MaturityDate", QDate(2024, 6, 20)}, {"MaturityAmount", {}}});
    EXPECT_TRUE(sms::AddMaturityAmount(scheduled));
    for (const NamedValues& row : {NamedValues(set->At(0)), scheduled}) EXPECT_EQ(sms::FillTemplate("Rs.{MaturityAmount}", row), "Rs.7500 Yearly");
}

TEST_P(HomeRows, WhatAReducedPolicyPaysIsToldInWholeRupees)
{
    AddPolicy({2009, 6, 20}, "Y", 15, 10'000, {2013, 6, 20}, {{"PolicyStatus", "R"}});    // 4/15 of 1,00,000, and bonuses
    const HomeList list = ClaimList();
    const auto set = list.MakeSet(*db);
    list.read(*set, Chosen(list, {}));
    ASSERT_EQ(set->Count(), 1);
    // The list keeps the paise, 4/15 of the sum alone being 26,666.67. Rounding is left to the
    // text of the message; if the amount were whole already, the next line would not test that.
    EXPECT_NE(set->At(0).Amount("MaturityAmount"), 41'867);
    EXPECT_EQ(sms::FillTemplate("Rs.{MaturityAmount}", NamedValues(set->At(0))), "Rs.41867");
}

// Plan 186 gives its premiums back after two years. What that comes to is told once its rates are loaded.
TEST_P(HomeRows, ALapsedPolicyThatPaysSomethingIsListedWithoutItsRates)
{
    AddPolicy({2009, 6, 20}, "Y", 15, 10'000, {2011, 6, 20}, {{"PlanInternalNo", 186}});
    AddPolicy({2009, 6, 20}, "Y", 15, 10'000, {2011, 6, 20});
    db->Run("delete from BasicPremium");
    // Rates that were read before are still in memory, so they have to be dropped after the table
    // is emptied and before the statuses are set.
    plans::ForgetTariff();
    ledger::SetStatus(*db);
    // Both must count as lapsed, or the difference below would not come from the plan.
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal where PolicyStatus = 'L'"), 2);
    // The first is listed with an empty amount instead of being left out. The second has the usual
    // plan and gets nothing after two years.
    EXPECT_EQ(Rows(*db, ClaimList(), {"PolicyNo", "MaturityAmount"}, {{"Claim", 30}}), QStringList("1"));
    // Once more, so that what was found without rates doesn't stay in memory for the tests that
    // follow.
    plans::ForgetTariff();
}

TEST_P(HomeRows, AnIncomeThatBeginsAfterTheMaturityIsListedEachYear)
{
    // The plan is taken out for a child, who is 3 years old when it begins.
    db->Run("update Member set BirthDate = '2010-01-01'");
    AddPolicy({2013, 6, 20}, "Y", 10, 1'000, {2023, 6, 20}, {{"PlanInternalNo", 178}});
    AddDocument(60, {2023, 6, 20}, "CLA");
    Put(*db, "Maturity", {{"MaturityInternalNo", 60}, {"PolicyPropInternalNo", 1}, {"MaturityType", "MA"}});
    ledger::SetStatus(*db);
    // The maturity of 2023 is paid and claimed, which elsewhere takes a policy off the list. Here
    // the yearly income goes on, 5.5 % of the sum of 100,000.
    EXPECT_EQ(Rows(*db, ClaimList(), {"MaturityDate", "ClaimType", "MaturityAmount"}, {{"Claim", 30}}), QStringList("20/6/24 Survival Benefit 5500"));
}

TEST_P(HomeRows, AgencyStatus)
{
    AddPolicy({2023, 6, 14}, "H", 20, 1'000, {2024, 6, 14});    // two premiums paid
    AddPolicy({2023, 7, 1}, "Y", 20, 5'000, {2024, 7, 1});
    // Belongs to "Others", so it may add nothing to the figures of Kulkarni below.
    AddPolicy({2023, 7, 1}, "Y", 20, 5'000, {2024, 7, 1}, {{"AgencyInternalNo", 2}});
    AddDocument(70, {2024, 4, 30}, "COM");
    Put(*db, "Commission", {{"CommissionInternalNo", 70}, {"AgencyInternalNo", 1}, {"Month", "APR"}, {"Year", 2024}});
    int key = 0;
    // The first amount is for a premium of the policy's first year, the second for the one that
    // opens its second. Both are paid with the same bill, of 30 April 2024.
    for (const auto& [due, amount] : {std::pair{QDate(2023, 12, 14), 250}, {QDate(2024, 6, 14), 75}})
        Put(*db, "CommissionDetail",
            {{"CommissionDetailInternalNo", ++key},
             {"CommissionInternalNo", 70},
             {"PolicyPropInternalNo", 1},
             {"DueDate", due},
             {"CommissionAmount", amount}});
    const HomeList list = AgencyStatusList();
    const QStringList columns{"YearNo", "AgencyName", "NoOfLives", "NoOfPolicy", "TotalSumAssured", "TotalPremium", "FPI", "SumComm1", "SumComm2"};
    QStringList rows = Rows(*db, list, columns);
    ASSERT_EQ(rows.size(), 7);
    // By financial years both policies began in 2023-24. Their premiums are 1,000 twice and 5,000,
    // of which 6,000 are first ones. The commission counts when it was paid, which is in 2024-25.
    EXPECT_EQ(rows.mid(5), (QStringList{"2023-24 Kulkarni 1 2 200000 7000 6000 0 0", "2024-25 Kulkarni 0 0 0 0 0 250 75"}));
    // The agency's own years begin on 15 June.
    rows = Rows(*db, list, columns, {{"Agency StatusOrder", true}});
    // By his own years, 14 June 2023 is the last day of 2022-23, so the first policy moves there
    // with one premium. The next year has 5,000 and the second 1,000, and the bill of April falls
    // in it.
    EXPECT_EQ(rows.mid(5), (QStringList{"2022-23 Kulkarni 1 1 100000 1000 1000 0 0", "2023-24 Kulkarni 1 1 100000 6000 5000 250 75"}));

    const auto chart = [&](int view) { return *list.chart(*db, Chosen(list, {{"Agency Status", view}})); };
    // The sixth of seven years, 2023-24, as in the rows above.
    EXPECT_EQ(chart(1).groups[5].values[0].amount, 2);
    EXPECT_EQ(chart(2).groups[6].values[1].amount, 250);
    EXPECT_EQ(chart(3).title, "Total Policy : 2");
    // Groups without values are passed over, so that only real bars are compared.
    const auto months = [&](int view) {
        QStringList bars;
        for (const Chart::Group& group : chart(view).groups)
            if (!group.values.empty()) bars << group.label + ": " + group.values[0].amount.ToText();
        return bars.join(", ");
    };
    EXPECT_EQ(months(4), "Jun23: 1, Jul23: 1, Jun23: 1, Jul23: 1") << "first the policies, then the lives";
    // Three series one after the other: the sums assured, then the commission of the first year,
    // then that of the second. A commission stands under the month in which its policy began, not
    // under that of the payment.
    EXPECT_EQ(months(5), "Jun23: 100000, Jul23: 100000, Jun23: 250, Jul23: 0, Jun23: 75, Jul23: 0") << "the thirteenth month is of the second year";

    // Unpaid for almost a year, which makes it lapse and gives the pie a second slice.
    AddPolicy({2022, 7, 1}, "Y", 20, 5'000, {2023, 7, 1});
    QStringList slices;
    for (const Chart::Series& slice : chart(3).series) slices << slice.name;
    EXPECT_EQ(slices.join(", "), "Lapsed (1 ), Inforce (2 )");
}

TEST_P(HomeRows, GraphsCountALifeOnceAndReachOverTheNewYear)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 3}, {"AgencyName", "Rao & Sons"}, {"AgencyCode", "3"}});
    AddPolicy({2023, 12, 5}, "Y", 20, 1'000, {2024, 12, 5});
    AddPolicy({2024, 1, 5}, "Y", 20, 1'000, {2025, 1, 5}, {{"AgencyInternalNo", 3}});
    const HomeList list = AgencyStatusList();
    // The same client has a policy with each agency, and each counts her. The rows of the two
    // agencies alternate by year, so numbers 10 and 11 are those of 2023-24.
    EXPECT_EQ(Rows(*db, list, {"AgencyName", "NoOfLives"}).mid(10, 2), (QStringList{"Kulkarni 1", "Rao & Sons 1"}));
    // The chart covers both agencies together, where she is still one person. Adding up the rows
    // would give 2.
    EXPECT_EQ(list.chart(*db, Chosen(list, {{"Agency Status", 1}}))->groups[5].values[1].amount, 1);
    // Once from December and once from January: in both, the month of the old year has to stand
    // before that of the new one.
    for (const QDate today : {QDate(2024, 12, 10), QDate(2025, 1, 10)}) {
        const ClockAt then(today);
        const Chart months = *list.chart(*db, Chosen(list, {{"Agency Status", 4}}));
        EXPECT_EQ(months.groups.at(0).label + months.groups.at(2).label, "Dec23Jan24");
    }
}

TEST_P(HomeRows, GraphsReachBackSevenYearsAndKeepEachAgencysOwn)
{
    AddPolicy({2017, 6, 1}, "Y", 20, 1'000, {2024, 6, 1});
    AddPolicy({2017, 5, 31}, "Y", 20, 1'000, {2024, 5, 31});
    const HomeList list = AgencyStatusList();
    // Seven years back from June 2024 is June 2017. The policy that began a day earlier is out.
    EXPECT_EQ(list.chart(*db, Chosen(list, {{"Agency Status", 4}}))->groups.at(0).label, "Jun17");

    // Ahire's year 2024-25 has begun on 1 May, Kulkarni's begins on 15 June.
    Put(*db, "Agency", {{"AgencyInternalNo", 3}, {"AgencyName", "Ahire"}, {"AgencyCode", "3"}, {"AgentSince", QDate(2012, 5, 1)}});
    AddPolicy({2024, 5, 20}, "Y", 20, 1'000, {2025, 5, 20}, {{"AgencyInternalNo", 3}});
    AddPolicy({2024, 5, 20}, "Y", 20, 1'000, {2025, 5, 20});
    QStringList years;
    // Years without a policy are dropped. The two policies of 2017 began before 15 June, hence in
    // Kulkarni's year 2016-17, which is before the first row.
    for (const QString& row : Rows(*db, list, {"YearNo", "AgencyName", "NoOfPolicy"}, {{"Agency StatusOrder", true}}))
        if (!row.endsWith(" 0")) years << row;
    EXPECT_EQ(years, (QStringList{"2023-24 Kulkarni 1", "2024-25 Ahire 1"}));
    const Chart chart = *list.chart(*db, Chosen(list, {{"Agency Status", 1}, {"Agency StatusOrder", true}}));
    // The chart has to go on to 2024-25 as soon as one agency has reached it, though for the other
    // that year is still to come.
    EXPECT_EQ(chart.groups.back().label, "2024-25");
    EXPECT_EQ(chart.groups.back().values[0].amount, 1);
}

TEST_P(HomeSample, AMaturityHasTheAmountOfTheRegister)
{
    int compared = 0;
    // Moves the clock through two years, because one quarter of the sample would hold too few
    // maturities.
    for (int quarter = 0; quarter < 8; ++quarter) {
        const ClockAt later(day.addMonths(3 * quarter));
        const print::Report report = Make(reports::MaturityRegister(), {{"from", Today()}, {"to", Today().addDays(90)}});
        // The three columns belong together by position, so one index finds the number, the amount
        // and the loan of a policy.
        const QStringList numbers = Printed(report.body.at(0), "PolicyNo"), amounts = Printed(report.body[0], "Amount Receivable"),
                          loans = Printed(report.body[0], "Balance Loan");
        for (const QString& row : Rows(db, ClaimList(), {"PolicyNo", "ClaimType", "MaturityAmount"}, {{"Claim", 90}})) {
            const qsizetype i = numbers.indexOf(row.section(' ', 0, 0));
            // A policy with a loan is passed over, and so is one that the register doesn't have.
            // "Survival Benefit" has two words, so its first one is enough to leave it out here.
            if (i < 0 || loans[i] != "0.00" || row.section(' ', 1, 1) != "Maturity") continue;
            // The texts are rounded to paise and the register's has commas, hence the small
            // tolerance and the cleaning.
            EXPECT_NEAR(row.section(' ', 2).toDouble(), QString(amounts[i]).remove(',').toDouble(), 0.006) << qPrintable(row);
            ++compared;
        }
    }
    EXPECT_GT(compared, 3);
}

// The client may read it in an SMS.
TEST_P(HomeSample, ALoanHasTheLateFeeOfItsReminder)
{
    // A year on, loans of the sample have instalments that are overdue long enough to cost
    // something.
    const ClockAt later(day.addYears(1));
    const print::Report reminder = Make(reports::LoanReminder(), {{"order", "P"}, {"modes", "Y,H,Q,M,E,S"}, {"from", day}, {"to", Today()}});
    const QStringList numbers = Printed(reminder.body.at(0), "Policy No"), fees = Printed(reminder.body[0], "Late Fee");
    int late = 0;
    for (const QString& row : Rows(db, LoanInterestList(), {"PolicyNo", "LateFee"}, {{"Loan", 0}})) {
        const qsizetype i = numbers.indexOf(row.section(' ', 0, 0));
        if (i < 0) continue;
        EXPECT_EQ(row.section(' ', 1), QString(fees[i]).remove(',')) << qPrintable(row);
        // Two zeros agree easily, so only real fees are counted, and some are required at the end.
        late += fees[i] != "0";
    }
    EXPECT_GT(late, 3);
}

TEST_P(HomeSample, AFaxAsksForThePremiumOfItsRow)
{
    FormFiller screens;
    print::Report reminder;
    // Stands in for the fax form and keeps the report that the action hands to it. The variable is
    // filled again with each row, so it must be read before the next run.
    screens.Add({contact::Fax, {}, [&](Screens&, const QVariant& report) { reminder = report.value<print::Report>(); }});
    // Taken by its place among the actions; a new action before it would put another one here.
    const HomeAction fax = HomeActions("Due").at(2);
    const HomeList list = PremiumDueList();
    const auto dues = list.MakeSet(db);
    list.read(*dues, Chosen(list, {{"Due", 45}}));
    for (const Row& row : dues->Rows()) {
        const QString refusal = RefusalOf([&] { fax.run(row, screens, {}); });
        // Policies of other insurers are refused with this message, all others must go through
        // without one.
        EXPECT_EQ(refusal, IsOfOtherInsurer(row) ? "Premium reminders cover LIC policies only" : "");
        if (!refusal.isEmpty()) continue;
        EXPECT_THAT(Printed(reminder.body.at(0), "PolicyNo"), testing::Contains(row.Text("PolicyNo")));
    }
}

// All lists over a whole book, the premiums against a plain look at each policy's dues.
TEST_P(HomeSample, EveryListOpens)
{
    for (const HomeList& list : HomeLists()) {
        // Asks for no columns, as it only matters that there are rows. The windows differ because
        // claims are rarer than the rest, and for the agencies this choice is no number of days
        // but the view.
        EXPECT_FALSE(Rows(db, list, {},
                          {{list.name, list.name == "Claim"           ? 90
                                       : list.name == "Agency Status" ? 0
                                                                      : 30}})
                         .isEmpty())
            << qPrintable(list.name);
        for (int view = 1; list.chart && view <= 5; ++view)
            EXPECT_FALSE(list.chart(db, Chosen(list, {{"Agency Status", view}}))->groups.empty()) << view;
    }

    QSet<QString> expected;
    RecordSet policies(db, "select * from PolicyProposal"), dues(db, "select * from PremiumDue where AdjustAmount < PremiumAmount");
    policies.Open();
    dues.Open();
    std::map<int, std::vector<QDate>> unpaid;
    // A due counts as open while less than its premium has been adjusted against it.
    for (int i = 0; i < dues.Count(); ++i) unpaid[dues.At(i).Int("PolicyPropInternalNo")].push_back(dues.At(i).Date("DueDate"));
    for (int i = 0; i < policies.Count(); ++i) {
        const Row p = policies.At(i);
        std::vector<QDate>& dates = unpaid[p.Int("PolicyPropInternalNo")];
        std::sort(dates.begin(), dates.end());
        // Looks at the oldest open due, so it has to come before the next line takes the old ones
        // away: a policy unpaid for over five years is left out even if a recent due is open too.
        if (dates.empty() || dates[0] < day.addYears(-5) || p.Text("Mode") == "S" || QString("MCS").contains(p.Text("PolicyStatus"))) continue;
        std::erase_if(dates, [](QDate d) { return d < day.addDays(-180) || d > day.addDays(30); });
        // Put into a function so that the policy is looked up only when a due is left, after the
        // cheaper tests.
        const auto wasPaidOut = [&] { return TdmPolicy(p.Int("PolicyPropInternalNo")).IsOver(day); };    // A fund whose premiums have stopped.
        // The dates are sorted, so the last one is the latest due, which is the one that the list
        // shows.
        if (!dates.empty() && !wasPaidOut()) expected.insert(p.Text("PolicyNo") + ' ' + Shown(dates.back()));
    }
    const QStringList rows = Rows(db, PremiumDueList(), {"PolicyNo", "DueDate"}, {{"Due", 30}, {"ExcludeOtherPolicy", true}});
    EXPECT_EQ(QSet<QString>(rows.begin(), rows.end()), expected);
    // A set swallows duplicates; this finds a policy that is listed twice.
    EXPECT_EQ(rows.size(), expected.size());
}
