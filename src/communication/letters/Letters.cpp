#include "communication/letters/Letter.h"
#include "core/People.h"
#include "reports/common/Criteria.h"

using namespace entity;

namespace letters {
namespace {
const QString ofAgencies = "select HolderInternalNo from PolicyProposal where AgencyInternalNo in (:agencies)";
// Clients whose family has no policy yet are of any agency. Prospects stand under the key 0, whether or not they have a family, and with them the
// clients of older books who have none. Nobody gets a letter who has died.
const Tree people{
    {"select f.FamilyInternalNo, " + familyInTree +
         " as Name from Family as f where f.FamilyInternalNo in (select FamilyInternalNo from Member where MemberInternalNo in (" + ofAgencies +
         ") or (MemberInternalNo in (select MemberInternalNo from Client) and FamilyInternalNo not in (select FamilyInternalNo from Member "
         "join PolicyProposal on HolderInternalNo = MemberInternalNo where FamilyInternalNo is not null))) "
         "union select 0, 'Prospective Clients' from Member where FamilyInternalNo is null "
         "or MemberInternalNo in " +
         currentProspects + " order by 2",
     "select MemberInternalNo, Name, Node from (select MemberInternalNo, Name, case when MemberInternalNo in " + currentProspects +
         " then 0 else coalesce(FamilyInternalNo, 0) end as Node from Member) as people where Node in (:parent) and MemberInternalNo not in " +
         peopleWhoDied + " order by Name, MemberInternalNo"}};
const Tree holders{
    {"select MemberInternalNo, Name from Member where MemberInternalNo in (" + ofAgencies + ") and MemberInternalNo not in " + peopleWhoDied +
         " order by Name",
     "select PolicyPropInternalNo, PolicyNo, HolderInternalNo from PolicyProposal where HolderInternalNo in (:parent) order by PolicyNo"}};

QVariantList AllShown(Row settings, const Tree& tree)
{
    QVariantList keys;
    for (const QString& level : tree.levels) keys = Db().Column(level, {{"agencies", Ticked(settings, "agencies")}, {"parent", keys}});
    return keys;
}

const QString unmarriedPeople = "(select m.MemberInternalNo from Member as m left join Client as c on c.MemberInternalNo = m.MemberInternalNo "
                                "left join ProspectiveClient as p on p.ProspectiveClientInternalNo = m.MemberInternalNo "
                                "where coalesce(c.Married, 0) = 0 and c.WeddingAnniversary is null and p.WeddingAnniversary is null)";

// A letter on a wedding day goes to none of the widowed. Who is not known to be married gets it only if he was ticked himself.
QVariantList ChosenKeys(Row settings, const Template& letter)
{
    const QString field = letter.isPolicyLetter ? "policies" : "members", person = letter.isPolicyLetter ? "HolderInternalNo" : "MemberInternalNo";
    const bool areAll = settings.Text(field) == everything;
    QVariantList keys = areAll ? AllShown(settings, letter.isPolicyLetter ? holders : people) : Ticked(settings, field);
    if (!letter.isForWeddings) return keys;
    const auto others = Db().Column<QSet<int>>(
        "select " + QString(letter.isPolicyLetter ? "PolicyPropInternalNo from PolicyProposal" : "MemberInternalNo from Member") + " where " +
        person + " in " + widowedPeople + (areAll ? " or " + person + " in " + unmarriedPeople : QString()));
    keys.removeIf([&](const QVariant& key) { return others.contains(key.toInt()); });
    return keys;
}

// The settings keep what was typed in a hidden grid. Each letter has its own: the keys of one are policies, those of another are people.
Blanks BlanksOf(Row settings)
{
    Blanks blanks;
    for (const Row& line : settings.Lines("blanks").Rows())
        if (line.Int("letter") == settings.Int("record")) blanks[line.Int("key")][line.Text("blank")] = line.Text("typed");
    return blanks;
}

void ChooseLetter(Row settings)
{
    if (!settings.Has("record")) return;
    const Template letter = Template::Stored(settings.Int("record"));
    settings["isPolicyLetter"] = letter.isPolicyLetter;
    settings["hasBlanks"] = !FillInNames(letter).isEmpty();
}

// A grid with a line for each policy or person chosen, and a column for each blank.
void FillInTheBlanks(Row settings, Screens& screens)
{
    const Template letter = Template::Stored(settings.Int("record"));
    const QStringList names = FillInNames(letter);
    Fields columns{{"", "Id", Hidden, Start{0}}, {"Policy No", "PolicyNo", letter.isPolicyLetter ? ReadOnly : Hidden}, {"Holder", "Name", ReadOnly}};
    const auto columnOf = [](int blank) { return "blank" + QString::number(blank); };
    QStringList filled{"Id", "PolicyNo", "Name"};
    for (int i = 0; i < names.size(); ++i) {
        filled << columnOf(i);
        columns.push_back({QString(names[i]).replace('|', ' '), columnOf(i)});
    }
    Blanks blanks = BlanksOf(settings);
    std::vector<QVariantList> lines;
    const auto data = OpenLetterData(letter, ChosenKeys(settings, letter));
    for (const Row& row : data->Rows()) {
        lines.push_back({row.Int("LetterKey"), letter.isPolicyLetter ? row.Value("PolicyNo") : QVariant(), row.Value("HolderName")});
        for (const QString& name : names) lines.back() << blanks.value(row.Int("LetterKey")).value(name.toLower());
    }
    const auto keep = [&](Row form) {
        for (const Row& line : form.Lines("lines").Rows())
            for (int i = 0; i < names.size(); ++i) blanks[line.Int("Id")][names[i].toLower()] = line.Text(columnOf(i));
        std::vector<QVariantList> kept;
        for (const Row& line : settings.Lines("blanks").Rows())
            if (line.Int("letter") != settings.Int("record"))
                kept.push_back({line.Value("letter"), line.Value("key"), line.Value("blank"), line.Value("typed")});
        for (auto of = blanks.cbegin(); of != blanks.cend(); ++of)
            for (auto blank = of->begin(); blank != of->end(); ++blank) kept.push_back({settings.Int("record"), of.key(), blank.key(), *blank});
        settings.Lines("blanks").Open();
        settings.Lines("blanks").Append({"letter", "key", "blank", "typed"}, kept);
    };
    screens.Fill({.name = "FillInTheBlanks",
                  .caption = "Fill in the blanks",
                  .newRow = [&](Row form) { form.Lines("lines").Append(filled, lines); },
                  .save = keep,
                  .button = "&OK",
                  .pages = {{"Main", {{"", "lines", Ticks, columns}}}}});
}
}

Entity Letters()
{
    const auto isPolicyLetter = [](Row settings) { return settings.Bit("isPolicyLetter"); };
    const auto merge = [](Row settings) {
        ChooseLetter(settings);
        const Template letter = Template::Stored(settings.Int("record"));
        return MergedLetters(letter, ChosenKeys(settings, letter), BlanksOf(settings));
    };
    return {.name = "Letters",
            .rules = {{{"record"}, ChooseLetter}},
            .pages = {{"Main",
                       {{"Letter :", "record", Pick{"Letter"}, Start{0}},
                        {"Fill in the blanks...", "", Press{FillInTheBlanks}, If{[](Row settings) { return settings.Bit("hasBlanks"); }, true}},
                        reports::Agencies(),
                        {"Select All", "policies", holders, Start{everything}, If{isPolicyLetter, true}},
                        {"Select All", "members", people, Start{everything}, If{std::not_fn(isPolicyLetter), true}},
                        {"", "isPolicyLetter", Hidden, Start{true}},
                        {"", "hasBlanks", Hidden, Start{false}},
                        {"", "blanks", Hidden, Fields{{"", "letter", Start{0}}, {"", "key", Start{0}}, {"", "blank"}, {"", "typed"}}}}}},
            .report = merge};
}

}
