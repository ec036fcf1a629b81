#pragma once
#include "platform/data/RecordSet.h"
#include <QColor>
#include <optional>
#include <set>

// A field is a caption, a column and whatever is special about it, in any order:
//
//     {"City :", "Address.City", Recalls, Words}      {"Premium :", "Premium", ReadOnly, Format{"#,0"}}
//
// The same field can stand on a page of a dialog, in a grid and in the settings of a report. Files with declarations say
// `using namespace entity;` for the short words below.

class EntityModule;
class Screens;

namespace entity {

enum Trait {
    OwnName,         // The field is the record's name: typing the name of a stored record opens that record.
    Namesakes,       // Several records may bear this own name, so whoever types a stored one is asked which he means.
    Recalls,         // Free text; the box offers what other records hold in this column.
    Words,           // Each word gets a capital.
    Translated,      // Its texts are the program's own and stored in English; they show in the language.
    AsTyped,         // What is offered are names that the user has typed: they show as they are in every language.
    Secret,          // A password: it shows as dots.
    Memo,            // A text of several lines.
    Radio,           // The codes stand side by side, not in a drop-down list.
    Ticks,           // Several codes can be ticked; in a list, this is the column of tick boxes.
    Required,        // The empty box says that it must be filled. Columns that the dictionary requires say so by themselves.
    ReadOnly,        // The user can't change it.
    Hidden,          // It doesn't show; in a list the user can bring the column back.
    Wide,            // It takes the whole line of the page.
    Link,            // A click on the caption opens the chosen record.
    Picture,         // The column holds a picture.
    FixedOptions,    // The inner fields are a tree of options; OptionTree (Options.h) makes it.
    Count,           // The foot of a list counts the rows.
    Sum,             // The foot of a list adds the column up.
    GroupCount,      // The foot of each group counts its rows.
    GroupSum         // The foot of each group adds the column up.
};

// The user chooses a record of another entity by its name.
struct Pick {
    QString entity;
    // If it is given, an unknown name is offered for creation: question + name + " does not exist. Do You want to create ?"
    QString question{};
    // Gives the key, the name and, to tell people apart, a date. Without it the entity's own names are offered.
    QString sql{};
    std::function<void(Row, Screens&)> chosen{};
    // Fills the record that is being created from the row in edit.
    std::function<void(Row, EntityModule& created)> begin{};
};
// A tree of tick boxes; the field's value is the list of ticked keys (see Ticked).
struct Tree {
    std::vector<QString> levels;    // One query for each level, giving key, text and the key above; :parent is a list of keys of the level above.
    QString unticked{};
};
// A button in the box or in the cell.
struct Press {
    std::function<void(Row, Screens&)> run;
};
// Runs when the user has entered a value and its rules are done. It may open a dialog that asks for more.
struct Then {
    std::function<void(Row, Screens&)> run;
};
// Explains why a typed text is not among the choices. An empty answer gives the usual message.
struct Unlisted {
    std::function<QString(Row, const QString& typed)> why;
};
// The field is enabled only while this holds. Use `hide` only where another field takes its place.
struct If {
    std::function<bool(Row)> holds;
    bool hide = false;
};
// The colour of the value in a list.
struct Colour {
    std::function<QColor(Row)> of;
    bool strong = false;    // Semibold as well, so that colour is not the only sign.
};
// A condition that limits the names which a box offers.
struct Where {
    QString sql;
};
// A query that gives all the names which a box offers, with the columns of Pick::sql.
struct Names {
    QString sql;
};
// The first value of a setting, which gives it its type, or of a document's date where that isn't today.
struct Start {
    QVariant value;
};
// A setting that the user's settings keep under this name from one opening to the next. Start gives its type and its first value.
struct Kept {
    QString name;
};
// The column of the query that orders a list in place of this one, whose texts can't, such as "APR 2026".
struct OrderedBy {
    QString column;
};
// The dots that a column takes in a grid, where many must fit. An amount that needs more gets it.
struct Dots {
    int width;
};
// How a number shows, as FormatAmount takes it: "#,0".
struct Format {
    QString text;
};

}

// A field without a column is a button (with Press), a note (with a caption) or a hairline (with neither). A field with inner fields is a
// box around them or, if its column names a set, a grid over that set.
struct Field {
    template<class... T> Field(const QString& caption, const QString& column, const T&... special) : caption(caption), column(column)
    {
        (Take(special), ...);
    }

    QString caption;    // In a list, "Units|Sale" stands under the common heading "Units".
    QString column;     // "Address.City" names a column of another set than the main one.
    std::set<entity::Trait> traits{};
    Codes codes{};
    std::vector<Field> fields{};
    std::optional<entity::Pick> pick{};
    std::optional<entity::Tree> tree{};
    std::optional<entity::Press> press{};
    std::optional<entity::Then> then{};
    std::optional<entity::Unlisted> unlisted{};
    std::optional<entity::If> only{};
    std::optional<entity::Colour> colour{};
    QString where{}, names{}, format{}, kept{}, orderedBy{};
    int depth = 0;    // Of an option in its tree.
    QVariant start{};
    int dots = 0;

    bool Is(entity::Trait trait) const { return traits.count(trait) > 0; }

private:
    void Take(entity::Trait t) { traits.insert(t); }
    void Take(const Codes& c) { codes = c; }
    void Take(const std::vector<Field>& f) { fields = f; }
    void Take(const entity::Pick& p) { pick = p; }
    void Take(const entity::Tree& t) { tree = t; }
    void Take(const entity::Press& p) { press = p; }
    void Take(const entity::Then& t) { then = t; }
    void Take(const entity::Unlisted& u) { unlisted = u; }
    void Take(const entity::If& i) { only = i; }
    void Take(const entity::Colour& c) { colour = c; }
    void Take(const entity::Where& w) { where = w.sql; }
    void Take(const entity::Names& n) { names = n.sql; }
    void Take(const entity::Start& s) { start = s.value; }
    void Take(const entity::Kept& k) { kept = k.name; }
    void Take(const entity::OrderedBy& o) { orderedBy = o.column; }
    void Take(const entity::Dots& d) { dots = d.width; }
    void Take(const entity::Format& f) { format = f.text; }
};
using Fields = std::vector<Field>;

// The value of a tree in which everything is ticked.
inline constexpr auto everything = "*";
// The codes or keys that are ticked in a check list or a tree. The list is empty when the value is `everything`.
QVariantList Ticked(Row row, Name column);
