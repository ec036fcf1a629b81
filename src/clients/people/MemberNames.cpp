/*
 * Turns the names of many people round at once, first name for last, in a dialog of its own.
 * Choosing an order lets PrepareSwap fill in proposals, which live in extra columns of the list;
 * the user edits them and ticks whom he wants changed. On saving, ApplySwap has CheckNewNames look
 * for clashes and ConfirmSwap ask the user, and then writes through a second record set in one
 * transaction. The search for clashes ignores upper and lower case.
 */
#include "clients/people/MemberTools.h"
#include "platform/entity/Screens.h"
#include "platform/entity/TickAll.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include <QRegularExpression>

using namespace entity;

namespace {
// Who has which name now.
QMultiHash<QString, int> NamesInUse(Database& db)
{
    // Several people may bear one name, and a plain hash would keep just the last of them. If that
    // were the member himself, IsTakenByAnother would miss the others.
    QMultiHash<QString, int> names;
    // Reads all members, also those without a family, whom the dialog does not list: their names
    // are taken too.
    QSqlQuery row = db.Run("select Name, MemberInternalNo from Member");
    while (row.next()) names.insert(row.value(0).toString().toCaseFolded(), row.value(1).toInt());
    return names;
}

// If "Asha Rao" belongs to member 5 alone, the name is free for 5 and taken for 8. If both bear
// it, it is taken for either.
bool IsTakenByAnother(const QMultiHash<QString, int>& names, const QString& name, int member)
{
    const QList<int> keys = names.values(name.toCaseFolded());
    return std::any_of(keys.begin(), keys.end(), [&](int key) { return key != member; });
}

// Builds the print name anew, over one typed before: "Mr" and "Rao Asha" give "Mr Rao Asha".
// Without a salutation the trim takes off the leading blank.
void Propose(Row member, const QString& name)
{
    member["NewName"] = name;
    member["NewPrintName"] = (member.Text("Salutation") + ' ' + WithoutNumber(name)).trimmed();
    member["Selected"] = true;
}

// Compares with the names in the database, not with the other proposals, so two lines may be
// offered the same name. CheckNewNames finds that on saving, when the user's own edits are in as
// well.
void PrepareSwap(RecordSet& members, bool lastWordIsSurname)
{
    static const QRegularExpression letter("[\\p{L}\\p{N}]");
    const QMultiHash<QString, int> inUse = NamesInUse(members.Base());
    for (const Row& member : members.Rows()) {
        const QString name = SwappedName(member.Text("Name"), lastWordIsSurname);
        // Such a line is passed over without a message and stays as it is.
        if (!name.contains(letter) || IsTakenByAnother(inUse, name, member.Int("MemberInternalNo"))) continue;
        Propose(member, name);
    }
}

// Stops at the first clash. A name is taken if another bears it now, even one who is ticked to
// lose it in the same save, so two people cannot exchange names in one go.
void CheckNewNames(RecordSet& members)
{
    const QMultiHash<QString, int> inUse = NamesInUse(members.Base());
    // Say "Rao Asha" and "Rao, Asha" would both become "Asha Rao". The first is entered with its
    // former name; the second finds a former name unlike its own and is a double. Two people who
    // are both "Rao Asha" now find the same one and pass.
    std::map<QString, QString> formerNames;    // By the new one.
    for (const Row& member : members.Rows()) {
        const QString name = member.Text("NewName"), former = member.Text("Name").toCaseFolded();
        if (!member.Bit("Selected") || name.toCaseFolded() == former) continue;    // He keeps his name.
        // Who had the same name before may have it after.
        const bool isDouble = name.isEmpty() || formerNames.emplace(name.toCaseFolded(), former).first->second != former;
        if (!isDouble && !IsTakenByAnother(inUse, name, member.Int("MemberInternalNo"))) continue;
        members.SetCurrent(members.IndexOf(member));    // the user goes on there
        throw DatabaseError{"New Name : " + name + (isDouble ? " has become duplicate" : " is already existing in the database."), "Member.NewName"};
    }
}

// All people of the book are listed, whoever was ticked in the register.
void ConfirmSwap(RecordSet& members)
{
    const std::vector<Row> rows = members.Rows();
    // Ticks alone would give too high a number, since a ticked line may keep both its names, as a
    // single word does when swapped.
    const auto count = std::ranges::count_if(rows, [](Row member) {
        return member.Bit("Selected") &&
               (member.Value("NewName") != member.Value("Name") || member.Value("NewPrintName") != member.Value("PrintName"));
    });
    Refuse(!count, "No name would change. Please tick the names to be changed");
    if (!ask->MayLose(QString("Do you really want to change %1 name(s)?").arg(count))) throw Abort{};
}

// The list on show keeps its old names, whatever is refused.
void ApplySwap(Row form)
{
    RecordSet& members = form.Lines("Member");
    // The check comes before the question, so that nobody confirms a change that is then refused
    // for a clash.
    CheckNewNames(members);
    ConfirmSwap(members);
    RecordSet stored(members.Base(), "select MemberInternalNo, Name, PrintName from Member", "Member");
    stored.Open();
    QHash<int, Row> byKey;
    for (const Row& member : stored.Rows()) byKey.insert(member.Int("MemberInternalNo"), member);
    for (const Row& member : members.Rows()) {
        // The key of a member deleted since the dialog was opened is not in the hash. That gives
        // an empty Row, and he is skipped.
        const Row renamed = byKey.value(member.Int("MemberInternalNo"));
        if (!renamed || !member.Bit("Selected")) continue;
        try {
            // The list still holds the names as they were read for the dialog. If the stored ones
            // differ by now, the proposal rests on an outdated name, and the whole save stops
            // before anything is written.
            Refuse(renamed.Value("Name") != member.Value("Name") || renamed.Value("PrintName") != member.Value("PrintName"),
                   "Another user has changed " + member.Text("Name") + " meanwhile. Please open the record again.", "Name");
            renamed["Name"] = member.Value("NewName");
            renamed["PrintName"] = member.Value("NewPrintName");
            stored.Post(renamed);
        } catch (const DatabaseError& error) {
            members.SetCurrent(members.IndexOf(member));
            // The error names a column of the stored record, but the user edits the proposal:
            // "PrintName" becomes "Member.NewPrintName".
            throw DatabaseError{error.message, "Member.New" + error.field};
        }
    }
    stored.Base().ApplyUpdatesInTransaction({&stored});
}
}

// "Vivera Zizevo Revev" gives "Revev Vivera Zizevo", and back again. The number of a namesake stays behind his name.
QString SwappedName(const QString& name, bool lastWordIsSurname)
{
    static const QRegularExpression separator("[ .,]");
    const QString bare = WithoutNumber(name);
    // The surname is taken to be one word. In "Vivera Zizevo Revev" the last separator is at 13,
    // in "Revev Vivera Zizevo" the first is at 5, and so "Vivera Zizevo" stays together both ways.
    const qsizetype at = lastWordIsSurname ? bare.lastIndexOf(separator) : bare.indexOf(separator);
    // A single word comes back whole. Otherwise the separator is dropped, so "Rao,Asha" gives
    // "Asha Rao", and the tail beyond `bare` is put back, which relies on WithoutNumber cutting at
    // the end only.
    return at < 0 ? name : (bare.mid(at + 1).trimmed() + ' ' + bare.left(at).trimmed()).trimmed() + name.mid(bare.size());
}

void SwapNames(Row, Screens& screens)
{
    screens.Fill({.name = "MemberSwapName",
                  .caption = "Reverse Last Name With First Name",
                  .tables = {{.name = "Member",
                              .where = "FamilyInternalNo is not null order by Name",
                              .extra = {{"NewName", Type::Text}, {"NewPrintName", Type::Text}, {"Selected", Type::Bit}}}},
                  .rules = {{{"Member.NewName"},    // who types a name wants it
                             [](Row member) {
                                 if (member.Woke("NewName")) Propose(member, member.Text("NewName"));
                             }},
                            {{"order"},
                             [](Row form) {
                                 // Choosing an order again writes its proposals over names typed
                                 // by hand.
                                 if (form.Woke("order")) PrepareSwap(form.Lines("Member"), form.Text("order") == "L");
                             }},
                            {{"all"},
                             [](Row form) {
                                 if (form.Woke("all")) TickAll(form, "all", form.Lines("Member").Rows(), "Selected");
                             }}},
                  .saved = [](Row) { ask->Say("Name changed Successfully"); },
                  .save = ApplySwap,
                  .pages = {{"",
                             {{"", "order", Codes{{"Treat Last Word As Last Name", "L"}, {"Tread First Word as First Name", "F"}}, Radio},
                              {"Select All", "all", Start{true}},
                              {"", "Member", Ticks,
                               Fields{{"Swap", "Selected"},
                                      {"Old Name", "Name", ReadOnly},
                                      {"New Name*", "NewName"},
                                      {"Old Print Name", "PrintName", ReadOnly},
                                      {"New Print Name*", "NewPrintName"}}},
                              {"*Press F2 to Edit Selected Name or Print Name", "", Wide}}}}});
}
