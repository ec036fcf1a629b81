#include "home/HomePage.h"
#include "home/HomeView.h"
#include "platform/forms/look/Look.h"
#include "platform/net/HttpGet.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"
#include <QTabBar>
#include <QTimer>

namespace {
// "Red - with expired Grace Period." with its colour word in its colour.
QString Coloured(const QString& hint)
{
    if (hint.isEmpty()) return hint;
    QStringList parts;
    const QColor colours[] = {look::red, look::blue, look::ink};
    for (const QString& part : Tr(hint).split("  ", Qt::SkipEmptyParts)) {
        const QString text = part.trimmed().toHtmlEscaped();
        parts << "<b style=\"font-weight:600;color:" + colours[std::min<qsizetype>(parts.size(), 2)].name() + "\">" + text.section(" - ", 0, 0) +
                     "</b> - " + text.section(" - ", 1);
    }
    return parts.join("&nbsp;&nbsp;&nbsp; ");
}
}

HomePage::HomePage(Database& db, Screens& screens, std::vector<HomeList> shown, QWidget* parent)
    : TfrmBase(parent), db(db), screens(screens), lists(std::move(shown)), tabs(new QTabBar), halfMinute(new QTimer(this))
{
    setWindowTitle(Tr("Home Page"));
    for (const HomeList& list : lists) tabs->addTab(Tr(list.caption));
    tabs->setDrawBase(false);
    tabs->setExpanding(false);
    auto* strip = new QWidget;
    look::SetGround(strip, look::canvas);
    auto* row = new QHBoxLayout(strip);
    row->setContentsMargins(0, 4, 0, 0);
    row->addWidget(tabs);
    row->addStretch();
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(strip, 0, Qt::AlignTop);    // Also over an empty page.

    defaultFavorites = {"Policy",      "Proposal",         "Premium Deposit",      "Family Member",
                        "Premium Due", "Premium Reminder", "Insurance Calculator", "Family at a Glance",
                        "Letters"};

    if (ConnectionValue("PremiumDueOnStartUp", "True") != "True") tabs->setCurrentIndex(1);
    Try([this] { ShowList(tabs->currentIndex()); });    // The other tabs and the menus may work all the same.
    connect(tabs, &QTabBar::currentChanged, this, &HomePage::ShowList);
    connect(tabs, &QTabBar::tabBarClicked, this, [this](int tab) {
        if (tab == tabs->currentIndex()) Try([&] { ShowList(tab); });    // With its choices as they are now.
    });
    db.OnSave(this, [this](const Changes& changes) {
        const HomeList& list = lists[size_t(tabs->currentIndex())];
        outdated |= list.sql.isEmpty() || changes.Touch(list.sql + list.restsOn);    // Figures without a query of their own may come from any table.
    });
    connect(halfMinute, &QTimer::timeout, this, &HomePage::LookQuietly);
    halfMinute->start(30'000);
}

void HomePage::ShowList(int tab)
{
    for (int i = 0; i < tabs->count(); ++i) tabs->setTabIcon(i, Icon(lists[size_t(i)].icon, i == tab ? look::ink : look::softInk));
    delete std::exchange(view, nullptr);    // If the new list can't be read, the page stays empty until it is read anew.
    outdated = false;
    view = new HomeView(db, screens, lists[size_t(tab)]);
    layout()->addWidget(view);
    view->show();
    connect(view, &HomeView::Begins, this, [this] {
        db.Hear();
        if (outdated) ReadRows();
    });
    connect(view, &HomeView::Done, this, [this] {
        if (outdated) ReadRows();
    });
    setFocusProxy(view);
    if (!tabs->hasFocus()) view->setFocus();
    SetHint(Coloured(lists[size_t(tab)].hint));
}

void HomePage::FormPrint()
{
    if (view) view->FormPrint();
}

void HomePage::FormSearch(bool again)
{
    if (view) view->FormSearch(again);
}

void HomePage::ExportTo()
{
    if (view) view->ExportTo();
}

void HomePage::Reload()
{
    outdated = false;    // Also if it fails: the message brings the window back to the front, and with it the next one.
    halfMinute->start();
    Try([this] { view && (view->IsRunning() || view->HasItsChoices()) ? ReadRows() : ShowList(tabs->currentIndex()); });
}

void HomePage::ReadRows()
{
    outdated = false;
    halfMinute->start();
    view->Read();
}

// People phone from this list while other desks take the premiums. Nothing is read unless something was saved.
void HomePage::LookQuietly()
{
    if (!isVisible() || !view || view->IsInUse() || QApplication::activeModalWidget() || QApplication::activePopupWidget() || net::Waiting()) return;
    try {
        db.Hear();
        if (!outdated) return;
        view->ReadQuietly();
        outdated = false;
    } catch (...) {
        halfMinute->stop();    // Nobody has asked for anything. Whoever does will hear of it, and the looks go on.
    }
}

// Premiums may have been deposited in another window or at another desk, and a new day may have begun.
bool HomePage::event(QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate) {
        try {
            db.Hear();
        } catch (const Abort&) {    // The program waits for the server, perhaps for this very list.
            return TfrmBase::event(event);
        } catch (...) {    // A message would bring the window back to the front, and with it the next one. Whatever reads the list tells of it.
        }
        if (outdated || (!view && event->type() == QEvent::Show)) Reload();    // Without a view the server was away.
    }
    return TfrmBase::event(event);
}
