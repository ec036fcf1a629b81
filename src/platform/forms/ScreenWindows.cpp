/*
 * Opens the window that belongs to a name in the registry. Show and Open try a tool of that name
 * before the entity; an entity becomes a register page in the main window or a modal EntityDialog.
 * Reports go to the main window or, if a dialog is in front, into a window over it. Pages reach
 * the main window through the functions it sets, showPage and showReport. AddScreens builds menus
 * from the same registry and hands the name of the chosen entry back.
 */
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/preview/Preview.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QMenu>
#include <QPushButton>

namespace {
// Before the login some screens open without a database.
void HearOthers()
{
    if (IsDatabaseOpen()) Db().Hear();
}
}

void ScreenWindows::AddPage(const QString& name, const QString& page, const MakePage& make)
{
    // showPage is looked up when the tool is opened, not here, so tools can be registered before
    // the main window has set it.
    Add({name, [this, page, make](Screens&) { showPage(page, make); }});
}

void ScreenWindows::Show(const QString& name)
{
    HearOthers();
    if (const Tool* tool = FindTool(name); tool && tool->open) return tool->open(*this);
    const Entity* entity = Find(name);
    if (!entity) throw ProgramFault("There is no screen " + name);
    // The function passed on refers to a local variable, so showPage has to call it before
    // returning and must not keep it.
    if (showPage) showPage("frm" + entity->name, [&] { return new Register(Db(), *entity, *this); });
}

void ScreenWindows::ShowReport(const QString& name, const QVariant& record)
{
    const Entity* report = FindReport(name);
    // Here the report comes before the tool, the other way round than in Show.
    if (const Tool* tool = FindTool(name); tool && !report && !FindPlace(name)) return tool->open(*this);    // A window in place of a report.
    if (!report) throw ProgramFault("There is no report " + name);
    if (showReport) showReport(*report, record);
}

// What a dialog shows on paper comes up over it: it covers the main window, even if that can be reached.
void ScreenWindows::Preview(const Entity& report)
{
    QWidget* dialog = QApplication::activeModalWidget();
    // Without a modal widget the active window counts, but only if it is a dialog; over a plain
    // main window the report becomes a page.
    if (!dialog) dialog = qobject_cast<QDialog*>(QApplication::activeWindow());
    if (!dialog) return showReport ? showReport(report, {}) : void();
    Dialog window(report.Caption(), dialog);
    auto* preview = new ::Preview(Db(), report, *this, {});
    window.content->addWidget(preview);
    QObject::connect(window.AddButton("&Print..."), &QPushButton::clicked, preview, &::Preview::FormPrint);
    window.AddButton("&Close", QDialog::Accepted, true);
    // At least 900 by 640, and no smaller than the dialog beneath in either direction: over one of
    // 700 by 800 it becomes 900 by 800.
    window.resize(dialog->window()->size().expandedTo({900, 640}));
    window.exec();
}

void ScreenWindows::Open(const QString& name, const QVariant& record)
{
    HearOthers();
    // From here on a null key means a new record, and 0 is turned into one.
    const QVariant key = record == 0 ? QVariant() : record;    // Boxes in which nothing is chosen hold either.
    if (const Tool* tool = FindTool(name); tool && tool->openFor) return tool->openFor(*this, key);
    const Entity* entity = Find(name);
    // Without pages there is nothing to fill in, so Show takes over; it also deals with names that
    // are no entity, and throws if it knows none.
    if (!entity || entity->pages.empty()) return Show(name);
    EntityDialog dialog(*this, *entity, QApplication::activeWindow());
    key.isNull() ? dialog.FormRefresh() : dialog.FormShowRecord(key);
    dialog.exec();
}

bool ScreenWindows::Edit(const QString& name, const QVariant& key, const QString& typed, const Begin& begin)
{
    HearOthers();
    const Entity* entity = Find(name);
    if (!entity) throw ProgramFault("There is no screen " + name);
    if (const Tool* tool = FindTool(name); entity->pages.empty() && tool && tool->openFor) {
        tool->openFor(*this, key);    // The tool stands in for the dialog, and gives no record back.
        return false;
    }
    EntityDialog dialog(*this, *entity, QApplication::activeWindow());
    dialog.closeOnSave = true;
    // Only a null key starts a new record here; unlike in Open, 0 is passed on as a key.
    key.isNull() ? dialog.FormRefresh() : dialog.FormShowRecord(key);
    // begin works on the record just loaded or started, so it must come after that. beginAt is
    // read only afterwards, so that a change begin makes to it counts.
    if (begin) begin(dialog.Module());
    dialog.BeginAt(dialog.Module().beginAt);
    if (key.isNull()) dialog.SetName(typed);
    if (dialog.exec() != QDialog::Accepted) return false;
    // Set only when the dialog was accepted; after a false result it still holds the former key.
    saved = dialog.Module().Key();
    return true;
}

void ScreenWindows::Fill(const Entity& form, bool stays, const Begin& begin)
{
    EntityDialog dialog(*this, form, QApplication::activeWindow());
    // With stays the dialog remains after saving and is ready for the next record; otherwise the
    // first save closes it.
    dialog.closeOnSave = !stays;
    dialog.FormRefresh();
    if (begin) begin(dialog.Module());
    dialog.BeginAt(dialog.Module().beginAt);
    dialog.exec();
}

int ScreenWindows::Choose(const QStringList& lines)
{
    if (lines.isEmpty()) return -1;    // An empty menu can't be seen, and swallows the next click.
    QMenu menu;
    // A single '&' would be taken as the mark of a letter and vanish: "Smith & Son" has to be
    // passed as "Smith && Son".
    for (const QString& line : lines) menu.addAction(QString(line).replace('&', "&&"));
    // A menu left without a choice returns null, which indexOf doesn't find, so the result is -1,
    // as for an empty list.
    return int(menu.actions().indexOf(menu.exec(QCursor::pos())));
}

namespace {
// Entries without a letter of their own get one that is free, their first if possible.
void GiveLetters(QMenu& menu)
{
    // The letters already given are collected first, so that no new one collides with them, even
    // with one further down.
    QString taken;
    for (const QAction* entry : menu.actions())
        if (const qsizetype at = entry->text().indexOf('&'); at >= 0) taken += entry->text().mid(at + 1, 1).toLower();
    // The first round tries only the first letter of each entry, the second goes further into the
    // text. With nothing taken, "Claims" and "Clients" become "&Claims" and "C&lients". An entry
    // that finds no free letter stays without one.
    for (const qsizetype reach : {1, 99})
        for (QAction* entry : menu.actions()) {
            const QString text = entry->text();
            for (qsizetype i = 0; i < std::min(reach, text.size()) && !text.contains('&'); ++i) {
                const QChar letter = text[i].toLower();
                if (letter < 'a' || letter > 'z' || taken.contains(letter)) continue;
                taken += letter;
                entry->setText(QString(text).insert(i, '&'));
                break;
            }
        }
}
}

void AddScreens(QMenu& menu, const Screens& screens, const QString& place, const std::function<void(const QString&)>& chosen)
{
    // Inner menus by their path without '&', such as "/Reports/Yearly", so that entries share a
    // menu even if they mark its letter differently.
    std::map<QString, QMenu*> inner;
    const qsizetype before = menu.actions().size();
    for (const Screens::Place& entry : screens.Places()) {
        QStringList steps = Screens::MenuPath(entry.menu);
        const QString text = steps.takeLast();
        // The first step names the menu and is compared without its '&'; the last was taken off as
        // the text of the entry. What remains are the inner menus on the way.
        if (steps.isEmpty() || steps.takeFirst().remove('&') != place) continue;
        QMenu* at = &menu;
        QString way;
        for (const QString& step : steps) {
            way += '/' + QString(step).remove('&');
            // A reference into the map: a path met for the first time holds null, and the menu
            // made for it is stored there at once.
            QMenu*& next = inner[way];
            if (!next) next = at->addMenu(step);
            at = next;
        }
        // An entry without a name is a separator, placed in the menu its path leads to.
        if (entry.name.isEmpty()) {
            at->addSeparator();
            continue;
        }
        QAction* action = at->addAction(text, QKeySequence(entry.keys));
        action->setData(entry.name);
        QObject::connect(action, &QAction::triggered, &menu, [chosen, name = entry.name] { chosen(name); });
    }
    // The letters are those of the English texts in every language, since they are typed on a Latin keyboard.
    inner[""] = &menu;
    for (const auto& [way, within] : inner) {
        GiveLetters(*within);
        // Entries that were in the menu before this call are left untranslated, though their
        // letters count as taken.
        for (QAction* entry : within->actions().mid(within == &menu ? before : 0)) entry->setText(Tr(entry->text()));
    }
}
