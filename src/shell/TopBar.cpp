/*
 * Builds the row at the top of the window: the title, the menus and the tool buttons. Menu entries
 * and buttons hand the name of a tool to `screens`; the favourites button instead drops a menu
 * made from the last names given to ShowFavorites. The buttons are also kept in `tools` in the
 * order of their creation, on which Fit relies when it takes away texts to gain room. The check
 * for a new version and the programs get a button only if their tools are registered before the
 * bar is built.
 */
#include "shell/TopBar.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QShortcut>

namespace {
QPalette OnBar(const QColor& text)
{
    QPalette colours;
    colours.setColor(QPalette::Window, look::bar);
    colours.setColor(QPalette::Midlight, look::barHover);
    colours.setColor(QPalette::WindowText, look::barText);
    colours.setColor(QPalette::ButtonText, text);
    // Must come after the line above, which sets the colour for all states, the disabled one
    // included.
    colours.setColor(QPalette::Disabled, QPalette::ButtonText, look::barOff);
    return colours;
}
}

TopBar::TopBar(Screens& screens, const QString& title, QWidget* parent) : QWidget(parent), screens(screens), menus(new QMenuBar)
{
    setPalette(OnBar(look::barTool));
    setFixedHeight(look::LineHeight() + 26);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(15, 0, 7, 0);
    row->setSpacing(1);

    auto *mark = new QLabel, *name = new QLabel(title);
    mark->setPixmap(Icon("mark", look::marigold).pixmap(QSize(19, 19), devicePixelRatio()));
    name->setFont(look::Font(15, true));
    row->addWidget(mark);
    row->addSpacing(8);
    row->addWidget(name);
    row->addSpacing(17);
    menus->setPalette(OnBar(look::barText));
    menus->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    for (const QString menu : {"&File", "&Edit", "&Go", "&Tools", "&Help"})
        AddScreens(*menus->addMenu(Tr(menu)), screens, QString(menu).remove('&'),
                   [&screens](const QString& chosen) { Try([&] { screens.Show(chosen); }); });
    for (QAction* menu : menus->actions())
        if (menu->menu()->isEmpty()) menus->removeAction(menu);    // Hidden, it would still take its Alt letter.
    for (QAction* language : menus->findChildren<QAction*>()) {
        const QString name = language->data().toString();
        if (!name.startsWith("Language")) continue;
        language->setCheckable(true);
        // The entry LanguageENG is ticked if LanguageCode() gives ENG.
        language->setChecked(name == "Language" + LanguageCode());
    }
    menus->setMinimumWidth(menus->sizeHint().width());    // all of them stay in sight
    row->addWidget(menus);
    row->addStretch(1);
    line = AddLine();
    favorites = AddTool("My Favorite", "star", {});
    row->addStretch(1);
    AddTool("Home", "home", "Home", "Alt+Home");
    AddTool("Back", "back", "Back", "Alt+Left");
    AddTool("Print", "print", "Print");
    AddTool("Search", "search", "Find");
    AddTool("SMS", "sms", "ImmediateSMS");
    AddLine();
    if (screens.FindTool("CheckNewVersion")) AddTool("Check New Ver", "update", "CheckNewVersion");
    for (const QString program : {"Trivenska", "TrivenskaPlus"})
        if (screens.FindTool(program)) AddTool("Start " + program, "companion", program);
    connect(favorites, &QPushButton::clicked, this, &TopBar::DropFavorites);
    ShowFavorites(false, {});
}

QPushButton* TopBar::AddTool(const QString& text, const QString& icon, const QString& name, const QString& keys)
{
    QPushButton* tool = look::Button(Tr(text), {}, look::Flat);
    tool->setIcon(Icon(icon, name.isEmpty() ? look::barText : look::barTool, look::barOff));
    tool->setIconSize({18, 18});
    // A click leaves the keyboard focus where it was.
    tool->setFocusPolicy(Qt::NoFocus);
    // Fit takes the text back from here after it has emptied the button.
    tool->setToolTip(tool->text());
    const auto open = [this, name] { Try([&] { screens.Show(name); }); };
    if (name.isEmpty())
        tool->setPalette(OnBar(look::barText));
    else
        connect(tool, &QPushButton::clicked, this, open);
    if (!keys.isEmpty()) new QShortcut(QKeySequence(keys), this, open);
    tools.push_back(tool);
    layout()->addWidget(tool);
    return tool;
}

QWidget* TopBar::AddLine()
{
    auto* holder = new QWidget;
    auto* inner = new QHBoxLayout(holder);
    inner->setContentsMargins(8, 0, 6, 0);
    auto* hair = new QWidget;
    hair->setFixedSize(1, 20);
    look::SetGround(hair, {0x4A, 0x6A, 0x57});
    inner->addWidget(hair);
    layout()->addWidget(holder);
    return holder;
}

// Switched off, only the first menu still opens, with the three entries listed below. Switched on,
// it enables each entry of that menu, also one that EnableEntry had disabled before.
void TopBar::EnableMainMenu(bool on)
{
    for (QAction* menu : menus->actions()) {
        const bool file = menu == menus->actions().first();
        menu->setEnabled(on || file);
        if (!file) continue;
        for (QAction* entry : menu->menu()->actions())
            entry->setEnabled(on || QStringList{"ConnectionFile", "Restore", "Exit"}.contains(entry->data().toString()));
    }
    for (QPushButton* tool : tools) tool->setEnabled(on);
}

void TopBar::EnableEntry(const QString& name, bool on)
{
    for (QAction* menu : menus->actions())
        for (QAction* entry : menu->menu()->actions())
            if (entry->data() == name) entry->setEnabled(on);
}

void TopBar::ShowFavorites(bool shown, const QStringList& names)
{
    favorites->setVisible(shown);
    line->setVisible(shown);
    favoriteNames = names;
    // The layout skips hidden widgets, so the room left for the texts may have changed.
    Fit();
}

void TopBar::DropFavorites()
{
    QMenu menu;
    for (const QString& name : favoriteNames) menu.addAction(Tr(name))->setData(name);
    menu.addSeparator();
    // This entry gets no data, and the empty name read below stands for the dialog of favourites.
    menu.addAction(Tr("Favorite Screen") + "...");
    const QAction* chosen = OpenMenu(menu, *favorites, QPoint(0, favorites->height() + 7));
    if (!chosen) return;
    const QString name = chosen->data().toString();
    Try([&] { name.isEmpty() ? screens.Show("FavoriteScreen") : screens.ShowFavorite(name); });
}

void TopBar::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), look::bar); }

// Where the texts have no room some tools show their icon only.
void TopBar::Fit()
{
    // Each number is the last index that loses its text. Index 0 is the favourites button, which
    // is exempt, so the first round shows all texts; 5 strips Home to SMS, 7 also the next two.
    // Each round sets every text anew, so they return when the bar widens. If even the last round
    // is too wide, its result stays.
    for (const int withoutText : {0, 5, 7}) {
        for (int i = 0; i < int(tools.size()); ++i) {
            const bool bare = tools[size_t(i)] != favorites && i <= withoutText;
            tools[size_t(i)]->setText(bare ? QString() : tools[size_t(i)]->toolTip());
        }
        if (layout()->sizeHint().width() <= width()) return;
    }
}

// A width of 0 lets the window become narrower than the buttons with their texts; otherwise Fit
// would have no occasion to shorten them.
QSize TopBar::minimumSizeHint() const { return {0, height()}; }

void TopBar::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    Fit();
}
