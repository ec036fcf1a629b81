#pragma once
#include "platform/entity/ChosenRows.h"
#include "platform/entity/Field.h"

// An entity declares a kind of record: its tables, defaults, checks, rules, pages and list. EntityModule edits one such record without a
// screen, and platform/forms builds the dialog and the register from the same declaration. What the data dictionary says (types, lengths,
// required columns, defaults, references) is not repeated here. docs/recipes.md has examples.

namespace print {
struct Report;
}

namespace entity {

// A tab of the dialog.
struct Page {
    QString caption;
    Fields fields;
    std::optional<If> shown{};
};

// A table of the record. The module keeps a set of rows for it.
struct Table {
    QString name;
    QString where{};    // A condition that the set's rows must meet.
    Match match = ByKey;
    QString via{};    // The column that links it to the record, where the dictionary has several.
    QString as{};     // The name of the set, where the same table comes twice.
    // Columns that rules fill and that are never stored.
    std::vector<std::pair<QString, Type>> extra{};
    // These may refuse a line that the user leaves, and a line that he removes.
    std::function<void(Row)> check{}, checkRemove{};
    bool always = false;    // A new line is written although nobody typed into it.
};

// What follows a change. `when` names "Term" of the main set, "Address.City" of another set, or "SubAgency" for any change in that set.
// `then` gets each changed row of the set that the first name belongs to; if none of these changed, it gets that set's current row.
struct Rule {
    QStringList when;
    std::function<void(Row)> then;
};

// A button below a register. It works on one record, the current one, or in place of `press` on all that are chosen.
struct Button {
    QString caption;
    std::function<void(Row, Screens&)> press;
    QString icon{};
    bool always = false;    // It is enabled while the list is empty, too.
    std::function<void(const ChosenRows&, Screens&)> pressAll{};
    QString unticked{};          // It never takes the current row alone: this is its message when none is ticked.
    bool inMenu = false;         // It stands in the menu of the rows as well.
    bool opensReport = false;    // Where a register has more than two such buttons, they share a menu.
};

// The register of the entity.
struct List {
    QString caption{};    // Without one, the register bears the entity's caption.
    QString title{};      // What the A to Z filter goes by: "Short Caption".
    QString all{};        // The same in the plural: "Short Captions".
    // The query must give the key of the main table. If it has the parameter :sprmName, the register shows the A to Z filter. :today is today.
    QString sql{};
    std::function<void(const std::vector<Row>&)> complete{};    // Works out what the query can't tell, as the rows are read.
    Fields columns{};
    std::vector<Button> buttons{};
    QStringList favourites{};
    QString firstFavourite{};    // It stands ahead of them, and of those that the user chooses.
    QString question{};          // Asked before deleting, in place of the usual question.
};

}

struct Entity {
    QString name;
    QString caption{};    // Without one, it is shown by its name.
    // In the order of the save. The main table is the one whose name begins with the entity's name, else the first.
    std::vector<entity::Table> tables{};
    // The type of a numbered document, such as "POL". The module adds the set of its header, which holds type, number and date.
    QString document{};
    QString number{};    // A column of the main table that repeats the number of the document. The module fills it.
    // Columns whose values no two records share, such as policy and date. Typing those of a stored record opens that record. Whoever then
    // types others goes on with the record that he had before: the one that came up by itself never moves to another policy or date.
    QStringList same{};
    // True where a stored record may share these values with the one in edit all the same.
    std::function<bool(Row inEdit, Row stored)> standsBeside{};
    bool sameIsFixed = false;    // A stored record never changes these values: typing others begins a new record.
    std::function<void(Row)> newRow{};
    // Runs before the save. It may ask questions and complete the record.
    std::function<void(Row)> check{};
    // Checks against the database whatever another desk can change meanwhile: a number that is taken, a due that is paid, a price. It runs
    // after `check`, and again inside the save, when nobody else can write. It refuses or passes, but asks nothing and changes nothing.
    // The save itself sees to `same`, to the records referred to and to columns that another desk has changed.
    std::function<void(Row)> recheck{};
    // Adds the rows that every record has, to a new record and to a stored one that lacks them.
    std::function<void(Row)> complete{};
    // They run from top to bottom; what a rule writes wakes only the rules below it.
    std::vector<entity::Rule> rules{};
    // Deletes a stored record with all that belongs to it. Without it, the main row is deleted.
    std::function<void(Database&, const QVariant& key)> remove{};
    // Runs after the save, to tell the user what followed from it.
    std::function<void(Row)> saved{};
    // Runs when the dialog is closed without a save, to tell the user what of his work stays all the same.
    std::function<void()> dropped{};
    // Runs after `saved` in a dialog that would stay for the next record. True: it has opened a report or a page, and the dialog closes.
    std::function<bool(Row, Screens&)> leadsOn{};
    QString beginAt{};    // The field at which a new record begins, if that is not the first one.
    // An entity with `save` edits no record. This function gets its fields and all the rows of its tables.
    std::function<void(Row)> save{};
    // The caption of the button that saves. Without one it goes by what is saved: "&Add" for a new record, "S&ave" for a stored one.
    QString button{};
    // It opens without being called, perhaps while the user types in another window. So it leaves the keyboard there, and Enter presses none of
    // its buttons.
    bool comesByItself = false;
    std::vector<entity::Page> pages{};
    entity::List list{};
    // An entity with `report` has no tables. Its pages are the settings beside the preview, and this function makes the report from them.
    std::function<print::Report(Row)> report{};
    // Makes the module, where that is a class of its own.
    std::function<std::unique_ptr<EntityModule>(Database&)> module{};

    const entity::Table* MainTable() const;
    const QString& Caption() const { return caption.isEmpty() ? name : caption; }
    bool HasRecord() const { return !tables.empty() && !save; }
};

// Stops a save or a rule with a message, if `when` is true. The field gets the focus.
void Refuse(bool when, const QString& message, const QString& field = {});
// True if another stored record has the same value in this column.
bool Taken(Row row, const QString& column);
