#pragma once
#include "platform/entity/EntityModule.h"

// The registry of everything that can be opened: entities, reports and tools. Menus, tool bar, favourites, signals and rules all open
// screens by name through it, so that screens need not include each other. Its subclass ScreenWindows (platform/forms) opens the windows; a
// test may derive one of its own that answers in their place.
class Screens {
public:
    // A command or a window that is no entity. One that bears an entity's name and has only `openFor` takes the place of its dialog.
    struct Tool {
        QString name;
        std::function<void(Screens&)> open;
        // Opens it for a record, or for whatever Hand gives it.
        std::function<void(Screens&, const QVariant& key)> openFor{};
    };
    // An entry of the menus. The entity or tool of the same name answers it. A separator has no name.
    struct Place {
        QString name, menu, keys{};
    };

    // `menus` is the resource that lists the entries of the menus in their order.
    explicit Screens(const QString& menus = "menus.tsv");
    virtual ~Screens() = default;

    void Add(Entity entity);
    void Add(Tool tool);
    // Reports are kept apart, since one may bear the name of an entity: "Letters".
    void AddReport(Entity settings);
    // These find by the name or by the text of the menu entry ("Family Member"), without regard to case. Null: there is none.
    const Entity* Find(const QString& name) const;
    const Tool* FindTool(const QString& name) const;
    const Entity* FindReport(const QString& name) const;
    const Place* FindPlace(const QString& name) const;
    std::vector<const Entity*> Entities() const;    // All of them, the reports too.
    const std::vector<Place>& Places() const { return places; }
    // Splits "Go/&Masters/Family Member" into Go, &Masters and Family Member. "Maturity / Claim" is one entry.
    static QStringList MenuPath(const QString& menu);
    // The text of the entry without its mnemonic and dots.
    static QString MenuText(const QString& menu);

    // Opens the register of an entity, or a tool.
    virtual void Show(const QString& name) = 0;
    // Opens a report's preview. `record` is what it reports on, when the caller has chosen that already.
    virtual void ShowReport(const QString& /*name*/, const QVariant& /*record*/ = {}) {}
    // Opens the preview of a report that is not registered, such as a register as it stands on the screen.
    virtual void Preview(const Entity&) {}
    // A favourite is the text of a menu entry or the name of a report. The register in sight may answer it for its current row.
    void ShowFavorite(const QString& text)
    {
        if (!pageFavorite || !pageFavorite(text)) FindPlace(text) ? Show(text) : ShowReport(text);
    }
    std::function<bool(const QString& text)> pageFavorite;
    // Opens the dialog of an entity. After a save it stays open for the next new record.
    virtual void Open(const QString& entity, const QVariant& key = {}) = 0;
    // Opens the dialog for one record and closes it after the save. `typed` is the name of a new record, and `begin` fills the record
    // before the user does. True if it was saved; Saved() is then its key.
    using Begin = std::function<void(EntityModule&)>;
    virtual bool Edit(const QString& entity, const QVariant& key = {}, const QString& typed = {}, const Begin& begin = {}) = 0;
    const QVariant& Saved() const { return saved; }
    // Opens the dialog of an entity that has `save` in place of a record. After Save it closes, unless it `stays`.
    virtual void Fill(const Entity&, bool /*stays*/ = false, const Begin& = {}) {}
    // Gives a tool something to work on, such as a mail to send.
    void Hand(const QString& tool, const QVariant& what);
    // Shows a menu at the mouse. Gives the index of the chosen line, or -1.
    virtual int Choose(const QStringList&) { return -1; }

    // Answers a dialog's Go menu: opens the record of another entity that belongs to the one in edit.
    std::function<void(const QString& entity, Row shown)> openRelated;

protected:
    QVariant saved;

private:
    QString NameOf(const QString& text) const;

    std::vector<std::unique_ptr<const Entity>> entities, reports;
    std::vector<std::unique_ptr<const Tool>> tools;
    std::vector<Place> places;
};
