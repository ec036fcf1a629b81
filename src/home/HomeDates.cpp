/*
 * Describes three lists that go by a date: wishes, appointments and claims. Each description joins
 * a query, a function that opens it for the chosen window, and the columns to show; wishes and
 * claims also fill extra columns row by row. For claims the order matters: CompleteClaim puts the
 * amount and its flags into the row, then the read function drops rows by that amount, and
 * NoteOnClaims explains what is left from the flags.
 */
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "core/SubAgents.h"
#include "home/HomeList.h"
#include "ledger/SurvivalBenefits.h"
#include "platform/data/ConnectionLost.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "worth/PaidToHeirs.h"

using namespace entity;

// Days that ask for a call: birthdays and weddings, appointments, benefits that fall due.

namespace {
// The number is added to today, and both ends count: 7 chosen on 1 March lists 1 to 8 March, and 0
// lists today alone.
const Codes windows{{"Today's", 0}, {"Next 7 days", 7}, {"Next 15 days", 15}, {"Next 30 days", 30}};

// The days of this year and of the next, since the window may reach into it, but none before the wedding itself. Nobody is wished who has
// died, and the widow has no anniversary any more. A prospect who became a client keeps his record as a prospect; then the client's counts.
const QString wishes = R"(
select d.Date, d.Description, d.LetterType, m.MemberInternalNo, m.Name as MemberName, m.FamilyInternalNo,
    f.Name as FamilyName, m.ActualBirthDate, YearOf(d.Date) - YearOf(m.ActualBirthDate)
        - case when AddMonths(m.ActualBirthDate, 12 * (YearOf(d.Date) - YearOf(m.ActualBirthDate))) > d.Date then 1 else 0 end as Age,
    )" + ChosenPhones() +
                       ", " + MobileOfMember() + R"( as Mobile
from (
    select MemberInternalNo, Description, LetterType, AddMonths(Since, 12 * (:year + Ahead - YearOf(Since))) as Date
    from (select MemberInternalNo, 'Birthday' as Description, 'B' as LetterType, ActualBirthDate as Since from Member
          union all select MemberInternalNo, 'Wedding Anniversary', 'A', WeddingAnniversary from Client
          union all select ProspectiveClientInternalNo, 'Wedding Anniversary', 'A', WeddingAnniversary from ProspectiveClient
          where ProspectiveClientInternalNo not in (select MemberInternalNo from Client)) days
    cross join (select 0 as Ahead union all select 1) years
    where :year + Ahead >= YearOf(Since)) d
join Member m on m.MemberInternalNo = d.MemberInternalNo
)" + JoinAddresses() + "where d.Date between :from and :to and m.DiedOn is null and (d.LetterType = 'B' or m.MemberInternalNo not in " +
                       widowedPeople + R"()
order by d.Date, f.Name, m.Name)";

// With :subAgency = 0 all appointments are taken. Any other number asks for a policy that the
// member holds through that sub agency, so an appointment without a member drops out. The name
// typed into the appointment serves where no member is joined. Within a day the order goes by the
// time, cut out of its text: characters 12 to 16 of "2024-03-01 14:30:00" are "14:30". The last 3
// is the third column, the name.
const QString appointments = R"(
select a.AppointmentInternalNo, a.MemberInternalNo, coalesce(m.Name, a.Name) as Name, a.AppointmentDate, a.Place, a.Objective, a.Phone1, a.Phone2
from Appointment a left join Member m on m.MemberInternalNo = a.MemberInternalNo
where a.AppointmentDate between :from and :to and (:subAgency = 0 or exists (
    select 1 from PolicyProposal p where p.HolderInternalNo = a.MemberInternalNo and p.SubAgencyInternalNo = :subAgency))
order by a.AppointmentDate, substr(cast(a.AppointmentTime as varchar(30)), 12, 5), 3)";

// Maturities that were not claimed yet, and the survival benefits of the plan that fall into the window. Of a few plans the heirs get them, too.
QString Claims()
{
    // WithHolders wraps both halves as d, which takes its column names from the first; the second
    // must keep the same order. A benefit falls due a number of months after the policy's date:
    // with 60 months, a policy of 15 March 2010 has one on 15 March 2015. The test by months
    // narrows the benefits down, and the test of the exact date decides. Status L keeps a policy
    // from the benefits but not from the maturities, unless MaturesForHeirs lets it in.
    return WithHolders(R"(
    select p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo as MemberInternalNo, p.AgencyInternalNo, p.BranchInternalNo,
        p.PlanInternalNo, t.Date as DOC, p.Term, p.PremiumPayiTerm, p.Mode, p.SumAssured, p.PolicyStatus, p.LastUnPaidPremium as FUP, p.AnnuityMode,
        p.MaturesOn as MaturityDate, 'Maturity' as ClaimType
    from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    where p.MaturesOn between :from and :to and )" +
                           FallsDueInLife("p.MaturesOn") +
                           R"( and ((p.PolicyStatus not in ('C', 'S')
        and not exists (select 1 from Maturity y where y.PolicyPropInternalNo = p.PolicyPropInternalNo and )" +
                           ClosesPolicy("y") + ")) or" + ledger::MaturesForHeirs() + R"()
    union
    select p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo, p.AgencyInternalNo, p.BranchInternalNo,
        p.PlanInternalNo, t.Date, p.Term, p.PremiumPayiTerm, p.Mode, p.SumAssured, p.PolicyStatus, p.LastUnPaidPremium,
        p.AnnuityMode, AddMonths(t.Date, benefit.Month), 'Survival Benefit'
    from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo)" +
                           ledger::JoinBenefitsOfTheirTime() + R"(
    where benefit.Month between MonthsBetween(t.Date, :from) and MonthsBetween(t.Date, :to)
        and AddMonths(t.Date, benefit.Month) between :from and :to and (p.PolicyStatus not in ('C', 'S', 'L') or)" +
                           ledger::MaturesForHeirs() + ") and " + ledger::PaysBenefitOn("AddMonths(t.Date, benefit.Month)"),
                       "order by d.MaturityDate, d.PolicyNo");
}

// What the policy pays on that day. A plan that can't tell, for want of its rates, leaves it empty and doesn't hold up the list.
void CompleteClaim(Row row)
{
    // MobileNo is a copy without blanks, which the dialling action reads; Mobile stays as it was.
    row["MobileNo"] = row.Text("Mobile").remove(' ');
    try {
        const Figure amount = PaidOn(row.Int("PolicyPropInternalNo"), row.Date("MaturityDate"));
        // Without an amount the column stays null, which AmountOf tells apart from an amount of
        // zero. The flags below are set in either case, so that the note can give the reason.
        if (amount) row["MaturityAmount"] = QVariant::fromValue(*amount);
        row["LacksRates"] = amount.LacksRates();
        row["NeedsAge"] = amount.needsAge;
        row["IsEstimate"] = amount.isEstimate;
        row["IsPension"] = amount.isPension;
    } catch (const ConnectionLost&) {
        // This handler stands before the one for DatabaseError, which gives up the amount of one
        // row and goes on. A lost connection has to end the reading instead.
        throw;
    } catch (const DatabaseError&) {
    }
}

Figure AmountOf(Row row) { return row.Value("MaturityAmount").isNull() ? Figure() : Figure(row.Amount("MaturityAmount")); }

// Works from the rows that are still in the set, so a claim that was removed adds nothing to the
// note.
QString NoteOnClaims(RecordSet& set)
{
    FigureNotes notes;
    QStringList pensions;
    for (const Row& row : set.Rows()) {
        Figure amount = AmountOf(row);
        // The row holds only the amount and the flags, so the figure is put together again here.
        // Both tuples must keep the same order: LacksRates goes to isTooLow.
        std::tie(amount.isTooLow, amount.needsAge, amount.isEstimate) = std::tuple(row.Bit("LacksRates"), row.Bit("NeedsAge"), row.Bit("IsEstimate"));
        notes.Add(plans::PlanRow(row.Int("PlanInternalNo")).PlanNo, amount);
        if (row.Bit("IsPension")) pensions << row.Text("PolicyNo");
    }
    // Either part may be empty; trimming takes away the line break that is then left over, and
    // with both empty the note is empty.
    return QStringList{notes.Text(), pensions.isEmpty() ? QString() : Tr(PensionsThatBegin(pensions))}.join('\n').trimmed();
}
}

HomeList WishingList()
{
    HomeList list{.name = "Wishing", .caption = "Wishing List", .icon = "wish"};
    // The choice is kept under the name "Wishing", by which the title and the read function look
    // it up.
    list.choices = {HomeWindow("Wishing", windows)};
    list.title = [](const HomeChosen& chosen) {
        const int days = chosen["Wishing"].toInt();
        return "Birthday / Wedding Anniversary Wishing List : " + (days ? "During Next " + QString::number(days) + " Days" : QString("Today"));
    };
    // The age is the one reached on the day of the wish. Born on 20 May 1980, a member is 44 on
    // the birthday in 2024, but 43 on a wedding day of 10 February 2024, as the birthday of that
    // year is still to come and 1 is taken off. The next year counts at the turn of the year: 7
    // days from 28 December 2024 reach to 4 January 2025.
    list.sql = wishes;
    list.read = [](RecordSet& set, const HomeChosen& chosen) {
        const QDate today = Today();
        // Today is read once, so that the year and both ends of the window agree even around
        // midnight.
        set.Open({{"year", today.year()}, {"from", today}, {"to", today.addDays(chosen["Wishing"].toInt())}});
    };
    // No message greets a family of this name.
    list.extra = {{"Family", Type::Text}};
    list.complete = [](Row row) { row["Family"] = row.Has("FamilyName") ? row.Text("FamilyName") : Tr("Prospective Client"); };
    list.columns = {{"", "Selected", Ticks},
                    {"Family Name", "Family"},
                    {"Member Name", "MemberName"},
                    {"Date", "Date"},
                    {"BirthDate", "ActualBirthDate"},
                    {"Age", "Age"},
                    {"Description", "Description", Codes{{"Birthday", "Birthday"}, {"Wedding Anniversary", "Wedding Anniversary"}}},
                    {"Phone1", "Phone1"},
                    {"Cellular", "Mobile"}};
    // A member can have a birthday and an anniversary in the same window. Neither comes twice
    // within 30 days, so the member and the description identify a row.
    list.key = "MemberInternalNo,Description";
    return list;
}

HomeList AppointmentList()
{
    // The first column is the text to choose by and the second the value that is passed on as
    // :subAgency.
    const QString subAgents =
        "select " + subAgentName + ", s.SubAgencyInternalNo from SubAgency as s where s.Name <> 'Others' order by s.Name, s.SubAgencyInternalNo";
    HomeList list{.name = "Appointment", .caption = "Appointment", .icon = "date"};
    // The 0 for all sub agencies is the value by which the query recognises that nothing is to be
    // filtered.
    list.choices = {HomeWindow("Appointment", windows), HomeNames("AppointmentSelAgent", "Sub Agency", 0, subAgents)};
    // Means the sub agency, which has to stay the last of the choices.
    list.choices.back().leavesOut = true;
    list.title = [](const HomeChosen& chosen) {
        const int days = chosen["Appointment"].toInt();
        return days ? "Appointment of Next " + QString::number(days) + " Days" : QString("Today's Appointments");
    };
    list.sql = appointments;
    list.read = [](RecordSet& set, const HomeChosen& chosen) {
        const QDate today = Today();
        set.Open({{"from", today}, {"to", today.addDays(chosen["Appointment"].toInt())}, {"subAgency", chosen["AppointmentSelAgent"]}});
    };
    // Phone2 isn't shown, but the query selects it and the dialling action offers it.
    list.columns = {{"", "Selected", Ticks},         {"Name", "Name"},     {"Objective", "Objective"}, {"Place", "Place"},
                    {"App.Date", "AppointmentDate"}, {"Phone 1", "Phone1"}};
    list.key = "AppointmentInternalNo";
    return list;
}

HomeList ClaimList()
{
    HomeList list{.name = "Claim", .caption = "Maturity", .icon = "mature"};
    // The values are day counts, but the title and the read function also compare them to tell the
    // three choices apart, so all three places must change together.
    list.choices = {HomeWindow("Claim", {{"Current Month", 30}, {"Upto Next Month", 60}, {"Next 90 days", 90}})};
    list.title = [](const HomeChosen& chosen) {
        const int window = chosen["Claim"].toInt();
        return "Pending Claims during the " + QString(window == 30 ? "current month" : window == 60 ? "current and next month" : "next 90 days");
    };
    list.sql = Claims();
    list.read = [](RecordSet& set, const HomeChosen& chosen) {
        const QDate today = Today(), first(today.year(), today.month(), 1);
        const int window = chosen["Claim"].toInt();
        // The window opens on the first of the month, so claims of days just past are still
        // listed. For the current month 30 days are added to the first: this ends on 31 March in
        // March, but on 1 May in April, so the month is always covered and a short one runs over.
        // The choice of 90 days counts from today.
        QDate to = window == 90 ? today.addDays(90) : first.addDays(window);
        if (window == 60) to = std::max(to, first.addMonths(2).addDays(-1));    // In July, 60 days leave out 31 August.
        set.Open({{"from", first}, {"to", to}});
        // Benefits and terms are read for all policies together, ahead of the loop, which then
        // needs only lookups.
        const QVariantList policies = KeysOf(set.Rows(), "PolicyPropInternalNo");
        const auto benefits = ledger::ReadSurvivalBenefits(Db(), policies);
        const auto terms = ledger::ReadTerms(Db(), policies);
        // A claimed benefit leaves the list, and so does what pays nothing.
        for (const Row& row : set.Rows()) {
            // Counts on CompleteClaim having filled the amount by the time Open returns.
            const Figure amount = AmountOf(row);
            // Only survival benefits are tested here; for maturities the query itself looks into
            // the table Maturity.
            const bool isClaimed = row.Text("ClaimType") == "Survival Benefit" &&
                                   ledger::IsClaimed(benefits.value(row.Int("PolicyPropInternalNo")), row.Date("MaturityDate"));
            const ledger::TermsHeld& held = *terms.constFind(row.Int("PolicyPropInternalNo"));
            // The query gives the sum assured of the policy's record; the one in force on the day
            // of the claim replaces it.
            row["SumAssured"] = QVariant::fromValue(held.InForce(row.Date("MaturityDate"), row.Text("PolicyStatus")).terms.sumAssured);
            if (isClaimed || amount.IsNothing()) set.Remove(row);
        }
    };
    list.extra = {{"MaturityAmount", Type::Money}, {"LacksRates", Type::Bit}, {"NeedsAge", Type::Bit},
                  {"IsEstimate", Type::Bit},       {"IsPension", Type::Bit},  {"MobileNo", Type::Text}};
    list.complete = CompleteClaim;
    list.restsOn = Worth::Columns();
    list.note = NoteOnClaims;
    list.columns = {{"", "Selected", Ticks},
                    {"Family Name", "FamilyName"},
                    {"Policy Holder", "MemberName"},
                    {"Policy No", "PolicyNo"},
                    {"Date", "MaturityDate"},
                    {"Claim Type", "ClaimType", Codes{{"Maturity", "Maturity"}, {"Survival Benefit", "Survival Benefit"}}},
                    {"S.A.", "SumAssured"},
                    {"Claim Amount", "MaturityAmount", Format{"#,0.00;n/a"}},
                    {"Phone1", "Phone1"},
                    {"Cellular", "MobileNo"},
                    {"Agency", "Agency"},
                    {"Branch", "BranchNo"}};
    // One policy can have several claims in a window, so the date belongs to the key.
    list.key = "PolicyPropInternalNo,MaturityDate";
    return list;
}
