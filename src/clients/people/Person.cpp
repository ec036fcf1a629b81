/*
 * Holds what several forms share about people: the rule for the printed name, the choice of a
 * member for a policy, the warning before a member is deleted and the helpers for nominees. The
 * choice may open the member's own form on the way and turns the person down by throwing Declined.
 * The warning is built from the documents that refer to him.
 */
#include "clients/people/Person.h"
#include "core/LookUps.h"
#include "platform/entity/Declined.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Tr.h"

using namespace entity;

// The set is the prefix of the table in the form, such as "Member", so the rule wakes on
// "Member.Name" and "Member.Salutation".
Rule PrintedName(const QString& set)
{
    return {{set + ".Name", set + ".Salutation"}, [](Row person) {
                // Trimming removes the blank that an empty salutation would leave in front.
                // Without a name the value is null, so a salutation alone is never printed.
                const QVariant printed =
                    person.Has("Name") ? (person.Text("Salutation") + ' ' + WithoutNumber(person.Text("Name"))).trimmed() : QVariant();
                // A changed salutation replaces even a printed name that was typed. A changed name
                // goes through FillIn instead.
                if (person.Woke("Salutation") && person.Has("Name"))
                    person["PrintName"] = printed;
                else
                    FillIn(person, "PrintName", printed);
            }};
}

Pick Person(const QString& question, bool clientsOnly)
{
    return {"Member", question, peopleInUse, [clientsOnly](Row member, Screens& screens) {
                const int key = member.Int("MemberInternalNo");
                const QString name = member.Text("Name");
                // Answering no goes on without the date. Answering yes and then cancelling the
                // form, or leaving the date empty in it, declines the member. The date is looked
                // up again by key, since the row in hand was read before the edit.
                if (!member.Has("BirthDate") && ask->Yes("Birth date of " + name + " is not entered in Member record. Do you want to enter it ?") &&
                    !(screens.Edit("Member", key) && GetMemberBirthDate(key).isValid()))
                    throw Declined{};
                if (IsClient(key)) return;
                // He counts as converted only if the user agrees and the form reports success.
                // Otherwise he is still accepted, unless only clients are wanted.
                const bool converts = ask->Yes(name + " is not a client. Do You want to convert to client ?") && screens.Edit("Member", key);
                if (clientsOnly && !converts) throw Declined{};
            }};
}

QStringList DocumentsOf(Database& db, const QVariantList& members)
{
    static const std::vector<std::pair<const char*, QStringList>> documents{
        {"Appointment", {"Appointment"}},
        {"Presentation", {"Quotation", "QuotationDetailHolder"}},
        {"Keyman Presentation", {"KeymanQuotation"}},
        {"Group Presentation", {"GroupPresentationMember"}},
        {"Life Planner", {"PlannerMember"}},
        {"Quorvane", {"BestCombinationMember", "BestCombinationPlan", "Combination", "Children"}}};
    QStringList found;
    // The schema tells which columns refer to a member, and a table may have several. Once a
    // caption is found, the first test spares the remaining counts: a hit in Quotation means that
    // QuotationDetailHolder isn't queried. The captions are compared as translated, because that
    // is how they are stored in the result.
    for (const auto& [caption, tables] : documents)
        for (const auto& [table, named] : Schema::Get().ReferencesTo("Member"))
            if (!found.contains(Tr(caption)) && tables.contains(table->name) &&
                db.Int("select count(*) from " + table->name + " where " + named->name + " in (:members)", {{"members", members}}))
                found << Tr(caption);
    return found;
}

QString LostWithMember(Database& db, const QVariant& member, const QString& kind)
{
    const QStringList related = DocumentsOf(db, {member});
    // An empty text means that there is nothing to warn of.
    if (related.isEmpty()) return {};
    // Several may be deleted together.
    return Tr(related.join(", ") + ",\ndetails for this " + kind +
              " exists.\nContinuing deletion will delete all the related records also.\nDo you want to Continue deletion ?") +
           '\n' + GetMemberName(member.toInt());
}

Press OpenMemberNamed(const char* column)
{
    // The lambda keeps the pointer, not a copy of the text, so the column name must outlive the
    // button. A string literal does.
    return {[column](Row p, Screens& screens) { screens.Open("Member", MemberNamed(p.Text(column), p.Int("HolderInternalNo")).key); }};
}

// Tested for null, since 0 is a real age and needs an appointee, while an empty one doesn't. At
// exactly fullAge none is needed.
bool NeedsAppointee(Row row) { return !row.Value("AgeOfNominee").isNull() && row.Int("AgeOfNominee") < fullAge; }
