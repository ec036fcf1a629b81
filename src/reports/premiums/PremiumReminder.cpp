/*
 * Writes reminder letters for unpaid premiums, either for the many clients chosen in the settings
 * or for one client. Make and Reminder both collect rows with FindDues and hand them to
 * Letters::Written, which splits them by family or holder and writes one letter for each part. A
 * letter consists of an opening, a table and closing sentences that depend on who pays. The two
 * exported functions for a single client go through Reminder, which throws if the client has died
 * or nothing is due.
 */
#include "core/People.h"
#include "platform/data/Show.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/common/Address.h"
#include "reports/policies/Intimation.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {

// The four kinds of letters: to a family or a holder, each on a page of its own or two on a page.
struct Letters {
    bool toFamily = false, two = false;
    Stationery stationery{};

    Report Written(const std::vector<DueRow>& dues) const;
    Block LetterOn(const std::vector<DueRow>& dues) const;
    Block List(const std::vector<DueRow>& dues) const;
    QString Opening() const;
    Blocks Closing(const std::vector<DueRow>& dues) const;
};

bool IsPaidByEmployer(const DueRow& due) { return due.payer == ledger::Payer::Employer; }
bool IsPaidByBank(const DueRow& due) { return due.payer == ledger::Payer::Bank; }

// The premiums of a policy that one payer owes have one amount, however many lines they have.
QVariant DebtKey(const Row& due) { return due.Text("PolicyPropInternalNo") + ' ' + due.Text("FUP"); }

Report Letters::Written(const std::vector<DueRow>& dues) const
{
    // The lambda holds this, and Reminder calls Written on a temporary. OnePer therefore has to be
    // done with it before Written returns.
    const auto letter = [this](const std::vector<DueRow>& own) { return LetterOn(own); };
    Report report = LetterReport("Premium Reminder", OnePer(dues, Of(toFamily ? "FamilyInternalNo" : "HolderInternalNo"), letter));
    if (two) report.scheme = print::Sized({Role::Text, Role::Strong}, 8.5);
    return report;
}

// There must be at least one row, since addressee and address come from the first. With two
// letters on a page the address is cut to two lines instead of four; a shorter address stays as it
// is.
Block Letters::LetterOn(const std::vector<DueRow>& dues) const
{
    return stationery.Write({.title = "Premium Reminder",
                             .to = dues[0].Text(toFamily ? "FamilyAddressee" : "HolderName"),
                             .address = AddressLines(dues[0], "Family").mid(0, two ? 2 : 4),
                             .opening = Opening(),
                             .body = {List(dues), {.blocks = Closing(dues), .space = 4}},
                             .regards = two && toFamily ? "Thanking you," : "Thanking you,\nSincerely",
                             .ownPage = !two});
}

Block Letters::List(const std::vector<DueRow>& dues) const
{
    using namespace column;
    using namespace due;
    // Several lines of one debt show what is owed in the last of them.
    const auto once = [&dues](Column<DueRow> owed) {
        owed.value = [&dues, value = owed.value](const DueRow& row) {
            // Reads the next row in memory, so the row must be an element of dues itself, not a
            // copy, and the lines of one debt must be adjacent. The test for the last row comes
            // first to keep the read inside the vector. With three lines of one debt, the first
            // two stay blank and the third shows the value.
            return &row == &dues.back() || DebtKey(row) != DebtKey((&row)[1]) ? value(row) : Cell();
        };
        return owed;
    };
    // The premium of the line's due date. All that is due up to there is owed.
    const auto ofItsDate = [](const DueRow& row) {
        // The result of the search is used directly, so the due date of the row must occur among
        // its owed dues.
        return std::ranges::find(row.owed.Dues, row.Date("DueDate"), &plans::Arrears::Due::Date)->Premium;
    };
    const Column<DueRow> posted{"Premium", ofItsDate, two ? paise : rupees};
    return MakeTable<DueRow>(
        dues,
        {policyNo.As("PolicyNo"), commencement, plan, mode.As("Md"), sumAssured, two || toFamily ? posted : instalment,
         fup.As(toFamily ? "Unpaid Since" : "Unpaid From"), dueDate, graceDays, once(lateFee), once(validUpto), once(tax),
         once(feeTax.As("G.S.T.|L.Fee")), once(toFamily && !two ? amount.As("Total Due") : amount)},
        {{.key = Of("HolderInternalNo"), .caption = "Policy Holder", .name = TextOf("HolderName"), .total = "Total : ", .headline = toFamily}},
        dues.front().Int("HolderInternalNo") != dues.back().Int("HolderInternalNo") ? "Grand Total : " : "", DebtKey);
}

QString Letters::Opening() const
{
    return QString(two ? "This is to inform you" : "This is to bring to your kind notice") +
           " that the following premiums of your life insurance policy are due on the below mentioned dates.";
}

// Nobody is asked to pay what his bank or employer pays.
Blocks Letters::Closing(const std::vector<DueRow>& dues) const
{
    // One premium paid by the client himself is enough to ask for a cheque. If he pays one and his
    // bank another, the letter has both the cheque and the ECS sentence, and the SSS sentence is
    // hidden.
    const bool byCheque = std::ranges::find(dues, ledger::Payer::Client, &DueRow::payer) != dues.end();
    Blocks closing{
        {.text = QString("Kindly send your Cheque(s) %1, at the earliest.  Please inform us if the above premium(s) have already been paid.")
                     .arg(toFamily ? "along with this reminder" : "alongwith this Intimation"),
         .hidden = !byCheque}};
    // Replaces the cheque sentence above, so it must come before the sentences on ECS and SSS are
    // appended.
    if (toFamily && !two)
        closing = {{.text = "Please issue the cheque in favour of", .hidden = !byCheque},
                   {.text = "L.I.C. of India", .role = Role::Strong, .hidden = !byCheque},
                   {.text = "at the earliest. If you have already deposited the premium(s) kindly inform us immediately.", .hidden = !byCheque}};
    closing.push_back({.text = "Premiums that are paid by ECS will be taken from your bank account. Please send no cheque for them.",
                       .hidden = std::ranges::none_of(dues, IsPaidByBank)});
    closing.push_back({.text = "Premiums that are paid by SSS will be taken from your salary. Please send no cheque for them.",
                       .hidden = std::ranges::none_of(dues, IsPaidByEmployer)});
    return closing;
}

Report Make(Row settings)
{
    RequireTicks(settings);
    Letters letters{settings.Text("order") == "F", settings.Bit("two")};
    letters.stationery.letterhead.hidden = !settings.Bit("letterhead");
    if (settings.Bit("signatory")) letters.stationery.signature = "Authorised Signatory";

    const QDate from = settings.Date("from"), to = settings.Date("to");
    Query query(settings);
    query.InAgenciesAndStatuses().Only("p.HolderInternalNo", "members").NotOlder("u.FUP");
    LeaveOutTheDead(query, letters.toFamily, "d.DueDate");
    // Closing depends on the payer of each row, and both searches in this file ask for rows by
    // payer.
    return letters.Written(FindDues(query, {.from = from, .to = to, .each = letters.two, .order = settings.Text("order"), .byPayer = true}));
}

Report Reminder(int member, QDate from, QDate to)
{
    Refuse(KeysIn(Db(), peopleWhoDied).contains(member), "The client has died");
    // Lasts until the function returns, so the letter is written in English whatever language is
    // set.
    const InLanguage english("ENG");
    Query query;
    query.Where("p.HolderInternalNo = :member", {{"member", member}});
    const std::vector<DueRow> dues = FindDues(query, {.from = from, .to = to, .order = "H", .byPayer = true});
    // A valid start date means the caller asked for one day, so the message names it. Without a
    // start date the next check reports the empty result.
    Refuse(dues.empty() && from.isValid(), "No unpaid premium of this client falls due on " + FormatDate(from));
    Refuse(dues.empty(), "No premium of this client is due up to today");
    return Letters().Written(dues);
}

}

Entity PremiumReminder()
{
    return {.name = "Premium Reminder",
            .newRow = WholeMonth,
            .pages = {{"Main",
                       {Dates("Due Date Range"),
                        Orders({{"Family wise", "F"}, {"Policy Holder wise", "H"}}),
                        Modes("Mode of Payment :"),
                        Statuses("Types of Policies :"),
                        Agencies(),
                        {"", ""},
                        {"Print two letters in one page", "two", Start{false}},
                        {"Print Authorised Signatory Instead of Agency", "signatory", Wide, Start{false}},
                        {"Print Letter Head", "letterhead", Start{true}},
                        FiveYears("5 Yrs")}},
                      {"Family", {Members()}}},
            .report = Make};
}

// A null date is less than a valid one, so without upTo the letter runs up to today. An earlier
// date also becomes today.
Report MemberReminder(int member, QDate upTo) { return Reminder(member, {}, std::max(Today(), upTo)); }

QString ExportMemberReminderPdf(int member, QDate dueDate)
{
    // The same date serves as start and end, which limits the letter to the premiums of that day.
    const print::Pages pages = print::LayOut(std::make_shared<Report>(Reminder(member, dueDate, dueDate)));
    return print::Write(pages, CreateTempFile("pdf")).first();
}

}
