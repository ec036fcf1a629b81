/*
 * Moves the policies of one member to another through a form that is built on the spot.
 * TransferMember opens it with the chosen member as "from", and the rule offers as "to" only
 * members with the same birth date. Check runs on the entries, and the transfer itself is left to
 * the ledger.
 */
#include "clients/MemberTools.h"
#include "ledger/Ledger.h"
#include "platform/data/Screens.h"

namespace {
// Null, but typed as a number: the field starts empty and not with the key 0.
const Start nobody{QVariant(QMetaType(QMetaType::Int))};
const QString people = "select MemberInternalNo, Name, BirthDate from Member order by Name";

Codes SameBirthDate(Database& db, int from)
{
    // A member without a birth date gets an empty list, since null equals nothing in SQL. The
    // member himself is left out.
    Codes names;
    QSqlQuery row = db.Run("select o.Name, o.MemberInternalNo from Member m join Member o on o.BirthDate = m.BirthDate "
                           "where m.MemberInternalNo = :from and o.MemberInternalNo <> :from order by o.Name",
                           {{"from", from}});
    while (row.next()) names.push_back({row.value(0).toString(), row.value(1).toInt()});
    return names;
}

void Check(Row transfer)
{
    Refuse(!transfer.Has("from"), "From Member Name not  entered. Can't transfer", "from");
    // Asked before "to" is: without a birth date nobody is offered there, and the user should hear
    // the cause first.
    const QVariant born = transfer.In().Base().Value("select BirthDate from Member where MemberInternalNo = :key", {{"key", transfer.Value("from")}});
    Refuse(born.isNull(), "From Member Birth Date is not entered. Can't transfer", "from");
    Refuse(!transfer.Has("to"), "To Member Name not  entered. Can't transfer", "to");
}
}

void TransferMember(Row member, Screens& screens)
{
    const QVariant from = member.Value("MemberInternalNo");
    const Entity form{.name = "MemberTransfer",
                      .caption = "Policy Transfer",
                      .check = Check,
                      .rules = {{{"from"},
                                 [](Row transfer) {
                                     // The former choice may not share the birth date of the new
                                     // "from", so it is cleared before the new names are
                                     // suggested.
                                     if (transfer.Woke("from")) transfer["to"] = QVariant();
                                     transfer.Suggest("to", SameBirthDate(transfer.In().Base(), transfer.Int("from")));
                                 }}},
                      .save =
                          [](Row transfer) {
                              ledger::spuPolicyProposalHolder(transfer.In().Base(), transfer.Int("from"), transfer.Int("to"),
                                                              transfer.Bit("deleteOld"));
                          },
                      .pages = {{"Main",
                                 {{"From Member", "from", nobody, Pick{.entity = "Member", .sql = people}, Wide},
                                  {"To Member", "to", nobody, Wide},
                                  {"Delete from Member after transfer", "deleteOld", Start{false}, Wide}}}}};
    screens.Fill(form, true, [from](EntityModule& module) { module.Set().Current()["from"] = from; });
}
