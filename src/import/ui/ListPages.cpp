/*
 * Fills four pages and carries what the user enters there back to the import. The settings are
 * read on request through Options, and errors are plain text that can be saved. The agency and
 * conversion pages work directly on the shared book: Show builds their lines from it, and each
 * edit or tick is written back at once. Their lines find their record again by agency code or by
 * position in book.changes, so the book's lists must stay as they are between one Show and the
 * next.
 */
#include "import/ui/ListPages.h"
#include "core/Modes.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QFileDialog>
#include <QPlainTextEdit>

using namespace entity;

namespace importing {

// ---- settings

namespace {
// Each code serves twice: it forms the name of a tick field, such as Status21, and it is the
// number that Options puts among the excluded statuses.
const Codes statuses{{"Inforce", 21},
                     {"Paid Up", 31},
                     {"Whole life fully paid up", 32},
                     {"Death Claim", 71},
                     {"Matured", 72},
                     {"Surrendered value paid", 81},
                     {"Matured Paid", 83},
                     {"Transferred to other Division Office", 85},
                     {"Transferred to SSS", 87}};

Fields SettingFields()
{
    Fields ticks;
    // All statuses begin ticked, so nothing is excluded by status until the user clears a tick.
    for (const auto& [caption, code] : statuses) ticks.push_back({caption, "Status" + code.toString(), Start{true}});
    return {{"1. Depending on the status of each policy, please import only those policies which meet the following criteria.", "", ticks},
            {"2. While importing data, don't import policies whose date of commencement is less than or equal to the specified date", "",
             Fields{{"Date of Commencemnt :", "CommencedAfter", Start{QDate()}}}}};
}
}

SettingsPage::SettingsPage(Screens& screens) : Panel(screens, SettingFields()) {}

FileOptions SettingsPage::Options()
{
    // A date still being typed counts too. If it is refused, Abort leaves this method and no
    // options are given.
    TakeOver();
    FileOptions options{.commencedAfter = Shown().Date("CommencedAfter")};
    // Collects the statuses without a tick: clearing "Matured" empties Status72, and 72 is
    // inserted. A status that isn't in the table can't be excluded here.
    for (const auto& [caption, code] : statuses)
        if (!Shown().Bit("Status" + code.toString())) options.excludedStatuses.insert(code.toInt());
    return options;
}

// ---- errors

ErrorPage::ErrorPage() : text(MakeTextView("errors"))
{
    text->setFont(font());
    text->setWordWrapMode(QTextOption::WordWrap);
    auto* save = new LinkLabel(Tr("Click here to save the error message in a text file..."));
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(text);
    all->addWidget(save, 0, Qt::AlignLeft);
    setFocusProxy(text);
    connect(save, &LinkLabel::Clicked, this, [this] {
        // A cancelled dialog gives an empty name, and then nothing is written.
        const QString file = QFileDialog::getSaveFileName(this, {}, "Errors.txt", "Text Files (*.txt);;All Files (*)");
        if (!file.isEmpty()) Try([&] { ReplaceFile(file, (text->toPlainText() + '\n').toUtf8()); });
    });
}

void ErrorPage::Show(const QStringList& errors) { text->setPlainText(errors.join('\n')); }

// ---- new agencies

AgencyPage::AgencyPage(Screens& screens, WorkBook& book)
    : Panel(screens,
            {{"", "Agencies", Ticks,
              Fields{{"Select", "Selected", Start{true}},
                     {"Agency Code", "AgencyCode", ReadOnly},
                     {"Agency Name", "AgencyName", Words},
                     {"D O Code", "DOCode"},
                     {"Licence Date", "LicenceDate"}}}},
            [&book](Row line, const QString&) {
                // All checks come before the book is touched, so a refused line leaves its agency
                // unchanged.
                Refuse(!line.Has("AgencyName"), "Agency Name must have a value");
                Refuse(line.Date("LicenceDate") > Today(), "Licence Date <= Today", "LicenceDate");
                // "Others" is refused in any mixture of upper and lower case.
                Refuse(line.Text("AgencyName").compare("Others", Qt::CaseInsensitive) == 0, "Agency Name exists already", "AgencyName");
                CheckLengths(line, {"Agency"});
                // The result is used without a test for the end. The code is read-only and came
                // from book.agencies in Show, so the agency is found as long as none is taken out
                // of the book meanwhile.
                WorkAgency& agency = *std::ranges::find(book.agencies, line.Text("AgencyCode"), &WorkAgency::AgencyCode);
                // The right side is built completely before it is assigned, so the agency's own
                // code can be read and kept. The values stand in the order of WorkAgency's
                // members.
                agency = {0, agency.AgencyCode, line.Text("AgencyName"), line.Text("DOCode"), line.Date("LicenceDate"), line.Bit("Selected")};
            }),
      book(book)
{
}

void AgencyPage::Show()
{
    Fill([this](Row all) {
        RecordSet& lines = all.Lines("Agencies");
        // Agencies that are stored already are passed over. The columns not given here begin with
        // their declared start values, so Selected is ticked.
        for (const WorkAgency& a : book.agencies)
            if (!a.stored) lines.Post(lines.Add({{"AgencyCode", a.AgencyCode}, {"AgencyName", a.AgencyName}, {"DOCode", a.DoCode}}));
    });
}

// ---- changed policies

namespace {
// A term stands in the list, old and new, only where it changes.
struct Compared {
    QString caption;
    Type type;
    std::function<std::pair<QVariant, QVariant>(const PolicyChange&)> values;
    Format format{};
};
// Both sides must have the same type, so that the variants can be compared with each other and
// shown in one kind of column.
template<class T> std::pair<QVariant, QVariant> Both(const T& before, const T& after)
{
    return {QVariant::fromValue(before), QVariant::fromValue(after)};
}

// The captions are also keys: they form the column names in rows, and DecisionOn compares with
// "Nominee" and "FUP". Changing one means changing it there too.
const Compared compared[] = {{"Premium", Type::Money, [](auto& c) { return Both(c.stored.nextPremium, c.record.premium); }},
                             {"Term", Type::Int, [](auto& c) { return Both(c.stored.term, c.record.term); }},
                             {"PPT", Type::Int, [](auto& c) { return Both(c.stored.payingTerm, c.record.payingTerm); }},
                             {"Mode", Type::Text, [](auto& c) { return Both(GetModeName(c.stored.mode), GetModeName(c.NewMode())); }},
                             {"SA", Type::Money, [](auto& c) { return Both(c.stored.sumAssured, c.record.sumAssured); }, {"#,0"}},
                             {"FUP", Type::Date, [](auto& c) { return Both(c.stored.firstUnpaid, c.record.FUP); }},
                             {"Nominee", Type::Text, [](auto& c) { return Both(c.stored.nominee, c.record.nominee); }}};

// What the user decides by itself has a line of its own.
bool PolicyChange::*const decisions[] = {&PolicyChange::Convert, &PolicyChange::GoBack, &PolicyChange::PayAgain, &PolicyChange::TakeNominee};
// The values index decisions, so both must keep the same order: EarlierDate is 1 and leads to
// GoBack.
enum Decision { Terms, EarlierDate, PaidAgain, Nominee };
// Puts each term under exactly one decision, so that it isn't listed twice for a policy. FUP goes
// with the earlier date if there is one, else with being paid again, else with the other terms.
Decision DecisionOn(const Compared& term, const PolicyChange& change)
{
    if (term.caption == "Nominee") return Nominee;
    if (term.caption != "FUP") return Terms;
    return change.HasEarlierDate() ? EarlierDate : change.MayBePaidAgain() ? PaidAgain : Terms;
}
}

ConversionPage::ConversionPage(WorkBook& book) : book(book), rows(Db(), QString())
{
    // The grid doesn't show Change and Decision. These two columns of rows lead from a line back
    // to its policy change and to the flag that its tick stands for.
    Fields columns{{"", "Convert", Ticks}, {"Policy No", "PolicyNo", ReadOnly}, {"From", "ApplicableFrom", ReadOnly}, {"Plan", "NewPlan", ReadOnly}};
    for (const auto& [name, type] : {std::pair{"Change", Type::Int},
                                     {"Decision", Type::Int},
                                     {"Convert", Type::Bit},
                                     {"PolicyNo", Type::Text},
                                     {"ApplicableFrom", Type::Date},
                                     {"NewPlan", Type::Text}})
        rows.AddColumn(name, type);
    for (const Compared& term : compared)
        for (const QString when : {"Old", "New"}) {
            // For the caption SA this makes the columns OldSA and NewSA, headed "SA|Old" and
            // "SA|New".
            rows.AddColumn(when + term.caption, term.type);
            columns.push_back({term.caption + '|' + when, when + term.caption, ReadOnly, term.format});
        }
    grid = new Grid(columns);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(grid);
    setFocusProxy(grid);
    // Writes all ticks back, not just the altered one. A line with Change 2 and Decision 1 sets
    // GoBack of book.changes[2].
    connect(grid, &Grid::TicksChanged, this, [this] {
        for (const Row& row : rows.Rows()) this->book.changes[size_t(row.Int("Change"))].*decisions[row.Int("Decision")] = row.Bit("Convert");
    });
}

// Members are destroyed before the QWidget base deletes its children, so without this the grid
// would outlive rows.
ConversionPage::~ConversionPage() { delete grid; }    // It uses the rows to the last.

void ConversionPage::Show()
{
    // Sorts the book's own list, and must do so before the lines are made, since they hold
    // positions in it.
    std::ranges::sort(book.changes, {}, [](const PolicyChange& change) { return change.record.policyNo; });
    while (rows.Count()) rows.Remove(rows.At(rows.Count() - 1));
    // The position is computed from the address, so change must be a reference into book.changes,
    // never a copy.
    const auto add = [&](const PolicyChange& change, Decision decision, Values values = {}) {
        values.insert(values.end(), {{"Change", int(&change - book.changes.data())},
                                     {"Decision", decision},
                                     {"Convert", change.*decisions[decision]},
                                     {"PolicyNo", change.record.policyNo}});
        // Only terms that differ and belong to this decision are filled in; the others stay empty.
        // If both premium and nominee change, the premium stands in the Terms line and the nominee
        // in a line of its own.
        for (const Compared& term : compared)
            if (const auto [before, after] = term.values(change); before != after && DecisionOn(term, change) == decision)
                values.insert(values.end(), {{"Old" + term.caption, before}, {"New" + term.caption, after}});
        rows.Post(rows.Add(values));
    };
    // One policy can get up to four lines, each with its own tick, so the user can accept one
    // decision and decline another.
    for (const PolicyChange& change : book.changes) {
        const bool isSamePlan = change.record.plan.PlanInternalNo == change.stored.plan;
        // NewPlan stays empty when the plan is the same, so a plan number there means a change of
        // plan.
        if (change.HasNewTerms())
            add(change, Terms, {{"ApplicableFrom", change.ConvertsFrom()}, {"NewPlan", isSamePlan ? QString() : change.record.plan.PlanNo}});
        if (change.HasEarlierDate()) add(change, EarlierDate);
        if (change.MayBePaidAgain()) add(change, PaidAgain);
        if (change.ReplacesNominee()) add(change, Nominee);
    }
    grid->Show(&rows);
}

}
