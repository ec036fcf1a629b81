/*
 * Keeps the record of a person consistent while it is edited and when it is checked.
 * CompleteMember adds the lines a record should have, the rules listed by MemberRules() follow
 * what the user enters, and CheckMember refuses what is lacking and settles the last values. The
 * rules share the same rows and wake each other: a birth date can set Married, which in turn
 * clears the wedding date and takes away the line of the spouse. Those that ask before removing
 * something throw Declined on a no, ahead of the removal.
 */
#include "clients/people/MemberRules.h"
#include "clients/Address.h"
#include "clients/people/Person.h"
#include "core/LookUps.h"
#include "ledger/Prospects.h"
#include "lines/Checks.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/Declined.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace {
// Also keeps the number within the two places that RelationChange gives it.
constexpr int mostRelatives = 99;    // of one kind

// Reckoned as of today, so the same birth date gives another answer once the person has come of
// age.
bool IsAdult(const QVariant& birthDate) { return GetAgeOnDate(false, birthDate.toDate(), Today()) >= fullAge; }
// A birth date of the record, or the assumed one of who came by an import with his age alone.
QVariant OrAssumed(Row member, const QVariant& birthDate) { return birthDate.isNull() ? member.Value("AssumedBirthDate") : birthDate; }

// Something was entered of this relative.
bool IsKnown(Row relative)
{
    // Relationship is left out, because the rules fill it in themselves. A line with nothing else
    // in it may go without a question.
    return std::ranges::any_of(std::array{"Age", "HealthStage", "DeathYear", "DeathAge", "IllnessDuration", "DeathCause"},
                               [&](const char* column) { return relative.Has(column); });
}

// Takes the first line that begins with either word, in capitals or not. An empty Row, which tests
// as false, means there is none.
Row SpouseIn(RecordSet& history)
{
    for (const Row& relative : history.Rows())
        if (const QString name = relative.Text("Relationship").toUpper(); name.startsWith("WIFE") || name.startsWith("HUSBAND")) return relative;
    return {};
}

// As many lines as there are brothers, sisters or children: "Brother 1", "Brother 2". Of those beyond the count, one that bears the name of the last
// line kept stays.
void RelationChange(RecordSet& history, const QString& word, int count)
{
    // Stands first, so that a wrong count leaves the lines as they are.
    Refuse(count < 0 || count > mostRelatives, "A number from 0 to 99 is needed here");
    int found = 0;
    QString last;
    std::vector<Row> beyond;
    for (const Row& relative : history.Rows()) {
        const QString name = relative.Text("Relationship");
        if (!name.startsWith(word, Qt::CaseInsensitive)) continue;
        // With a count of 2, "Brother 1" and "Brother 2" are kept and "Brother 3" goes to
        // `beyond`, while a second "Brother 2" equals `last` and stays. The lines are just
        // gathered here, since the user may still say no.
        if (++found > count && name != last)
            beyond.push_back(relative);
        else
            last = name;
    }
    if (std::ranges::any_of(beyond, IsKnown) &&
        !ask->MayLose("What is known of the health of the relatives beyond this number will be removed. Do you want to continue ?"))
        throw Declined{};
    // At most one of these two loops has work, as lines are beyond only when `found` exceeds the
    // count. With one brother on file and a count of 3, the second adds "Brother 2" and "Brother
    // 3". From 10 on the number fills both places: "Brother10".
    for (const Row& relative : beyond) history.Remove(relative);
    while (found < count) history.Add({{"Relationship", word + QString::number(++found).rightJustified(2)}});
}

// A line for the wife or husband of who is married.
void SyncSpouseHistory(Row member)
{
    RecordSet& history = member.Lines("FamilyHistory");
    const Row spouse = SpouseIn(history);
    // Anything but "M", an empty sex too, gives "Husband". The rule on Sex calls this again when
    // it is entered, and the word is put right.
    const QString name = member.Text("Sex") == "M" ? "Wife" : "Husband";
    // The line goes without a question here. Asking is up to FollowMarried and FollowBirthDate.
    if (!member.In("Client").Bit("Married")) {
        if (spouse) history.Remove(spouse);
    } else if (spouse) {
        // Only the word changes, so what is known of the spouse's health outlasts a corrected sex.
        spouse["Relationship"] = name;
    } else {
        history.Add({{"Relationship", name}});
    }
}

// A column known of the prospect replaces what the row holds, and the other columns stay as they
// are.
void TakeFromProspect(Row member)
{
    const ledger::KnownOfProspect known = ledger::GetKnownOfProspect(member.In().Base(), member.Int("MemberInternalNo"));
    const auto take = [](Row row, const Values& values) {
        for (const auto& [column, value] : values) row[column] = value;
    };
    take(member.In("Client"), known.client);
    take(member.In("Office"), known.office);
    take(member.In("Permanent"), known.permanent);
}

void FollowName(Row member)
{
    if (!member.Woke("Name") || !member.Has("Name")) return;
    // The name of a prospect: he becomes a client, or this is another person of that name.
    RecordSet prospects(member.In().Base(), "select MemberInternalNo, BirthDate from Member "
                                            "join ProspectiveClient on ProspectiveClientInternalNo = MemberInternalNo "
                                            "where Name = :name and MemberInternalNo <> :own "
                                            "and MemberInternalNo not in (select MemberInternalNo from Client) order by MemberInternalNo");
    // `own` leaves out the record on show. Otherwise a prospect who is just being made a client
    // would be found under his own name.
    prospects.Open({{"name", member.Value("Name")}, {"own", member.Int("MemberInternalNo")}});
    for (const Row& prospect : prospects.Rows()) {
        // Prospects of the same name are told apart by their birth dates, and asked about one
        // after the other until the user says yes.
        const bool isOneOfSeveral = prospects.Count() > 1 && prospect.Has("BirthDate");
        const QString who = member.Text("Name") + (isOneOfSeveral ? " (" + FormatDate(prospect.Date("BirthDate")) + ')' : QString());
        // The prospect's own record is opened instead. It is stored but has no Client row yet,
        // which is the case in which CompleteMember takes over his data.
        if (ask->YesOrNo(who + " is not a client. Do You want to convert to client ?")) return member.OpenOther(prospect.Value("MemberInternalNo"));
    }
}

void FollowBirthDate(Row member)
{
    // The actual birth date is still the one that was known until now.
    const QVariant before = member.Has("ActualBirthDate") ? member.Value("ActualBirthDate") : member.Before("BirthDate");
    // `before` has to be read ahead of this call, which may write the very column it is read from.
    FillIn(member, "ActualBirthDate", member.Value("BirthDate"));    // Some were born on another day than their papers say.
    if (!member.Woke("BirthDate")) return;
    const Row client = member.In("Client");
    if (!member.Has("BirthDate")) return;
    // For a child Married becomes No. If a child turns out to be an adult, it becomes empty, since
    // the No may have come from his age alone. An adult corrected to another adult age keeps his
    // answer.
    if (!IsAdult(member.Value("BirthDate"))) {
        const bool wouldLose = !client.IsNew() && (client.Bit("Married") || member.Amount("AnnualIncome") > 0);
        if (wouldLose &&
            !ask->MayLose(Tr("With this date of birth %1 is a child. The annual income, the wedding date and what is known of the health "
                             "of the spouse will be removed. Do you want to continue ?")
                              .arg(member.Text("Name"))))
            throw Declined{};
        // This wakes the rules on Married, which clear the wedding date and remove the line of the
        // spouse. The income stays on the form until CheckMember empties it.
        client["Married"] = false;
    } else if (!client.Bit("Married") && !IsAdult(OrAssumed(member, before)))    // A date that is corrected divorces nobody.
        client["Married"] = QVariant();
}

void FollowMarried(Row client)
{
    // An empty Married is no answer yet, so the wedding date stays until there is a No.
    if (!client.Woke("Married") || client.Value("Married").isNull() || client.Bit("Married")) return;
    const Row spouse = SpouseIn(client.Lines("FamilyHistory"));
    // When the new birth date made a child of him, FollowBirthDate has already dealt with the
    // question, and the user should not get it twice.
    const bool isAsked = client.In("Member").Woke("BirthDate");    // by the rule of the birth date
    if (!isAsked && (client.Has("WeddingAnniversary") || (spouse && IsKnown(spouse))) &&
        !ask->MayLose("The wedding date and what is known of the health of the spouse will be removed. Do you want to continue ?"))
        throw Declined{};
    // The line of the spouse is not touched here; SyncSpouseHistory removes it under its own rule
    // on Married.
    client["WeddingAnniversary"] = QVariant();
}

// One account is the usual one. When that is removed, the first of the others takes its place.
void FollowAccounts(Row bank)
{
    RecordSet& accounts = bank.In();
    // If the table was changed but not this line, another line was removed. Should no usual
    // account be left, the first gets the tick; there is a first, since `bank` itself is among the
    // accounts. If this line was changed and is ticked, the others lose their ticks, but not
    // before it has a bank name.
    if (!bank.Woke("ClientBankDetail")) {
        const bool isRemoved = bank.In("Member").Woke("ClientBankDetail");
        if (isRemoved && std::ranges::none_of(accounts.Rows(), [](Row one) { return one.Bit("IsDefault"); })) accounts.At(0)["IsDefault"] = true;
    } else if (bank.Bit("IsDefault") && bank.Has("BankName")) {
        for (const Row& other : accounts.Rows())
            if (other != bank) other["IsDefault"] = false;
    }
}

void CheckAmounts(Row member)
{
    // One rule serves all four boxes, so the others are checked again whichever of them was
    // changed.
    lines::CheckTypedAmounts(member, {"AnnualIncome"});
    lines::CheckTypedAmounts(member.In("Client"), {"Height", "Weight", "Teeth"});
}

// An age that is taken away is 0.
void FollowRelative(Row relative)
{
    for (const char* column : {"Age", "DeathYear", "DeathAge"}) relative[column] = relative.Int(column);
}
}

void CompleteMember(Row member)
{
    RecordSet& history = member.Lines("FamilyHistory");
    // Each is added only if not found, so completing a record twice gives no second father.
    for (const char* parent : {"Father", "Mother"})
        if (!history.Find({{"Relationship", parent}})) history.Add({{"Relationship", parent}});
    // Who is stored but has no Client row yet is a prospect becoming a client. His data must come
    // in before the spouse's line is settled, as that depends on Married, a column of Client.
    if (!member.IsNew() && member.In("Client").IsNew()) TakeFromProspect(member);
    SyncSpouseHistory(member);
}

std::vector<Rule> MemberRules()
{
    // Column and word differ for children: Client.Children counts the lines that begin with
    // "Child". Both are captured by value, since the rule is used after this call has ended.
    const auto counts = [](const QString& column, const QString& word) {
        return Rule{{"Client." + column}, [column, word](Row client) {
                        if (!client.Woke(column)) return;
                        // An empty box reads as 0 and takes away all lines of this kind. If the
                        // count is refused or the user says no, this throws, and the next line is
                        // not reached.
                        RelationChange(client.Lines("FamilyHistory"), word, client.Int(column));
                        client[column] = client.Int(column);    // an empty box means none
                    }};
    };
    // A rule with fields of Client alone, such as FollowMarried, works on the client row. One that
    // mixes both tables, such as CheckAmounts, gets the member row and goes through In("Client").
    // Sex and Married share SyncSpouseHistory, because one gives the word and the other decides
    // whether there is a line.
    return {{{"Name"}, FollowName},
            PrintedName("Member"),
            {{"BirthDate"}, FollowBirthDate},
            {{"AnnualIncome", "Client.Height", "Client.Weight", "Client.Teeth"}, CheckAmounts},
            {{"Client.AgeProof"}, OfferAgeProofs},
            {{"Client.Married"}, FollowMarried},
            {{"Sex", "Client.Married"},
             [](Row member) {
                 if (member.Woke("Sex") || member.Woke("Client.Married")) SyncSpouseHistory(member);
             }},
            counts("Brother", "Brother"),
            counts("Sister", "Sister"),
            counts("Children", "Child"),
            {{"FamilyHistory"}, FollowRelative},
            {{"ClientBankDetail"}, FollowAccounts},
            Pins("Office"),
            Pins("Permanent"),
            AsksOfMobile("Office.Cellular")};
}

void CheckMember(Row member)
{
    // A missing name has no message of its own; the error then points to Name instead of the print
    // name.
    Refuse(!member.Has("PrintName"), "Print Name cannot be blank", member.Has("Name") ? "PrintName" : "Name");
    Refuse(!member.Has("FamilyInternalNo"), "Family is compulsory", "FamilyInternalNo");
    for (const char* column : {"BirthDate", "ActualBirthDate"}) Refuse(member.Date(column) > Today(), "Invalid Birth Date", column);
    Refuse(!member.Has("Sex"), "Gender cannot be blank", "Sex");
    // A prospect does without.
    const QVariant born = OrAssumed(member, member.Value("BirthDate"));
    // An assumed date is enough to pass. The next line copies the entered date and not `born`, so
    // an assumed one is never recorded as the actual birth date.
    Refuse(born.isNull(), "Birth Date must have a value", "BirthDate");
    if (!member.Has("ActualBirthDate")) member["ActualBirthDate"] = member.Value("BirthDate");
    // Carries out what the question in FollowBirthDate announced, and also catches an income typed
    // in after the birth date.
    if (!IsAdult(born)) member["AnnualIncome"] = Money();
}
