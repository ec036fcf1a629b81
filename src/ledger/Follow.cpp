#include "ledger/Follow.h"
#include "ledger/Removal.h"

namespace ledger {
namespace {
void FollowTariff(Database& db, const Keys& plans)
{
    for (const int plan : plans) spRepostServiceTax(db, plan);
}

// A plan that is corrected held before the conversions, too.
void FollowPlan(Database& db, Row policy, Row)
{
    if (policy.IsNew() || policy.IsRemoved() || !Touched(policy, "PlanInternalNo")) return;
    db.Run("update ConversionHistory set PlanInternalNo = :now where PolicyPropInternalNo = :policy and PlanInternalNo = :before",
           {{"now", policy.Value("PlanInternalNo")}, {"policy", policy.Value("PolicyPropInternalNo")}, {"before", policy.Before("PlanInternalNo")}});
}

// The sum is kept while there are rows to add up; without the last one nothing is left.
void FollowUnit(Database& db, Row unit, Row)
{
    if (unit.IsRemoved())
        db.Run("update PolicyProposal set Unit = 0 where PolicyPropInternalNo = :policy", {{"policy", unit.Value("PolicyPropInternalNo")}});
}

// Who becomes a client is no prospect any more.
void FollowClient(Database& db, Row client, Row)
{
    if (!client.IsNew()) return;
    Removal prospect(db);
    prospect.Take("ProspectiveClient", "ProspectiveClientInternalNo", {client.Value("MemberInternalNo")});
    prospect.Finish();
}

// Only one letterhead is the default one.
void FollowLetterHead(Database& db, Row letterHead, Row)
{
    if (letterHead.IsRemoved() || !letterHead.Bit("IsDefault")) return;
    db.Run("update LetterHead set IsDefault = 0 where LetterHeadInternalNo <> :key", {{"key", letterHead.Value("LetterHeadInternalNo")}});
}

using Service = void (*)(Database&, const Keys&);

// The tables that matter: the column that names the record a row belongs to, the service that runs for it, and what the row itself
// must pass. A header of this type matters when its date changes.
const struct Watch {
    QString table, header, owner;
    Service service;
    void (*check)(Database&, Row, Row);
} watched[]{
    // clang-format off
    {"PolicyProposal",      "POL", "PolicyPropInternalNo",  spPostPremiumDue,  FollowPlan},
    {"PolicyProposalUnit",  "-",   "PolicyPropInternalNo",  spPostPremiumDue,  FollowUnit},
    {"PremiumDeposit",      "PDP", "PolicyPropInternalNo",  spPostPremiumDue,  CheckDeposit},
    {"Conversion",          "-",   "PolicyPropInternalNo",  spPostPremiumDue,  CheckConversion},
    {"Maturity",            "CLA", "PolicyPropInternalNo",  SetStatus,         nullptr},
    {"Loan",                "PLN", "PolicyPropInternalNo",  PostLoans,         CheckLoan},
    {"InterestPayment",     "PLD", "PolicyPropInternalNo",  PostLoans,         CheckLoan},
    {"LoanInterestDue",     "-",   "LoanInternalNo",        PostLoans,         nullptr},
    {"OtherPolicy",         "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr},
    {"OtherPolicyPremium",  "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr},
    {"OtherPremiumDeposit", "OPD", "OtherPolicyInternalNo", PostOtherPremiums, nullptr},
    {"PlanServiceTax",      "-",   "PlanInternalNo",        FollowTariff,      nullptr},
    {"Client",              "-",   "MemberInternalNo",      nullptr,           FollowClient},
    {"LetterHead",          "-",   "LetterHeadInternalNo",  nullptr,           FollowLetterHead},
    // clang-format on
};

// The records a row belongs to now and belonged to before.
Keys Owners(Database& db, const Watch& watch, Row row)
{
    Keys keys{row.Before(watch.owner).toInt(), row.Int(watch.owner)};
    if (watch.owner == "LoanInternalNo")
        keys = KeysOf(db.Run("select PolicyPropInternalNo from Loan where LoanInternalNo in (:keys)", {{"keys", List(keys)}}));
    keys.erase(0);
    return keys;
}

QString KeyOf(const QString& table) { return Schema::Get().Find(table)->Keys()[0]->name; }
}

void Follow(Database& db, const std::vector<Row>& written)
{
    std::vector<std::pair<const Watch*, Row>> rows;
    std::map<int, Row> headers;
    Keys gone;
    for (const Row& row : written) {
        const QString table = row.Table();
        if (table == "InsuranceTransaction") headers[row.Int("TransactionInternalNo")] = row;
        if (row.IsRemoved() && (table == "PolicyProposal" || table == "OtherPolicy")) gone.insert(row.Int(KeyOf(table)));
        for (const Watch& watch : watched)
            if (watch.table == table) rows.push_back({&watch, row});
    }
    // A header alone stands for its document.
    std::vector<std::unique_ptr<Belongings>> documents;
    for (const auto& [key, header] : headers)
        for (const Watch& watch : watched) {
            if (header.IsNew() || header.IsRemoved() || watch.header != header.Text("Type") || !Touched(header, "Date")) continue;
            documents.push_back(std::make_unique<Belongings>(db, watch.table, KeyOf(watch.table), Keys{key}));
            for (int i = 0; i < documents.back()->Count(); ++i) rows.push_back({&watch, documents.back()->At(i)});
        }
    // What goes with its policy needs neither check nor service.
    std::erase_if(rows, [&](const auto& r) { return gone.contains(r.second.Int(r.first->owner)); });

    std::map<Service, Keys> work;
    for (const auto& [watch, row] : rows) work[watch->service].merge(Owners(db, *watch, row));
    for (const auto& [watch, row] : rows)
        if (watch->check) watch->check(db, row, headers[row.Int(KeyOf(watch->table))]);
    for (const Watch& watch : watched)
        if (const auto due = work.extract(watch.service); due && watch.service) watch.service(db, due.mapped());
}

void Attach(Database& db)
{
    db.inSave.push_back([&db](const std::vector<Row>& written) {
        CheckReferences(db, written);
        Follow(db, written);
    });
}

}
