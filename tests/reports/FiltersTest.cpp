/*
 * Tries the settings of the reports on a small book and compares which policies get onto the
 * paper. The fixture adds six policies with their documents; Widest makes a report with choices
 * that let in as much as possible, save for those a test sets itself; Listed finds the policy
 * numbers in its text. Most tests take the widest list as their measure and then change one
 * choice, or an event in the book, and compare again. Policies, bills and the date of today are
 * shared through the fixture, so the expected dates and numbers rest on its constructor.
 */
#include "reports/ReportBook.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"

using namespace reports;

namespace {

// All that stands on the paper.
QString TextOf(const print::Blocks& blocks);
// Calls itself through the overload for blocks, hence the declaration ahead. Cells are formatted
// as their columns print them, and line breaks between the texts keep neighbouring cells from
// running together into a policy number.
QString TextOf(const print::Block& block)
{
    QStringList texts{block.text, TextOf(block.blocks)};
    for (const auto& [caption, cell] : block.fields) texts << print::ShownText(cell.value, {});
    if (block.table) {
        for (const auto& row : block.table->rows)
            for (size_t c = 0; c < row.size(); ++c) texts << print::ShownText(row[c].value, block.table->columns[c].format);
        for (const auto& group : block.table->groups) texts << group.name;
    }
    return texts.join('\n');
}
QString TextOf(const print::Blocks& blocks)
{
    QStringList texts;
    for (const print::Block& block : blocks) texts << TextOf(block);
    return texts.join('\n');
}

int RowsIn(const print::Blocks& blocks)
{
    int rows = 0;
    for (const print::Block& block : blocks) rows += (block.table ? int(block.table->rows.size()) : 0) + RowsIn(block.blocks);
    return rows;
}

// Searches depth first, a field before those nested in it, and gives null if none has the column.
// The pointer leads into the vector passed in, so the report has to outlive it.
const Field* FieldOf(const std::vector<Field>& fields, const QString& column)
{
    for (const Field& field : fields) {
        if (field.column == column) return &field;
        if (const Field* inner = FieldOf(field.fields, column)) return inner;
    }
    return nullptr;
}
bool Has(const Entity& report, const QString& column)
{
    return std::ranges::any_of(report.pages, [&](const auto& page) { return FieldOf(page.fields, column); });
}

}

// A book in which every filter of a report has something to leave out: each policy differs from the first in one thing that can be ticked,
// and all have dues, a deposit, a loan, commission, benefits and a proposal. Today is 20 June 2024.
class Filters : public ReportBook {
protected:
    Filters()
    {
        Put(*db, "Address", {{"AddressInternalNo", 2}, {"Add1", "House 2"}, {"City", "Pune"}});
        Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "Patil"}, {"PrintName", "Patil Family"}, {"AddressInternalNo", 2}});
        Put(*db, "Member",
            {{"MemberInternalNo", 3}, {"Name", "Chetan"}, {"PrintName", "Chetan"}, {"BirthDate", D("1.1.1982")}, {"FamilyInternalNo", 2}});
        Put(*db, "Client", {{"MemberInternalNo", 3}, {"CommunicateAt", "R"}});
        Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Pawar"}, {"AgencyCode", "0418"}});
        // Gives plan 75 a copy of the commission rates. The keys are raised by 1000 to keep clear
        // of the originals.
        db->Run(
            "insert into CommissionRate (CommissionRateInternalNo, PlanInternalNo, Mode, FromTerm, ToTerm, FromPolicyYear, ToPolicyYear, Percentage, "
            "BonusRate) select CommissionRateInternalNo + 1000, 75, Mode, FromTerm, ToTerm, FromPolicyYear, ToPolicyYear, Percentage, BonusRate "
            "from CommissionRate");
        // The bills come before the policies, because AddWithDocuments looks them up by agency. An
        // agency without an entry would get 0 from the map instead of a bill.
        for (const int agency : {1, 2}) bills[agency] = Bill("JUN", 2023, 2, {{"AgencyInternalNo", agency}});
        // The first policy is the plain one. The others differ in agency, in mode with its own due
        // date, in holder, in plan, and in an earlier unpaid premium.
        AddWithDocuments("950001", {});
        AddWithDocuments("950002", {{"AgencyInternalNo", 2}});
        AddWithDocuments("950003", {{"Mode", "H"}, {"LastUnPaidPremium", D("15.11.2023")}});
        AddWithDocuments("950004", {{"HolderInternalNo", 3}});
        AddWithDocuments("950005", {{"PlanInternalNo", 14}});
        AddWithDocuments("950006", {{"LastUnPaidPremium", D("15.5.2022")}});
        TodayIs({2024, 6, 20});    // The grace of 15 May is over, and no day has begun in the book since.
    }

    void AddWithDocuments(const QString& number, const Values& own)
    {
        // What a caller gives in own takes precedence over the defaults: 950002 ends up with
        // agency 2, not 1.
        const int policy =
            Policy("Y", D("15.5.2018"), 20, 1'000, D("15.5.2023"), Or(own, {{"PolicyNo", number}, {"AgencyInternalNo", 1}, {"PlanInternalNo", 75}}));
        policies[number] = policy;
        // Read back from the table, since own may have replaced the agency. The commission then
        // stands on the bill of the agency that has the policy.
        const int agency = db->Int("select AgencyInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}});
        Deposit(policy, D("20.5.2023"), 1);
        Lend(policy, "1.6.2023", 5'000, "15.11.2023", 100, 250);
        Billed(bills[agency], policy, "15.5.2021", 10, 50);
        db->Run("update PremiumDeposit set PremiumAmount = 1000 where PolicyPropInternalNo = :key", {{"key", policy}});
    }

    // All that the report can list. Letters ask for what is owed at the end of their period, when no policy may be past its revival.
    static print::Report Widest(const Entity& report, const Values& chosen)
    {
        // Only settings for which the report has a field are added, and a choice of the caller
        // replaces the one here, as {"to", day} does the date in 2050. Year, month and number
        // point to the bills made in the constructor.
        Values all;
        for (const auto& [field, value] :
             std::initializer_list<std::pair<QString, QVariant>>{{"agencies", "1,2"},
                                                                 {"modes", "Y,H"},
                                                                 {"statuses", "I,L,R,E,F"},
                                                                 {"from", D("1.1.2000")},
                                                                 {"to", D(report.name == "Premium Reminder" ? "20.6.2024" : "31.12.2050")},
                                                                 {"fiveYears", false},
                                                                 {"year", 2023},
                                                                 {"month", "JUN"},
                                                                 {"no", 2}})
            if (Has(report, field)) all.push_back({field, value});
        return Make(report, Or(chosen, all));
    }
    QStringList Listed(const print::Report& report)
    {
        // Each number is given once and in ascending order, wherever it stands on the paper, so
        // two lists can be compared as joined text. Policies that a test adds under other numbers
        // are not reported.
        const QString text = TextOf(report.body);
        QStringList numbers;
        for (const char* number : {"950001", "950002", "950003", "950004", "950005", "950006"})
            if (text.contains(number)) numbers << number;
        return numbers;
    }

    std::map<int, int> bills;    // By their agencies.
    std::map<QString, int> policies;
};
BOTH_ENGINES(Filters);

// The reports in which agencies, modes, holders and others are ticked.
static std::vector<Entity> WithTicks()
{
    return {PremiumDue(),
            PremiumOutstanding(),
            PremiumDepositRegister(),
            LoanReminder(),
            PremiumReminder(),
            PremiumCertificate(),
            PremiumCalendar(),
            LoanInterestCalendar(),
            PolicyRegister(),
            PolicyStatus(),
            PolicyDataSheet(),
            MaturityRegister(),
            MaturityIntimation(),
            SurvivalBenefitRegister(),
            SurvivalBenefitIntimation(),
            CommissionCalendar(),
            CommissionBill(),
            CommissionOutstanding(),
            ShortCommission(),
            GapCommission()};
}

TEST_P(Filters, EachTickLetsInWhatIsTickedAndNothingElse)
{
    // On the left the field of the report, on the right the column of PolicyProposal from which
    // the expected policies are read.
    const std::pair<QString, QString> ticks[] = {{"agencies", "AgencyInternalNo"},     {"modes", "Mode"},
                                                 {"statuses", "PolicyStatus"},         {"members", "HolderInternalNo"},
                                                 {"policies", "PolicyPropInternalNo"}, {"plans", "PlanInternalNo"}};
    for (const Entity& report : WithTicks()) {
        // The measure for this report: a policy that it does not list even with the widest choices
        // is not expected under any tick either.
        const QStringList all = Listed(Widest(report, {}));
        EXPECT_GE(all.size(), 4) << qPrintable(report.name);
        for (const auto& [field, column] : ticks) {
            if (!Has(report, field)) continue;
            // The ticks tried are the values that occur in the book, so each has at least one
            // policy behind it.
            QSqlQuery values = db->Run("select distinct " + column + " from PolicyProposal order by 1");
            int several = 0;
            while (values.next()) {
                QStringList expected;
                QSqlQuery own =
                    db->Run("select PolicyNo from PolicyProposal where " + column + " = :value order by PolicyNo", {{"value", values.value(0)}});
                while (own.next())
                    if (all.contains(own.value(0).toString())) expected << own.value(0).toString();
                // Counts the ticks that list something. For agencies, 1 keeps five policies and 2
                // keeps 950002, which makes two if the report lists them all. With a single one
                // the filter would have nothing to leave out and the test would prove nothing.
                several += !expected.isEmpty();
                EXPECT_EQ(Listed(Widest(report, {{field, values.value(0).toString()}})).join(' '), expected.join(' '))
                    << qPrintable(report.name + ", " + field + " " + values.value(0).toString());
            }
            EXPECT_GT(several, 1) << qPrintable(report.name + ": " + field + " leaves nothing out");
        }
    }
}

TEST_P(Filters, AnEmptiedDateIsAskedForOrLeavesNothingOut)
{
    for (const Entity& report : {PremiumDue(), PremiumOutstanding(), PremiumDepositRegister(), LoanReminder(), PremiumReminder(), PolicyRegister(),
                                 MaturityRegister(), MaturityIntimation(), SurvivalBenefitRegister(), SurvivalBenefitIntimation(),
                                 CommissionCalendar(), CommissionOutstanding(), ShortCommission(), GapCommission()}) {
        const QStringList all = Listed(Widest(report, {}));
        for (const char* date : {"from", "to"}) {
            QStringList listed;
            // If the report refuses, listed stays empty and the message has to speak of a date. If
            // it does not, the list must equal the widest one.
            const QString refusal = Refused([&] { listed = Listed(Widest(report, {{date, QVariant()}})); });
            EXPECT_TRUE(refusal.contains("date", Qt::CaseInsensitive) || listed == all) << qPrintable(report.name + ", " + date + ": " + refusal);
        }
    }
}

// Both ends of a period belong to it.
TEST_P(Filters, TwoPeriodsBesideEachOtherHaveWhatTheWholeHas)
{
    // Holds each day on which something falls and the day before it. For 15 November 2023, a cut
    // on the 15th makes it the last day of the first period, and a cut on the 14th the first day
    // of the second, so both ends are tried.
    QSet<QDate> days;
    for (QSqlQuery day =
             db->Run("select Date from InsuranceTransaction union select DueDate from PremiumDue union select DueDate from LoanInterestDue");
         day.next();)
        if (const QDate date = Normal(Type::Date, day.value(0)).toDate(); date >= D("1.1.2023") && date < D("20.6.2024"))
            days << date << date.addDays(-1);
    // Guards against a query that finds hardly any dates, which would leave the loops below with
    // little to do.
    EXPECT_GT(days.size(), 10);
    for (const Entity& report : {PremiumDue(), PremiumDepositRegister(), PremiumReminder(), LoanReminder(), PolicyRegister(), MaturityRegister(),
                                 SurvivalBenefitRegister(), CommissionCalendar(), CommissionOutstanding(), ShortCommission(), GapCommission()}) {
        const QStringList all = Listed(Widest(report, {}));
        for (const QDate day : days) {
            // The second period starts on the day after the first ends. Since the days lie before
            // 20 June 2024, it starts no later than the end that Widest sets for the Premium
            // Reminder.
            QStringList parts = Listed(Widest(report, {{"to", day}})) + Listed(Widest(report, {{"from", day.addDays(1)}}));
            // A policy with something due in both periods is in both lists. It may count only
            // once, and sorting restores the ascending order in which Listed gives the whole.
            parts.removeDuplicates();
            parts.sort();
            EXPECT_EQ(parts.join(' '), all.join(' ')) << qPrintable(report.name) << " up to " << qPrintable(Shown(day));
        }
    }
}

// Like the first policy, but for its holder: a client without a family, one who is no client, and one with neither birth date nor address. Whatever
// is chosen, each of them is listed as often as that.
TEST_P(Filters, NoChoiceLosesOrDoublesAPolicyForWhatItsHolderLacks)
{
    Put(*db, "Address", {{"AddressInternalNo", 3}});
    Put(*db, "Family", {{"FamilyInternalNo", 3}, {"Name", "Shah"}, {"PrintName", "Shah Family"}, {"AddressInternalNo", 3}});
    // Each pair is a member and its family, with 0 for none. Member 5 gets no Client record, and
    // the address of family 3 holds nothing but its key.
    for (const auto& [key, family] : {std::pair(4, 0), {5, 1}, {6, 3}}) {
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", "Asha"}, {"PrintName", "Asha"}});
        if (family) db->Run("update Member set FamilyInternalNo = :family where MemberInternalNo = :key", {{"family", family}, {"key", key}});
        if (key != 5) Put(*db, "Client", {{"MemberInternalNo", key}, {"CommunicateAt", key == 4 ? "R" : "P"}});
        AddWithDocuments("96000" + QString::number(key), {{"HolderInternalNo", key}});
    }
    // Counts how often each number is printed, not just whether it is, since a missing or repeated
    // match on the holder shows as a different count from that of 950001.
    const auto counted = [](const print::Report& report) {
        const QString text = TextOf(report.body);
        QStringList counts;
        for (const char* number : {"950001", "960004", "960005", "960006"}) counts << QString::number(text.count(number));
        return counts;
    };
    int tried = 0;
    // A std::function, because the lambda calls itself for nested fields. Ticks are passed over
    // along with the fields inside them: they are meant to leave policies out.
    const std::function<void(const Entity&, const std::vector<Field>&)> tryAll = [&](const Entity& report, const std::vector<Field>& fields) {
        for (const Field& field : fields) {
            if (field.Is(entity::Ticks)) continue;
            tryAll(report, field.fields);
            Codes choices = field.codes;
            // A yes-or-no field is recognised by the type of its start value and gets its two
            // choices here.
            if (field.start.typeId() == QMetaType::Bool) choices = {{"No", false}, {"Yes", true}};
            for (const auto& [text, value] : choices) {
                // The month stays the JUN that Widest sets, in which the bills were made.
                if (field.column == "month") continue;
                const QStringList counts = counted(Widest(report, {{field.column, value}}));
                // All four counts must equal the first: "2 2 2 2" gives 4 of 4, while "2 2 1 2"
                // gives 3 and fails.
                EXPECT_EQ(counts.count(counts[0]), counts.size())
                    << qPrintable(report.name + ", " + field.column + ' ' + value.toString() + ": " + counts.join(' '));
                // Four zeros agree as well, so only choices under which the first policy is
                // printed count as tried.
                tried += counts[0] != "0";
            }
        }
    };
    for (const Entity& report : WithTicks()) tryAll(report, report.pages[0].fields);
    EXPECT_GT(tried, 80);
}

TEST_P(Filters, NewPagesAreOfferedInTheOrdersThatHaveGroups)
{
    int tried = 0;
    for (const Entity& report : WithTicks()) {
        if (!Has(report, "newPage") || !Has(report, "order")) continue;
        // Serves to ask the form whether it offers newPage for an order. The field's condition is
        // judged on the current row, so the order is written there first.
        EntityModule settings(*db, report);
        settings.FormRefresh();
        const Field& newPage = *FieldOf(report.pages[0].fields, "newPage");
        for (const auto& [text, order] : FieldOf(report.pages[0].fields, "order")->codes) {
            settings.Set().Current()["order"] = order;
            const bool isOffered = !newPage.only || newPage.only->holds(settings.Set().Current());
            const print::Report list = Widest(report, {{"order", order}, {"newPage", true}});
            const auto starts = [](const auto& group) { return group.start == print::Begin::NewRun; };
            // Tested both ways: where new pages are offered some level must begin a new run, and
            // where they are not, none may, even though newPage is set to true.
            EXPECT_EQ(std::ranges::any_of(ListIn(list.body[0]).levels, starts), isOffered) << qPrintable(report.name + ", " + text);
            ++tried;
        }
    }
    EXPECT_GT(tried, 20);
}

// Papers on a year that is over tell the same whatever becomes of a policy in June 2024.
TEST_P(Filters, WhatWasPaidStaysOnPaper)
{
    const int policy = policies["950001"];
    // Prints the papers up to the end of 2023 in a fixed order, so that the same index means the
    // same paper before and after an event.
    const auto past = [&] {
        QStringList papers;
        for (const Entity& report :
             {PremiumDepositRegister(), PremiumCertificate(), PremiumCalendar(), LoanInterestCalendar(), CommissionBill(), CommissionRegister(),
              CommissionOutstanding(), ShortCommission(), GapCommission(), CommissionCalendar(), AgencyPerformance(), TargetVsCompleted()})
            for (const char* type : {"Q", "D"}) {
                // Statuses of ended policies and the quarterly mode are included, or the policy
                // would drop off the papers through the filter once it is surrendered or
                // converted.
                Values chosen{{"to", D("31.12.2023")}, {"statuses", "I,L,R,E,F,M,C,S"}, {"modes", "Y,H,Q"}};
                if (Has(report, "type")) chosen.push_back({"type", type});
                // Widest checks only its own settings against the fields of the report, so choices
                // the report does not have are taken out here.
                std::erase_if(chosen, [&](const auto& choice) { return !Has(report, choice.first); });
                papers << report.name + ' ' + type + '\n' + TextOf(Widest(report, chosen).body);
            }
        return papers;
    };
    // Has to be taken before the first event, as the measure for all of them.
    const QStringList before = past();
    const std::pair<const char*, std::function<void()>> events[] = {
        {"conversion",
         [&] {
             Convert(policy, D("15.5.2024"), {{"SumAssured", 50'000}, {"Mode", "Q"}, {"Premium", 140}});
         }},
        {"deposit",
         [&] {
             Deposit(policy, D("12.6.2024"), 1, {{"PremiumAmount", 1'000}});
         }},
        {"next agency",
         [&] {
             Change("PolicyProposal", policy, {{"AgencyInternalNo", 2}});
         }},
        {"surrender", [&] { Claim(policy, "SU", "18.6.2024"); }},
        {"death", [&] { Claim(policy, "DT", "18.6.2024"); }},
        {"maturity", [&] { Claim(policy, "MA", "18.6.2024"); }}};
    // What nobody has billed yet is the business of the agency that serves the policy now.
    const QRegularExpression ofNextAgency("^(Commission Outstanding|Gap Commission|Target Vs Completed)");
    // Each event happens inside a transaction that is left by throwing Abort, so the next one
    // meets the book as it was before. EXPECT_THROW also notices if something else was thrown on
    // the way.
    for (const auto& [name, happens] : events)
        EXPECT_THROW(db->Transaction([&] {
            happens();
            const QStringList after = past();
            // Each paper begins with the name of its report, which the pattern for the next agency
            // looks for at the start of the text.
            for (qsizetype i = 0; i < after.size(); ++i)
                if (QString(name) != "next agency" || !after[i].contains(ofNextAgency)) {
                    EXPECT_EQ(after[i], before[i]) << name;
                }
            throw Abort{};
        }),
                     Abort);
}

TEST_P(Filters, WhatLiesBesideTheRowsOfAReportStaysOut)
{
    const int policy = policies["950001"], other = policies["950002"];
    // A third bill of the same month, for a premium due in 2019. Asking for number 3 must show
    // this line and not the one due in 2021 on bill 2.
    Billed(Bill("JUN", 2023, 3), policy, "15.5.2019", 7, 7);
    EXPECT_EQ(Line(Widest(CommissionBill(), {{"no", 3}}).body[0], "Due Date"), "15/05/2019") << "the other bill of the month";
    EXPECT_EQ(Line(Widest(CommissionBill(), {{"agencies", "2"}}).body[0], "PolicyNo"), "950002");

    // The thirteenth month is of the second year.
    const auto completed = [&](const char* caption) { return Line(Widest(TargetVsCompleted(), {{"year", 2019}}).body[0], caption).simplified(); };
    // The policy began on 15 May 2018, so the premium due on 15 May 2019 opens its second year.
    // The 7 on the new bill belongs to renewal commission, and the first-year column stays at 0.
    EXPECT_EQ(completed("1st Yr Comm.|Completed"), "0 0");
    EXPECT_EQ(completed("Renewal Comm.|Completed"), "7 7");

    const Values may{{"order", "S"}, {"from", D("1.5.2024")}, {"to", D("31.5.2024")}};
    EXPECT_EQ(Line(Widest(CommissionCalendar(), may).body[0], "Month Name"), "May 2024 May 2024") << "each agency has its own month";

    // The new loan has repaid the one before it, and its first instalment of interest was paid.
    Lend(other, "1.2.2024", 7'000, "15.5.2024", 100, 250);
    // Marks the instalment of 15 May as paid, so the first unpaid one is expected half a year
    // later, on 15 November.
    db->Run("update LoanInterestDue set InterestPaymentInternalNo = 1 where DueDate = :paid", {{"paid", D("15.5.2024")}});
    const print::Report sheet = Widest(PolicyDataSheet(), {{"policies", QString::number(other)}});
    ASSERT_EQ(sheet.body.size(), 1u);
    QStringList loans;
    for (const print::Block& list : sheet.body[0].blocks)
        if (list.table) loans << Printed(list, "Loan Amount") + Printed(list, "1st Unpaid Loan Inst.");
    // Tables that print nothing under the two loan captions leave empty texts. What remains must
    // be the new loan alone, without the 5,000 of the one before.
    loans.removeAll("");
    EXPECT_EQ(loans.join(' '), "7,000.00 15/11/2024");
}

TEST_P(Filters, PoliciesThatHaveEndedAreListedWithWhatLayOpenAndNothingIsAskedForIt)
{
    Claim(policies["950001"], "DT", "1.6.2024");
    Claim(policies["950002"], "SU", "1.1.2024");    // Its next premium would have been due in May.
    Claim(policies["950005"], "MA", "1.6.2024");
    Claim(policies["950006"], "SU", "1.1.2024");
    // 950002 was surrendered too, but before its premium fell due. Status S must therefore list
    // only 950006, which already had a premium open.
    for (const auto& [status, number] : {std::pair("C", "950001"), {"M", "950005"}, {"S", "950006"}})
        for (const char* order : {"F", "D"}) {
            const print::Report list = Widest(PremiumDue(), {{"statuses", status}, {"order", order}});
            EXPECT_EQ(Listed(list).join(' '), number);
            EXPECT_EQ(Line(list.body[0], "Prem Pend"), "1") << number;
            EXPECT_EQ(Line(list.body[0], "Due Amount"), "0 0") << number << " and the total";
            EXPECT_TRUE(list.recipients().isEmpty()) << "nobody is reminded of it";
        }
    // Widest leaves out the statuses of ended policies, so the four claimed above are gone. 950003
    // has the same holder as 950001, whose death was claimed, while 950004 belongs to member 3.
    EXPECT_EQ(Listed(Widest(PremiumDue(), {})).join(' '), "950004") << "the heirs have still to claim 950003";
}
