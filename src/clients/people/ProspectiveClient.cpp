/*
 * Defines the form and the register of prospects, whose data is spread over the member, his
 * address and the prospect record. Rules keep the printed name, the birth date and the age in step
 * while the user types, and the check runs before saving. The age is worked out from a known or an
 * assumed birth date, both when a stored record is opened and in the register's query. Deleting
 * asks first if documents would go with the person.
 */
#include "clients/Address.h"
#include "clients/Masters.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "platform/data/Dates.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using namespace entity;

namespace {
// The limit itself is accepted: 120 passes and 121 is refused.
constexpr int oldest = 120;

// A prospect may be a client's namesake, or the client himself.
void CheckName(Row member)
{
    // Asks only about a name that the user has just entered and that differs from the stored one.
    // Opening or saving an old record raises no question.
    if (!member.Woke("Name") || !member.Has("Name") || !member.Changed("Name")) return;
    // The join counts clients only, so another prospect of the same name doesn't lead to this
    // question.
    const bool isClient =
        member.In().Base().Int("select count(*) from Member join Client on Client.MemberInternalNo = Member.MemberInternalNo where Name = :name",
                               {{"name", member.Value("Name")}});
    if (isClient && !ask->Yes(member.Text("Name") + " is a family member already. Do you want to enter another one of this name?")) throw Abort{};
}

// Overwrites the age with the one that follows from the dates. The real birth date goes before the
// assumed one, and with neither the age becomes empty.
void ShowAge(Row member)
{
    const QDate born = member.Date(member.Has("BirthDate") ? "BirthDate" : "AssumedBirthDate");
    member["Age"] = born.isValid() ? QVariant(GetAgeOnDate(false, born, Today())) : QVariant();
}

// Who is known by his age alone has an assumed birth date, by the day on which the age was entered.
void FollowAge(Row member)
{
    // Kept before ShowAge replaces it, since the typed age is compared with the computed one
    // below.
    const QVariant age = member.Value("Age");
    // The birth date is tested first, so it wins if both fields have changed. It makes the assumed
    // date needless.
    if (member.Woke("BirthDate")) {
        member["AssumedBirthDate"] = QVariant();
    } else if (member.Woke("Age")) {
        // Refused before any date is touched, so a wrong age leaves the dates as they were.
        Refuse(member.Int("Age") < 0 || member.Int("Age") > oldest, "Invalid Age", "Age");
        // Puts the age that the present dates give into the field, to see whether the typed one
        // says anything new.
        ShowAge(member);
        if (age.isNull()) {
            // An emptied age removes the assumed date only. If there is a real birth date, the
            // ShowAge at the end brings the age back.
            member["AssumedBirthDate"] = QVariant();
        } else if (member.Value("Age") != age) {
            // The typed age contradicts the dates, so the real birth date has to go; otherwise
            // ShowAge would prefer it and undo the entry. If the dates give 40 and 41 is typed,
            // the assumed date becomes today 41 years ago. Typing 40 again changes nothing and
            // keeps the real date.
            member["BirthDate"] = QVariant();
            member["AssumedBirthDate"] = Today().addYears(-age.toInt());
        }
    } else {
        return;
    }
    ShowAge(member);
    // Copies the real date only, so it is empty for a person who is known by his age.
    member["ActualBirthDate"] = member.Value("BirthDate");
}

void Check(Row prospect)
{
    const Row member = prospect.In("Member");
    // The printed name follows from the name, so the cursor goes to the name if that is what is
    // missing.
    Refuse(!member.Has("PrintName"), "Print Name cannot be blank", member.Has("Name") ? "PrintName" : "Name");
    // The age is tested for null, because 0 is a valid age for an infant.
    Refuse(!member.Has("BirthDate") && member.Value("Age").isNull(), "Either Birth Date or Age is compulsory", "BirthDate");
    // A missing date passes here, since an invalid QDate sorts before every valid one. It was
    // dealt with in the line above.
    Refuse(member.Date("BirthDate") > Today(), "Invalid Birth Date", "BirthDate");
    Refuse(!member.Has("Sex"), "Sex cannot be blank", "Sex");
}

}

Entity ProspectiveClient()
{
    // An SQL expression for the date from which the register counts the age. The query subtracts
    // the years, then moves today back by that many and takes one off if this falls before the
    // birth date. Born in June 1984 and listed in March 2024: 2024 - 1984 is 40, March 1984 is
    // before June 1984, so the age is 39.
    const QString born = BirthDateForAges("Member");
    // The register counts the age at each query, so it doesn't depend on the age in the record.
    // The names offered in the form are those of prospects only.
    return {.name = "ProspectiveClient",
            .caption = "Prospective Client",
            .tables = {{"Member"}, {"Address", {}, ByAll}, {"ProspectiveClient"}},
            .check = Check,
            .complete =
                [](Row prospect) {
                    // A new record has no dates yet from which an age could follow.
                    if (!prospect.IsNew()) ShowAge(prospect.In("Member"));    // He has grown older since he was saved.
                },
            .rules = {{{"Member.Name"}, CheckName},
                      PrintedName("Member"),
                      {{"Member.BirthDate", "Member.Age"}, FollowAge},
                      Pins("Address"),
                      AsksOfMobile("Cellular")},
            .remove = RemoveAsked(
                [](Database& db, const QVariant& key) {
                    // A client loses nothing but the record that he had as a prospect.
                    return IsClient(key.toInt()) ? QString() : LostWithMember(db, key, "Prospective Client");
                },
                ledger::spdProspectiveClient),
            .pages = {{"General",
                       {{"Name :", "Member.Name", OwnName, Namesakes, Words,
                         Names{PeopleWho("m.MemberInternalNo in (select ProspectiveClientInternalNo from ProspectiveClient)")}},
                        {"Sex :", "Member.Sex", codes::sexes, Required},
                        {"Salutation :", "Member.Salutation", Recalls},
                        {"Print Name :", "Member.PrintName"},
                        {"Birth Date :", "Member.BirthDate"},
                        {"Age :", "Member.Age"},
                        {"", ""},
                        {"Cellular :", "Cellular"},
                        {"e-mail :", "Email"},
                        {"Phone :", "Address.Phone1"},
                        {"Wedding Date :", "WeddingAnniversary"},
                        PostalFields("Address")}}},
            .list = {.caption = "Prospective Client Register",
                     .all = "Prospective Clients",
                     .sql = "select ProspectiveClientInternalNo, Member.Name, Sex, BirthDate, AnnualIncome, "
                            "YearOf(:today) - YearOf(" +
                            born + ") - case when AddMonths(:today, 12 * (YearOf(" + born + ") - YearOf(:today))) < " + born +
                            " then 1 else 0 end as Age, "
                            "Family.Name as FamilyName, Add1, Add2, Add3, City, Zip, Phone1, p.Cellular, p.Pager, p.Email from ProspectiveClient p "
                            "join Member on Member.MemberInternalNo = ProspectiveClientInternalNo "
                            "left join Address on Address.AddressInternalNo = p.AddressInternalNo "
                            "left join Family on Family.FamilyInternalNo = Member.FamilyInternalNo "
                            "where Member.Name like :sprmName order by Member.Name, ProspectiveClientInternalNo",
                     .columns = {{"Name", "Name"},
                                 {"Sex", "Sex", codes::sexes},
                                 {"Birth Date", "BirthDate"},
                                 {"Age", "Age"},
                                 {"Annual Income", "AnnualIncome"},
                                 {"Family Name", "FamilyName"},
                                 {"Address1", "Add1"},
                                 {"Address2", "Add2"},
                                 {"Address3", "Add3"},
                                 {"City", "City"},
                                 {"Zip", "Zip"},
                                 {"Phone1", "Phone1"},
                                 {"Cellular", "Cellular"},
                                 {"Pager", "Pager"},
                                 {"email", "Email"}}}};
}
