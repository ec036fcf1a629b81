#pragma once
#include "platform/data/RecordSet.h"
#include <map>
struct Entity;
struct Field;

// The names that look-ups offer: read once, shared by all boxes that ask for the same, read anew after a save that touched their tables.
class NameLists : public QObject {
    Q_OBJECT
public:
    struct List {
        List(Database& db, const QString& sql) : set(db, sql) {}
        RecordSet set;                // key and shown text first, or the text alone
        QStringList texts, beside;    // a date, a name or both read as well: tells people of one name apart, and whose policy it is
        QVariantList keys;            // of the records, or the texts themselves
        QHash<QString, int> byKey;
        bool old = true;

        int Find(const QVariant& key) const { return key.isNull() ? -1 : byKey.value(key.toString(), -1); }
    };

    static NameLists& Of(Database& db);
    List& Get(const QString& sql);
    // Asks a server for all of these at once, as far as they must be read, so that Get finds them within the same AskOnce.
    void AskAhead(const QStringList& queries);

    // The names under which the records of an entity are known, or the values that a column had so far.
    static QString SqlOfNames(const Entity& entity, const Field& name);
    static QString SqlOfEarlier(const QString& table, const Field& field);
    static const Field* OwnName(const Entity& entity);    // By which its records are known. It may stand in a group.

signals:
    void Changed();

private:
    explicit NameLists(Database& db);
    Database& db;
    std::map<QString, std::unique_ptr<List>> lists;
};
