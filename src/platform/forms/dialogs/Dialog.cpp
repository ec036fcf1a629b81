#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

Dialog::Dialog(const QString& title, QWidget* parent) : QDialog(parent), content(new QVBoxLayout), row(new QHBoxLayout)
{
    setWindowTitle(Tr(title));
    auto* bottom = new QWidget;
    look::SetGround(bottom, look::canvas);
    bottom->setLayout(row);
    row->setContentsMargins(24, 12, 24, 12);
    row->setSpacing(8);
    row->addStretch();
    content->setContentsMargins(24, 24, 24, 24);
    content->setSpacing(8);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(1, 1, 1, 1);
    all->setSpacing(0);
    all->addLayout(content, 1);
    all->addWidget(Hairline());
    all->addWidget(bottom);
}

QPushButton* Dialog::AddButton(const QString& text, int result, bool main)
{
    QPushButton* button = look::Button(Tr(text), {}, main ? look::Main : look::Plain);
    button->setMinimumWidth(84);
    button->setAutoDefault(true);
    button->setDefault(main);
    if (result >= 0) connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
    row->addWidget(button);
    return button;
}

QPushButton* Dialog::AddAction(const QString& text, const std::function<void()>& work)
{
    QPushButton* button = AddButton(text, -1, true);
    connect(button, &QPushButton::clicked, this, [this, work, running = std::make_shared<bool>()] {
        if (std::exchange(*running, true)) return;    // A second click may arrive while the work shows its progress.
        if (Try(work)) accept();
        *running = false;
    });
    return button;
}

void Dialog::AddCaption(const QString& text, QWidget* field) { content->addWidget(FieldCaption(text, field)); }

void Dialog::AddNote(const QString& text)
{
    auto* note = new QLabel(Tr(text));
    note->setForegroundRole(QPalette::PlaceholderText);
    note->setFont(look::Font(12));
    note->setWordWrap(true);
    content->addWidget(note);
}

// When a message and the dialog under it close at once, a window manager may leave the keyboard to nobody.
void Dialog::done(int result)
{
    QDialog::done(result);
    if (parentWidget()) parentWidget()->activateWindow();
}

// Without a window manager nobody else draws a frame.
void Dialog::paintEvent(QPaintEvent* event)
{
    QDialog::paintEvent(event);
    if (frameGeometry() != geometry()) return;
    QPainter painter(this);
    look::PaintBox(painter, rect(), look::paper, look::edge, 1, 0);
}

void Dialog::keyPressEvent(QKeyEvent* event)
{
    const bool typing = qobject_cast<QLineEdit*>(focusWidget()) || qobject_cast<QAbstractItemView*>(focusWidget());
    if (event->modifiers() == Qt::NoModifier && !event->text().isEmpty() && !typing)
        for (QPushButton* button : findChildren<QPushButton*>())
            if (button->text().contains('&' + event->text(), Qt::CaseInsensitive)) return button->click();
    // Enter presses the button that has the focus, not the main one.
    auto* focused = qobject_cast<QPushButton*>(focusWidget());
    if (focused && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) return focused->click();
    QDialog::keyPressEvent(event);
}
