/*
 * Moves what one member holds to another record of the same person, through a form that is filled
 * in and then carried out. Choosing the member to take from empties the other field and offers the
 * members who share his birth date. The same birth date check runs when the receiver is chosen,
 * before saving and once more inside the transaction. Only then does the ledger do the transfer
 * and, if the box is ticked, the deletion.
 */
#include "clients/people/MemberTools.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "ledger/Ledger.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace {
// The condition is always true, so both fields can take any member. Who fits is decided by the
// birth date checks, not by this list.
const Pick anybody{.entity = "Member", .sql = PeopleWho("1 = 1")};

// Of several who share a name, too, the family tells whom one chooses.
Codes SameBirthDate(Database& db, int from)
{
    // The window count adds the family only to names that occur more than once in this result.
    // Joining text with null gives null, so the coalesce keeps the bare name of a namesake without
    // a family. A member whose birth date is null matches nobody, and the list is then empty.
    return codes::Of(db.Run("select o.Name || case when count(*) over (partition by o.Name) > 1 then coalesce(', ' || " + familyInTree +
                                ", '') else '' end, o.MemberInternalNo from Member m join Member o on o.BirthDate = m.BirthDate "
                                "left join Family as f on f.FamilyInternalNo = o.FamilyInternalNo "
                                "where m.MemberInternalNo = :from and o.MemberInternalNo <> :from order by o.Name, o.MemberInternalNo",
                            {{"from", from}}));
}

QVariant BirthDate(Row transfer, Name member)
{
    return transfer.In().Base().Value("select BirthDate from Member where MemberInternalNo = :key", {{"key", transfer.Value(member)}});
}

// Returns quietly while a field is still empty, so that it can serve a half-filled form as well as
// the final check. The giver's missing date is refused even before a receiver is chosen, since
// nobody could match it.
void CheckBirthDates(Row transfer)
{
    if (!transfer.Has("from")) return;
    const QVariant born = BirthDate(transfer, "from");
    Refuse(born.isNull(), "From Member Birth Date is not entered. Can't transfer", "from");
    if (!transfer.Has("to")) return;
    // This has to be tested by key: a member compared with himself would pass the birth date check
    // below.
    Refuse(transfer.Value("to") == transfer.Value("from"), "A member can't be transferred to himself", "to");
    Refuse(BirthDate(transfer, "to").isNull(), "To Member Birth Date is not entered. Can't transfer", "to");
    Refuse(BirthDate(transfer, "to") != born, "Select a member with same date of birth as that of from member", "to");
}

// The birth dates are checked between the two tests for empty fields. A giver without a birth date
// is thus reported before the user is asked for a receiver.
void Check(Row transfer)
{
    Refuse(!transfer.Has("from"), "From Member Name not  entered. Can't transfer", "from");
    CheckBirthDates(transfer);
    Refuse(!transfer.Has("to"), "To Member Name not  entered. Can't transfer", "to");
}
}

void TransferMember(Row member, Screens& screens)
{
    QVariant first = member.Value("MemberInternalNo");    // only the first transfer begins with him
    // The exchange hands over the captured key and leaves an empty value behind, which is why the
    // lambda is mutable.
    const Entity form{.name = "MemberTransfer",
                      .caption = "Policy Transfer",
                      .newRow = [first](Row transfer) mutable { transfer["from"] = std::exchange(first, {}); },
                      .check = Check,
                      .rules = {{{"from"},
                                 [](Row transfer) {
                                     // A receiver chosen for the former giver may have another
                                     // birth date, so he is dropped when the giver changes, but
                                     // not when the rule runs for another reason.
                                     if (transfer.Woke("from")) transfer["to"] = QVariant();
                                     transfer.Suggest("to", SameBirthDate(transfer.In().Base(), transfer.Int("from")));
                                 }},
                                {{"to"},
                                 [](Row transfer) {
                                     if (transfer.Has("to")) CheckBirthDates(transfer);
                                 }}},
                      .save =
                          [](Row transfer) {
                              // What both records tell, each in its own way, is lost with him.
                              if (transfer.Bit("deleteOld") &&
                                  !ask->MayLose(Tr("Do you Really want to delete this record") + '\n' + GetMemberName(transfer.Int("from"))))
                                  throw Abort{};
                              // The question has been answered by now, so the transaction doesn't
                              // stay open while the user thinks. A refusal has left through Abort
                              // with nothing written.
                              Database& db = transfer.In().Base();
                              db.Transaction([&] {
                                  CheckBirthDates(transfer);    // Another desk may just have found out that they are two people.
                                  ledger::spuPolicyProposalHolder(db, transfer.Int("from"), transfer.Int("to"), transfer.Bit("deleteOld"));
                              });
                          },
                      .pages = {{"Main",
                                 {{"From Member", "from", nobody, anybody, Wide},
                                  {"To Member", "to", nobody, anybody, Wide},
                                  {"Delete from Member after transfer", "deleteOld", Start{false}, Wide}}}}};
    screens.Fill(form, true);
}
