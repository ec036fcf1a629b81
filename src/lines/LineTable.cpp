/*
 * Moves an offered line between the rows of a table and a PlanLine. One list of bindings pairs
 * usual column names with members; a table maps them to its own columns, and a name with a dot
 * points into another set. Read fills the bound members first, then notes what the table lacks,
 * adds riders, lives and top-ups, and last works out what depends on these. Write reads the row
 * again and stores the differences, the parts before the columns. Load takes the lines of a stored
 * document through the same Read, with sets opened from the database.
 */
#include "lines/LineTable.h"
#include "core/Amounts.h"
#include "lines/Price.h"
#include "plans/MaturityAge.h"
#include "platform/system/Today.h"
#include <variant>

namespace lines {
namespace {
using Sets = std::function<RecordSet&(const QString&)>;

// The column has its usual name, which LineTable::Column turns into the table's own. The type of
// the member decides how a cell is converted.
struct Binding {
    const char* column;
    std::variant<int PlanLine::*, Money PlanLine::*, QString PlanLine::*, QDate PlanLine::*, bool PlanLine::*> member;
};
// In the order in which they are written: what others follow from comes first.
const Binding bindings[]{{"CommencementDate", &PlanLine::DOC},
                         {"QuotedOn", &PlanLine::QuotedOn},
                         {"HolderInternalNo", &PlanLine::HolderInternalNo},
                         {"ProposerInternalNo", &PlanLine::ProposerInternalNo},
                         {"JointHolderInternalNo", &PlanLine::JointHolderInternalNo},
                         {"PlanInternalNo", &PlanLine::PlanInternalNo},
                         {"HandicapChildAge", &PlanLine::NomineeAge},
                         {"Term", &PlanLine::Term},
                         {"PremiumPayiTerm", &PlanLine::PremiumPayingTerm},
                         {"Mode", &PlanLine::Mode},
                         {"LoyaltyBasedOn", &PlanLine::LoyaltyBasis},
                         {"LoyaltyAddition", &PlanLine::LoyaltyRate},
                         {"Bonus", &PlanLine::BonusRate},
                         {"BonusIncreaseRate", &PlanLine::BonusIncreaseRate},
                         {"BonusRateAfterPPT", &PlanLine::BonusRateAfterPPT},
                         {"SurvivalBenefitOption", &PlanLine::SurvivalBenefitOption},
                         {"CancerCoverOption", &PlanLine::CancerCoverOption},
                         {"ClassType", &PlanLine::ClassType},
                         {"CashOption", &PlanLine::CashOption},
                         {"InvestInFund", &PlanLine::FundInternalNo},
                         {"NAV", &PlanLine::NAV},
                         {"Unit", &PlanLine::Units},
                         {"AnnualReturn", &PlanLine::AnnualReturn},
                         {"AnnualReturn2", &PlanLine::AnnualReturn2},
                         {"AnnualReturn3", &PlanLine::AnnualReturn3},
                         {"AnnualReturn4", &PlanLine::AnnualReturn4},
                         {"AnnuityOptionInternalNo", &PlanLine::AnnuityOptionInternalNo},
                         {"AnnuityMode", &PlanLine::AnnuityMode},
                         {"AdvanceInstallment", &PlanLine::AdvanceInstallment},
                         {"Installment", &PlanLine::InstallmentPeriod},
                         {"InstallmentMode", &PlanLine::InstallmentMode},
                         {"InstallmentOption", &PlanLine::InstallmentOption},
                         {"StopPremiumPayment", &PlanLine::StopPremiumPayment},
                         {"SumAssured", &PlanLine::SumAssured},
                         {"AccidentAmount", &PlanLine::AccidentAmount},
                         {"ExtraPremium", &PlanLine::ExtraPremium},
                         {"Premium", &PlanLine::Premium},
                         {"Premium2", &PlanLine::Premium2},
                         {"ServiceTax", &PlanLine::ServiceTax},
                         {"NCO", &PlanLine::NCO},
                         {"Annuity", &PlanLine::Annuity},
                         {"MaturityAmount", &PlanLine::MaturityAmount}};

// A QVariant makes members of different types comparable in one loop, as Write and HaveSameFigures
// need it.
QVariant ValueOf(const PlanLine& line, const Binding& binding)
{
    return std::visit([&](auto member) { return QVariant::fromValue(line.*member); }, binding.member);
}

// The rows of a set of riders, lives or top-ups that belong to a line.
std::vector<Row> PartsOf(const LineTable& table, Row line, const QString& set, const Sets& other)
{
    if (set.isEmpty()) return {};
    std::vector<Row> rows = other(set).Rows();
    if (!table.key.isEmpty()) std::erase_if(rows, [&, key = line.Int(table.key)](Row r) { return r.Int(table.key) != key; });
    return rows;
}

// The row is captured by value, so the function stays usable after the caller's own variable is
// gone. Load passes a function of its own in place of this one.
Sets ModuleSets(Row row)
{
    return [row](const QString& name) -> RecordSet& { return row.Lines(name); };
}

bool HasColumn(Row row, Name column) { return row.In().ColumnIndex(column) >= 0; }

// Plans that let benefits be taken later keep that in the rows of the top-ups.
bool Postpones(const PlanLine& line) { return line.Plan() && line.Plan()->traits.switches.FAllowsSBPostpone; }

// A document whose riders name no life covers the holder of their line.
int LifeOf(Row rider, const PlanLine& line, LineTable::Cell cell = &Row::Value)
{
    // The cell is a pointer to a method of Row: Value for what stands there now, Before for what
    // was stored. So one piece of code reads both.
    return HasColumn(rider, "HolderInternalNo") ? (rider.*cell)("HolderInternalNo").toInt() : line.HolderInternalNo;
}

void ReadParts(const LineTable& table, Row row, const Sets& other, LineTable::Cell cell, PlanLine& line)
{
    for (const Row& r : PartsOf(table, row, table.riders, other)) {
        // A rider that was just added has no stored state, so the stored line is read without it.
        if (cell == &Row::Before && r.IsNew()) continue;
        const auto of = [&](const char* column) { return (r.*cell)(column); };
        line.Riders.push_back({.HolderInternalNo = LifeOf(r, line, cell),
                               .RiderInternalNo = of("RiderInternalNo").toInt(),
                               .RiderTerm = of("Term").toInt(),
                               .RiderPremiumPayingTerm = of("PremiumPayingTerm").toInt(),
                               .RiderSumAssured = of("SumAssured").value<Money>(),
                               .RiderPremium = of("Premium").value<Money>()});
    }
    for (const Row& r : PartsOf(table, row, table.lives, other))
        line.Members.push_back(
            {.HolderInternalNo = r.Int("HolderInternalNo"), .Relationship = r.Text("Relationship"), .SumAssured = r.Amount("SumAssured")});
    // What the others may have depends on the principal and the spouse, who may have been corrected later.
    std::ranges::stable_sort(line.Members, {}, [](const plans::THolderDetail& life) {
        // The sort is stable, so the others keep the order of their rows: two children, the spouse
        // and the principal become principal, spouse, first child, second child.
        return life.Relationship == "P" ? 0 : life.Relationship == "S" ? 1 : 2;
    });
    for (const Row& r : PartsOf(table, row, table.topUps, other)) {
        // Here the Topup cell holds the year and the Withdrawal cell the number of years later,
        // not amounts. TopUpRows writes them the same way round, so both must change together.
        if (Postpones(line)) {
            line.SBPostpones.push_back({r.Date("Date"), int(r.Amount("Topup").ToDouble()), int(r.Amount("Withdrawal").ToDouble())});
            continue;
        }
        // One row may give both a top-up and a withdrawal. An empty cell gives neither.
        if (r.Has("Topup")) line.TopUps.push_back({r.Date("Date"), r.Amount("Topup")});
        if (r.Has("Withdrawal")) line.Withdrawals.push_back({r.Date("Date"), r.Amount("Withdrawal")});
    }
}

using Policies = std::map<std::pair<int, QDate>, int>;    // Their keys by plan and commencement.

// Of two policies with the same plan and date, the one that the query returns last stays in the
// map.
Policies PoliciesOf(int holder)
{
    Policies policies;
    QSqlQuery found = Db().Run("select PlanInternalNo, Date, PolicyPropInternalNo from PolicyProposal join InsuranceTransaction "
                               "on TransactionInternalNo = PolicyPropInternalNo where HolderInternalNo = :holder",
                               {{"holder", holder}});
    while (found.next()) policies[{found.value(0).toInt(), Normal(Type::Date, found.value(1)).toDate()}] = found.value(2).toInt();
    return policies;
}

// Gathers the accident cover and the riders that the holder has in the other lines of the set. It
// needs the holder of the line, so the bound members must have been read before.
void ReadCoverInHand(const LineTable& table, Row row, const Sets& other, const Policies& policies, PlanLine& line)
{
    // Where rows name no holder, the other lines all count as his.
    const bool ownHolders = HasColumn(row, "HolderInternalNo");
    QSet<int> others;
    for (const Row& r : row.In().Rows()) {
        if (r == row || (ownHolders && r.Int("HolderInternalNo") != line.HolderInternalNo)) continue;
        // A line that is already a policy of the holder, with the same plan and date, isn't
        // counted as cover of this document. Without a list of policies nothing is left out here.
        if (!policies.empty() && policies.contains({r.Int("PlanInternalNo"), r.Date("CommencementDate")})) continue;
        // Noted even for a line without accident cover, because its riders are found by this key
        // below.
        others << r.Int(table.key);
        if (const Money cover = r.Amount("AccidentAmount"); cover > 0) line.AccidentInHand.push_back({r.Int("PlanInternalNo"), cover});
    }
    if (table.riders.isEmpty()) return;
    for (const Row& r : other(table.riders).Rows())
        if (others.contains(r.Int(table.key)))
            line.RidersInHand.push_back(
                {.HolderInternalNo = LifeOf(r, line), .RiderInternalNo = r.Int("RiderInternalNo"), .RiderSumAssured = r.Amount("SumAssured")});
}

// Where the table has no column for it, the bonus after the paying term is the declared one.
void CompleteBonus(PlanLine& line)
{
    // The rates are set in a copy, and just the one after the paying term is taken from it. So a
    // bonus rate read from the row stays as it is. Lacks must have been filled before.
    if (!line.Plan() || !line.Lacks.contains("BonusRateAfterPPT")) return;
    plans::BenefitArgs usual = line;
    SetBonusRates(usual);
    line.BonusRateAfterPPT = usual.BonusRateAfterPPT;
}

// A table that can't keep a plan's option has the usual one. A dialog that shows the lines of another document names what that one lacks.
void NoteWhatIsLacking(const LineTable& table, Row row, const Sets& other, PlanLine& line)
{
    // "Document.Lacks" names the set Document and its column Lacks, a list with commas. It is
    // assigned and not added, so it has to come before the table's own gaps are appended.
    if (const QString lacks = table.Column("Lacks"); lacks.contains('.'))
        if (const Row document = other(lacks.section('.', 0, 0)).Current(); document && HasColumn(document, lacks.section('.', 1)))
            line.Lacks = document.Text(lacks.section('.', 1)).split(',', Qt::SkipEmptyParts);
    for (const char* option : {"ExtraPremium", "ClassType", "BonusIncreaseRate", "BonusRateAfterPPT", "LoyaltyAddition", "LoyaltyBasedOn",
                               "SurvivalBenefitOption", "CancerCoverOption", "AdvanceInstallment"})
        if (!HasColumn(row, table.Column(option))) line.Lacks << option;
    if (table.lives.isEmpty()) line.Lacks << "Lives";
    if (table.topUps.isEmpty()) line.Lacks << "TopUps";
    if (!line.Plan() || line.Plan()->traits.options.empty()) return;
    const bool isCancerCover = IsCancerCover(*line.Plan());
    // The kind of plan decides which of the two options gets its usual value; the other stays as
    // it was read. An option that the table can keep is left alone, even if it is 0.
    if (isCancerCover && line.Lacks.contains("CancerCoverOption")) line.CancerCoverOption = 1;
    if (!isCancerCover && line.Lacks.contains("SurvivalBenefitOption")) line.SurvivalBenefitOption = line.Plan()->traits.defaultOption;
}

// Makes the line's rows of a set hold these values. The first `identity` values tell which row is meant; other rows of the line go.
void WriteParts(const LineTable& table, Row line, const QString& name, const std::vector<Values>& wanted, int identity)
{
    // A set without a name is one that the table doesn't keep, so the line's values for it are not
    // written.
    if (name.isEmpty()) return;
    RecordSet& set = line.Lines(name);
    // A column that the set doesn't have counts as equal. Riders are told apart by holder and
    // rider, but where their rows name no holder, by the rider alone.
    const auto isRowOf = [&](Row row, const Values& values) {
        return std::all_of(values.begin(), values.begin() + identity,
                           [&](const auto& v) { return !HasColumn(row, v.first) || row.Value(v.first) == v.second; });
    };
    // A row that is still wanted is used again instead of being removed and added, so it stays the
    // same record. The loop goes over a list of its own, so removing from the set doesn't disturb
    // it.
    std::vector<Row> kept;
    for (const Row& row : PartsOf(table, line, name, ModuleSets(line)))
        if (std::ranges::any_of(wanted, [&](const Values& values) { return isRowOf(row, values); }))
            kept.push_back(row);
        else
            set.Remove(row);
    for (const Values& values : wanted) {
        // The identity must be unique among the wanted values, since two with the same one would
        // end up in the same kept row.
        const auto known = std::ranges::find_if(kept, [&](Row row) { return isRowOf(row, values); });
        const Row row = known != kept.end() ? *known : set.Add();
        if (!table.key.isEmpty()) row[table.key] = line.Value(table.key);
        for (const auto& [column, value] : values) {
            // In a stored row an empty amount and 0 mean the same, so an empty cell isn't filled
            // with 0 and the row doesn't count as changed for it. A new row does get the 0.
            const bool staysEmpty = !row.IsNew() && HasColumn(row, column) && !row.Has(column) && value == QVariant::fromValue(Money());
            if (HasColumn(row, column) && !staysEmpty) row[column] = value;
        }
    }
}

// Makes one row for a date, because WriteParts knows these rows by their date alone. Top-ups of
// 500 and 300 on one day become a single Topup of 800, and a withdrawal on that day goes into the
// same row.
std::vector<Values> TopUpRows(const PlanLine& line)
{
    std::map<QDate, std::pair<Money, Money>> byDate;
    for (const plans::TSBPostpone& later : line.SBPostpones) byDate[later.Date] = {later.Year, later.YearsLater};
    // For a plan that postpones benefits the two cells are taken by year and years later, so its
    // top-ups and withdrawals must not be added to them.
    if (!Postpones(line)) {
        for (const plans::Flow& flow : line.TopUps) byDate[flow.Date].first += flow.Amount;
        for (const plans::Flow& flow : line.Withdrawals) byDate[flow.Date].second += flow.Amount;
    }
    std::vector<Values> rows;
    for (const auto& [date, sums] : byDate)
        rows.push_back({{"Date", date}, {"Topup", QVariant::fromValue(sums.first)}, {"Withdrawal", QVariant::fromValue(sums.second)}});
    return rows;
}

// The holder has to stay the first value, since WriteParts takes it as the identity of the row.
std::vector<Values> LifeRows(const PlanLine& line)
{
    std::vector<Values> rows;
    for (const plans::THolderDetail& life : line.Members)
        rows.push_back(
            {{"HolderInternalNo", life.HolderInternalNo}, {"Relationship", life.Relationship}, {"SumAssured", QVariant::fromValue(life.SumAssured)}});
    return rows;
}

// Holder and rider come first as the identity. Amounts are rounded here, so HaveSameFigures sees
// no difference between riders that would be stored alike.
std::vector<Values> RiderRows(const PlanLine& line)
{
    std::vector<Values> rows;
    for (const plans::TRider& rider : line.Riders)
        rows.push_back({{"HolderInternalNo", rider.HolderInternalNo},
                        {"RiderInternalNo", rider.RiderInternalNo},
                        {"Term", rider.RiderTerm},
                        {"PremiumPayingTerm", rider.RiderPremiumPayingTerm},
                        {"SumAssured", QVariant::fromValue(RoundAmount(rider.RiderSumAssured))},
                        {"Premium", QVariant::fromValue(RoundAmount(rider.RiderPremium))}});
    return rows;
}

// A column that may be empty is emptied in place of 0, unless it holds an amount.
void Store(Row row, const QString& column, const QVariant& value)
{
    const ColumnInfo* stored = row.In().Stored(row.In().ColumnIndex(column));
    const bool isNothing = value == QVariant(0) || value == QVariant(QString());
    // A column that isn't stored may be empty, and so may a text. A reference is emptied even
    // where it is required, since 0 stands for no choice.
    const bool mayBeEmpty = !stored || !stored->required || !stored->refTable.isEmpty() || stored->type == Type::Text;
    // The type is asked because false equals 0 when QVariants are compared; without that test a
    // "no" would be stored as empty.
    row[column] = isNothing && mayBeEmpty && value.typeId() != QMetaType::Bool ? QVariant() : value;
}
}

// The commencement date comes from the transaction's set, not from the policy's own row. No set of
// top-ups is named, so lines read from here list them among what is lacking.
const LineTable policyLine{.name = "PolicyProposal",
                           .columns = {{"CommencementDate", "InsuranceTransaction.Date"}, {"InvestInFund", "FundInternalNo"}},
                           .riders = "PolicyProposalRider",
                           .lives = "PolicyProposalHolder"};

PlanLine LineTable::Read(Row row) const { return Read(row, ModuleSets(row)); }

PlanLine LineTable::Read(Row row, const Sets& other) const { return Read(row, other, &Row::Value); }

// Takes the bound columns and the riders as they were before the changes, through Row::Before.
PlanLine LineTable::ReadStored(Row row) const { return Read(row, ModuleSets(row), &Row::Before); }

// The order counts. Plan and holder are needed to tell what is lacking, how the rows of top-ups
// are to be read and which other lines are the holder's. The life of a plan for several is added
// after the parts, and lives, maturity age and bonus are completed on the filled line.
PlanLine LineTable::Read(Row row, const Sets& other, Cell cell) const
{
    PlanLine line;
    for (const Binding& binding : bindings) {
        const QString column = Column(binding.column);
        const qsizetype dot = column.indexOf('.');
        // The member keeps its default when the row has no such column. A name with a dot is
        // looked up in the other set instead.
        if (dot < 0 && !HasColumn(row, column)) continue;
        // For "InsuranceTransaction.Date" this reads Date from the current row of the set
        // InsuranceTransaction.
        const QVariant value = dot < 0 ? (row.*cell)(column) : (other(column.left(dot)).Current().*cell)(column.mid(dot + 1));
        // An empty cell becomes 0, an empty text or an invalid date, so the line itself can't tell
        // empty from 0.
        std::visit(
            [&]<class T>(T PlanLine::*member) { line.*member = (std::is_same_v<T, Money> ? Normal(Type::Money, value) : value).template value<T>(); },
            binding.member);
    }
    if (name == "PolicyProposal") line.StoredKey = row.Int("PolicyPropInternalNo");
    line.IsQuoted = quoted;
    // A quotation is reckoned as on its commencement, other lines as on today.
    line.AsOnDate = quoted ? line.DOC : Today();
    NoteWhatIsLacking(*this, row, other, line);
    ReadParts(*this, row, other, cell, line);
    if (!key.isEmpty()) {
        line.Key = row.Int(key);
        const Policies policies = listsPolicies ? PoliciesOf(line.HolderInternalNo) : Policies();
        // Plan and commencement date together tell which policy the line has become. Its key is
        // then the stored one.
        if (const auto own = policies.find({line.PlanInternalNo, line.DOC}); own != policies.end()) line.StoredKey = own->second;
        ReadCoverInHand(*this, row, other, policies, line);
    }
    // A plan for several lives covers the holder alone where the table keeps no others.
    if (line.Lacks.contains("Lives") && line.HolderInternalNo && line.Plan() && line.Plan()->traits.switches.FMultiMember)
        line.Members = {{.HolderInternalNo = line.HolderInternalNo, .Relationship = "P", .SumAssured = line.SumAssured}};
    plans::LoadLives(line);
    plans::FindMaturityAge(line);
    CompleteBonus(line);
    // Without a column for it the tax would stay 0, so a quotation works it out from the line just
    // read.
    if (quoted && !HasColumn(row, Column("ServiceTax"))) line.ServiceTax = FirstYearTax(line);
    return line;
}

// Stores just what differs from the row, so that unchanged cells wake no rule. A bound column that
// the row doesn't have is passed over.
void LineTable::Write(Row row, const PlanLine& line) const
{
    // What differs is found first: the rules that a value wakes may change the row.
    const PlanLine before = Read(row);
    Values changes;
    for (const Binding& binding : bindings)
        if (const QString column = Column(binding.column); HasColumn(row, column) && ValueOf(line, binding) != ValueOf(before, binding))
            changes.push_back({column, ValueOf(line, binding)});

    // The parts go before the columns, so a rule that a column wakes finds the new lives, riders
    // and top-ups in place. The last number says how many leading values identify a row.
    WriteParts(*this, row, lives, LifeRows(line), 1);
    WriteParts(*this, row, riders, RiderRows(line), 2);
    WriteParts(*this, row, topUps, TopUpRows(line), 1);
    for (const auto& [column, value] : changes) Store(row, column, value);
}

std::vector<Row> LineTable::RidersOf(Row row) const { return PartsOf(*this, row, riders, ModuleSets(row)); }

// Adds the line as it is given, within one Quietly, and describes it here instead of leaving that
// to the rule that shows the figures.
Row LineTable::Add(RecordSet& set, const PlanLine& line) const
{
    Row row;
    set.Quietly([&] {
        row = set.Add();
        Write(row, line);
        for (const Binding& binding : bindings) {    // A figure of 0 is no difference from an empty column, but some must not stay empty.
            const QString column = Column(binding.column);
            const ColumnInfo* stored = HasColumn(row, column) ? set.Stored(set.ColumnIndex(column)) : nullptr;
            if (stored && stored->required && row.Value(column).isNull()) Store(row, column, ValueOf(line, binding));
        }
        Describe(row, line);
    });
    return row;
}

void LineTable::Describe(Row row, const PlanLine& line) const
{
    if (!HasColumn(row, "OptionDetail")) return;
    const ColumnInfo* stored = row.In().Stored(row.In().ColumnIndex("OptionDetail"));
    const QString text = OptionText(line, NamesLives());
    // The text is cut to the length of the stored column. Where the column isn't stored or has no
    // length, it stays whole.
    Store(row, "OptionDetail", stored && stored->length ? text.left(stored->length) : text);
}

void LineTable::RemoveParts(Row row) const
{
    for (const QString& set : {riders, lives, topUps})
        for (const Row& part : PartsOf(*this, row, set, ModuleSets(row))) part.In().Remove(part);
}

void LineTable::Remove(Row row) const
{
    // The parts go first, since they are found by the line's key and through its row.
    RemoveParts(row);
    row.In().Remove(row);
}

std::vector<PlanLine> LineTable::Load(int document) const { return Load(Db(), document); }

// Reads the lines of a document from the database without a module. Sets are opened when Read
// first asks for them and then shared by the lines, so a table is queried once and not once for
// each line.
std::vector<PlanLine> LineTable::Load(Database& db, int document) const
{
    // The first key column of the line's table is taken as the number of the document.
    const QString documentKey = Schema::Get().Find(name)->Keys()[0]->name;
    std::map<QString, std::unique_ptr<RecordSet>> sets;
    const Sets open = [&](const QString& table) -> RecordSet& {
        auto& set = sets[table];
        // Read holds references to these sets while others are opened. They stay valid because the
        // map owns them through pointers.
        if (set) return *set;
        const TableInfo& info = *Schema::Get().Find(table);
        QStringList keys;
        for (const ColumnInfo* column : info.Keys()) keys << column->name;
        // A table without the document's column is looked up by its own first key, which must then
        // hold the document's number.
        const QString link = info.Find(documentKey) ? documentKey : keys[0];
        set = std::make_unique<RecordSet>(db, "select * from " + table + " where " + link + " = :document order by " + keys.join(", "), table);
        set->Open({{"document", document}});
        return *set;
    };
    std::vector<PlanLine> all;
    for (const Row& row : open(name).Rows()) all.push_back(Read(row, open));
    return all;
}

QString LineTable::Column(const QString& usual) const
{
    const auto own = columns.find(usual);
    return own == columns.end() ? usual : own->second;
}

// Asks the schema, not the row: a column that is merely shown counts as not had, though HasColumn
// finds it. One mapped to another set counts as had.
bool LineTable::Has(const QString& usual) const { return Column(usual).contains('.') || Schema::Get().Find(name)->Find(Column(usual)); }

// Gives the full names that rules wait for. For policyLine, CommencementDate becomes
// "InsuranceTransaction.Date", and Term becomes "PolicyProposal.Term" if the schema has it.
// Columns that the table lacks are dropped.
QStringList LineTable::When(const QStringList& usual) const
{
    QStringList names;
    for (const QString& one : usual)
        if (Has(one)) names << (Column(one).contains('.') ? Column(one) : name + '.' + Column(one));
    return names;
}

bool LineTable::Woke(Row row, const QStringList& usual) const
{
    return std::ranges::any_of(usual, [&](const QString& one) { return row.Woke(Column(one)); });
}

// Rows and riders are matched by position, so both must be in the same order. With fewer riders
// than rows, at() throws; riders beyond the last row are ignored. Equal cells aren't written.
void SetRiders(const std::vector<Row>& rows, const std::vector<plans::TRider>& riders)
{
    for (size_t i = 0; const Row& row : rows) {
        const plans::TRider& rider = riders.at(i++);
        if (row.Int("Term") != rider.RiderTerm) row["Term"] = rider.RiderTerm;
        if (row.Int("PremiumPayingTerm") != rider.RiderPremiumPayingTerm) row["PremiumPayingTerm"] = rider.RiderPremiumPayingTerm;
        if (row.Amount("SumAssured") != rider.RiderSumAssured) row["SumAssured"] = rider.RiderSumAssured;
        if (row.Amount("Premium") != rider.RiderPremium) row["Premium"] = rider.RiderPremium;
    }
}

// Compares what would be stored, so keys and cover in other lines don't count. The order of riders
// and lives matters; that of top-ups doesn't, as they are sorted by date.
bool HaveSameFigures(const PlanLine& one, const PlanLine& other)
{
    return std::ranges::all_of(bindings, [&](const Binding& binding) { return ValueOf(one, binding) == ValueOf(other, binding); }) &&
           LifeRows(one) == LifeRows(other) && RiderRows(one) == RiderRows(other) && TopUpRows(one) == TopUpRows(other);
}

// Takes the names as they stand, whereas LineTable::Woke first turns them into the table's own.
bool WokeAny(Row row, const QStringList& fields)
{
    return std::ranges::any_of(fields, [&](const QString& field) { return row.Woke(field); });
}

}
