#pragma once
#include "platform/data/UndoLog.h"
#include "platform/entity/AskedBefore.h"
#include "platform/entity/Entries.h"
#include "platform/entity/ModuleParts.h"
#include <QScopedValueRollback>

// Takes what the user enters, value by value and line by line.
//
// A stored record always is what was stored, and what stands of his typing, entered in order. So when he types into a field again, the record
// goes back to before he first did, takes the new value, and then all that he has entered since. No rule needs to know the way back.
class EntityModule::Typing {
public:
    explicit Typing(EntityModule& module);
    // The user has entered this value, which stands there already. Without a column, he has added or removed the line.
    void Take(Row row, const QString& column, const QVariant& old);
    void Forget();    // Another record is in edit, or this one is saved.
    // Whether something that he has entered still stands in these rows, but for the columns named.
    bool HasEntered(const Part& part, const QStringList& butIn = {}) const;

    // What the checks before a save complete is no entry of his, and is done again before the next one.
    class Check {
    public:
        explicit Check(Typing& typing) : typing(typing), checks(typing.isChecking, true) { typing.NoteFilled(typing.undo.Now()); }
        ~Check() { typing.settled = typing.undo.Now(); }

    private:
        Typing& typing;
        const QScopedValueRollback<bool> checks;
    };

    bool repeats = false;    // While what was typed is entered anew, no other record comes up.

private:
    bool CanGoBack() const;
    bool WakesRule(const entity::Entry& entry) const;
    std::optional<size_t> SlipOf(const entity::Entry& entry) const;
    bool GoesBack(size_t first, const entity::Entry& entry) const;
    void NoteFilled(UndoLog::Place until);
    bool Follow(const entity::Entry& entered);
    void GoBack(size_t first, const entity::Entry& entry);
    std::vector<Row> CurrentLines() const;
    entity::Entry Put(entity::Entry entry);
    bool IsList(const Part& part) const;
    QStringList ColumnsOfNames(Row row, const QString& butNot) const;
    QVariantList NamesOf(Row row, const QString& butNot) const;
    bool IsSameLine(const entity::Entry& entry) const;
    Row LineOf(const entity::Entry& entry) const;
    Row ChosenLine(Row row, const QString& column) const;
    void NameAnew(std::vector<entity::Entry>& later, const entity::Entry& entry) const;
    void DropFilledIn(std::vector<entity::Entry>& later, const entity::Entry& choice) const;
    bool EnterAnew(std::vector<entity::Entry> again);
    bool CanEnter(const entity::Entry& entry) const;
    bool IsHeard(const entity::Entry& entry) const;
    bool Stands(const entity::Entry& entry) const;
    void LeaveFound(Row row, const QString& column);

    EntityModule& module;
    const Entity& entity;
    UndoLog& undo;
    entity::Entries entries;
    UndoLog::Place settled = 0;    // Where the last change ended, with all that followed from it.
    // The last time that the record went back past other entries, and how it was before.
    struct WayBack {
        entity::Entry entry;
        UndoLog::Place from, until;
        std::vector<UndoLog::Turn> taken;
        entity::Entries entries;
    };
    bool Revokes(const entity::Entry& entry, const WayBack& last) const;
    void Revoke(WayBack& last);
    std::optional<WayBack> wayBack;
    const entity::Entry* putRight = nullptr;    // What the record is going back for.
    AskedBefore::Answers answers;
    bool isChecking = false;
};
