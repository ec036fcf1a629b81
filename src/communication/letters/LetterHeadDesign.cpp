/*
 * Edits letterheads whose look is a list of placed objects, stored as text in LetterHeadTemplate.
 * DesignOf reads that list, or the chosen style's if there is none, and puts the row's own texts
 * into it. ChangeObject is the way to alter one object: it takes the design from DesignOf, applies
 * the change and writes the whole design back through Keep. Choosing a style, hiding the logo and
 * the properties dialog all work on the row being edited in this manner, and the check before the
 * save writes the design a last time.
 */
#include "communication/letters/LetterHeadDesign.h"
#include "core/LetterHead.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/print/Look.h"
#include "reports/common/Address.h"

using namespace entity;
using reports::LetterHeadObjects, reports::LetterHeadObject;

namespace letters {
namespace {
// Names are compared without regard to case, since they come from stored templates, from database
// rows and from the constants here.
bool IsNamed(const LetterHeadObject& object, const QString& name) { return object.name.compare(name, Qt::CaseInsensitive) == 0; }

// For the styles that bring no template: Plain stands in the middle, any other has the name at the left and the address at the right.
LetterHeadObjects BuiltInStyle(const QString& name)
{
    const print::Look look;
    const print::Style large = look.roles.at(print::Role::LetterHeadName), small = look.roles.at(print::Role::LetterHeadObjects);
    const auto middle = Qt::AlignHCenter, right = Qt::AlignRight;
    // Places are left, top, width and height in mm, and a width of 0 reaches the right margin.
    // That is why centred texts start at 0 with the width 0: they are centred on the whole line.
    if (name == "Plain")
        return {{logoObject, {0, 0, 22, 16}},
                {"rplblName", {0, 0, 0, 7}, {}, middle, large},
                {"rplblSubHeading", {0, 7.5, 0, 4}, {}, middle, small},
                {"rpmleAddress1", {0, 12, 0, 4}, {}, middle, small},
                {"rpmleAddress2", {130, 12, 0, 4}, {}, right, small},
                {"ppLine1"}};
    // The parts stand side by side: the name ends at 94, the logo runs from 96 to 118, and the
    // address begins at 120 and goes to the right margin.
    return {{logoObject, {96, 0, 22, 16}},
            {"rplblName", {0, 0, 94, 7}, {}, Qt::AlignLeft, large},
            {"rplblSubHeading", {0, 7.5, 94, 4}, {}, Qt::AlignLeft, small},
            {"rpmleAddress1", {120, 1, 0, 4}, {}, right, small},
            {"rpmleAddress2", {0, 12, 94, 4}, {}, Qt::AlignLeft, small},
            {"ppLine1"}};
}

LetterHeadObjects LoadStyle(int style)
{
    // The left joins give a row even for a style without details, so its name and template are
    // found in any case. With several details both repeat in each row, and the current one is
    // enough.
    RecordSet found(Db(), "select s.Name, s.ReportTemplate, d.ComponentName, o.Sample from LetterHeadStyle s "
                          "left join LetterHeadStyleDetail d on d.LetterHeadStyleInternalNo = s.LetterHeadStyleInternalNo "
                          "left join LetterHeadStyleObject o on o.LetterHeadStyleObjectInternalNo = d.LetterHeadStyleObjectInternalNo "
                          "where s.LetterHeadStyleInternalNo = :style");
    found.Open({{"style", style}});
    LetterHeadObjects design = reports::ReadLetterHead(QString::fromUtf8(found.Current().Value("ReportTemplate").toByteArray()));
    if (design.empty()) design = BuiltInStyle(found.Current().Text("Name"));
    // Each detail row brings the sample picture for the object of its name. This comes after the
    // built-in style is chosen, so that style gets its pictures too.
    for (const Row& row : found.Rows())
        for (LetterHeadObject& object : design)
            if (IsNamed(object, row.Text("ComponentName"))) object.picture.loadFromData(row.Value("Sample").toByteArray());
    return design;
}

LetterHeadObjects WithLabels(LetterHeadObjects design, Row row)
{
    // These four texts come from the row's columns, whatever the template holds; an empty column
    // empties the text. Other objects keep what they have.
    for (LetterHeadObject& object : design)
        for (const auto& [name, column] :
             {std::pair{"rplblName", "Name"}, {"rplblSubHeading", "SubHeading"}, {"rpmleAddress1", "Address1"}, {"rpmleAddress2", "Address2"}})
            if (IsNamed(object, name)) object.text = row.Text(column).trimmed();
    return design;
}

void Keep(Row row, const LetterHeadObjects& design) { row["LetterHeadTemplate"] = reports::LetterHeadText(design).toUtf8(); }

LetterHeadObject ObjectOf(const LetterHeadObjects& design, const QString& name)
{
    const auto found = std::ranges::find_if(design, [&](const LetterHeadObject& object) { return IsNamed(object, name); });
    // An unknown name gives a default object rather than an error, so callers can read its fields
    // without a check.
    return found == design.end() ? LetterHeadObject() : *found;
}

// The user's own logo goes along into another style.
void ChooseStyle(Row row)
{
    // The rule can also run when the style was not what changed. Without this return, the user's
    // own design would then be replaced by the bare style.
    if (!row.Woke("LetterHeadStyleInternalNo")) return;
    // The logo has to be read before Keep overwrites the design that holds it.
    const LetterHeadObject logo = ObjectOf(DesignOf(row), logoObject);
    Keep(row, LoadStyle(row.Int("LetterHeadStyleInternalNo")));
    // Whether the logo is hidden is always carried over, its picture only if the new style brings
    // none of its own.
    ChangeObject(row, logoObject, [&](LetterHeadObject& object) {
        object.hidden = logo.hidden;
        if (object.picture.isNull()) object.picture = logo.picture;
    });
}

void FillFromAgency(Row row)
{
    // The first agency by key is used, leaving out the one called 'Others'.
    RecordSet agencies(Db(), "select AgencyName, " + reports::AddressColumns("a", "") +
                                 " from Agency g left join Address a on a.AddressInternalNo = g.AddressInternalNo "
                                 "where AgencyName <> 'Others' order by AgencyInternalNo limit 1");
    agencies.Open();
    const Row agency = agencies.Current();
    // Without an agency nothing is filled in, not even the sub-heading.
    if (!agency) return;
    if (!row.Has("Name")) row["Name"] = agency.Text("AgencyName").left(50);
    if (!row.Has("SubHeading")) row["SubHeading"] = "Personal Finance Consultant";
    // Empty parts are dropped before joining, so a missing line or telephone leaves no doubled
    // separator.
    const auto joined = [](QStringList parts, const QString& between) { return parts.removeAll(""), parts.join(between); };
    const QString city = agency.Text("City"), district = agency.Text("District");
    // A district that equals the city is left out: Pune, PUNE and 411001 give "Pune-411001", while
    // the district Satara gives "Pune, Satara-411001".
    const QString town = joined({joined({city, city.compare(district, Qt::CaseInsensitive) ? district : ""}, ", "), agency.Text("Zip")}, "-");
    // The cellular number is used only if Phone1 is empty; Phone2 is then not looked at.
    const QString phones = agency.Has("Phone1") ? joined({agency.Text("Phone1"), agency.Text("Phone2")}, "/") : agency.Text("Cellular");
    if (!row.Has("Address1")) row["Address1"] = joined({agency.Text("Add1"), agency.Text("Add2"), agency.Text("Add3"), town, phones}, "\n");
}

void HideLogo(Row row)
{
    // The rule works in two directions. If the user changed the box, the design follows it; on any
    // other run the box is set from the design, for instance after a new style was chosen.
    if (row.Woke("HideLogo")) return ChangeObject(row, logoObject, [&](LetterHeadObject& logo) { logo.hidden = row.Bit("HideLogo"); });
    row["HideLogo"] = ObjectOf(DesignOf(row), logoObject).hidden;
}
}

LetterHeadObjects DesignOf(Row row)
{
    // A stored design wins over the style. The style is read from the database on each call as
    // long as the row has no design of its own.
    const LetterHeadObjects own = reports::ReadLetterHead(QString::fromUtf8(row.Value("LetterHeadTemplate").toByteArray()));
    return WithLabels(own.empty() ? LoadStyle(row.Int("LetterHeadStyleInternalNo")) : own, row);
}

void ChangeObject(Row row, const QString& name, const std::function<void(LetterHeadObject&)>& change)
{
    // The whole design is written back, not just the object. The first change to a letterhead that
    // still relied on its style therefore gives it a full copy, and later changes to the style no
    // longer reach it.
    LetterHeadObjects design = DesignOf(row);
    for (LetterHeadObject& object : design)
        if (IsNamed(object, name)) change(object);
    // The design holds what was typed until now. If it were entered anew after a correction, it would bring that back.
    row.In().Quietly([&] { Keep(row, design); });
}

Entity LetterHeadCustomisation()
{
    Entity entity = LetterHead();
    // The box has no column of its own to be saved in; its state lives in the logo's hidden flag
    // inside the design.
    entity.tables[0].extra = {{"HideLogo", Type::Bit}};
    // The capture copies the existing handler before the assignment replaces it, so what
    // LetterHead sets up for a new row still runs, and runs first.
    entity.newRow = [start = entity.newRow](Row row) {
        start(row);
        // The default style comes first; without one, the order by the first column picks the
        // lowest key.
        row["LetterHeadStyleInternalNo"] = Db().Value("select LetterHeadStyleInternalNo from LetterHeadStyle order by IsDefault desc, 1 limit 1");
        FillFromAgency(row);
    };
    // The letterhead of a new database has no name; reports print the agency's in its place.
    entity.complete = [](Row row) {
        if (!row.Has("Name")) FillFromAgency(row);
    };
    entity.check = [](Row row) {
        Refuse(!row.Has("LetterHeadName"), "Letter Head Name must have a value", "LetterHeadName");
        // Writes the texts as last typed into the template, and gives a letterhead that had only a
        // style a design of its own.
        Keep(row, DesignOf(row));
    };
    entity.rules = {{{"LetterHeadStyleInternalNo"}, ChooseStyle}, {{"HideLogo"}, HideLogo}};
    entity.remove = RemoveAsked(
        [](Database&, const QVariant&) -> QString {
            // The warning is for the last letterhead; with more than one the text is empty.
            return GetLetterHeadCount() > 1 ? "" : "This is the only letterhead. Without it, no report can be made. Do you want to delete it?";
        },
        ledger::Delete{"LetterHead"});
    entity.pages = {{"Main",
                     {{"Letter Head Name :", "LetterHeadName", OwnName},
                      {"Style :", "LetterHeadStyleInternalNo", Translated,
                       Pick{.sql = "select LetterHeadStyleInternalNo, Name from LetterHeadStyle order by Name"}},
                      {"Name :", "Name"},
                      {"Sub-Heading :", "SubHeading"},
                      {"Address 1 :", "Address1", Memo},
                      {"Address 2 :", "Address2", Memo},
                      {"2nd Page Prefix :", "Prefix"},
                      {"Suffix :", "Suffix"},
                      {"Set this as my default letterhead", "IsDefault"},
                      {"Hide Logo", "HideLogo"}}}};
    entity.list = {.caption = "Letterhead Customization Register",
                   .sql = "select LetterHeadInternalNo, LetterHeadName, Name, SubHeading, IsDefault from LetterHead order by LetterHeadName",
                   .columns = {{"Letterhead Name", "LetterHeadName"}, {"Name", "Name"}, {"Sub Heading", "SubHeading"}, {"Default", "IsDefault"}},
                   .question = "Do you Really want to delete this record"};
    return entity;
}

// Each change in this dialog is applied to the letterhead's row at once by the rule, so there is
// nothing left to do in save. The row must therefore stay valid while the dialog is open.
Entity ObjectProperties(Row row, const QString& name)
{
    // A snapshot from the opening of the dialog. It gives the fields their start values and keeps
    // the picture to go back to.
    const LetterHeadObject object = ObjectOf(DesignOf(row), name);
    Codes samples;
    // Offers the samples that belong to this style and this object and have a picture; the value
    // behind each name is the key that apply loads it by.
    QSqlQuery found = Db().Run("select o.Name, o.LetterHeadStyleObjectInternalNo from LetterHeadStyleObject o "
                               "join LetterHeadStyleObjectSample s on s.LetterHeadStyleObjectInternalNo = o.LetterHeadStyleObjectInternalNo "
                               "join LetterHeadStyleDetail d on d.LetterHeadStyleDetailInternalNo = s.LetterHeadStyleDetailInternalNo "
                               "where s.LetterHeadStyleInternalNo = :style and d.ComponentName = :name and o.Sample is not null order by o.Name",
                               {{"style", row.Int("LetterHeadStyleInternalNo")}, {"name", name}});
    while (found.next()) samples.push_back({found.value(0).toString(), found.value(1).toInt()});
    const auto apply = [=](Row form) {
        const auto mm = [&](const char* field) {
            // Both bounds are allowed: 0 and 180 pass, -0.1 and 180.1 are refused at the field
            // concerned.
            Refuse(form.Amount(field) < 0 || form.Amount(field) > 180, "Please enter a number from 0 to 180", field);
            return form.Amount(field).ToDouble();
        };
        // The lengths are checked inside the change, before ChangeObject writes anything. If one
        // is refused, the design in the row stays as it was, even if the others were valid.
        ChangeObject(row, name, [&](LetterHeadObject& changed) {
            changed.place = {mm("left"), mm("top"), mm("width"), mm("height")};
            changed.align = Qt::Alignment(form.Int("align"));
            // The picture is touched only if the sample was what changed, so a new length leaves
            // it alone.
            if (!form.Woke("sample")) return;
            // Going back to the first picture makes clearing the choice undo a sample picked
            // earlier; only a chosen sample then replaces it.
            changed.picture = object.picture;
            if (!form.Has("sample")) return;
            const QString sql = "select Sample from LetterHeadStyleObject where LetterHeadStyleObjectInternalNo = :key";
            changed.picture.loadFromData(Db().Value(sql, {{"key", form.Int("sample")}}).toByteArray());
        });
    };
    const auto length = [](const char* caption, const char* field, double mm) {
        return Field{caption, field, Start{QVariant::fromValue(Money(mm))}, Format{"0.0"}};
    };
    const Codes sides{
        {"Left", int(Qt::AlignLeft)}, {"Right", int(Qt::AlignRight)}, {"Center", int(Qt::AlignHCenter)}, {"Justify", int(Qt::AlignJustify)}};
    // A null of type int lets the sample field start empty; a 0 would count as a value.
    const QVariant noKey(QMetaType::fromType<int>());
    // The sample field depends on whether any were found. That is settled once, when the dialog is
    // built, and captured as a plain bool.
    Fields fields{length("Left :", "left", object.place.left()),
                  length("Top :", "top", object.place.top()),
                  length("Width :", "width", object.place.width()),
                  length("Height :", "height", object.place.height()),
                  {"TextAlign : ", "align", sides, Start{int(object.align)}},
                  {"Sample Images :", "sample", samples, Start{noKey}, If{[any = !samples.empty()](Row) { return any; }, true}},
                  {"Lengths are in mm. With the width 0 it reaches the right margin.", "", Wide}};
    return {.name = "LetterHeadCustom",
            .caption = "Letter Head Customisation",
            .rules = {{{"left", "top", "width", "height", "align", "sample"}, apply}},
            .save = [](Row) {},
            .button = "&OK",
            .pages = {{"Main", fields}}};
}

}
