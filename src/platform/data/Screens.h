#pragma once
#include "platform/data/Entity.h"

// Whatever can be opened. Menus, tool bar, favourites, popups, signals and rules all read this one registry. Its menus are a table,
// resources/menus.tsv; entities and tools take their place in it by name, and those that are still to come say so.
// platform/forms opens the windows (ScreenWindows); a test may answer in their place.
class Screens {
public:
    // Something that is no entity: its own window opens it.
    struct Tool {
        QString name;
        std::function<void(Screens&)> open;
        std::function<void(Screens&, const QVariant& key)> openFor{};    // a record
    };
    // An entry of the menus; a separator has no name.
    struct Place {
        QString name, menu, keys{};
    };

    Screens();
    virtual ~Screens() = default;

    void Add(Entity entity);
    void Add(Tool tool);
    void AddReport(Entity settings);    // reports have names of their own: "Letters" is one, too
    // By its name or by its menu entry ("Family Member"), in any case.
    const Entity* Find(const QString& name) const;
    const Tool* FindTool(const QString& name) const;
    const Entity* FindReport(const QString& name) const;
    std::vector<const Entity*> Entities() const;    // all of them, the reports too
    const Place* FindPlace(const QString& name) const;
    const std::vector<Place>& Places() const { return places; }
    // "Go/&Masters/Family Member" gives Go, &Masters and Family Member; "Maturity / Claim" is one entry.
    static QStringList MenuPath(const QString& menu);
    // The entry without its mnemonic and dots.
    static QString MenuText(const QString& menu);

    // Its register, or the tool.
    virtual void Show(const QString& name) = 0;
    // `record`: what it reports on, when that was chosen already.
    virtual void ShowReport(const QString& name, const QVariant& record = {});
    // The pages of a report that stands in no list: a register as it is on show.
    virtual void Preview(const Entity&) {}
    // A favourite: the text of a menu entry, else the name of a report.
    void ShowFavorite(const QString& text) { FindPlace(text) ? Show(text) : ShowReport(text); }
    // Its dialog, which stands ready for the next new record after a save.
    virtual void Open(const QString& entity, const QVariant& key = {}) = 0;
    // Its dialog for this one record; `typed` is the name of a new one, and `begin` fills it before the user does. True: saved, and
    // `Saved()` is its key.
    using Begin = std::function<void(EntityModule&)>;
    virtual bool Edit(const QString& entity, const QVariant& key = {}, const QString& typed = {}, const Begin& begin = {}) = 0;
    // A dialog without a record, which does what its entity's `save` says. It closes then, or stays for the next time.
    virtual void Fill(const Entity&, bool /*stays*/ = false, const Begin& = {}) {}
    // Gives a tool what it is to work on: a mail to send, the people to write to. False: it is not there yet, and the user was told.
    bool Hand(const QString& tool, const QVariant& what);
    // A menu at the mouse. The line chosen, or -1.
    virtual int Choose(const QStringList&) { return -1; }
    const QVariant& Saved() const { return saved; }

    // What a dialog's Go menu does: opens the record of another entity that belongs to the one on show.
    std::function<void(const QString& entity, Row shown)> openRelated;

protected:
    // What was asked for is in the menus but has no screen. Names that nobody knows open nothing.
    void SayNotThere(const QString& name) const;

    QVariant saved;

private:
    QString NameOf(const QString& text) const;

    std::vector<std::unique_ptr<const Entity>> entities, reports;
    std::vector<std::unique_ptr<const Tool>> tools;
    std::vector<Place> places;
};
