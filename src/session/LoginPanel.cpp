/*
 * Draws the login page and turns what is typed into the signal Login; opening the database is left
 * to whoever receives it. Enter moves from the name to the password, and from there Enter, Tab or
 * the button lead to Go. The form starts hidden, so only the background shows until
 * AskForUser(true).
 */
#include "session/LoginPanel.h"
#include "platform/forms/look/Garland.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {
QLabel* Caption(const QString& text, QWidget* of)
{
    auto* caption = new QLabel(Tr(text));
    caption->setForegroundRole(QPalette::PlaceholderText);
    caption->setBuddy(of);
    return caption;
}
}

LoginPanel::LoginPanel(QWidget* parent) : QWidget(parent), form(new QWidget(this)), user(new QLineEdit), password(new QLineEdit)
{
    user->setObjectName("edtUser");
    password->setObjectName("edtPassword");
    password->setEchoMode(QLineEdit::Password);
    password->installEventFilter(this);
    auto* go = look::Button({}, "go", look::Main);
    go->setObjectName("imgGo");
    go->setToolTip(Tr("Login"));
    go->setFixedWidth(48);
    const int height = look::FieldHeight() + 4;
    for (QWidget* control : std::initializer_list<QWidget*>{user, password, go}) control->setFixedHeight(height);

    auto* lines = look::Borderless<QVBoxLayout>(form, 6);
    lines->addWidget(MakeTitle());
    lines->addSpacing(20);
    lines->addWidget(Caption("User Name :", user));
    lines->addWidget(user);
    lines->addSpacing(10);
    lines->addWidget(Caption("Password :", password));
    auto* last = new QHBoxLayout;
    last->setSpacing(8);
    last->addWidget(password);
    last->addWidget(go);
    lines->addLayout(last);
    form->setFixedWidth(336);
    form->hide();
    auto* all = new QVBoxLayout(this);
    all->addWidget(form, 0, Qt::AlignCenter);
    setFocusProxy(user);

    connect(user, &QLineEdit::returnPressed, password, qOverload<>(&QWidget::setFocus));
    connect(password, &QLineEdit::returnPressed, this, &LoginPanel::Go);
    connect(go, &QPushButton::clicked, this, &LoginPanel::Go);
}

// The password is cleared when the form is shown and when it is hidden, so it doesn't stay in the
// box after a login. The name is kept but selected: it can be used again or simply typed over.
void LoginPanel::AskForUser(bool on)
{
    form->setVisible(on);
    password->clear();
    if (on) user->setFocus();
    user->selectAll();
}

// Only the name is trimmed, as blanks can be part of a password.
void LoginPanel::Go() { emit Login(user->text().trimmed(), password->text()); }

// The password ends the form: Tab is as good as Enter.
bool LoginPanel::eventFilter(QObject* watched, QEvent* event)
{
    // The filter is installed on the password box alone, so Tab in the name still moves on as
    // usual. Shift+Tab arrives as Key_Backtab and goes back to the name.
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Tab) return QWidget::eventFilter(watched, event);
    Go();
    return true;
}

void LoginPanel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::canvas);
    PaintGarland(painter, rect());
}
