#include "ledger/Follow.h"
#include "ledger/Deaths.h"
#include "ledger/Earnings.h"
#include "ledger/Removal.h"
#include "ledger/TermsHeld.h"
#include "plans/CoverToday.h"

namespace ledger {
namespace {
void FollowTariff(Database& db, const Keys& plans)
{
    for (const int plan : plans) spRepostServiceTax(db, plan);
}

// Who becomes a client is no prospect any more.
void FollowClient(Database& db, Row client)
{
    if (!client.IsNew()) return;
    Removal prospect(db);
    prospect.Take("ProspectiveClient", "ProspectiveClientInternalNo", {client.Value("MemberInternalNo")});
    prospect.Finish();
}

// Policies carry the codes of their agency. Those that were typed for a policy itself stay.
void FollowAgency(Database& db, Row agency)
{
    if (agency.IsNew() || agency.IsRemoved()) return;
    for (const auto& [table, code] : {std::pair{"PolicyProposal", "AgencyCode"}, {"PolicyProposal", "DOCode"}, {"OtherPolicy", "AgencyCode"}}) {
        if (!Touched(agency, code)) continue;
        db.Run(QString("update %1 set %2 = :now where AgencyInternalNo = :agency and %2 = :before").arg(table, code),
               {{"now", agency.Value(code)}, {"agency", agency.Value("AgencyInternalNo")}, {"before", agency.Before(code)}});
        db.Tell({QString("%1.%2").arg(table, code)});
    }
}

// Only one letterhead is the default one.
void FollowLetterHead(Database& db, Row letterHead)
{
    if (letterHead.IsRemoved() || !letterHead.Bit("IsDefault")) return;
    db.Run("update LetterHead set IsDefault = 0 where LetterHeadInternalNo <> :key", {{"key", letterHead.Value("LetterHeadInternalNo")}});
}

using Service = void (*)(Database&, const Keys&);

// The tables that matter: the column that names the record a row belongs to, the service that runs for it, what the row itself must pass, and
// what it changes at once elsewhere. A header of this type matters when its date changes.
const struct Watch {
    QString table, header, owner;
    Service service;
    void (*check)(Database&, Row row, Row header);
    void (*follow)(Database&, Row row);
} watched[]{
    // clang-format off
    {"PolicyProposal",      "POL", "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         PutPeriodsRight},
    {"PolicyProposal",      "POL", "PolicyPropInternalNo",  PostLoans,         nullptr,         nullptr},
    {"PolicyProposalRider", "-",   "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         nullptr},
    {"PolicyProposalHolder", "-",  "PolicyPropInternalNo",  SetStatus,         nullptr,         nullptr},
    {"PolicyProposalUnit",  "-",   "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         FollowUnit},
    {"PremiumDeposit",      "PDP", "PolicyPropInternalNo",  spPostPremiumDue,  CheckDeposit,    FollowDeposit},
    {"Conversion",          "-",   "PolicyPropInternalNo",  spPostPremiumDue,  CheckConversion, FollowConversion},
    {"Maturity",            "CLA", "PolicyPropInternalNo",  SetStatus,         nullptr,         nullptr},
    {"Loan",                "PLN", "PolicyPropInternalNo",  PostLoans,         CheckLoan,       nullptr},
    {"InterestPayment",     "PLD", "PolicyPropInternalNo",  PostLoans,         CheckLoan,       nullptr},
    {"OtherPolicy",         "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         nullptr},
    {"OtherPolicyPremium",  "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         FollowPaidPremium},
    {"OtherPremiumDeposit", "OPD", "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         nullptr},
    {"Company",             "-",   "CompanyShortName",      nullptr,           nullptr,         FollowCompany},
    {"PlanServiceTax",      "-",   "PlanInternalNo",        FollowTariff,      nullptr,         nullptr},
    {"Client",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowClient},
    {"Member",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowMember},
    {"Member",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowBirthDate},
    {"Address",             "-",   "AddressInternalNo",     nullptr,           nullptr,         FollowAddress},
    {"Address",             "-",   "AddressInternalNo",     nullptr,           nullptr,         FollowNumber},
    {"ProspectiveClient",   "-",   "ProspectiveClientInternalNo", nullptr,     nullptr,         FollowNumber},
    {"Agency",              "-",   "AgencyInternalNo",      nullptr,           nullptr,         FollowAgency},
    {"LetterHead",          "-",   "LetterHeadInternalNo",  nullptr,           nullptr,         FollowLetterHead},
    // clang-format on
};

// The records a row belongs to now and belonged to before.
Keys Owners(const Watch& watch, Row row)
{
    Keys keys{row.Before(watch.owner).toInt(), row.Int(watch.owner)};
    keys.erase(0);
    return keys;
}
}

// What it does, in this order:
//   1. It reads what billed premiums have earned, while the save can still be taken back for that.
//   2. It notes deaths. The checks ask for them, since a rider may have waived premiums.
//   3. It checks the documents as they were entered, before other records follow them.
//   4. It changes what other records tell of these. Then it looks for widows once more: one may be known by her
//      name alone, as the nominee.
//   5. It moves the dues of a policy whose commencement was put right, since the services leave the first due where it stands.
//   6. It runs the services, in any order.
//   7. The lines of commission bills find the dues that are posted now, and tell what these earn.
void Follow(Database& db, const std::vector<Row>& written)
{
    const BilledEarnings earnings(db, written);
    std::vector<std::pair<const Watch*, Row>> rows;
    std::map<int, Row> headers, policies;
    Keys gone, fresh, recommenced;    // policies
    for (const Row& row : written) {
        const QString table = row.Table();
        if (table == "InsuranceTransaction") headers[row.Int("TransactionInternalNo")] = row;
        if (row.IsRemoved() && (table == "PolicyProposal" || table == "OtherPolicy")) gone.insert(row.Int(KeyOf(table)));
        if (row.IsNew() && table == "PolicyProposal") fresh.insert(row.Int(KeyOf(table)));
        if (table == "PolicyProposal") policies[row.Int(KeyOf(table))] = row;
        for (const Watch& watch : watched)
            if (watch.table == table) rows.push_back({&watch, row});
    }
    // A header alone stands for its document.
    std::vector<std::unique_ptr<Belongings>> documents;
    for (const auto& [key, header] : headers) {
        const QString type = header.Text("Type");
        if (header.IsNew() || header.IsRemoved() || !Touched(header, "Date")) continue;
        if (type == "POL") recommenced.insert(key);
        for (const Watch& watch : watched) {
            if (watch.header != type) continue;
            documents.push_back(std::make_unique<Belongings>(db, watch.table, KeyOf(watch.table), Keys{key}));
            for (int i = 0; i < documents.back()->Count(); ++i) rows.push_back({&watch, documents.back()->At(i)});
        }
    }
    // What goes with its policy needs neither check nor service.
    std::erase_if(rows, [&](const auto& r) { return gone.contains(r.second.Int(r.first->owner)); });

    PutDeathsRight(db, written);
    std::map<Service, Keys> work;
    for (const auto& [watch, row] : rows) work[watch->service].merge(Owners(*watch, row));
    if (std::ranges::any_of(written, ConcernsDeaths)) work[spPostPremiumDue].merge(FollowDeaths(db));
    // The documents that are written together with their policy, as by a service, have been put in order by it.
    for (const auto& [watch, row] : rows)
        if (watch->check && !fresh.contains(row.Int(watch->owner))) watch->check(db, row, headers[row.Int(KeyOf(watch->table))]);
    for (const auto& [watch, row] : rows)
        if (watch->follow) watch->follow(db, row);
    FollowPeople(db, written);
    for (const int policy : recommenced) FollowCommencement(db, headers[policy], policies[policy]);
    for (const Watch& watch : watched)
        if (const auto due = work.extract(watch.service); due && watch.service) watch.service(db, due.mapped());
    MoveCommissionToDues(db, recommenced);
    earnings.Follow();
}

void Attach(Database& db)
{
    plans::setSumsInForce = SetSumsInForce;
    db.inSave.push_back([&db](const std::vector<Row>& written) {
        CheckReferences(db, written);
        Follow(db, written);
    });
}

}
