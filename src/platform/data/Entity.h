#pragma once
#include "platform/data/RecordSet.h"
#include <QColor>
#include <map>
#include <optional>
#include <set>

// A kind of record as data: its tables, defaults, checks, rules, pages and list. EntityModule edits one of its records without a
// screen; the dialog and the register of platform/forms are built from the same declaration. What the data dictionary says (types,
// lengths, required columns, defaults, how tables hang together) is not repeated here.

class EntityModule;
class Screens;
namespace print {
struct Report;
}

enum Trait {
    OwnName,    // the record's own name: a stored one opens that record
    Earlier,    // free text that offers what was entered before
    Words,      // each word begins with a capital
    Secret,
    Memo,
    Radio,
    Ticks,
    ReadOnly,
    Hidden,
    Wide,    // takes the whole line
    Link,    // the caption opens the record chosen
    Picture,
    Count,
    Sum,
    GroupCount,
    GroupSum
};
// Chooses a record of another entity. A text that names none offers to create it: question + text + " does not exist. Do You want to create ?"
struct Pick {
    QString entity, question{}, sql{};    // sql: key, shown text and, to tell people apart, a date; without it the entity's own names
    std::function<void(Row, Screens&)> chosen{};
    std::function<void(Row, EntityModule& created)> begin{};    // what the record created takes over from this one
};
struct Tree {
    std::vector<QString> levels;
    QString unticked{};
};    // key and text per level; its value: the ticked keys
struct Press {
    std::function<void(Row, Screens&)> run;
};    // a button in the box or cell
struct Then {
    std::function<void(Row, Screens&)> run;
};    // once the user has entered a value and its rules ran: asks for what else it takes
struct Unlisted {
    std::function<QString(Row, const QString& typed)> why;
};    // tells why a text is not among the choices, where there is a reason
struct If {
    std::function<bool(Row)> holds;
    bool hide = false;
};    // else the field is off; hidden only where another takes its place
struct Colour {
    std::function<QColor(Row)> of;
    bool strong = false;    // semibold as well, so that colour is not the only sign
};
struct Where {
    QString sql;
};    // limits the names that a box offers
struct Names {
    QString sql;
};    // or says them all, as Pick's sql does
struct Start {
    QVariant value;
};
struct Format {
    QString text;
};    // as FormatAmount takes it: "#,0"

// A caption, a column and what is special about it: on a page, in a grid, in a setting panel. Without a column it is a button (Press), a
// note (its caption) or a hairline (neither). A figure that is worked out is ReadOnly money that no table has.
struct Field {
    template<class... T> Field(const QString& caption, const QString& column, const T&... special) : caption(caption), column(column)
    {
        (Take(special), ...);
    }

    QString caption;    // in a list "Units|Sale" stands under a common heading
    QString column;     // "Address.City" for another set than the main one
    std::set<Trait> traits{};
    Codes codes{};
    std::vector<Field> fields{};    // a box of fields, or the columns of a grid over the set that `column` names
    std::optional<Pick> pick{};
    std::optional<Tree> tree{};
    std::optional<Press> press{};
    std::optional<Then> then{};
    std::optional<Unlisted> unlisted{};
    std::optional<If> only{};
    std::optional<Colour> colour{};
    QString where{}, names{}, format{};
    QVariant start{};

    bool Is(Trait trait) const { return traits.count(trait) > 0; }

private:
    void Take(Trait t) { traits.insert(t); }
    void Take(const Codes& c) { codes = c; }
    void Take(const std::vector<Field>& f) { fields = f; }
    void Take(const Pick& p) { pick = p; }
    void Take(const Tree& t) { tree = t; }
    void Take(const Press& p) { press = p; }
    void Take(const Then& t) { then = t; }
    void Take(const Unlisted& u) { unlisted = u; }
    void Take(const If& i) { only = i; }
    void Take(const Colour& c) { colour = c; }
    void Take(const Where& w) { where = w.sql; }
    void Take(const Names& n) { names = n.sql; }
    void Take(const Start& s) { start = s.value; }
    void Take(const Format& f) { format = f.text; }
};
using Fields = std::vector<Field>;

struct Page {
    QString caption;
    Fields fields;
    std::optional<If> shown{};
};
// via: the main row's column that refers to this row, where the dictionary leaves a choice; as: the set's name, where a table comes twice;
// figures: columns that rules fill and that are never stored. check, checkRemove: may refuse a line that is left, or is to go. always: new
// lines are written although nobody typed into them.
struct Table {
    QString name, where{};
    Match match = ByKey;
    QString via{}, as{};
    std::vector<std::pair<QString, Type>> figures{};
    std::function<void(Row)> check{}, checkRemove{};
    bool always = false;
};
// When one of these changes, this follows: "Term" of the main set, "Address.City" of another, "SubAgency" for any line of a set.
// It gets each row changed in the set of its first name, else that set's current row.
struct Rule {
    QStringList when;
    std::function<void(Row)> then;
};
struct Button {
    QString caption;
    std::function<void(Row, Screens&)> press;
    QString icon{};
    bool always = false;                                                // also while the list is empty
    std::function<void(const std::vector<Row>&, Screens&)> ticked{};    // in place of press: gets the ticked rows
};
struct List {
    QString caption{};    // of the register; without it the entity's own
    QString title{};      // "Short Caption": what the letters filter by
    QString all{};        // "Short Captions": all of them
    QString sql{};        // with the parameter :sprmName it has letters; :today is today
    Fields columns{};
    std::vector<Button> buttons{};
    QStringList favourites{};
    QString question{};    // before deleting, in place of the usual one
};

struct Entity {
    QString name, caption;
    // In the order of the save. The main one bears the entity's name or begins with it; else it is the first that is no address.
    std::vector<Table> tables{};
    QString document{};    // "POL": a numbered document with its InsuranceTransaction row
    QStringList same{};    // a stored record with these values opens instead: policy and date
    std::function<void(Row)> newRow{}, check{};
    std::function<void(Row)> complete{};    // adds what every record has: to a new one, and to a stored one that lacks it
    std::vector<Rule> rules{};
    std::function<void(Database&, const QVariant& key)> remove{};
    std::function<void(Row)> saved{};    // tells the user what followed
    std::function<void(Row)> save{};     // no record is edited: what Save does with the fields, and with all the rows of the tables
    QString button = "&Save";            // and what it is called
    std::vector<Page> pages{};
    List list{};
    std::function<print::Report(Row)> report{};                          // no tables but a report: a setting panel
    std::function<std::unique_ptr<EntityModule>(Database&)> module{};    // where it has a class of its own

    const Table* MainTable() const;
    bool HasRecord() const { return !tables.empty() && !save; }
};

// Stops a save or a rule with a message.
void Refuse(bool when, const QString& message, const QString& field = {});
// The codes or keys ticked in a check list or a tree of settings; none when all of a tree are meant: its value is then `everything`.
inline constexpr auto everything = "*";
QVariantList Ticked(Row row, Name column);
// Another stored record has this value.
bool Taken(Row row, const QString& column);

// Edits one record of an entity: its sets, new rows, checks, rules and the four operations that every entity has.
class EntityModule : public QObject, protected RecordSet::Host {
    Q_OBJECT
public:
    EntityModule(Database& db, Entity entity);
    ~EntityModule() override;

    void FormRefresh();    // a new record
    void FormShowRecord(const QVariant& key);
    void FormSave();
    void FormDelete();
    // The user named another stored record: shows it, after a question when this one has other changes than in `field`. False: No.
    bool ShowOther(const QVariant& other, const QString& field);

    const QVariant& Key() const { return key; }    // of the stored record on show; null for a new one
    bool IsNew() const { return key.isNull(); }
    bool Changed() const;                              // by the user, since the record was shown
    RecordSet& Set(const QString& name = {}) const;    // the main one without a name
    // Takes a row that another record has already, such as its address, in place of its own: both share it.
    void Share(const QString& set, const QVariant& key);
    // The set and the column that a field's "Address.City" means.
    RecordSet& SetOf(const QString& column) const;
    static QString ColumnOf(const QString& column) { return column.section('.', -1); }
    // What a rule offered for this field of this row; without an offer its own codes.
    const Codes* Offered(Row row, const QString& column) const override;
    Database& Base() const { return db; }

    Entity entity;
    QString beginAt;    // the field that a screen begins with, in place of the first

signals:
    void Shown();    // another record
    void Waved();    // a change and all that followed it are done: the screen follows the record

protected:
    RecordSet& SetOfHost(const QString& set) override { return Set(set); }
    bool Woke(Row row, const QString& field) override;
    void Offer(Row row, const QString& field, const Codes& choices, bool select) override;
    void OpenOther(const QVariant& other) override;

private:
    struct Part;
    struct Wave;
    Part* Find(const QString& name) const;
    void MakeSettings();
    void MakeSet(Part& part, const QString& sql);
    void Link(Part& part);
    void StartRow(Part& part, Row row);
    void Open(Part& part, const QVariant& of);
    void Complete();
    bool MayLeave(const QString& field) const;
    void Change(Row row, const QString& column, const QVariant& old);
    void RunRules();
    void ShowRules();
    void OpenSame(const QString& column);

    Database& db;
    std::vector<std::unique_ptr<Part>> parts;    // in the order of the save
    Part* main = nullptr;
    QVariant key;
    std::unique_ptr<Wave> wave;
    bool quiet = false;    // rows are being opened or started: nothing wakes
    std::map<std::pair<const void*, QString>, Codes> offers;
};

std::unique_ptr<EntityModule> MakeModule(Database& db, const Entity& entity);
