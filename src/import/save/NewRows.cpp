/*
 * Turns the new people and policies of a verified book into database rows. SaveNewRows first saves
 * agencies, families and members, noting the key of each by its position in the book, and then the
 * policies, which find their holders, agencies and branches through those positions. New rows wait
 * in the shared batch until it is written, while corrections to stored rows run at once as
 * updates. Each policy also gets its schedule of dues, which is collected apart and inserted in
 * portions after the policies themselves. TermsOf and AddClosingClaim work out the terms and the
 * closing claim from a policy record alone.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/ServiceTax.h"
#include "import/save/Steps.h"
#include "ledger/Ledger.h"
#include "ledger/Prospects.h"
#include "ledger/Removal.h"
#include "ledger/Schedule.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/data/RecordSet.h"
#include "platform/system/CleanText.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"

namespace importing {
namespace {
// A QVariant can't be built from Money directly, so amounts pass through here on their way into a
// row.
QVariant Of(Money amount) { return QVariant::fromValue(amount); }

// Writes the rows of a book, and remembers the key that each has got.
class NewRows {
public:
    NewRows(const WorkBook& book, Batch& batch) : book(book), batch(batch) {}

    // Keys by position in book.members, with 0 for a member who isn't saved, even if he is stored.
    // SaveNewRows hands them to its caller, so the positions must stay those of the book.
    std::vector<int> members;

    // The order matters: members look up the keys of their families, and SettleStoredMembers needs
    // the keys of new families as well. CompleteClients comes after batch.Write, since it reads
    // the Client rows that the batch has just brought.
    void SavePeople()
    {
        for (const WorkAgency& agency : book.agencies) {
            // An agency that is neither stored nor selected still gets an entry, 0, so that
            // policy.agency fits both this list and the branches.
            agencies.push_back(agency.stored || !agency.Selected ? agency.stored : AddAgency(agency));
            branches.push_back(Db().Value("select BranchInternalNo from Agency where AgencyInternalNo = :agency", {{"agency", agency.stored}}));
        }
        // An unsaved family keeps its place too, with its stored key or 0. Without it the index in
        // member.family would point to the wrong family for everyone after it.
        for (const WorkFamily& family : book.families) families.push_back(family.stored || !family.IsSaved() ? family.stored : AddFamily(family));
        for (const WorkMember& member : book.members) members.push_back(!member.IsSaved() ? 0 : member.stored ? member.stored : AddMember(member));
        SettleStoredMembers();
        AddBirthDates();
        CompleteAddresses();
        batch.Write();
        CompleteClients();    // also of prospects, who have just become clients
    }

    // Keys of new policies gather in one set for the whole run. NoteUnpaid and SetStatus work on
    // the database, so they wait until the last Write has put the rows there.
    void SavePolicies()
    {
        // Bounds how many policies, with all their dues, are held in memory before they go to the
        // database.
        constexpr size_t atOnce = 200;
        Progress progress("Saving Policy Detail...", std::ssize(book.policies));
        ledger::Keys keys;
        for (const WorkPolicy& policy : book.policies) {
            if (policy.IsSaved()) keys.insert(AddPolicy(policy));
            // The size alone wouldn't do: once 200 keys are in, it stays at 200 while skipped
            // policies go by, and each of them would write again.
            if (policy.IsSaved() && keys.size() % atOnce == 0) Write();
            progress.Step();
        }
        // Brings the rest: of 450 saved policies, the loop writes 200 twice and leaves 50 for this
        // call.
        Write();
        ledger::NoteUnpaid(Db(), unpaid, book.toldOn);
        ledger::SetStatus(Db(), keys);
    }

private:
    // Lists and letters join the address rows of all, also the empty ones.
    int AddAddressOf(Values known)
    {
        // The caller's columns come in by value, so the key is added to a copy and the same list
        // can be used again.
        const int key = batch.NextKey("Address");
        known.push_back({"AddressInternalNo", key});
        batch.Add("Address", known);
        return key;
    }

    // Without an argument all columns are empty, which is what a new agency gets. AddClient passes
    // a family made up on the spot, to bring a member's own address into the same columns.
    int AddAddress(const WorkFamily& of = {})
    {
        const Address& a = of.address;
        return AddAddressOf({{"Add1", a.Add1},
                             {"Add2", a.Add2},
                             {"Add3", a.Add3},
                             {"City", a.City},
                             {"District", a.District},
                             {"State", a.State},
                             {"Zip", a.Zip},
                             {"Phone1", of.Phone1},
                             {"Phone2", of.Phone2},
                             {"Fax", of.Fax},
                             {"Cellular", of.Cellular},
                             {"Pager", of.Pager},
                             {"Email", of.Email}});
    }

    int AddAgency(const WorkAgency& agency)
    {
        // The address is queued while the agency's values are being put together, thus before the
        // agency that refers to it. AddFamily does it the same way.
        const int key = batch.NextKey("Agency");
        // clang-format off
        batch.Add("Agency", {{"AgencyInternalNo", key}, {"AgencyName", agency.AgencyName}, {"AgencyCode", agency.AgencyCode},
                             {"AddressInternalNo", AddAddress()}, {"DOCode", agency.DoCode}, {"LicenceNo", ""},
                             {"LicenceDate", agency.LicenceDate}, {"CompanyShortName", "LIC"}});
        // clang-format on
        return key;
    }

    int AddFamily(const WorkFamily& family)
    {
        // Name is stored as the book has it, but the number in it is removed before the printed
        // name is formed.
        const int key = batch.NextKey("Family");
        // clang-format off
        batch.Add("Family", {{"FamilyInternalNo", key}, {"Name", family.Name}, {"PrintName", PrintNameOf(family.Salutation, WithoutNumber(family.Name))},
                             {"Salutation", family.Salutation}, {"ContactPerson", family.ContactPerson}, {"AddressInternalNo", AddAddress(family)}});
        // clang-format on
        return key;
    }

    int AddMember(const WorkMember& member)
    {
        const int key = batch.NextKey("Member");
        // A real birth date wins. The assumed one is stored, with the age it gives today, if there
        // is no real one; otherwise both columns stay empty, so that a stored age can't contradict
        // the birth date.
        const bool isAgeAlone = !member.BirthDate.isValid() && member.AssumedBirthDate.isValid();
        const QVariant age = isAgeAlone ? QVariant(GetAgeOnDate(false, member.AssumedBirthDate, Today())) : QVariant();
        // clang-format off
        batch.Add("Member", {{"MemberInternalNo", key}, {"FamilyInternalNo", families[member.family]}, {"Name", member.Name},
                             {"PrintName", member.PrintName}, {"Salutation", member.Salutation}, {"Sex", member.Sex}, {"Age", age},
                             {"AssumedBirthDate", isAgeAlone ? member.AssumedBirthDate : QDate()}, {"BirthDate", member.BirthDate},
                             {"ActualBirthDate", member.BirthDate}, {"AnnualIncome", Of(member.AnnualIncome)}});
        // clang-format on
        AddClient(key, member, member.details);
        return key;
    }

    // An address that is not his family's stands as his permanent one, unless the book knows already where he lives. He gets his letters with the
    // family until the user says otherwise.
    void AddClient(int key, const WorkMember& member, Values row, const Values& office = {}, const Values& home = {})
    {
        // The columns of an address come as a list of pairs, so a value is found by searching. A
        // missing column gives an empty text.
        const auto known = [&](const char* column) {
            const auto value = std::ranges::find(home, column, &Values::value_type::first);
            return value == home.end() ? QString() : value->second.toString();
        };
        // One address line among the known columns is enough. A home with mere phone numbers
        // doesn't count, and may still be given the member's own address.
        const bool isAtHome = std::ranges::any_of(home, [](const auto& value) { return value.first.startsWith("Add"); });
        // If the member's address is used, the phones and fax known of his home move into the same
        // row, as the client has one permanent address. Otherwise the known columns make up the
        // row, even if there are none.
        const int own = book.AddressDiffers(member) && !isAtHome
                            ? AddAddress({.address = member.address, .Phone1 = known("Phone1"), .Phone2 = known("Phone2"), .Fax = known("Fax")})
                            : AddAddressOf(home);
        row.insert(row.end(), {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", AddAddressOf(office)}, {"PermanentAddressInternalNo", own}});
        batch.Add("Client", row);
    }

    // Only what the row still lacks: another desk may have entered it since the source was verified.
    void Complete(const QString& table, const QString& which, int key, const Values& known)
    {
        // The condition must name :key, which both the query and the updates bind. Table, column
        // and condition enter the SQL as text, whereas the values are bound.
        RecordSet rows(Db(), "select * from " + table + " where " + which);
        rows.Open({{"key", key}});
        for (const Row& row : rows.Rows())
            for (const auto& [column, value] : known)
                if (!row.Has(column)) Db().Run("update " + table + " set " + column + " = :value where " + which, {{"value", value}, {"key", key}});
        batch.tables << table;
    }

    // Numbers are filled in one by one, but an address goes in as a whole, and only where the city
    // is still empty. Filling it by column could mix the lines of two addresses.
    void CompleteAddresses()
    {
        const QString ofFamily = "AddressInternalNo = (select AddressInternalNo from Family where FamilyInternalNo = :key)";
        for (const WorkFamily& family : book.families) {
            if (!family.IsSaved()) continue;
            if (family.hasNewNumbers)
                Complete("Address", ofFamily, family.stored,
                         {{"Phone1", family.Phone1}, {"Phone2", family.Phone2}, {"Fax", family.Fax}, {"Cellular", family.Cellular}});
            if (!family.hasNewAddress) continue;
            const Address& a = family.address;
            Db().Run("update Address set Add1 = :one, Add2 = :two, Add3 = :three, City = :city, District = :district, State = :state, Zip = :zip "
                     "where coalesce(City, '') = '' and " +
                         ofFamily,
                     {{"one", a.Add1},
                      {"two", a.Add2},
                      {"three", a.Add3},
                      {"city", a.City},
                      {"district", a.District},
                      {"state", a.State},
                      {"zip", a.Zip},
                      {"key", family.stored}});
            batch.tables << "Address";
        }
    }

    // Covers members who were stored before. New ones already had their details put into the row
    // by AddMember.
    void CompleteClients()
    {
        for (const WorkMember& member : book.members)
            if (member.stored && member.IsSaved() && !member.details.empty())
                Complete("Client", "MemberInternalNo = :key", member.stored, member.details);
    }

    // What is known already stays.
    void AddBirthDates()
    {
        // Members who lack either date are unknown; ageless are those among them for whom even the
        // expression used for ages yields nothing. Both are read before the first update, so the
        // updates don't disturb the query.
        QSet<int> unknown, ageless;
        for (QSqlQuery row = Db().Run("select MemberInternalNo, " + BirthDateForAges("m") +
                                      " from Member as m where BirthDate is null or ActualBirthDate is null");
             row.next();) {
            unknown << row.value(0).toInt();
            if (row.value(1).isNull()) ageless << row.value(0).toInt();
        }
        for (const WorkMember& member : book.members) {
            if (!unknown.contains(member.stored) || !member.IsSaved()) continue;
            // The coalesce fills just the missing one of the two dates: if BirthDate is stored and
            // ActualBirthDate is not, the first stays and the second gets the date of the book.
            // The assumed date and the age then have no more use.
            if (member.BirthDate.isValid())
                Db().Run("update Member set BirthDate = coalesce(BirthDate, :born), ActualBirthDate = coalesce(ActualBirthDate, :born), Age = null, "
                         "AssumedBirthDate = null where MemberInternalNo = :member",
                         {{"born", member.BirthDate}, {"member", member.stored}});
            else if (ageless.contains(member.stored) && member.AssumedBirthDate.isValid())
                Db().Run(
                    "update Member set AssumedBirthDate = :born, Age = :age where MemberInternalNo = :member",
                    {{"born", member.AssumedBirthDate}, {"age", GetAgeOnDate(false, member.AssumedBirthDate, Today())}, {"member", member.stored}});
            else
                continue;
            batch.tables << "Member";
        }
    }

    // A prospect who has a policy now becomes a client, and a client goes to the family that the user has chosen. If he has chosen none, the client
    // stays where he is, even if a colleague has just moved him.
    void SettleStoredMembers()
    {
        // Read once, before the loop. Who is stored but not in this set is treated as a prospect.
        const auto clients = Db().Column<QSet<int>>("select MemberInternalNo from Client");
        QVariantList prospects;
        for (const WorkMember& member : book.members) {
            const bool isClient = clients.contains(member.stored);
            // The comparison is with the family at the time of the analysis, not with the one in
            // the database now. A prospect passes even if his family is the same, since he still
            // needs his Client row.
            if (!member.stored || !member.IsSaved() || (isClient && member.familyBefore == families[member.family])) continue;
            Db().Run("update Member set FamilyInternalNo = :family where MemberInternalNo = :member",
                     {{"family", families[member.family]}, {"member", member.stored}});
            batch.tables << "Member"
                         << "ProspectiveClient";
            if (isClient) continue;
            // What is known of the prospect is read here, before his row is removed below. The
            // details from the book follow in CompleteClients, and fill only what this leaves
            // empty.
            const ledger::KnownOfProspect known = ledger::GetKnownOfProspect(Db(), member.stored);
            AddClient(member.stored, member, known.client, known.office, known.permanent);
            prospects << member.stored;
        }
        if (prospects.isEmpty()) return;
        // Prospects are removed together after the loop, when the data of all of them has gone
        // into the batch.
        ledger::Removal removal(Db());
        removal.Take("ProspectiveClient", "ProspectiveClientInternalNo", prospects);
        removal.Finish();
    }

    // The dues are the ledger's own, but written many at a time. A file without first unpaid premiums leaves them all open.
    ledger::Schedule ScheduleOf(const TPolicyRecord& r, const ledger::Terms& terms)
    {
        // The tariff of a plan is built for its first policy and reused for the others, since
        // try_emplace makes no new value for a key that exists.
        const PlanTariff& tariff = tariffs.try_emplace(terms.plan, Db(), terms.plan).first->second;
        // The tariff is asked anew for each due, with the policy year in which that due falls, as
        // the rate may depend on both.
        return ledger::MakeSchedule({r.DOC, r.FUP.isValid() ? r.FUP : r.DOC, terms, {}}, [&](const ledger::Terms&, QDate due) {
            return tariff.On({terms.plan, PolicyYearOf(r.DOC, due), r.payingTerm, due});
        });
    }

    int AddPolicy(const WorkPolicy& policy)
    {
        const TPolicyRecord& r = policy.record;
        const ledger::Terms terms = TermsOf(r);
        const ledger::Schedule schedule = ScheduleOf(r, terms);
        const int key = batch.AddDocument("POL", r.DOC);
        // Turns a position in the book into a value for the row. The check for none must come
        // before the list is indexed.
        const auto member = [this](int row) { return ledger::OrNull(row == none ? 0 : members[row]); };
        // The same key as a plain number, for PolicyOf and InsurePrincipal; 0 stands for no
        // holder.
        const int holder = policy.holder == none ? 0 : members[policy.holder];
        const plans::TPolicyDetail told = PolicyOf(r, holder);
        const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
        // clang-format off
        batch.Add("PolicyProposal",
                  {{"PolicyPropInternalNo", key}, {"PolicyNo", r.policyNo}, {"AgencyInternalNo", agencies[policy.agency]},
                   {"AgencyCode", r.agencyCode}, {"DOCode", r.doCode}, {"BranchInternalNo", branches[policy.agency]},
                   {"HolderInternalNo", member(policy.holder)}, {"ProposerInternalNo", member(policy.proposer)},
                   {"JointHolderInternalNo", member(policy.jointHolder)}, {"Nominee", r.nominee}, {"PlanInternalNo", r.plan.PlanInternalNo},
                   {"Term", r.term}, {"PremiumPayiTerm", r.payingTerm}, {"Mode", r.mode}, {"ECS", ledger::IsCollected(r.mode)},
                   {"SumAssured", Of(r.sumAssured)}, {"AccidentAmount", Of(told.AccidentAmount)},
                   {"SurvivalBenefitOption", told.SurvivalBenefitOption > 0 ? Of(told.SurvivalBenefitOption) : QVariant()},
                   {"Premium", Of(terms.premium)}, {"Premium2", terms.premium2 > 0 ? Of(terms.premium2) : QVariant()},
                   {"Premium2DOC", terms.premium2From}, {"CompletionDate", r.DOC}, {"LastUnPaidPremium", schedule.firstUnpaid},
                   {"FupUpdatedOn", r.toldOn}, {"FundInternalNo", ledger::OrNull(plan ? plan->GetDefaultFund() : 0)}});
        // clang-format on
        InsurePrincipal(key, holder, r.plan.PlanInternalNo, r.sumAssured, batch);
        if (!r.closingClaim.isEmpty()) AddClosingClaim(key, r, batch);
        // A premium due on the very day of the source counts as unpaid. With a source of 15 March,
        // a first unpaid premium of 1 or 15 March puts the policy here, one of 1 April doesn't.
        if (r.FUP.isValid() && r.FUP <= r.toldOn) unpaid.insert(key);
        // Dues are numbered from 1 within each policy. The values stand in the order of the
        // columns in Write, and both must change together.
        int number = 0;
        for (const ledger::Due& due : schedule.dues) dues.push_back({key, ++number, due.date, Of(due.amount), Of(due.paid), Of(due.tax)});
        return key;
    }

    // The policies go first, so that the dues find them in the database. Taking the dues out by
    // exchange leaves the list empty for the next portion; otherwise they would be inserted twice.
    void Write()
    {
        batch.Write();
        batch.tables << "PremiumDue";
        Db().Insert("PremiumDue", {"PolicyPropInternalNo", "PremiumDueInternalNo", "DueDate", "PremiumAmount", "AdjustAmount", "ServiceTax"},
                    std::exchange(dues, {}));
    }

    const WorkBook& book;
    Batch& batch;
    // Keys by position in the book, like the members.
    std::vector<int> agencies, families;
    std::vector<QVariant> branches;    // of the agencies
    // Rows for PremiumDue that wait for the next Write.
    std::vector<QVariantList> dues;
    ledger::Keys unpaid;    // The policies that owed a premium on the day of the source.
    // By the key of the plan.
    std::map<int, PlanTariff> tariffs;
};
}

void AddClosingClaim(int policy, const TPolicyRecord& record, Batch& batch)
{
    // A death claim is dated by the day in lived, another by the first unpaid premium. A date in
    // the future is brought back to today, and a missing one becomes today: on 1 May, a claim of
    // 10 May is entered under 1 May.
    const QDate closed = record.closingClaim == "DT" ? record.lived : record.FUP, day = closed.isValid() ? std::min(closed, Today()) : Today();
    batch.Add("Maturity", {{"MaturityInternalNo", batch.AddDocument("CLA", day)},
                           {"PolicyPropInternalNo", policy},
                           {"Amount", Of({})},
                           {"MaturityType", record.closingClaim}});
}

// Most fields are copied as they are. A second premium arises only for a unit-linked plan that
// uses rate periods; for others, or an unknown plan, premium2 keeps its default and AddPolicy
// leaves the column empty.
ledger::Terms TermsOf(const TPolicyRecord& r)
{
    ledger::Terms terms{.plan = r.plan.PlanInternalNo, .term = r.term, .payingYears = r.payingTerm, .mode = r.mode, .premium = r.premium};
    const plans::TDMPlan* plan = plans::FindPlan(terms.plan);
    if (!plan || !plan->traits.unitLinked || !plan->traits.switches.FUsesRatePeriods) return terms;
    const plans::TPolicyDetail policy{.Term = r.term, .PremiumPayingTerm = r.payingTerm, .Mode = r.mode, .Premium = r.premium};
    const int changes = plan->GetApplicableYearList().back();
    terms.premium2 = plan->CalcPremiumWithWorking(policy, changes);
    // The last applicable year is counted from 1, the date from the start. If the change comes in
    // year 6, five years are added, and a policy of 1 January 2010 changes on 1 January 2015.
    terms.premium2From = r.DOC.addYears(changes - 1);
    if (r.sumAssured > plan->GetMinSA(policy)) {
        // Above the minimum sum assured, the premium of the record is taken as the later one, and
        // the first is raised in the same proportion. With 12000 in the record and 10000
        // calculated, the first becomes 12000 * 12000 / 10000 = 14400 and the second 12000. The
        // first must be worked out before premium2 is overwritten.
        terms.premium = Money::MulDiv(r.premium, r.premium, terms.premium2);    // The first one is as much dearer.
        terms.premium2 = r.premium;
    }
    return terms;
}

// People come before policies, whose holders, proposers and agencies are looked up in the lists
// that SavePeople fills.
std::vector<int> SaveNewRows(const WorkBook& book, Batch& batch)
{
    const Progress progress("Saving Client Detail...");
    NewRows rows(book, batch);
    rows.SavePeople();
    rows.SavePolicies();
    return rows.members;
}

}
