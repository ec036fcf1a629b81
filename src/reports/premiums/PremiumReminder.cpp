#include "platform/print/writers/Write.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/common/Criteria.h"
#include "reports/common/Frame.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {

// The four kinds of letters: to a family or a holder, each on a page of its own or two on a page.
struct Letters {
    bool toFamily = false, two = false;
    Block letterhead{};
    QString signature{};

    Report Written(const std::vector<DueRow>& dues) const;
    Block Letter(const std::vector<DueRow>& dues) const;
    Block List(const std::vector<DueRow>& dues) const;
    QString Opening() const;
    Blocks Closing() const;
};

Report Letters::Written(const std::vector<DueRow>& dues) const
{
    const auto letter = [this](const std::vector<DueRow>& own) { return Letter(own); };
    Report report = LetterReport("Premium Reminder", OnePer(dues, toFamily ? &DueRow::family : &DueRow::holder, letter));
    if (two) report.scheme = print::Sized({Role::Text, Role::Strong}, 8.5);
    return report;
}

Block Letters::Letter(const std::vector<DueRow>& dues) const
{
    const DueRow& first = dues.front();
    return {.blocks = {letterhead,
                       Boxed("Premium Reminder"),
                       Dated(),
                       Addressed(toFamily ? first.familyName : first.holderName, first.familyAddress.mid(0, two ? 2 : 4)),
                       {.text = "Dear Sir/Madam,", .space = 4},
                       {.text = Opening(), .space = 2},
                       List(dues),
                       {.blocks = Closing(), .space = 4},
                       {.blocks = {{.text = two && toFamily ? "Thanking you," : "Thanking you,\nSincerely"},
                                   {.text = signature, .space = two ? 6. : 12.}},
                        .space = 3,
                        .keep = true}},
            .space = 10,
            .start = two ? Begin::Flow : Begin::NewRun,
            .keep = two};
}

Block Letters::List(const std::vector<DueRow>& dues) const
{
    using namespace due;
    const due::Column instalment{"Premium", &DueRow::dueAmount, two ? "#,0.00" : "#,0"};
    return MakeTable<DueRow>(
        dues,
        {policyNo.As("PolicyNo"), commencement, plan, mode, sumAssured, two || toFamily ? instalment : premium,
         fup.As(toFamily ? "Unpaid Since" : "Unpaid From"), date, graceDays, lateFee, validUpto, tax, feeTax.As("G.S.T.|L.Fee"),
         toFamily && !two ? amount.As("Total Due") : amount},
        {{.key = &DueRow::holder, .caption = "Policy Holder", .name = &DueRow::holderName, .total = "Total : ", .headline = toFamily}},
        dues.front().holder != dues.back().holder ? "Grand Total : " : "", &DueRow::policy);
}

QString Letters::Opening() const
{
    const QString start = !two ? "This is to bring to your kind notice" : toFamily ? "This is to inform you" : "This is to inform you ";
    return start + " that the following premiums of your life insurance policy are due on the below mentioned dates.";
}

Blocks Letters::Closing() const
{
    if (toFamily && !two)
        return {{.text = "Please issue the cheque in favour of"},
                {.text = "L.I.C. of India", .role = Role::Strong},
                {.text = "at the earliest. If you have already deposited the premium(s) kindly inform us immediately."}};
    return {{.text = QString("Kindly send your Cheque(s) %1, at the earliest.  Please inform us if the above premium(s) have already been paid.")
                         .arg(toFamily ? "along with this reminder" : "alongwith this Intimation")}};
}

Report Make(Row settings)
{
    for (const auto& [field, name] : {std::pair{"modes", "Mode"}, {"statuses", "Status"}, {"agencies", "Agency"}})
        Refuse(Ticked(settings, field).isEmpty(), QString("Atleast one ") + name + " should be selected", field);
    Letters letters{settings.Text("order") == "F", settings.Bit("two"), LetterheadBlock(Db()),
                    settings.Bit("signatory") ? "Authorised Signatory" : LetterheadName(Db())};
    letters.letterhead.hidden = !settings.Bit("letterhead");

    const QDate from = settings.Date("from"), to = settings.Date("to"), last = std::max(Today(), to);
    DueChoice choice{.from = from, .to = to, .each = letters.two, .order = settings.Text("order"), .asOn = last, .upTo = last};
    if (letters.toFamily && !letters.two) {    // costed as of today, with all that falls due until then
        choice.asOn = Today();
        choice.taxedOn = last;
        choice.chargesAll = true;
    }
    choice.taxedWhenDue = letters.toFamily && letters.two;
    Query query(settings);
    query.In("p.Mode", "modes").In("p.PolicyStatus", "statuses").In("p.AgencyInternalNo", "agencies");
    return letters.Written(FindDues(query.Only("p.HolderInternalNo", "members").NotOlder("u.FUP"), choice));
}

Report Reminder(int member, QDate from, QDate to)
{
    const InLanguage english("ENG");
    const std::vector<DueRow> dues = FindDues(Query().Where("p.HolderInternalNo = :member", {{"member", member}}),
                                              {.from = from, .to = to, .order = "H", .asOn = Today(), .upTo = Today()});
    Refuse(dues.empty(), "No records to print");
    return Letters{.letterhead = LetterheadBlock(Db()), .signature = LetterheadName(Db())}.Written(dues);
}

}

Entity PremiumReminder()
{
    const auto thisMonth = [](Row settings) {
        ThisMonth(settings);
        settings["to"] = settings.Date("from").addMonths(1).addDays(-1);
    };
    return {.name = "Premium Reminder",
            .caption = "Premium Reminder",
            .newRow = thisMonth,
            .pages = {{"Main",
                       {Dates("Due Date Range"),
                        {"Sorting Option", "order", Codes{{"Family wise", "F"}, {"Policy Holder wise", "H"}}, Radio, Start{"F"}},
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

Report MemberReminder(int member) { return Reminder(member, {}, Today()); }

QString ExportMemberReminderPdf(int member, QDate dueDate)
{
    const print::Pages pages = print::LayOut(std::make_shared<Report>(Reminder(member, dueDate, dueDate)));
    return print::Write(pages, CreateTempFile("pdf")).first();
}

}
