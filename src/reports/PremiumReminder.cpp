/*
 * Writes letters that remind families or holders of unpaid premiums, for the choices on a screen
 * or for one member, also as a PDF. Make and Reminder each prepare a DueChoice and a Letters,
 * FindDues supplies the rows, and Written cuts them into runs, one for each letter. Letter builds
 * the text around the table from List. The order must fit the recipient, "F" for families and "H"
 * for holders, or one recipient's rows would be scattered over several letters.
 */
#include "platform/data/Show.h"
#include "platform/print/Write.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "reports/Dues.h"
#include "reports/Frame.h"
#include "reports/Reports.h"

namespace reports {
namespace {

// What the four kinds of letters say: to a family or a holder, each on a page of its own or two on a page.
struct Kind {
    QString opening;
    std::vector<QString> closing;    // the second of three stands out
    QString begun, unpaid, total;    // captions
    // Where false, the letter ends with the thanks and the signature.
    bool sincerely = true;
};
const QString notice = "This is to bring to your kind notice that the following premiums of your life insurance policy are due on the below "
                       "mentioned dates.";
// Must stand above the kinds below, which join it to their closing when the program starts: within
// a file, such constants are set up from top to bottom.
const QString informed = "Please inform us if the above premium(s) have already been paid.";
const Kind toFamily{notice,
                    {"Please issue the cheque in favour of", "L.I.C. of India",
                     "at the earliest. If you have already deposited the premium(s) kindly inform us immediately."},
                    "Comm  Date",
                    "Unpaid  Since",
                    "Total Due"};
const Kind toHolder{
    notice, {"Kindly send your Cheque(s) alongwith this Intimation, at the earliest.  " + informed}, "Comm Date", "Unpaid From", "Due Amount"};
const Kind twoToFamily{"This is to inform you that the following premiums of your life insurance policy are due on the below mentioned dates.",
                       {"Kindly send your Cheque(s) along with this reminder, at the earliest.  " + informed},
                       "Comm  Date",
                       "Unpaid  Since",
                       "Due Amount",
                       false};
const Kind twoToHolder{"This is to inform you  that the following premiums of your life insurance policy are due on the below mentioned dates.",
                       {"Kindly send your Cheque(s) alongwith this Intimation, at the earliest.  " + informed},
                       "Comm Date",
                       "Unpaid From",
                       "Due Amount"};

// What the letters of one print have in common. With the defaults it makes single letters to
// holders, without a letterhead.
struct Letters {
    bool toFamilies = false, two = false;
    Blocks letterhead{};
    QString signature{};

    // Reads as two questions: two on a page or not, then family or holder.
    const Kind& What() const { return two ? toFamilies ? twoToFamily : twoToHolder : toFamilies ? toFamily : toHolder; }
    Block Letter(const std::vector<DueRow>& dues) const;
    Block List(const std::vector<DueRow>& dues) const;
};

Block Letters::List(const std::vector<DueRow>& dues) const
{
    const Kind& kind = What();
    // Each line adds to the total here, unlike in the premium due list, where a policy counts
    // once.
    const auto owed = [](const QString& caption, auto figure) {
        return Column<DueRow>{caption, [figure](const DueRow& r) { return Cell(std::invoke(figure, r.owed)); }, "#,0", Add::EachRow};
    };
    // Only the single letter to a holder shows the premium of the policy. The others show the
    // amount of the premium due.
    const bool single = !two && !toFamilies;
    const std::vector<Column<DueRow>> columns{{"PolicyNo", &DueRow::policyNo},
                                              {kind.begun, &DueRow::commencement},
                                              {"P/T/PT", &DueRow::planText},
                                              {"Md", &DueRow::mode},
                                              {"Sum Assured", &DueRow::sumAssured, "#,0"},
                                              {"Premium", single ? &DueRow::premium : &DueRow::dueAmount, two ? "#,0.00" : "#,0"},
                                              {kind.unpaid, &DueRow::fup},
                                              {"Due Date", &DueRow::due},
                                              {"Grace Days", [](const DueRow& r) { return r.owed.GraceDays; }},
                                              owed("Late Fee", &plans::Arrears::LateFee),
                                              {"Late Fee Valid Upto", [](const DueRow& r) { return r.owed.ValidUpto; }},
                                              owed("G.S.T.|Prem.", &plans::Arrears::ServiceTax),
                                              owed("G.S.T.|L.Fee", &plans::Arrears::LateFeeServiceTax),
                                              owed(kind.total, &plans::Arrears::Total)};
    if (!toFamilies) return MakeTable<DueRow>(dues, columns, {}, dues.size() > 1 ? "Total : " : "");
    // The rows of a family are sorted by holder, so comparing the ends is enough: holders 4, 4, 9
    // differ, and 4, 4 do not. With one holder the grand total would repeat the total of the
    // group.
    const bool several = dues.front().holder != dues.back().holder;
    return MakeTable<DueRow>(dues, columns, {{.key = &DueRow::holder, .name = &DueRow::holderName, .total = "Total : "}},
                             several ? "Grand Total : " : "");
}

// Expects the rows of one recipient, at least one, as name and address come from the first.
Block Letters::Letter(const std::vector<DueRow>& dues) const
{
    const Kind& kind = What();
    const DueRow& first = dues.front();
    // A copy, so that the next letter starts from the bare letterhead again.
    Blocks letter = letterhead;
    letter.push_back(
        {.blocks = {{.text = "Premium Reminder", .role = Role::Title, .align = Qt::AlignHCenter, .place = {62, 3, 62, 0}, .frame = true}}});
    letter.push_back({.text = "Date : " + FormatDate(Today()), .align = Qt::AlignRight, .space = 2});
    letter.push_back({.text = toFamilies ? first.familyName : first.holderName});
    // Two letters on a page leave room for two lines of the address, a single one for four. A
    // shorter address is taken whole.
    letter.push_back({.text = first.familyAddress.mid(0, two ? 2 : 4).join('\n')});
    letter.push_back({.text = "Dear Sir/Madam,", .space = 4});
    letter.push_back({.text = kind.opening, .space = 2});
    Block list = List(dues);
    list.space = 3;
    letter.push_back(list);
    // Only the single letter to a family has a second paragraph, the payee, and it is set as a
    // title. The gap comes before the first one.
    for (size_t i = 0; i < kind.closing.size(); ++i)
        letter.push_back({.text = kind.closing[i], .role = i == 1 ? Role::Title : Role::Text, .space = i ? 0. : 4.});
    letter.push_back({.text = kind.sincerely ? "Thanking you,\nSincerely" : "Thanking you,", .space = 3});
    letter.push_back({.text = signature, .space = two ? 6. : 12.});
    // Nothing counts two letters to a page: they follow one another, each marked to be kept
    // together, and the smaller gaps help a second to fit.
    return {.name = "Letter", .blocks = letter, .space = two ? 10. : 0., .start = two ? Begin::Flow : Begin::NewRun, .keep = two};
}

Report Written(const std::vector<DueRow>& dues, const Letters& letters)
{
    // Framed needs a letterhead and throws without one, even when the letters are to be printed
    // without it.
    Report report = Framed("Premium Reminder");
    report.page = print::A4(QPageLayout::Portrait, 12);
    report.firstHeader.clear();    // each letter has its own
    std::vector<DueRow> one;
    for (size_t i = 0; i < dues.size(); ++i) {
        one.push_back(dues[i]);
        // The bound is tested first, so the last row ends its letter without a look at the next.
        // Families 3, 3, 5 give a letter with two rows and one with a single row.
        const bool goesOn = i + 1 < dues.size() && (letters.toFamilies ? dues[i].family == dues[i + 1].family : dues[i].holder == dues[i + 1].holder);
        if (!goesOn) report.body.push_back(letters.Letter(std::exchange(one, {})));
    }
    return report;
}

Report Make(Row settings)
{
    // A list without ticks would add no condition and so let everything through, hence at least
    // one is asked for in each.
    for (const auto& [field, name] : {std::pair{"modes", "Mode"}, {"statuses", "Status"}, {"agencies", "Agency"}})
        Refuse(Ticked(settings, field).isEmpty(), QString("Atleast one ") + name + " should be selected", field);
    Database& db = settings.In().Base();
    Letters letters{.toFamilies = settings.Text("order") == "F", .two = settings.Bit("two")};
    if (settings.Bit("letterhead")) letters.letterhead = {LetterheadBlock(db)};
    letters.signature = settings.Bit("signatory") ? "Authorised Signatory" : LetterheadName(db);

    // The later of the two days: on 10 May with a range to 31 May it is 31 May, with a range to 30
    // April it is 10 May.
    const QDate today = Today(), last = std::max(today, settings.Date("to"));
    DueChoice choice{
        .from = settings.Date("from"), .to = settings.Date("to"), .each = letters.two, .order = settings.Text("order"), .asOn = last, .upTo = last};
    // On 10 May with a range to 31 May, payment is reckoned for 10 May, while the instalments up
    // to 31 May are added and its tax holds.
    if (letters.toFamilies && !letters.two) {    // costed as of today, with all that falls due until then
        choice.asOn = today;
        choice.taxedOn = last;
        choice.chargesAll = true;
    }
    // Two to a page, the letters list each premium on its own line, and for families each is taxed
    // by its own due date.
    choice.taxedWhenDue = letters.toFamilies && letters.two;
    choice.conditions.In("p.Mode", settings, "modes").In("p.PolicyStatus", settings, "statuses").In("p.AgencyInternalNo", settings, "agencies");
    // Without a ticked member there are no letters, rather than letters to everybody.
    if (settings.Text("members").isEmpty()) choice.conditions.Add("1 = 0");
    choice.conditions.In("p.HolderInternalNo", settings, "members").NotOlder("u.FUP", settings);
    return Written(FindDues(db, choice), letters);
}

// One letter to a holder, with a line for each policy that has a premium unpaid in the range.
// Mode, status and agency play no part, and with nothing unpaid the report has no letter.
Report Reminder(int member, QDate from, QDate to)
{
    DueChoice choice{.from = from, .to = to, .order = "H", .asOn = Today(), .upTo = Today()};
    choice.conditions.Add("p.HolderInternalNo = :member", {{"member", member}});
    return Written(FindDues(Db(), choice), {.letterhead = {LetterheadBlock(Db())}, .signature = LetterheadName(Db())});
}

}

Entity PremiumReminder()
{
    const auto thisMonth = [](Row settings) {
        ThisMonth(settings);
        // Goes on past today to the end of the period, so that premiums still to fall due are
        // included: from 1 February 2024 it runs to 29 February.
        settings["to"] = settings.Date("from").addMonths(1).addDays(-1);
    };
    return {.name = "Premium Reminder",
            .caption = "Premium Reminder",
            .newRow = thisMonth,
            .pages = {{"Main",
                       {DueDates(),
                        {"Sorting Option", "order", Codes{{"Family wise", "F"}, {"Policy Holder wise", "H"}}, Radio, Start{"F"}},
                        Modes(),
                        Statuses(),
                        Agencies(),
                        {"Print two letters in one page", "two", Start{false}},
                        {"Print Authorised Signatory Instead of Agency", "signatory", Wide, Start{false}},
                        {"Print Letter Head", "letterhead", Start{true}},
                        FiveYears()}},
                      {"Family", {Members()}}},
            .report = Make};
}

// The early start takes in old arrears, and premiums due after today stay out.
Report MemberReminder(int member) { return Reminder(member, QDate(1900, 1, 1), Today()); }

// Picks the policies with a premium unpaid on exactly that day, since the range begins and ends
// there. The file is left in place, and the caller gets its path.
QString ExportMemberReminderPdf(int member, QDate dueDate)
{
    const QString file = CreateTempFile("pdf");
    print::Write(print::LayOut(std::make_shared<Report>(Reminder(member, dueDate, dueDate))), file);
    return file;
}

}
