#pragma once
#include "platform/data/Entity.h"

// Whatever can be opened, by name and place in the menus. Menus, favourites, popups, signals and rules all read this one registry.
// platform/forms opens the windows (ScreenWindows); a test may answer in their place.
class Screens {
public:
    // Something that is no entity: its own window opens it.
    struct Tool {
        QString name, menu;
        std::function<void(Screens&)> open;
    };

    virtual ~Screens() = default;

    void Add(Entity entity);
    void Add(Tool tool);
    // By its name or by its menu entry ("Family Member"), in any case.
    const Entity* Find(const QString& name) const;
    const Tool* FindTool(const QString& name) const;
    // Name and menu place of all of them, in the order they were added.
    const std::vector<std::pair<QString, QString>>& Places() const { return places; }
    // "Go/&Masters/Family Member" gives Go, &Masters and Family Member; "Maturity / Claim" is one entry.
    static QStringList MenuPath(const QString& menu);
    // The entry without its mnemonic and dots.
    static QString MenuText(const QString& menu);

    // Its register, its settings and pages when it is a report, or the tool.
    virtual void Show(const QString& name) = 0;
    // Its dialog, which stands ready for the next new record after a save.
    virtual void Open(const QString& entity, const QVariant& key = {}) = 0;
    // Its dialog for this one record; `typed` is the name of a new one. True: saved, and `Saved()` is its key.
    virtual bool Edit(const QString& entity, const QVariant& key = {}, const QString& typed = {}) = 0;
    const QVariant& Saved() const { return saved; }

    // The record of another entity that belongs to the one on show: what a dialog's Go menu opens. Null: a new one.
    std::function<QVariant(const QString& entity, Row shown)> related;

protected:
    QVariant saved;

private:
    std::vector<std::unique_ptr<const Entity>> entities;
    std::vector<std::unique_ptr<const Tool>> tools;
    std::vector<std::pair<QString, QString>> places;
};
