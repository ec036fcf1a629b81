/*
 * Puts questions, messages, file choices and progress before the user and hands the answer back to
 * the caller. Short texts go through one kind of box with icon, text and buttons, while longer
 * matter gets a dialog with a read-only text field. The boxes run modally through a helper that
 * sets the cursor for their duration, and their result codes become a bool, a text or an
 * exception. Progress alone keeps state between calls: a timer and a window, which last until the
 * work is declared ended.
 */
#include "platform/forms/dialogs/Messages.h"
#include "platform/data/Database.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/ProgressWindow.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Errors.h"
#include "platform/system/InScreenLanguage.h"
#include <QApplication>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {
// Icon, text and buttons.
class Box : public Dialog {
public:
    Box(const QString& title, const QString& text, const QString& icon, const QColor& colour) : Dialog(title, QApplication::activeWindow())
    {
        auto* message = new QLabel(text);
        message->setObjectName("message");
        message->setTextFormat(Qt::PlainText);
        message->setTextInteractionFlags(Qt::TextSelectableByMouse);
        // Measured without wrapping, so this is the width of the longest line. A text 300 pixels
        // wide gets a minimum of 302 and no wrapping; one of 600 gets 440 and wraps.
        const int width = fontMetrics().boundingRect(QRect(0, 0, 10'000, 10'000), 0, text).width() + 2;
        message->setWordWrap(width > widest);
        message->setMinimumWidth(std::min(width, widest));
        auto* line = new QHBoxLayout;
        line->setSpacing(16);
        if (!icon.isEmpty()) {
            auto* picture = new QLabel;
            picture->setPixmap(Icon(icon, colour).pixmap(QSize(32, 32), devicePixelRatio()));
            line->addWidget(picture, 0, Qt::AlignTop);
            // As high as the icon, so that a single line stands centred beside it.
            message->setMinimumHeight(32);
            message->setAlignment(Qt::AlignVCenter | Qt::AlignLeft);
        }
        line->addWidget(message, 1);
        content->addLayout(line);
        // The dialog keeps to the size its layout asks for, and the user can't resize it.
        layout()->setSizeConstraint(QLayout::SetFixedSize);
    }

private:
    static constexpr int widest = 440;
};

// Busy work may ask, so the usual cursor comes back for as long.
int ResultOf(QDialog& box)
{
    // Override cursors form a stack: the arrow lies on top of a busy cursor, and taking it off
    // brings that one back.
    QApplication::setOverrideCursor(Qt::ArrowCursor);
    const int result = box.exec();
    QApplication::restoreOverrideCursor();
    return result;
}

// True: the user agrees.
bool Run(QDialog& box) { return ResultOf(box) == QDialog::Accepted; }

// It must differ from Accepted (1) and Rejected (0), or YesOrNo could not tell a "No" from a
// closed box.
constexpr int saidNo = 2;    // A closed box is QDialog::Rejected.

// Enter agrees, unless something would be lost by it.
int AnswerTo(const QString& question, bool loses)
{
    const InScreenLanguage speaking;
    Box box("Confirm", Tr(question), "question", look::leaf);
    box.AddButton("&Yes", QDialog::Accepted, !loses);
    QPushButton* no = box.AddButton("&No", saidNo, loses);
    if (loses) no->setFocus();
    return ResultOf(box);
}

QPlainTextEdit* Reader()
{
    auto* text = new QPlainTextEdit;
    text->setReadOnly(true);
    text->setFrameShape(QFrame::NoFrame);
    return text;
}
}

void MessageBoxes::Say(const QString& message, Kind kind)
{
    const InScreenLanguage speaking;
    // Each branch builds the box in place; a QDialog can be neither copied nor moved.
    Box box = kind == Error     ? Box("Error", Tr(message), "error", look::red)
              : kind == Warning ? Box("Warning", Tr(message), "warning", look::ochre)
                                : Box("Information", Tr(message), "info", look::leaf);
    box.AddButton("OK", QDialog::Accepted, true);
    Run(box);
}

bool MessageBoxes::Yes(const QString& question) { return AnswerTo(question, false) == QDialog::Accepted; }
// "No" and a closed box both count as a refusal here.
bool MessageBoxes::MayLose(const QString& question) { return AnswerTo(question, true) == QDialog::Accepted; }

// Three outcomes: true for "Yes", false for "No", and an Abort thrown when the box is closed
// without an answer. Callers must let that exception end their work.
bool MessageBoxes::YesOrNo(const QString& question, bool loses)
{
    const int answer = AnswerTo(question, loses);
    if (answer == QDialog::Rejected) throw Abort{};
    return answer == QDialog::Accepted;
}

bool MessageBoxes::GoesOn(const QString& request)
{
    const InScreenLanguage speaking;
    Box box("Information", Tr(request), "info", look::leaf);
    box.AddButton("OK", QDialog::Accepted, true);
    box.AddButton("Cancel", QDialog::Rejected);
    return Run(box);
}

QString MessageBoxes::FileName(const QString& title, const QString& start, const QString& kinds, Purpose purpose)
{
    QWidget* parent = QApplication::activeWindow();
    // The two calls take the start and the kinds in opposite order. The save dialog returns an
    // empty name when it is cancelled.
    return purpose == ToRead ? AskForFileToRead(parent, Tr(title), kinds, start) : QFileDialog::getSaveFileName(parent, Tr(title), start, kinds);
}

QString MessageBoxes::Text(const QString& title, const QString& prompt, const QString& start)
{
    Box box(title, Tr(prompt), {}, {});
    auto* text = new QLineEdit(start);
    text->setMinimumWidth(320);
    box.content->addWidget(text);
    text->selectAll();
    text->setFocus();
    box.AddButton("OK", QDialog::Accepted, true);
    box.AddButton("Cancel", QDialog::Rejected);
    if (!Run(box)) return {};
    // A null string means cancelled. An empty field that was confirmed therefore comes back as an
    // empty but non-null string, and callers tell the two apart with isNull().
    return text->text().isNull() ? QString("") : text->text();
}

QString MessageBoxes::Folder(const QString& title, const QString& start)
{
    return QFileDialog::getExistingDirectory(QApplication::activeWindow(), Tr(title), start);
}

void MessageBoxes::Show(const QString& title, const QStringList& lines)
{
    Dialog box(title, QApplication::activeWindow());
    QPlainTextEdit* text = Reader();
    text->setPlainText(lines.join('\n'));
    text->setWordWrapMode(QTextOption::NoWrap);
    const QSize all = text->fontMetrics().size(0, text->toPlainText());
    // The 40 pixels leave room around the text. A text of 900 by 200 gets a minimum of 760 by 240
    // and scrolls sideways.
    text->setMinimumSize(QSize(std::clamp(all.width() + 40, 360, 760), std::clamp(all.height() + 40, 120, 480)));
    box.content->addWidget(text);
    box.AddButton("&Close", QDialog::Accepted, true)->setFocus();
    Run(box);
}

// Enter and Escape both stop the save.
bool MessageBoxes::PassesOver(const std::vector<Objection>& objections)
{
    Dialog box("Underwriting Warning", QApplication::activeWindow());
    auto* list = new QListWidget;
    QPlainTextEdit* full = Reader();
    for (const Objection& objection : objections) list->addItem(Tr(objection.brief));
    QObject::connect(list, &QListWidget::currentRowChanged, full,
                     [&](int row) { full->setPlainText(row < 0 ? QString() : Tr(objections[size_t(row)].full)); });
    // This comes after the connection, so that selecting the first row also fills in its full
    // text. Rows were added in the order of the objections, which lets the row serve as their
    // index.
    list->setCurrentRow(0);
    list->setWordWrap(true);
    list->setFrameShape(QFrame::NoFrame);
    list->setFixedWidth(250);
    full->setMinimumSize(360, 160);
    auto* line = new QHBoxLayout;
    line->setSpacing(16);
    line->addWidget(list);
    line->addWidget(full, 1);
    box.content->addLayout(line);
    box.AddButton("&Cancel Saving", QDialog::Rejected, true)->setFocus();
    box.AddButton("Continue &Saving", QDialog::Accepted);
    return Run(box);
}

// Short work ends before it gets a window.
bool MessageBoxes::ShowProgress(const QString& text, int percent, bool cancellable)
{
    constexpr int patience = 400;
    // The clock starts with the first call of a piece of work. With calls at 0, 150 and 450 ms,
    // the first two return true, which means go on, and the third opens the window.
    if (!working.isValid()) working.start();
    if (!progress && working.elapsed() < patience) return true;
    if (!progress) progress = new ProgressWindow(QApplication::activeWindow());
    return progress->Show(text, percent, cancellable);
}

void MessageBoxes::EndProgress()
{
    // The next work gets its own 400 ms. Without this the clock would run on, and even short work
    // would open a window at once.
    working.invalidate();
    if (!progress) return;
    // Read before the window is deleted, since it is needed afterwards.
    QWidget* below = progress->parentWidget();
    delete progress;
    if (below) QApplication::setActiveWindow(below);    // A message that follows at once must find its place.
}

// Each object adds one cursor and takes one off, so nested ones keep the wait cursor until the
// outermost ends.
BusyCursor::BusyCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
BusyCursor::~BusyCursor() { QApplication::restoreOverrideCursor(); }
