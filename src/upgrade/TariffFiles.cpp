/*
 * Loads rate tables from text files in the tariff folder into the database. RateTables names the
 * tables and says which columns are owners, rates and keys, and the reading, checking, counting
 * and storing go by that list. LoadTariffFiles drives it: ReadAll turns each file into a Rates and
 * runs the checks, which add their complaints to the file's own error list, and it throws if one
 * was found. Only then is the user asked, and Store deletes and inserts inside one transaction.
 * The files are moved away last, so that a load that fails leaves them in place for another try.
 */
#include "upgrade/TariffFiles.h"
#include "core/Codes.h"
#include "ledger/Ledger.h"
#include "plans/Plan.h"
#include "platform/data/Database.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/TableFile.h"
#include "platform/system/Ask.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include "platform/system/TextFile.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QDir>

namespace upgrade {

// The braces hold name, owners, rates and keys in this order. The list is built once and must not
// change afterwards, since each Rates keeps a pointer to its entry. The first rate must be present
// in a file while later ones may be absent: RiderPremium needs Rate but not FemaleRate.
const std::vector<RateTable>& RateTables()
{
    const QString plan = "PlanInternalNo";
    static const std::vector<RateTable> tables{
        {"BasicPremium", {plan}, {"Amount", "Class1"}},
        {"BasicPremium114", {plan}, {"Amount", "Class1"}},
        {"BasicPremium135", {}, {"Amount"}, {"ProposerAge"}},
        {"BasicPremium905", {}, {"Rate", "FemaleRate"}, {"CancerCoverOption", "Term", "Age"}},
        {"BasicPremiumAnnuity", {plan}, {"Rate"}},
        {"AnnuityCashOption", {plan}, {"Rate"}},
        {"RiderPremium", {plan, "RiderInternalNo"}, {"Rate", "FemaleRate"}, {"Age"}},
        {"ChildRiderPremium", {plan, "RiderInternalNo"}, {"Rate"}, {"ProposerAge", "DefermentPeriod"}},
        {"TermRider", {plan}, {"TermRiderRate"}, {"Term"}},
        {"Bonus", {"BonusType", "ValuationOn"}, {"Rate"}},
        {"FinalAdditionalBonus", {"FinalAdditionalBonusType"}, {"Rate"}},
        {"IllustrationBonus", {plan}, {"Option4Percent", "Option8Percent"}},
        {"Loyalty", {plan}, {"Rate"}},
        {"Surrender", {"FactorTable"}, {"SurrenderFactor"}, {"Duration", "PolicyTerm"}},
        {"SurrenderGsv", {plan}, {"Rate"}},
        {"SurrenderGsvBonus", {plan}, {"Rate"}},
        {"SurvivalBenefit", {plan}, {"Month"}},
        {"Mode", {plan}, {"Mode"}},
        {"Mortality", {plan}, {"YlyPremium", "HlyPremium"}, {"Age"}},
        {"Expense", {plan}, {"TotalCharge"}},
        {"Revival", {"Mode"}, {"Percent6", "Percent75"}, {"ExtraMonth"}},
        {"CommissionRate", {plan}, {"Percentage", "BonusRate"}},
        {"PlanServiceTax", {plan}, {"Tax"}, {"FromDuration", "ToDuration", "FromPremiumPayingTerm", "ToPremiumPayingTerm"}},
        {"InsurancePlan", {plan}, {}},
        {"Company", {"CompanyShortName"}, {}}};
    return tables;
}

namespace {
// `kind` points into the static list of RateTables(). `file` holds the rows together with the
// errors that the checks add to it, so the checks take it by non-const reference.
struct Rates {
    const RateTable* kind;
    TableFile file;
};

// A rider's rate without a plan holds for every plan.
bool MayBeEmpty(const RateTable& kind, const QString& owner) { return owner == "PlanInternalNo" && kind.owners.contains("RiderInternalNo"); }

// Reads a file with the rules of its table. Its owners, its keys, its first rate and the mode are required, and the key of a table that is updated
// must exist.
Rates Read(const RateTable& kind, const QString& name)
{
    // A copy, because the stricter rules set below are for this one file and must not reach the
    // shared schema. The result of Find is used without a test, so each name in RateTables() must
    // be a table of the schema.
    TableInfo table = *Schema::Get().Find(kind.name);
    // mid(0, 1) gives the first rate, or nothing for a table without rates. RiderPremium thus
    // needs PlanInternalNo, RiderInternalNo, Age and Rate.
    const QStringList needed = kind.owners + kind.keys + kind.rates.mid(0, 1) + (table.Find("Mode") ? QStringList{"Mode"} : QStringList());
    for (ColumnInfo& column : table.columns) {
        // What the schema requires stays required. The plan of a rider's rate is let off here, so
        // its cells may be empty, but the loop below still wants the column itself to be there.
        column.required |= needed.contains(column.name) && !MayBeEmpty(kind, column.name);
        // With a reference to itself the key is looked up among the stored rows by
        // CheckReferences, so a row for a plan that isn't stored is refused instead of updating
        // nothing.
        if (column.key && kind.rates.isEmpty()) std::tie(column.refTable, column.refColumn) = std::pair(table.name, column.name);
    }
    Rates rates{&kind, TableFile(table, name, ReadTextLines(TariffFolder() + '/' + name))};
    TableFile& file = rates.file;
    if (file.columns.isEmpty()) return rates;    // Commas separate its cells.
    for (const ColumnInfo& column : table.columns) {
        // An insert needs a value for such a column. The counted key is let off because Store
        // numbers the rows itself, and a table without rates because its stored rows already have
        // their other values.
        const bool hasNoDefault = column.required && column.start.isNull() && column.name != file.CountedKey() && !kind.rates.isEmpty();
        // Row -1 means that the complaint is about the whole file and not about one of its rows.
        if ((hasNoDefault || needed.contains(column.name)) && file.IndexOf(column.name) < 0) file.Complain(-1, column.name, "the column is missing");
    }
    if (file.rows.empty() && file.errors.isEmpty()) file.Complain(-1, {}, "no rows follow");
    return rates;
}

// Where a plan reads what a file has under its number.
struct RatesPlace {
    QString table;
    // The number of the plan whose rows are read. SharedRates takes 0 as no other plan and reports
    // nothing for it.
    int owner;
};
// The order of the tests counts: the pension has to be caught before the plain BasicPremium below
// it. What no test catches is read under the plan's own number. That holds for AnnuityCashOption
// of plan 122 and for the two surrender tables of a plan that started in 2013, so SharedRates has
// nothing to say about them.
RatesPlace PlaceOfRates(const QString& table, const plans::TDMPlan& plan)
{
    const plans::PlanTraits& traits = plan.traits;
    if (table == "BasicPremium" && plan.IsAnnuity() && traits.sumFromMaturity) {    // The premium of a pension is one for its purchase price.
        const bool beginsAtOnce = traits.vesting.form == plans::Vesting::Start;
        return beginsAtOnce ? RatesPlace{"BasicPremiumAnnuity", traits.annuityPlan} : RatesPlace{"AnnuityCashOption", traits.pricePlan};
    }
    if (table == "BasicPremium") return {table, traits.tariffPlan};
    if (table == "BasicPremiumAnnuity") return {table, traits.annuityPlan};
    if (table == "AnnuityCashOption" && traits.planNo != 122) return {table, traits.pricePlan};    // Plan 122 adds its own to 1221's.
    if (table == "Mortality") return {table, traits.mortalityPlan};
    const bool isRecent = plan.Row().StartDate.year() >= 2014;    // Older plans have rules in place of these two tables.
    if (table == "SurrenderGsv" && isRecent) return {table, traits.gsvPlan};
    if (table == "SurrenderGsvBonus" && isRecent) return {table, traits.gsvBonusPlan};
    return {table, traits.planNo};
}

// Most riders have their rates under one plan or under none, and few plans have their own. The riders without rules only stand for what a health plan
// charges, and are rated as it is.
QStringList SharedRiderRates(const TableFile& file)
{
    // A set of pairs, so that a rider with hundreds of rows under one plan is looked at once. An
    // empty plan cell becomes 0, which stands below for rows without a plan.
    std::set<std::pair<int, int>> owners;
    for (const QVariantList& row : file.rows)
        owners.emplace(row[file.IndexOf("PlanInternalNo")].toInt(), row[file.IndexOf("RiderInternalNo")].toInt());
    QStringList shared;
    for (const auto& [number, rider] : owners) {
        const plans::TDMPlan* plan = plans::FindPlan(number);
        const std::vector<plans::RiderRow> riders = plan ? plan->traits.riders : plans::CommonRiders();
        const auto rules = std::ranges::find(riders, rider, &plans::RiderRow::no);
        // Three cases: a rider with rules has its ratePlan, one without rules follows the
        // tariffPlan of the plan, and where there is no plan either, the row counts as rightly
        // placed. A rider with ratePlan 0 in rows of plan 174 is thus reported as belonging in
        // rows without a plan.
        const int owner = rules != riders.end() ? rules->ratePlan : plan ? plan->traits.tariffPlan : number;
        if (owner == number) continue;
        const QString place = owner ? QString("under plan %1").arg(owner) : QString("in rows without a plan");
        shared << Tr(QString("%1: the rates of rider %2 belong %3").arg(file.name).arg(rider).arg(place));
    }
    // The text names the rider but not the plan it was found under, so several plans with the same
    // rider give the same line.
    shared.removeDuplicates();
    return shared;
}

// A plan never reads rates that are loaded into another place than its own.
QStringList SharedRates(const Rates& rates)
{
    // A rider's rates are placed by plan and rider together, so the plan alone can't answer for
    // them. What is returned here goes into the question to the user and doesn't stop the load.
    if (rates.kind->owners.contains("RiderInternalNo")) return SharedRiderRates(rates.file);
    QStringList shared;
    const qsizetype column = rates.file.IndexOf("PlanInternalNo");
    std::set<int> numbers;
    // Tables such as Bonus have no plan column. Then the set stays empty and nothing is reported.
    if (column >= 0)
        for (const QVariantList& row : rates.file.rows) numbers.insert(row[column].toInt());
    for (const int number : numbers) {
        const plans::TDMPlan* plan = plans::FindPlan(number);
        if (!plan) continue;
        const auto& [table, owner] = PlaceOfRates(rates.kind->name, *plan);
        const QString told = QString("%1: plan %2 takes its rates from ").arg(rates.file.name).arg(number);
        // Another table is reported even if the plan number is the same. Within the same table
        // only another number that isn't 0 is.
        if (table != rates.kind->name)
            shared << Tr(told + QString("the table %1, plan %2").arg(table).arg(owner));
        else if (owner && owner != number)
            shared << Tr(told + QString("plan %1").arg(owner));
    }
    return shared;
}

// `types` are the bonus types that plans have.
void CheckReferences(Database& db, TableFile& file, const QSet<QString>& types)
{
    for (const QString& name : file.columns) {
        const ColumnInfo& column = *file.table.Find(name);
        // The empty text is known from the start, so an empty cell passes here. Whether it may be
        // empty is settled by the column being required.
        QSet<QString> known{QString()};
        // Serves both as the table to query and as the place named in the complaint. For a mode it
        // becomes the list of allowed letters instead.
        QString where = column.refTable;
        if (name == "Mode") {
            QStringList letters;
            for (const auto& mode : codes::modes) letters << mode.second.toString();
            where = letters.join(", ");
            known += QSet<QString>(letters.begin(), letters.end());    // As capitals, since plans know them so.
        } else if (file.table.name == "Bonus" && name == "BonusType") {
            where = "InsurancePlan";
            known += types;
        } else if (where.isEmpty()) {
            continue;
        } else {
            // Read once for each column, not for each row. Only stored rows count: a file can't
            // refer to a row that another file of the same run brings, save for the bonus types,
            // which BonusTypes gathers from both. Both sides are compared in lower case.
            for (QSqlQuery key = db.Run("select " + column.refColumn + " from " + where); key.next();) known << key.value(0).toString().toLower();
        }
        for (qsizetype i = 0; i < std::ssize(file.rows); ++i)
            if (const QString value = file.rows[size_t(i)][file.IndexOf(name)].toString(); !known.contains(name == "Mode" ? value : value.toLower()))
                file.Complain(i, name, '"' + value + "\" is not in " + where);
    }
}

// Those of the stored plans, and those that the files give to plans.
QSet<QString> BonusTypes(Database& db, const std::vector<Rates>& all)
{
    // A file for InsurancePlan may give a plan a new type while a Bonus file brings its rates in
    // the same run. Therefore all files have to be read before this is called. The types are in
    // lower case because CheckReferences compares them so.
    QSet<QString> types;
    for (QSqlQuery type = db.Run("select BonusType from InsurancePlan union select BonusType from Bonus"); type.next();)
        types << type.value(0).toString().toLower();
    for (const Rates& rates : all)
        if (const qsizetype at = rates.file.IndexOf("BonusType"); at >= 0 && rates.kind->name == "InsurancePlan")
            for (const QVariantList& row : rates.file.rows) types << row[at].toString().toLower();
    return types;
}

// The columns by which a policy of the plan finds its premium. Without them the plan would be offered for 0 years.
QStringList KeysOfPremium(const QString& table, const plans::PlanTraits& plan)
{
    if (table == "BasicPremiumAnnuity") {
        QStringList keys;
        if (plan.switches.FAnnuityRatesByAge) keys << "Age";
        if (!plans::Rows<plans::tariff::AnnuityOption>(plan.planNo).empty()) keys << "AnnuityOptionInternalNo";
        return keys;
    }
    if (table == "AnnuityCashOption") return plan.priceKey.deferment ? QStringList{"DefermentPeriod"} : QStringList();
    if (table != "BasicPremium" && table != "BasicPremium114") return {};
    // A plan rated by OwnAge and without anyPpt needs all three: Term, Age and PremiumPayingTerm.
    // One with anyPpt and another kind of age needs only Term.
    QStringList keys{"Term"};
    if (plan.rate.age == plans::RateKey::OwnAge) keys << "Age";
    if (!plan.rate.anyPpt) keys << "PremiumPayingTerm";
    return keys;
}

// The same for a rider's premium, beside the age.
QStringList KeysOfRider(const plans::TDMPlan* plan, int rider)
{
    const std::vector<plans::RiderRow> riders = plan ? plan->traits.riders : plans::CommonRiders();
    const auto rules = std::ranges::find(riders, rider, &plans::RiderRow::no);
    // A rider without rules, one rated by age alone or one whose rules hold a rate needs nothing
    // beside the age, which Read already requires for RiderPremium.
    if (rules == riders.end() || rules->byAgeAlone || !rules->rate.empty()) return {};
    return rules->anyPpt == plans::Never ? QStringList{"Term", "PremiumPayingTerm"} : QStringList{"Term"};
}

// Which columns are needed depends on the plan in each row, so Read can't settle it for the table
// as a whole. Plan and rider are fetched with value(), which gives an empty value for a column
// that isn't there; that counts as number 0 and asks for nothing unless the riders common to all
// plans do.
void CheckKeysOfPremium(TableFile& file)
{
    // Gathered first, so that a missing column is told once and not again for each row that needs
    // it.
    QSet<QString> missing;
    for (qsizetype i = 0; i < std::ssize(file.rows); ++i) {
        const plans::TDMPlan* plan = plans::FindPlan(file.rows[size_t(i)].value(file.IndexOf("PlanInternalNo")).toInt());
        const QStringList keys = file.table.name == "RiderPremium"
                                     ? KeysOfRider(plan, file.rows[size_t(i)].value(file.IndexOf("RiderInternalNo")).toInt())
                                 : plan ? KeysOfPremium(file.table.name, plan->traits)
                                        : QStringList();
        for (const QString& key : keys)
            if (file.IndexOf(key) < 0)
                missing << key;
            else if (file.rows[size_t(i)][file.IndexOf(key)].isNull())
                file.Complain(i, key, "the value is missing");
    }
    for (const QString& key : missing) file.Complain(-1, key, "the column is missing");
}

// Such rows would hold for nobody, or set the day of the last declaration ahead for good.
void CheckRanges(TableFile& file)
{
    for (const QString& from : file.columns) {
        // Finds the other end by name: FromDuration gives ToDuration, StartDate gives EndDate,
        // DocFrom gives DocTo. A column without these words is its own partner and so never ends
        // before it begins; a partner that the file lacks gives -1. The name is copied first
        // because replace() changes the text it is called on.
        const qsizetype first = file.IndexOf(from),
                        last = file.IndexOf(QString(from).replace("From", "To").replace("Start", "End").replace("Minimum", "Maximum"));
        for (qsizetype i = 0; i < std::ssize(file.rows); ++i) {
            const QVariantList& row = file.rows[size_t(i)];
            // An empty end leaves the range open, and equal ends are allowed, as for a range of a
            // single day.
            if (last >= 0 && !row[first].isNull() && !row[last].isNull() && QVariant::compare(row[last], row[first]) < 0)
                file.Complain(i, file.columns[last], "the range ends before it begins");
            // Store lifts BonusVestedUpto to the latest ValuationOn and never lowers it. Today's
            // date still passes.
            if (from == "ValuationOn" && row[first].toDate() > Today()) file.Complain(i, from, "the date lies ahead");
        }
    }
}

// Yearly rates count by the months in which policies began, whatever the year.
void CheckMonthsOfBonus(TableFile& file)
{
    const qsizetype from = file.IndexOf("DocFrom"), to = file.IndexOf("DocTo"), revision = file.IndexOf("Revision");
    for (qsizetype i = 0; i < std::ssize(file.rows) && from >= 0 && to >= 0; ++i) {
        const QVariantList& row = file.rows[size_t(i)];
        // From 1 April to 31 March of the next year gives 3 < 4 and is refused, as no month is
        // both from April on and up to March. A row whose Revision isn't 0 is let through, while a
        // file without that column has all its rows treated as yearly. An empty DocFrom has month
        // 0 and passes.
        if (!row.value(revision).toInt() && !row[to].isNull() && row[to].toDate().month() < row[from].toDate().month())
            file.Complain(i, "DocTo", "a yearly rate holds for months of commencement, in any year. Leave DocFrom and DocTo empty");
    }
}

// `seen` holds the days of all rows so far, by what else tells the rows apart.
void CheckDoubles(Rates& rates, QHash<QString, std::vector<plans::Dates>>& seen)
{
    static const QStringList starts{"StartDate", "ApplicableFrom"}, ends{"EndDate", "ApplicableTo"};
    TableFile& file = rates.file;
    // These don't tell rows apart. Two rows of BasicPremium that differ only in Amount are
    // therefore doubles, and two that differ only in their dates are compared by those dates.
    const QStringList others = rates.kind->rates + starts + ends + QStringList{file.CountedKey()};
    QStringList identity = rates.kind->owners;
    // For a table without rates the owners alone are the identity, so a second row for the same
    // plan is a double even if it sets other columns.
    for (const ColumnInfo& column : file.table.columns)
        if (!rates.kind->rates.isEmpty() && !others.contains(column.name)) identity << column.name;
    if (rates.kind->name == "SurvivalBenefit" || rates.kind->name == "Mode") identity << rates.kind->rates;    // Their rows are mere lists.
    for (qsizetype i = 0; i < std::ssize(file.rows); ++i) {
        const QVariantList& row = file.rows[size_t(i)];
        const auto isEmpty = [&](const QString& owner) { return row.value(file.IndexOf(owner)).isNull(); };
        // all_of is true for an empty list. Without the first test each row of a table without
        // owners, such as BasicPremium135, would be passed over.
        if (!rates.kind->owners.isEmpty() && std::ranges::all_of(rates.kind->owners, isEmpty)) continue;    // It has an error already.
        // A row without dates holds for all time, and one with a single date stays open at the
        // other end.
        plans::Dates days = plans::Always;
        for (qsizetype column = 0; column < row.size(); ++column) {
            if (row[column].isNull()) continue;
            if (starts.contains(file.columns[column])) days.from = row[column].toDate();
            if (ends.contains(file.columns[column])) days.to = row[column].toDate();
        }
        // `seen` is shared by all files of the run, so two files for one table are compared with
        // each other. The table's name in front keeps equal cells of different tables apart.
        std::vector<plans::Dates>& earlier = seen[file.table.name + '\t' + file.Joined(row, identity)];
        // Two periods overlap exactly when one of them contains the first day of the other. 2014
        // to 2016 and 2015 to 2018 do, since the first has the start of 2015; 2014 to 2016 and
        // 2018 to 2020 don't.
        const auto same = std::ranges::find_if(earlier, [&](const plans::Dates& d) { return d.Has(days.from) || days.Has(d.from); });
        if (same != earlier.end())
            file.Complain(i, {}, QString("an earlier row is for the same case") + (*same == days ? "" : ", and their dates overlap"));
        // Added even after a complaint, so later rows are compared with this one too.
        earlier.push_back(days);
    }
}

// Works in two passes, because the bonus types must be known from all files before the first is
// checked. An error doesn't end the work: all are gathered, so the user can mend the files in one
// go. Database errors outside the reading of a file do pass through.
std::vector<Rates> ReadAll(Database& db, const Log& log)
{
    // Takes the leading letters and digits. "BasicPremium new.tsv" is for BasicPremium, but
    // "BasicPremiumNew.tsv" matches no table, and BasicPremium114 isn't taken for BasicPremium.
    // The pattern may match nothing, which is no table's name either.
    static const QRegularExpression tableName("^[A-Za-z0-9]*");
    std::vector<Rates> all;
    QStringList errors;
    QHash<QString, std::vector<plans::Dates>> seen;
    for (const QString& name : TariffFiles()) {
        const QString table = tableName.match(name).captured();
        const auto kind = std::ranges::find_if(RateTables(), [&](const RateTable& t) { return t.name.compare(table, Qt::CaseInsensitive) == 0; });
        if (kind == RateTables().end()) {
            errors << name + ": the name doesn't begin with that of a rate table";
            continue;
        }
        // A file that can't be read is left out of `all`, and the others are still checked. Its
        // error alone is enough to stop the load below.
        try {
            all.push_back(Read(*kind, name));
        } catch (const DatabaseError& error) {
            errors << error.message;
        }
    }
    const QSet<QString> types = BonusTypes(db, all);
    for (Rates& rates : all) {
        if (!rates.file.rows.empty()) {
            CheckReferences(db, rates.file, types);
            CheckKeysOfPremium(rates.file);
            if (!rates.kind->rates.isEmpty()) CheckRanges(rates.file);
            if (rates.kind->name == "Bonus") CheckMonthsOfBonus(rates.file);
            CheckDoubles(rates, seen);
        }
        errors << rates.file.errors;
    }
    for (const QString& error : errors) log.LogLine(error);
    if (!errors.isEmpty()) throw DatabaseError{Tr("The tariff has errors. Nothing was loaded.") + "\n\n" + FirstErrors(errors)};
    return all;
}

// Runs "delete" or "select count(*)" on the stored rows of each owner that the file names, and adds up the results.
int OnStoredRows(Database& db, const Rates& rates, const QString& verb)
{
    QSet<QString> done;
    int count = 0;
    for (const QVariantList& row : rates.file.rows) {
        const QString owner = rates.file.Joined(row, rates.kind->owners);
        // Each owner is handled once. Otherwise a file with 50 rows for one plan would count that
        // plan's stored rows 50 times.
        if (done.contains(owner)) continue;
        done << owner;
        // The condition that is always true lets each owner follow with "and". A table without
        // owners gets no more than this, so the statement covers the whole table.
        QString sql = verb + " from " + rates.kind->name + " where 1 = 1";
        Values values;
        for (const QString& column : rates.kind->owners) {
            const QVariant& value = row[rates.file.IndexOf(column)];
            // In SQL "= null" matches no row, so an empty owner needs "is null". For RiderPremium
            // without a plan this gives "PlanInternalNo is null and RiderInternalNo =
            // :RiderInternalNo", which leaves the same rider's rows under a plan alone.
            sql += " and " + column + (value.isNull() ? " is null" : " = :" + column);
            if (!value.isNull()) values.emplace_back(column, value);
        }
        count += db.Int(sql, values);
    }
    return count;
}

// Must run inside a transaction, since rates are deleted before the new ones arrive. All deleting
// comes before the first insert: done file by file, the second file for a plan would delete what
// the first had just brought.
void Store(Database& db, std::vector<Rates>& all)
{
    Progress progress("Loading the tariff...", std::ssize(all));
    // Two files may name the same owner.
    for (const Rates& rates : all)
        if (!rates.kind->rates.isEmpty()) OnStoredRows(db, rates, "delete");
    std::set<int> taxedAnew;
    for (auto& [kind, file] : all) {
        // The numbers in a file may be taken by stored rows. If 500 is the highest one left, the
        // new rows start at 501. It is asked anew for each file, so a second file for the same
        // table goes on behind the first.
        if (const QString key = file.CountedKey(); !key.isEmpty() && !kind->rates.isEmpty())
            file.Renumber(db.Int("select max(" + key + ") from " + kind->name) + 1);
        kind->rates.isEmpty() ? file.Update(db) : file.Insert(db);
        // The condition only ever moves the date forward. An empty BonusVestedUpto stays empty,
        // because no comparison with null is true.
        if (kind->name == "Bonus")    // Rates of a later valuation would not count.
            db.Run("update Company set BonusVestedUpto = (select max(ValuationOn) from Bonus) "
                   "where BonusVestedUpto < (select max(ValuationOn) from Bonus)");
        if (kind->name == "PlanServiceTax")
            for (const QVariantList& row : file.rows) taxedAnew.insert(row[file.IndexOf("PlanInternalNo")].toInt());
        progress.Step();
    }
    RaiseKeyCounters(db);
    // Comes after all files, so the tax is posted from the complete new rates, and once for each
    // plan however many rows it has.
    for (const int plan : taxedAnew) ledger::spRepostServiceTax(db, plan);
}
}

QString TariffFolder() { return DataFolder("Tariff"); }
// Subfolders aren't searched, so files already moved to Tariff/Loaded don't come up again. QDir
// matches these endings without regard to case.
QStringList TariffFiles() { return QDir(TariffFolder()).entryList({"*.tsv", "*.txt"}, QDir::Files, QDir::Name); }

void LoadTariffFiles(Database& db, const Log& log, const std::function<void()>& beforeChange)
{
    QStringList others = QDir(TariffFolder()).entryList(QDir::Files, QDir::Name);
    others.removeIf([files = TariffFiles()](const QString& name) { return files.contains(name); });
    if (!others.isEmpty()) {
        log.LogLine("Not loaded, since only .tsv and .txt files are: " + others.join(", "));
        ask->Say(Tr("These files are not loaded. Save them as tab-separated text, with the ending .tsv or .txt:") + "\n\n" + FirstErrors(others),
                 Ask::Warning);
    }
    std::vector<Rates> all = ReadAll(db, log);
    if (all.empty()) return;
    QStringList counts, misplaced;
    int replaced = 0;
    for (const Rates& rates : all) {
        // Counts by the same conditions by which Store later deletes, and before anything changes,
        // so the user is told what will be replaced.
        const int stored = OnStoredRows(db, rates, "select count(*)");
        replaced += stored;
        counts << Tr(QString("%1: %2 rows in place of %3").arg(rates.file.name).arg(rates.file.rows.size()).arg(stored));
        misplaced << SharedRates(rates);
    }
    for (const QString& line : counts + misplaced) log.LogLine(line);
    const QString question =
        FirstErrors(counts) + "\n\n" + (misplaced.isEmpty() ? "" : FirstErrors(misplaced) + "\n\n") + Tr("Do you want to load these rates?");
    // Where stored rows would go, the question is put as one about losing data; otherwise a plain
    // yes is enough. A refusal throws before `beforeChange`, so neither the database nor the files
    // are touched.
    if (!(replaced ? ask->MayLose(question) : ask->Yes(question))) throw Abort{};
    beforeChange();
    db.Transaction([&] { Store(db, all); });

    QSet<QString> tables{"Company", "PremiumDue"};    // They follow bonus and tax.
    const QString loaded = DataFolder("Tariff/Loaded") + '/', moment = Now().toString(" yyyy-MM-dd HHmmss.");
    for (const Rates& rates : all) {
        tables << rates.kind->name;
        log.LogLine("Copied records to " + rates.kind->name);
        // One that stays would only be offered again. Under this name it can be moved back.
        const QFileInfo file(rates.file.name);
        // "Bonus 2.tsv" becomes "Bonus 2 2024-05-01 101500.tsv". The name still begins with that
        // of the table, and all files of one load share the same moment.
        const QString kept = loaded + file.completeBaseName() + moment + file.suffix();
        // QFile::rename doesn't replace an existing file, so one of the same name has to go first.
        QFile::remove(kept);
        QFile::rename(TariffFolder() + '/' + rates.file.name, kept);
    }
    db.Tell(tables);
    const QString stale = "The yields in the list Plan Return still come from the former rates. Please press Update Return there.";
    ask->Say(Tr("The rates were loaded") + (db.Int("select count(*) from PlanReturn") ? "\n\n" + Tr(stale) : QString()));
}

}
