/*
 * Shows messages, questions and one-line prompts in a common modal box, and runs work whose
 * failures have to reach the user. Try turns an exception into a message by way of the global ask,
 * and its result tells the caller whether the work was done. BusyCursor shows the wait cursor for
 * as long as it lives; a box opened meanwhile lays an arrow over it.
 */
#include "platform/forms/Messages.h"
#include "platform/data/Database.h"
#include "platform/forms/Look.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {
// Icon, text and buttons. A button also answers to its letter without Alt.
class Box : public QDialog {
public:
    Box(const QString& title, const QString& text, const QString& icon, const QColor& colour)
        : QDialog(QApplication::activeWindow()), content(new QVBoxLayout), row(new QHBoxLayout)
    {
        setWindowTitle(title);
        auto* message = new QLabel(text);
        message->setTextFormat(Qt::PlainText);
        message->setTextInteractionFlags(Qt::TextSelectableByMouse);
        // Measures the text unwrapped, in a space too large to limit it. A text 300 pixels wide
        // gets a label of at least 302 and no wrapping; one of 900 is wrapped at a minimum width
        // of 440.
        const int width = fontMetrics().boundingRect(QRect(0, 0, 10'000, 10'000), 0, text).width() + 2;
        message->setWordWrap(width > widest);
        message->setMinimumWidth(std::min(width, widest));
        content->addWidget(message);
        content->addStretch();
        auto* top = new QHBoxLayout;
        top->setSpacing(16);
        if (!icon.isEmpty()) {
            auto* picture = new QLabel;
            picture->setPixmap(Icon(icon, colour).pixmap(QSize(32, 32), devicePixelRatio()));
            top->addWidget(picture, 0, Qt::AlignTop);
            message->setMinimumHeight(32);
            message->setAlignment(Qt::AlignVCenter | Qt::AlignLeft);
        }
        top->addLayout(content, 1);
        auto* all = new QVBoxLayout(this);
        all->setContentsMargins(24, 24, 24, 16);
        all->setSpacing(24);
        // The box always has the size its contents ask for, and the user can't resize it.
        all->setSizeConstraint(QLayout::SetFixedSize);
        all->addLayout(top);
        all->addLayout(row);
        row->setSpacing(8);
        row->addStretch();
    }
    void AddButton(const QString& text, int result, bool main = false)
    {
        QPushButton* button = look::Button(text, {}, main ? look::Main : look::Plain);
        button->setMinimumWidth(84);
        button->setAutoDefault(true);
        button->setDefault(main);
        connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
        row->addWidget(button);
    }
    bool Run()
    {
        // Override cursors form a stack: the arrow lies over the wait cursor of a BusyCursor,
        // which comes back when the arrow is taken off.
        QApplication::setOverrideCursor(Qt::ArrowCursor);    // busy work may ask
        const int result = exec();
        QApplication::restoreOverrideCursor();
        return result == Accepted;
    }

    QVBoxLayout* content;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        // In a line edit a letter is text to be typed, not a button. Keys without text must be
        // left out, since a search for '&' alone would match the first button that has a letter.
        if (event->modifiers() == Qt::NoModifier && !event->text().isEmpty() && !qobject_cast<QLineEdit*>(focusWidget()))
            for (QPushButton* button : findChildren<QPushButton*>())
                if (button->text().contains('&' + event->text(), Qt::CaseInsensitive)) return button->click();
        QDialog::keyPressEvent(event);
    }

private:
    static constexpr int widest = 440;
    QHBoxLayout* row;
};
}

void MessageBoxes::Say(const QString& message, Kind kind)
{
    // Each branch builds the box directly in place; this matters because a QDialog can be neither
    // copied nor moved.
    Box box = kind == Error     ? Box(Tr("Error"), Tr(message), "error", look::red)
              : kind == Warning ? Box(Tr("Warning"), Tr(message), "warning", look::ochre)
                                : Box(Tr("Information"), Tr(message), "info", look::leaf);
    box.AddButton(Tr("OK"), QDialog::Accepted, true);
    box.Run();
}

bool MessageBoxes::Yes(const QString& question)
{
    // Enter means Yes unless the focus is on the other button; Escape or closing the window counts
    // as No.
    Box box(Tr("Confirm"), Tr(question), "question", look::leaf);
    box.AddButton(Tr("&Yes"), QDialog::Accepted, true);
    box.AddButton(Tr("&No"), QDialog::Rejected);
    return box.Run();
}

QString MessageBoxes::Text(const QString& title, const QString& prompt, const QString& start)
{
    Box box(Tr(title), Tr(prompt), {}, {});
    auto* text = new QLineEdit(start);
    text->setMinimumWidth(320);
    box.content->addWidget(text);
    text->selectAll();
    text->setFocus();
    box.AddButton(Tr("OK"), QDialog::Accepted, true);
    box.AddButton(Tr("Cancel"), QDialog::Rejected);
    // Cancelling gives a null string, while OK never does, even with nothing typed. Callers can
    // tell the two apart with isNull.
    if (!box.Run()) return {};
    return text->text().isNull() ? QString("") : text->text();
}

// Returns true only if work ran to its end. Abort ends it silently, without a message and without
// a call of refused. A DatabaseError is shown as a warning, other standard exceptions as an error.
bool Try(const std::function<void()>& work, const std::function<void(const QString&)>& refused)
{
    QString message, field;
    Ask::Kind kind = Ask::Warning;
    try {
        work();
        return true;
    } catch (const Abort&) {
        return false;
    } catch (const DatabaseError& error) {
        message = error.message;
        field = error.field;
    } catch (const std::exception& error) {
        message = QString::fromUtf8(error.what());
        kind = Ask::Error;
    }
    // Outside the handlers, so that what the message lets happen may fail in its turn.
    ask->Say(message, kind);
    // Comes after the message, so refused can lead the user to the field. The name is empty if the
    // failure wasn't a DatabaseError or that error named no field.
    if (refused) refused(field);
    return false;
}

// Each object adds one cursor to the stack and takes one off, so they can be nested, and an
// exception that ends the work restores the cursor too.
BusyCursor::BusyCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
BusyCursor::~BusyCursor() { QApplication::restoreOverrideCursor(); }
