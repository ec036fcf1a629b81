/*
 * Keeps the result of each look-up query in memory, one list per SQL text, and shares it among all
 * who ask the same database. Get reads a list only while it is marked old; a save marks the lists
 * whose query it touched and then emits Changed. AskAhead sends the queries that are due together,
 * and the static functions build the SQL that serves as the key.
 */
#include "platform/forms/editors/NameLists.h"
#include "platform/data/AskOnce.h"
#include "platform/data/Show.h"
#include "platform/entity/EntityModule.h"

using namespace entity;

NameLists::NameLists(Database& db) : QObject(&db), db(db)
{
    db.OnSave(this, [this](const Changes& changes) {
        // A mark from an earlier save must survive one that leaves the query alone, hence |=. All
        // marks are set before the signal, so a slot that calls Get reads anew.
        for (auto& [sql, list] : lists) list->old |= changes.Touch(sql);
        emit Changed();
    });
}

NameLists& NameLists::Of(Database& db)
{
    // The database owns the object as its child, so a later call finds it here.
    auto* lists = db.findChild<NameLists*>(QString(), Qt::FindDirectChildrenOnly);
    return lists ? *lists : *new NameLists(db);
}

NameLists::List& NameLists::Get(const QString& sql)
{
    auto& list = lists[sql];
    if (!list) list = std::make_unique<List>(db, sql);
    if (!list->old) return *list;
    // The list is refilled in place: a reference from an earlier Get stays valid, but its line
    // numbers may now mean other rows.
    list->set.Open();
    list->texts.clear();
    list->beside.clear();
    list->keys.clear();
    list->byKey.clear();
    const int text = list->set.columnCount() > 1 ? 1 : 0;
    // Blob stands for no third column as well; `beside` then stays empty.
    const Type third = list->set.columnCount() > 2 ? list->set.ColumnType(2) : Type::Blob;
    const bool hasBoth = third == Type::Date && list->set.columnCount() > 3 && list->set.ColumnType(3) == Type::Text;
    for (int i = 0; i < list->set.Count(); ++i) {
        if (third == Type::Date)
            list->beside << FormatDate(list->set.Value(i, 2).toDate()) + (hasBoth ? "   " + list->set.Value(i, 3).toString() : QString());
        if (third == Type::Text) list->beside << list->set.Value(i, 2).toString();
        list->texts << list->set.data(list->set.index(i, text)).toString();
        list->keys << list->set.data(list->set.index(i, 0));
        // If a key occurs twice, the later row wins.
        list->byKey.insert(list->keys[i].toString(), i);
    }
    list->old = false;
    return *list;
}

void NameLists::AskAhead(const QStringList& queries)
{
    AskOnce::Questions old;
    for (const QString& sql : queries)
        if (const auto list = lists.find(sql); list == lists.end() || !list->second || list->second->old) old.push_back({sql, {}});
    // The lists stay marked old, as Get still has to open and fill them.
    AskOnce::Ahead(db, old);
}

const Field* NameLists::OwnName(const Entity& entity)
{
    const auto in = [](const std::vector<Field>& fields) {
        const auto name = std::ranges::find_if(fields, [](const Field& field) { return field.Is(::OwnName); });
        return name == fields.end() ? nullptr : &*name;
    };
    for (const Page& page : entity.pages) {
        if (const Field* name = in(page.fields)) return name;
        // Groups are searched one level deep, after the page's own fields.
        for (const Field& group : page.fields)
            if (const Field* name = in(group.fields)) return name;
    }
    return nullptr;
}

QString NameLists::SqlOfNames(const Entity& entity, const Field& name)
{
    if (!name.names.isEmpty()) return name.names;
    const QString table = entity.MainTable()->name, key = Schema::Get().Find(table)->Keys()[0]->name;
    return "select " + key + ", " + name.column + " from " + table + " order by " + name.column;
}

QString NameLists::SqlOfEarlier(const QString& table, const Field& field)
{
    if (!field.names.isEmpty()) return field.names;
    const QString column = EntityModule::ColumnOf(field.column);
    return "select distinct " + column + " from " + table + " where " + column + " is not null and " + column + " <> ''" +
           (field.where.isEmpty() ? QString() : " and " + field.where) + " order by " + column;
}
