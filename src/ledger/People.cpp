/*
 * When a member, his family or an address changes, the old name or telephone that other records
 * repeat gives way to the new one. It does so only where the record still has the old value, so
 * what was typed otherwise stays. The statements read new names and numbers from the tables
 * themselves, so the changed row has to be written before the Follow functions run. FollowMember
 * hands moves and renames on to the Move functions, while FollowAddress and FollowNumber work
 * alone.
 */
#include "core/MemberAddresses.h"
#include "ledger/Follow.h"
#include "platform/system/CleanText.h"

// Names, homes and telephone numbers of people that other records tell, too.
namespace ledger {

// The family here is the one he is in and the one in MovedFrom, and what he proposed counts
// wherever the holder lives. If another member of the holder's family bears the old name, these
// records stay as they are, since the name may mean either of them.
void MoveNamed(Database& db, const QVariant& member, const QVariant& before, const QVariant& now, bool areOne)
{
    const QString own = ":member in (HolderInternalNo, ProposerInternalNo)",
                  ofFamily = "(ProposerInternalNo = :member or HolderInternalNo in (select life.MemberInternalNo from Member as named join Member as "
                             "life on life.FamilyInternalNo in (named.FamilyInternalNo, named.MovedFrom) where named.MemberInternalNo = :member)) "
                             "and not exists (select 1 from Member as life join Member as other on other.FamilyInternalNo = life.FamilyInternalNo "
                             "where life.MemberInternalNo = HolderInternalNo and other.MemberInternalNo <> :member and other.Name = :before)",
                  ofPolicy = "PolicyPropInternalNo in (select PolicyPropInternalNo from PolicyProposal where " + ofFamily + ')';
    // The first two places take the policies that he holds or proposed himself. There the tax
    // benefit follows even if a namesake lives in the family.
    const struct {
        QString table;
        QStringList columns;
        const QString& where;
    } places[]{{"PolicyProposal", {"TaxBenefitTo"}, own},
               {"OtherPolicy", {"TaxBenefitTo"}, own},
               {"PolicyProposal", {"TaxBenefitTo", "Nominee", "Appointee"}, ofFamily},
               {"OtherPolicy", {"TaxBenefitTo", "Nominee", "Appointee"}, ofFamily},
               {"Proposal", {"Nominee", "Appointee", "FatherName"}, ofFamily},
               {"Conversion", {"Nominee", "Appointee"}, ofPolicy},
               {"ConversionHistory", {"Nominee", "Appointee"}, ofPolicy}};
    for (const auto& [table, columns, where] : places) {
        if (!areOne && where != own) continue;    // There it is still he who is named.
        QStringList moved, named;
        QSet<QString> told;
        for (const QString& column : columns) {
            // A row is picked when one of its columns has the old name, so each column is tested
            // again: an appointee of another name stays when the nominee is renamed.
            moved << QString("%1 = case when %1 = :before then :now else %1 end").arg(column);
            named << column + " = :before";
            told << table + '.' + column;
        }
        db.Run("update " + table + " set " + moved.join(", ") + " where (" + named.join(" or ") + ") and " + where,
               {{"now", now}, {"before", before}, {"member", member}});
        db.Tell(told);
    }
}

// The family is renamed only if it had the member's old name and nobody else in it bears the old
// or the new one. PrintName and Salutation go together, both judged by the PrintName before the
// update; a null printedBefore equals nothing in SQL and leaves both. ContactPerson is matched
// with or without its number and written without.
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
        // Null and empty count as the same, so an appointment without a number gets that of the
        // new home if the old one had none either. If the new family has no address, the subselect
        // is null and clears the number.
        db.Run("update Appointment set " + phone + " = " + ofFamily + ":now) where MemberInternalNo in (:members) and coalesce(" + phone +
                   ", '') = coalesce(" + ofFamily + ":before), '')",
               {{"now", now}, {"members", members}, {"before", before}});
        db.Tell({"Appointment." + phone});
    }
}

void FollowMember(Database& db, Row member)
{
    if (member.IsNew() || member.IsRemoved()) return;
    const bool hasNewName = Touched(member, "Name");
    const QVariant &key = member.Value("MemberInternalNo"), &name = hasNewName ? member.Before("Name") : QVariant();
    if (Touched(member, "FamilyInternalNo")) {
        // MovedFrom has room for one former family. A move from 12 to 15 sets it to 12 if a policy
        // of 12 names him, otherwise it keeps what it had. Going back to 12 makes it null, unless
        // a policy of 15 names him. MoveNamed looks there, so it has to run later.
        const QVariant &left = member.Before("FamilyInternalNo"), &home = member.Value("FamilyInternalNo");
        // The policies of the family that he has left may go on naming him.
        db.Run("update Member set MovedFrom = nullif(coalesce((select max(life.FamilyInternalNo) from PolicyProposal as p join Member as life "
               "on life.MemberInternalNo = p.HolderInternalNo where life.FamilyInternalNo = :left "
               "and coalesce(:name, Member.Name) in (p.Nominee, p.Appointee, p.TaxBenefitTo)), MovedFrom), :home) where MemberInternalNo = :member",
               {{"left", left}, {"home", home}, {"name", name}, {"member", key}});
        MoveAppointments(db, {key}, left, home);
    }
    if (hasNewName) MoveNamed(db, key, name, member.Value("Name"));
    if (hasNewName || Touched(member, "PrintName"))
        MoveFamilyName(db, key, member.Before("Name"), member.Value("Name"),
                       member.In().ColumnIndex("PrintName") >= 0 ? member.Before("PrintName") : QVariant());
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
// does his own while only that of his home changes. Without one the message is withdrawn, and its schedule may tell it again. An appointment that was
// made for his number names the new one.
void FollowNumber(Database& db, Row row)
{
    if (row.IsNew() || row.IsRemoved() || !Touched(row, "Cellular")) return;
    const QString key = KeyOf(row.Table()), before = NormaliseMobileNo(row.Before("Cellular").toString()),
                  now = NormaliseMobileNo(row.Text("Cellular"));
    // Several members may share an address, as home, office or permanent one, and its number
    // concerns them all; a row of Member concerns one.
    const QString whose =
        JoinAddresses() + "where :key in (" +
        (key == "AddressInternalNo" ? "Home.AddressInternalNo, Office.AddressInternalNo, Permanent.AddressInternalNo" : "m.MemberInternalNo") + ')';
    // A message to a whole family has no member, so the case gives null instead of a number to
    // compare. It comes up once for each member joined, and the repeated key does no harm in the
    // list.
    QSqlQuery found =
        db.Run("select q.SMSID, case when q.MemberInternalNo is not null then " + MobileOfMember() +
                   " end from SMSQueue as q join Member as m on m.MemberInternalNo = q.MemberInternalNo or (q.MemberInternalNo is null and "
                   "m.FamilyInternalNo = q.FamilyInternalNo)" +
                   whose + " and q.SentOn is null and q.MobileNo = :before",
               {{"key", row.Value(key)}, {"before", before}});
    QVariantList waiting;
    while (found.next())
        if (NormaliseMobileNo(found.value(1).toString()) != before) waiting << found.value(0);
    // Neither update touches a message whose SentID is 0: the first counts null as 1 and passes
    // over 0, the second takes null alone.
    const Values of{{"waiting", waiting}, {"now", now}};
    if (IsValidMobileNo(now))    // One that has maybe gone out follows, too: the user may send it again.
        db.Run("update SMSQueue set MobileNo = :now where coalesce(SentID, 1) <> 0 and SMSID in (:waiting)", of);
    else
        db.Run("update SMSQueue set SentID = 0, Remark = 'It was withdrawn before its day' where SentID is null and SMSID in (:waiting)", of);
    // Appointments are matched by the noted form of the number, not the normalised one. With
    // nullif, an empty old number matches no appointment, and the last condition passes over
    // members whose number is still the old one.
    db.Run("update Appointment set Phone1 = :now where Phone1 = nullif(:before, '') and MemberInternalNo in (select m.MemberInternalNo from "
           "Member as m" +
               whose + " and coalesce(" + MobileOfMember() + ", '') <> :whole)",
           {{"now", NotedNumber(row.Text("Cellular"))},
            {"before", NotedNumber(row.Before("Cellular").toString())},
            {"whole", row.Before("Cellular")},
            {"key", row.Value(key)}});
    db.Tell({"SMSQueue", "Appointment.Phone1"});
}

}
