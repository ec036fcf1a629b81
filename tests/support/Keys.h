#pragma once
#include "support/Answers.h"
#include "support/Pictures.h"
#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QPointer>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <source_location>

inline void ShowOnTop(QWidget& window)
{
    window.setProperty("answered", true);
    window.show();
    window.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
}

// Lets the program live on for a while. Whatever was to come within it has come then, also on a busy computer: timers end in their order.
// QTest::qWait only looks at the clock, and may return before them.
inline void LetPass(int milliseconds)
{
    QTimer over;
    over.setSingleShot(true);
    over.start(milliseconds);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !over.isActive(); }, 60'000));
    QApplication::processEvents();
}

// Types as a user does: into the window that is on top.
inline QWidget* TopWindow()
{
    QWidget* top = QApplication::activeModalWidget();
    return top ? top : QApplication::activeWindow();
}
inline void PressKey(int key, Qt::KeyboardModifiers with = Qt::NoModifier, int wait = 0)
{
    const QPointer<QWidget> window = TopWindow();
    QTest::keyClick(window->windowHandle(), Qt::Key(key), with);
    wait ? LetPass(wait) : QApplication::processEvents();
    // Without a window manager nobody activates a window again when the one over it has closed.
    if (!QApplication::activeWindow() && window) window->activateWindow();
    QApplication::processEvents();
}
// A button by its letter. Its click comes a moment after the key, on a busy computer much later; until then the button stays down.
inline void PressButton(Qt::Key letter)
{
    PressKey(letter, Qt::AltModifier, 150);
    const auto isClicked = [] {
        return std::ranges::none_of(QApplication::allWidgets(), [](const QWidget* any) {
            const auto* button = qobject_cast<const QAbstractButton*>(any);
            return button && button->isDown();
        });
    };
    if (!isClicked() && !QTest::qWaitFor(isClicked)) qFatal("The button was never clicked");
}
inline void TypeText(const QString& text)
{
    for (const QChar c : text) QTest::keyClick(TopWindow()->windowHandle(), c.toLatin1());
    QApplication::processEvents();
}
inline void EnterText(const QString& text)
{
    TypeText(text);
    PressKey(Qt::Key_Return);
}
// An entry of a menu by the letters underlined.
inline void ChooseEntry(int menu, const QStringList& entries)
{
    PressKey(menu, Qt::AltModifier);
    for (const QString& text : entries) {
        QWidget* open = QApplication::activePopupWidget();
        if (!open) qFatal("There is no menu with %s", qPrintable(text));
        KeepPicture(*open, "menu-" + text);
        for (const QAction* entry : open->actions())
            if (const QString shown = entry->text(); QString(shown).remove('&') == text) {
                QTest::keyClick(open, shown[shown.indexOf('&') + 1].toLatin1());
                break;
            }
    }
    QApplication::processEvents();
}
inline QString Focused() { return QApplication::focusWidget() ? QApplication::focusWidget()->objectName() : QString(); }

// Does the work in a window as soon as `find` gives it. The test fails if it has never come by its end.
inline void Await(const std::function<QWidget*()>& find, const std::function<void()>& work, const std::source_location& caller)
{
    auto* waiting = new QTimer(qApp);
    waiting->setObjectName("InNextWindow");
    waiting->setProperty("file", caller.file_name());
    waiting->setProperty("line", caller.line());
    QObject::connect(waiting, &QTimer::timeout, [=] {
        const QPointer<QWidget> window = find();
        if (!window) return;
        waiting->stop();
        waiting->deleteLater();
        window->setProperty("answered", true);
        work();
        if (window) window->setProperty("answered", false);    // Whoever has left it open waits in vain.
    });
    waiting->start(5);
}
// What the user does in the next window that opens over this one.
inline void InNextWindow(const std::function<void()>& work, const std::source_location& caller = std::source_location::current())
{
    const QPointer<QWidget> now = TopWindow();    // The next window may get the place in memory of one that has closed.
    const auto next = [=] { return TopWindow() && TopWindow() != now && TopWindow()->isActiveWindow() ? TopWindow() : nullptr; };
    Await(next, work, caller);
}
// And in the next menu. A menu that a button opens comes a moment after its key.
inline void InNextMenu(const std::function<void(QMenu&)>& work, const std::source_location& caller = std::source_location::current())
{
    const auto menu = [] { return qobject_cast<QMenu*>(QApplication::activePopupWidget()); };
    const auto inMenu = [=] { work(*menu()); };
    Await(menu, inMenu, caller);
}
