#pragma once
#include "platform/entity/FillIn.h"

// Edits one record of an entity without a screen. It holds a set of rows for each table, runs the rules when a value changes, and has the
// four operations of every entity: new, show, save and delete.
class EntityModule : public QObject, protected RecordSet::Host {
    Q_OBJECT
public:
    EntityModule(Database& db, Entity entity);
    ~EntityModule() override;

    void FormRefresh();    // Starts a new record.
    virtual void FormShowRecord(const QVariant& key);
    virtual void FormSave();
    void FormDelete();
    // Shows another stored record that the user has named in `field`. If he has entered more than that, he is asked first; false means that
    // he said No. A record whose name he has only typed may not be the one that he means, so its name can't be typed over: that leads back.
    enum Naming { Chosen, Typed };
    bool ShowOther(const QVariant& other, const QString& field, Naming = Chosen);

    const QVariant& Key() const { return key; }    // Null while the record is new.
    bool IsNew() const { return key.isNull(); }
    // True if the user has changed anything since the record was shown.
    bool Changed() const;
    // The set of this name; without a name, the main set.
    RecordSet& Set(const QString& name = {}) const;
    // Makes the record share a stored row of this set, such as another record's address, in place of having its own.
    void Share(const QString& set, const QVariant& key);
    // The set and the column that a field's "Address.City" means.
    RecordSet& SetOf(const QString& column) const;
    static QString ColumnOf(const QString& column) { return column.section('.', -1); }
    // The choices that a rule has offered for this field of this row; null if none has.
    const Codes* Offered(Row row, const QString& column) const override;
    Database& Base() const { return db; }

    Entity entity;
    QString beginAt;    // The field that gets the focus first, if that is not the first one.

signals:
    void Lost();     // Reading a record failed, and none is in edit any more.
    void Shown();    // Another record is in edit.
    void Waved();    // A change and all the rules that it woke are done; the screen shows the record anew.

protected:
    RecordSet& SetOfHost(const QString& set) override { return Set(set); }
    bool Woke(Row row, const QString& field) override;
    void Offer(Row row, const QString& field, const Codes& choices, bool select) override;
    void OpenOther(const QVariant& other) override;
    void Quietly(const std::function<void()>& fill) override;
    QVariant TypedValue(Row row, const QString& field) const override { return typedValues.Of(row, field, row.Value(field)); }
    void NoteTyped(Row row, const QString& field, const QVariant& typed) override;

private:
    struct Part;
    struct Wave;
    class Typing;
    Part* Find(const QString& name) const;
    Part& PartOf(const RecordSet& set) const;
    void MakeSettings();
    void MakeSet(Part& part, const QString& sql);
    void Link(Part& part);
    void StartRow(Part& part, Row row);
    void Open(Part& part, const QVariant& of);
    void Complete();
    void Load(const std::function<void()>& read);
    bool WasSavedUnanswered();
    void CheckDeclaration();
    void CheckInSave();
    void ChangeKey(const QVariant& from, const QVariant& to);
    bool MayLeave(const QString& field) const;
    void Change(Row row, const QString& column, const QVariant& old);
    void RunRules();
    void ShowRules();
    QVariant FindSame() const;
    void OpenSame();
    bool IsAmong(const QStringList& names, Row row, const QString& column) const;
    void ShowFound(const QVariant& other, const QStringList& by);
    void AskForLines() const;

    Database& db;
    std::vector<std::unique_ptr<Part>> parts;    // In the order of the save.
    Part* main = nullptr;
    QVariant key;
    std::unique_ptr<Wave> wave;
    bool quiet = false;      // While rows are being opened or started, no rule wakes.
    bool checked = false;    // The declaration was compared with the sets.
    // Set while the record in edit is one that came up by itself, because these columns were typed.
    struct Found {
        QStringList by;
        QVariant before;    // The record that the user had opened himself; null if he was entering a new one.
    };
    std::optional<Found> found;
    std::unique_ptr<Typing> typing;
    // The last save, if the answer to its commit was lost.
    struct Unanswered {
        qint64 transaction;
        QVariant key;
        bool changedSince = false;
    };
    std::optional<Unanswered> unanswered;
    std::map<std::pair<const void*, QString>, Codes> offers;
    entity::TypedValues typedValues;
};

// The entity's own module if it has one, else a plain one.
std::unique_ptr<EntityModule> MakeModule(Database& db, const Entity& entity);
