#include "import/ui/Details.h"
#include "core/Codes.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"

using namespace entity;

namespace importing {
namespace {
const If isNew{[](Row fields) { return !fields.Bit("IsStored"); }};
const Field storedMark{"", "IsStored", Start{false}, Hidden};

const std::tuple<const char*, const char*, QString Address::*> addressFields[] = {
    {"Address 1 :", "Add1", &Address::Add1}, {"Address 2 :", "Add2", &Address::Add2},        {"Address 3 :", "Add3", &Address::Add3},
    {"City :", "City", &Address::City},      {"District :", "District", &Address::District}, {"State :", "State", &Address::State},
    {"Pin :", "Zip", &Address::Zip}};

Fields AroundAddress(Fields before, const Fields& after)
{
    for (const auto& [caption, column, member] : addressFields) before.push_back({caption, column, Words, isNew});
    before.insert(before.end(), after.begin(), after.end());
    before.push_back(storedMark);
    return before;
}

void ShowAddress(Row fields, const Address& address)
{
    for (const auto& [caption, column, member] : addressFields) fields[column] = address.*member;
}

void TakeAddress(Row fields, Address& address)
{
    for (const auto& [caption, column, member] : addressFields) address.*member = fields.Text(column);
}

// A list's codes are the places of its rows plus 1, since 0 means nothing.
const QString& TextOf(const WorkFamily& family) { return family.Shown(); }
const QString& TextOf(const WorkMember& member) { return member.Name; }
template<class T> Codes Choices(const std::vector<T>& rows, const std::function<bool(const T&)>& offered)
{
    Codes codes;
    for (const T& row : rows)
        if (!row.dropped && offered(row)) codes.emplace_back(TextOf(row), int(&row - rows.data()) + 1);
    std::ranges::sort(codes, {}, &Codes::value_type::first);
    return codes;
}
QVariant CodeOf(int row) { return row == none ? QVariant() : QVariant(row + 1); }

// Families that aren't in the tree stand in the same list, with codes below 0.
Codes FamilyChoices(const WorkBook& book, const WorkMember& member)
{
    Codes codes = Choices<WorkFamily>(book.families, [&](auto& f) { return f.Checked || &f == &book.families[member.family]; });
    for (const WorkFamily& family : book.otherFamilies) codes.emplace_back(TextOf(family), -int(&family - book.otherFamilies.data()) - 1);
    std::ranges::sort(codes, {}, &Codes::value_type::first);
    return codes;
}

int ChosenRow(Row fields, const QString& field)
{
    Refuse(!fields.Has(field), "Please choose a name from the list", field);
    return fields.Int(field) - 1;
}
}

Details::Details(Screens& screens, WorkBook& book, const Moved& moved) : book(book), moved(moved)
{
    const Unlisted ofOtherFamily{[](Row, const QString&) { return QString("Only a grown-up of the same family can be the proposer"); }};
    panels[WorkBook::Family] = new Panel(screens,
                                         AroundAddress({{"Name :", "Name", ReadOnly}, {"Salutation :", "Salutation", Words, isNew}},
                                                       {{"Contact Person :", "ContactPerson", Words, isNew}}),
                                         [this](Row fields, const QString&) { ChangeFamily(fields); });
    panels[WorkBook::Member] = new Panel(screens,
                                         AroundAddress({{"Name :", "Name", ReadOnly},
                                                        {"Birth Date :", "BirthDate", ReadOnly},
                                                        {"Actual Birth Date :", "ActualBirthDate", ReadOnly},
                                                        {"Family Name :", "Family", Start{0}},
                                                        {"Sex :", "Sex", codes::sexes, isNew},
                                                        {"Salutation :", "Salutation", Words, isNew},
                                                        {"Print Name :", "PrintName", Words, isNew}},
                                                       {}),
                                         [this](Row fields, const QString& field) { ChangeMember(fields, field); });
    panels[WorkBook::Policy] = new Panel(screens,
                                         {{"Policy No :", "PolicyNo", ReadOnly},
                                          {"D.O.C. :", "DOC", ReadOnly},
                                          {"Plan :", "Plan", ReadOnly},
                                          {"S A :", "SA", ReadOnly},
                                          {"Term :", "Term", ReadOnly},
                                          {"Premium :", "Premium", ReadOnly},
                                          {"PPT :", "PPT", ReadOnly},
                                          {"F. U. P. :", "FUP", ReadOnly},
                                          {"Live Assured :", "Holder", Start{0}},
                                          {"Proposer :", "Proposer", Start{0}, ofOtherFamily},
                                          {"Mode :", "Mode", codes::modes},
                                          {"Nominee :", "Nominee", Words}},
                                         [this](Row fields, const QString& field) { ChangePolicy(fields, field); });
    for (const char* caption : {"Family", "Member", "Policy"}) addTab(panels[count()], Tr(caption));
}

void Details::Show(WorkBook::Level level, int shown)
{
    row = shown;
    panels[level]->Fill([&](Row fields) {
        level == WorkBook::Family ? ShowFamily(fields) : level == WorkBook::Member ? ShowMember(fields) : ShowPolicy(fields);
    });
    setTabVisible(level, true);
    setCurrentIndex(level);
    for (int tab = 0; tab < count(); ++tab) setTabVisible(tab, tab == level);
}

void Details::ShowFamily(Row fields) const
{
    const WorkFamily& family = book.families[row];
    fields["IsStored"] = family.stored != 0;
    fields["Name"] = family.Name;
    fields["Salutation"] = family.Salutation;
    fields["ContactPerson"] = family.ContactPerson;
    ShowAddress(fields, family.address);
}

void Details::ChangeFamily(Row fields)
{
    CheckLengths(fields, {"Family", "Address"});
    WorkFamily& family = book.families[row];
    family.Salutation = fields.Text("Salutation");
    family.ContactPerson = fields.Text("ContactPerson");
    TakeAddress(fields, family.address);
}

void Details::ShowMember(Row fields) const
{
    const WorkMember& member = book.members[row];
    fields.Suggest("Family", FamilyChoices(book, member));
    fields["IsStored"] = member.stored != 0;
    fields["Name"] = member.Name;
    for (const char* date : {"BirthDate", "ActualBirthDate"}) fields[date] = FormatDate(member.BirthDate);
    fields["Family"] = CodeOf(member.family);
    fields["Sex"] = member.Sex;
    fields["Salutation"] = member.Salutation;
    fields["PrintName"] = member.PrintName;
    ShowAddress(fields, member.address);
}

void Details::ChangeMember(Row fields, const QString& field)
{
    if (field == "Family") return Move(fields, field);
    Refuse(field == "PrintName" && !fields.Has(field), "Print Name must have a value", field);
    Refuse(field == "Sex" && !fields.Has(field), "Sex must have a value", field);
    CheckLengths(fields, {"Member", "Address"});
    WorkMember& member = book.members[row];
    if (field == "Salutation") {
        book.ChangeSalutation(row, fields.Text(field));
        fields["PrintName"] = member.PrintName;
        return;
    }
    member.Sex = fields.Text("Sex");
    member.PrintName = fields.Text("PrintName");
    TakeAddress(fields, member.address);
}

void Details::ShowPolicy(Row fields) const
{
    const WorkPolicy& policy = book.policies[row];
    const TPolicyRecord& record = policy.record;
    fields.Suggest("Holder", Choices<WorkMember>(book.members, [](auto&) { return true; }));
    fields.Suggest("Proposer", Choices<WorkMember>(book.members, [&](const WorkMember& member) {
                       const QDate born = member.BirthDate.isValid() ? member.BirthDate : member.AssumedBirthDate;
                       const bool isAdult = !born.isValid() || GetAgeOnDate(false, born, Today()) >= fullAge;
                       return (isAdult && member.family == book.members[policy.holder].family) || &member - book.members.data() == policy.proposer;
                   }));
    fields["PolicyNo"] = record.policyNo;
    fields["DOC"] = FormatDate(record.DOC);
    fields["Plan"] = record.plan.PlanNo;
    fields["Term"] = QString::number(record.term);
    fields["PPT"] = QString::number(record.payingTerm);
    fields["SA"] = FormatAmount("#,0", record.sumAssured);
    fields["Premium"] = FormatAmount({}, record.premium);
    fields["FUP"] = FormatDate(record.FUP);
    fields["Holder"] = CodeOf(policy.holder);
    fields["Proposer"] = CodeOf(policy.proposer);
    fields["Mode"] = record.mode;
    fields["Nominee"] = record.nominee;
}

void Details::ChangePolicy(Row fields, const QString& field)
{
    if (field == "Holder" || field == "Proposer") return Move(fields, field);
    Refuse(!fields.Has("Mode"), "Mode must have a value", "Mode");
    CheckLengths(fields, {"PolicyProposal"});
    TPolicyRecord& record = book.policies[row].record;
    if (field == "Mode") ChangeMode(record, fields.Text("Mode"));
    record.nominee = fields.Text("Nominee");
    fields["Term"] = QString::number(record.term);
    fields["PPT"] = QString::number(record.payingTerm);
}

// A row that can't be moved stays where it is, and its field shows that again.
void Details::Move(Row fields, const QString& field)
{
    const bool isMoved = Try([&] {
        const int chosen = ChosenRow(fields, field);
        if (field == "Family") book.MoveMember(row, chosen < 0 ? book.TakeOtherFamily(-chosen - 2) : chosen);
        if (field == "Holder") book.ChangeHolder(row, chosen);
        if (field == "Proposer") book.ChangeProposer(row, chosen);
    });
    moved(isMoved && field != "Holder");
    if (!isMoved) throw Abort{};
}

}
