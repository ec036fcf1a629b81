#include "ledger/Follow.h"
#include "core/MemberAddresses.h"
#include "core/PolicyStatus.h"
#include "ledger/Deaths.h"
#include "ledger/Earnings.h"
#include "ledger/Removal.h"
#include "ledger/TermsHeld.h"
#include "lines/AnotherAge.h"
#include "lines/LineTable.h"
#include "plans/CoverToday.h"
#include "plans/PutRight.h"
#include "platform/system/CleanText.h"

namespace ledger {
namespace {
QString KeyOf(const QString& table) { return Schema::Get().Find(table)->Keys()[0]->name; }

void FollowTariff(Database& db, const Keys& plans)
{
    for (const int plan : plans) spRepostServiceTax(db, plan);
}

// What is put right on a converted policy was wrong from its sale on, so it goes into the periods that had the same value. A mark for ECS holds for
// all premiums for longer than a month, since by the month the mode tells who pays. A second premium is that of one mode, with which the policy was
// sold or which a conversion has brought.
void FollowTerms(Database& db, Row policy)
{
    if (policy.IsNew() || policy.IsRemoved()) return;
    const auto put = [&](const QString& table, const QString& column, const QString& where) {
        if (Touched(policy, column))
            db.Run("update " + table + " set " + column + " = :now where PolicyPropInternalNo = :policy and " + where,
                   {{"now", policy.Value(column)}, {"before", policy.Before(column)}, {"policy", policy.Value("PolicyPropInternalNo")}});
    };
    const QString own = "(select p.Mode from PolicyProposal as p where p.PolicyPropInternalNo = :policy)", monthly = "('M', 'E', 'S')";
    for (const QString column : {"PlanInternalNo", "Term", "PremiumPayiTerm"}) put("PolicyPeriod", column, column + " = :before");
    put("PolicyPeriod", "ECS", "Mode not in " + monthly + " and " + own + " not in " + monthly);
    for (const QString table : {"PolicyPeriod", "Conversion"})
        put(table, "Premium2", "Mode = " + own + " and coalesce(Premium2, 0) = coalesce(:before, 0)");
}

// The sum is kept while there are rows to add up; without the last one nothing is left.
void FollowUnit(Database& db, Row unit)
{
    if (unit.IsRemoved())
        db.Run("update PolicyProposal set Unit = 0 where PolicyPropInternalNo = :policy", {{"policy", unit.Value("PolicyPropInternalNo")}});
}

// Some older imports wrote a deposit in two rows, but it is one payment: its cheque comes back for both, and both are of one policy.
void FollowDeposit(Database& db, Row deposit)
{
    if (deposit.IsNew() || deposit.IsRemoved()) return;
    for (const QString column : {"BounceDate", "PaidWhenDue", "PolicyPropInternalNo"})
        if (Touched(deposit, column))
            db.Run("update PremiumDeposit set " + column + " = :now where PremiumDepositInternalNo = :deposit and PolicyPropInternalNo = :policy",
                   {{"now", deposit.Value(column)},
                    {"deposit", deposit.Value("PremiumDepositInternalNo")},
                    {"policy", deposit.Before("PolicyPropInternalNo")}});

    // The deposits entered until its cheque came back were for later premiums. On another policy it has never paid any.
    const bool isMoved = Touched(deposit, "PolicyPropInternalNo"), isReturned = deposit.Has("BounceDate"),
               wasReturned = !deposit.Before("BounceDate").isNull();
    if (!isMoved && isReturned == wasReturned) return;
    const QString latest = "(select max(later.PremiumDepositInternalNo) from PremiumDeposit as later where later.PolicyPropInternalNo = :policy "
                           "and later.DepositType = 'P' and later.PremiumDepositInternalNo > :deposit)";
    db.Run("update PremiumDeposit set ReturnedAfter = " + (isReturned && !isMoved ? latest : "null") +
               " where PremiumDepositInternalNo = :deposit and PolicyPropInternalNo = :policy",
           {{"deposit", deposit.Value("PremiumDepositInternalNo")}, {"policy", deposit.Value("PolicyPropInternalNo")}});
}

// Who becomes a client is no prospect any more.
void FollowClient(Database& db, Row client)
{
    if (!client.IsNew()) return;
    Removal prospect(db);
    prospect.Take("ProspectiveClient", "ProspectiveClientInternalNo", {client.Value("MemberInternalNo")});
    prospect.Finish();
}

void FollowMember(Database& db, Row member)
{
    const bool hasNewName = Touched(member, "Name");
    if (member.IsNew() || member.IsRemoved() || !(hasNewName || Touched(member, "PrintName"))) return;
    const bool hasFamily = member.In().ColumnIndex("FamilyInternalNo") >= 0;
    const QVariant family =
        hasFamily ? member.Before("FamilyInternalNo")
                  : db.Value("select FamilyInternalNo from Member where MemberInternalNo = :member", {{"member", member.Value("MemberInternalNo")}});
    if (hasNewName) MoveNamed(db, member.Value("MemberInternalNo"), family, member.Before("Name"), member.Value("Name"));
    MoveFamilyName(db, member.Value("MemberInternalNo"), member.Before("Name"), member.Value("Name"),
                   member.In().ColumnIndex("PrintName") >= 0 ? member.Before("PrintName") : QVariant());
}

void FollowFamily(Database& db, Row member)
{
    if (!member.IsNew() && !member.IsRemoved() && Touched(member, "FamilyInternalNo"))
        MoveAppointments(db, {member.Value("MemberInternalNo")}, member.Before("FamilyInternalNo"), member.Value("FamilyInternalNo"));
}

// What a conversion has set stays.
void FollowLife(Database& db, Row policy, const std::vector<Row>& riders, int person, QDate before, QDate now, bool isConverted)
{
    const lines::PlanLine stored = lines::policyLine.Load(db, policy.Int("PolicyPropInternalNo")).at(0),
                          entered = lines::AtFormerAge(stored, {{person, before}});
    lines::PlanLine right = lines::AtFormerAge(stored, {{person, now}});
    plans::PutRight(right, entered, plans::Change::Unseen);
    if (right.Term != entered.Term) policy["Term"] = right.Term;
    if (right.PremiumPayingTerm != entered.PremiumPayingTerm) policy["PremiumPayiTerm"] = right.PremiumPayingTerm;
    lines::SetRiders(riders, right.Riders);
    if (isConverted) return;
    if (right.AccidentAmount != entered.AccidentAmount) policy["AccidentAmount"] = right.AccidentAmount;
    if (right.Premium2 != entered.Premium2) policy["Premium2"] = right.Premium2;
}

// A policy for life ends at a certain age, and a child's risk begins at one. So do riders and accident cover.
void FollowBirthDate(Database& db, Row member)
{
    if (member.IsNew() || member.IsRemoved() || !(Touched(member, "BirthDate") || Touched(member, "AssumedBirthDate"))) return;
    const auto born = [&](const auto& valueOf) {
        for (const char* column : {"BirthDate", "AssumedBirthDate"})
            if (member.In().ColumnIndex(column) >= 0 && !valueOf(column).isNull()) return valueOf(column).toDate();
        return QDate();
    };
    const int person = member.Int("MemberInternalNo");
    const QDate before = born([&](const char*column) { return member.Before(column); }),
                now = born([&](const char*column) { return member.Value(column); });
    const Keys all = KeysOf(db.Run("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :person union "
                                   "select PolicyPropInternalNo from PolicyProposalRider where HolderInternalNo = :person",
                                   {{"person", person}}));
    const Keys converted = KeysOf(db.Run("select PolicyPropInternalNo from Conversion where PolicyPropInternalNo in (:all)", {{"all", List(all)}}));
    Belongings policies(db, "PolicyProposal", "PolicyPropInternalNo", all), riders(db, "PolicyProposalRider", "PolicyPropInternalNo", all);
    Keys changed;
    for (const Row& policy : policies.Rows()) {
        const int key = policy.Int("PolicyPropInternalNo");
        const std::vector<Row>& own = riders.Of(key);
        if (before.isValid() && now.isValid()) FollowLife(db, policy, own, person, before, now, converted.contains(key));
        if (policy.IsChanged() || std::ranges::any_of(own, &Row::IsChanged)) changed.insert(key);
    }
    const BilledEarnings earnings(db, changed);
    for (const Row& policy : policies.Rows()) FollowTerms(db, policy);
    Write(db, {&policies, &riders});
    spPostPremiumDue(db, changed);
    earnings.Follow();
    SetStatus(db, all);
    PostLoans(db, all);
}

// An appointment names the telephones of its client's home. Those that were typed for it stay.
void FollowAddress(Database& db, Row address)
{
    if (address.IsNew() || address.IsRemoved()) return;
    for (const QString phone : {"Phone1", "Phone2"}) {
        if (!Touched(address, phone)) continue;
        db.Run("update Appointment set " + phone + " = :now where coalesce(" + phone +
                   ", '') = coalesce(:before, '') and MemberInternalNo in (select m.MemberInternalNo from Member as m" + JoinAddresses() +
                   "where Home.AddressInternalNo = :address)",
               {{"now", address.Value(phone)}, {"before", address.Before(phone)}, {"address", address.Value("AddressInternalNo")}});
        db.Tell({"Appointment." + phone});
    }
}

// A message that waits for somebody goes to the number that he has now, so that no stranger reads it. A number that was typed for it stays, and so
// does his own while only that of his home changes. Without one the message is withdrawn, and its schedule may tell it again.
void FollowNumber(Database& db, Row row)
{
    if (row.IsNew() || row.IsRemoved() || !Touched(row, "Cellular")) return;
    const QString key = KeyOf(row.Table()), before = NormaliseMobileNo(row.Before("Cellular").toString()),
                  now = NormaliseMobileNo(row.Text("Cellular"));
    QSqlQuery found = db.Run(
        "select q.SMSID, case when q.MemberInternalNo is not null then " + MobileOfMember() +
            " end from SMSQueue as q join Member as m on m.MemberInternalNo = q.MemberInternalNo or (q.MemberInternalNo is null and "
            "m.FamilyInternalNo = q.FamilyInternalNo)" +
            JoinAddresses() + "where q.SentOn is null and q.MobileNo = :before and :key in (" +
            (key == "AddressInternalNo" ? "Home.AddressInternalNo, Office.AddressInternalNo, Permanent.AddressInternalNo" : "m.MemberInternalNo") +
            ")",
        {{"key", row.Value(key)}, {"before", before}});
    QVariantList waiting;
    while (found.next())
        if (NormaliseMobileNo(found.value(1).toString()) != before) waiting << found.value(0);
    const Values of{{"waiting", waiting}, {"now", now}};
    if (IsValidMobileNo(now))    // One that has maybe gone out follows, too: the user may send it again.
        db.Run("update SMSQueue set MobileNo = :now where coalesce(SentID, 1) <> 0 and SMSID in (:waiting)", of);
    else
        db.Run("update SMSQueue set SentID = 0, Remark = 'It was withdrawn before its day' where SentID is null and SMSID in (:waiting)", of);
    db.Tell({"SMSQueue"});
}

// A premium of another insurer that was paid is put right in its policy: the deposit has told the wrong amount, too. One that tells another sum keeps
// it: it has come to an earlier premium since the deposit before it was deleted.
void FollowPaidPremium(Database& db, Row due)
{
    const int paidBy = due.Int("OtherPremiumDepositInternalNo");
    if (due.IsNew() || due.IsRemoved() || !Touched(due, "Premium") || !paidBy) return;
    Money before, now;
    for (const Row& paid : due.In().Rows()) {
        if (paid.Int("OtherPremiumDepositInternalNo") != paidBy) continue;
        before += paid.Before("Premium").value<Money>();
        now += paid.Amount("Premium");
    }
    Belongings deposits(db, "OtherPremiumDeposit", "OtherPremiumDepositInternalNo", {paidBy});
    for (const Row& deposit : deposits.Rows())
        if (deposit.Amount("PremiumAmount") == before) deposit["PremiumAmount"] = now;
    Write(db, {&deposits});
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
    {"PolicyProposal",      "POL", "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         FollowTerms},
    {"PolicyProposal",      "POL", "PolicyPropInternalNo",  PostLoans,         nullptr,         nullptr},
    {"PolicyProposalRider", "-",   "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         nullptr},
    {"PolicyProposalHolder", "-",  "PolicyPropInternalNo",  SetStatus,         nullptr,         nullptr},
    {"PolicyProposalUnit",  "-",   "PolicyPropInternalNo",  spPostPremiumDue,  nullptr,         FollowUnit},
    {"PremiumDeposit",      "PDP", "PolicyPropInternalNo",  spPostPremiumDue,  CheckDeposit,    FollowDeposit},
    {"Conversion",          "-",   "PolicyPropInternalNo",  spPostPremiumDue,  CheckConversion, FollowConversion},
    {"Maturity",            "CLA", "PolicyPropInternalNo",  SetStatus,         nullptr,         nullptr},
    {"Loan",                "PLN", "PolicyPropInternalNo",  PostLoans,         CheckLoan,       nullptr},
    {"InterestPayment",     "PLD", "PolicyPropInternalNo",  PostLoans,         CheckLoan,       nullptr},
    {"LoanInterestDue",     "-",   "LoanInternalNo",        PostLoans,         nullptr,         nullptr},
    {"OtherPolicy",         "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         nullptr},
    {"OtherPolicyPremium",  "-",   "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         FollowPaidPremium},
    {"OtherPremiumDeposit", "OPD", "OtherPolicyInternalNo", PostOtherPremiums, nullptr,         nullptr},
    {"PlanServiceTax",      "-",   "PlanInternalNo",        FollowTariff,      nullptr,         nullptr},
    {"Client",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowClient},
    {"Client",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowMarriage},
    {"Member",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowMember},
    {"Member",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowFamily},
    {"Member",              "-",   "MemberInternalNo",      nullptr,           nullptr,         FollowBirthDate},
    {"Address",             "-",   "AddressInternalNo",     nullptr,           nullptr,         FollowAddress},
    {"Address",             "-",   "AddressInternalNo",     nullptr,           nullptr,         FollowNumber},
    {"ProspectiveClient",   "-",   "ProspectiveClientInternalNo", nullptr,     nullptr,         FollowNumber},
    {"Agency",              "-",   "AgencyInternalNo",      nullptr,           nullptr,         FollowAgency},
    {"LetterHead",          "-",   "LetterHeadInternalNo",  nullptr,           nullptr,         FollowLetterHead},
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
}

void MoveNamed(Database& db, const QVariant& member, const QVariant& family, const QVariant& before, const QVariant& now)
{
    for (const auto& [table, column] : {std::pair{"PolicyProposal", "TaxBenefitTo"},
                                        {"OtherPolicy", "TaxBenefitTo"},
                                        {"Proposal", "Nominee"},
                                        {"Proposal", "Appointee"},
                                        {"Proposal", "FatherName"}}) {
        db.Run(QString("update %1 set %2 = :now where %2 = :before and (ProposerInternalNo = :member or HolderInternalNo in "
                       "(select MemberInternalNo from Member where FamilyInternalNo = :family))")
                   .arg(table, column),
               {{"now", now}, {"before", before}, {"member", member}, {"family", family}});
        db.Tell({QString("%1.%2").arg(table, column)});
    }
}

void MoveFamilyName(Database& db, const QVariant& member, const QVariant& before, const QVariant& now, const QVariant& printedBefore)
{
    db.Run(R"(update Family set Name = now.Name, PrintName = case when Family.PrintName = :printedBefore then now.PrintName else Family.PrintName end,
            Salutation = case when Family.PrintName = :printedBefore then now.Salutation else Family.Salutation end,
            ContactPerson = case when ContactPerson in (:before, :contactBefore) then :contact else ContactPerson end
        from Member as now where now.MemberInternalNo = :member and now.FamilyInternalNo = Family.FamilyInternalNo and Family.Name = :before
            and not exists (select 1 from Member as other where other.FamilyInternalNo = now.FamilyInternalNo
                and other.MemberInternalNo <> :member and other.Name in (:before, now.Name)))",
           {{"member", member},
            {"before", before},
            {"contactBefore", WithoutNumber(before.toString())},
            {"contact", WithoutNumber(now.toString())},
            {"printedBefore", printedBefore}});
    db.Tell({"Family.Name", "Family.PrintName", "Family.Salutation", "Family.ContactPerson"});
}

void MoveAppointments(Database& db, const QVariantList& members, const QVariant& before, const QVariant& now)
{
    for (const QString phone : {"Phone1", "Phone2"}) {
        const QString ofFamily = "(select home." + phone +
                                 " from Family as f join Address as home on home.AddressInternalNo = f.AddressInternalNo "
                                 "where f.FamilyInternalNo = ";
        db.Run("update Appointment set " + phone + " = " + ofFamily + ":now) where MemberInternalNo in (:members) and coalesce(" + phone +
                   ", '') = coalesce(" + ofFamily + ":before), '')",
               {{"now", now}, {"members", members}, {"before", before}});
        db.Tell({"Appointment." + phone});
    }
}

void Follow(Database& db, const std::vector<Row>& written)
{
    const BilledEarnings earnings(db, written);
    std::vector<std::pair<const Watch*, Row>> rows;
    std::map<int, Row> headers, policies;
    Keys gone, fresh;    // policies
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
    for (const auto& [key, header] : headers)
        for (const Watch& watch : watched) {
            if (header.IsNew() || header.IsRemoved() || watch.header != header.Text("Type") || !Touched(header, "Date")) continue;
            documents.push_back(std::make_unique<Belongings>(db, watch.table, KeyOf(watch.table), Keys{key}));
            for (int i = 0; i < documents.back()->Count(); ++i) rows.push_back({&watch, documents.back()->At(i)});
        }
    // What goes with its policy needs neither check nor service.
    std::erase_if(rows, [&](const auto& r) { return gone.contains(r.second.Int(r.first->owner)); });

    PutDeathsRight(db, written);
    std::map<Service, Keys> work;
    for (const auto& [watch, row] : rows) work[watch->service].merge(Owners(db, *watch, row));
    if (std::ranges::any_of(written, ConcernsDeaths)) work[spPostPremiumDue].merge(FollowDeaths(db));
    // The documents that are written together with their policy, as by a service, have been put in order by it.
    for (const auto& [watch, row] : rows)
        if (watch->check && !fresh.contains(row.Int(watch->owner))) watch->check(db, row, headers[row.Int(KeyOf(watch->table))]);
    for (const auto& [watch, row] : rows)
        if (watch->follow) watch->follow(db, row);
    Keys recommenced;
    for (const auto& [key, header] : headers)
        if (header.Text("Type") == "POL" && !header.IsNew() && !header.IsRemoved() && Touched(header, "Date")) {
            FollowCommencement(db, header, policies[key]);
            recommenced.insert(key);
        }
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
