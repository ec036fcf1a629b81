#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/preview/PageView.h"
#include "platform/forms/preview/Printing.h"
#include "platform/forms/richtext/IndentRuler.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Signals.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"
#include <QClipboard>
#include <QLabel>
#include <QMenuBar>
#include <QPushButton>
#include <QStatusBar>
#include <QTextTable>
#include <QToolBar>

namespace {
QByteArray AskForText(QWidget* parent)
{
    const QString file = AskForFileToRead(parent, Tr("Open"), "HTML, Text (*.html *.htm *.txt)");
    if (file.isEmpty()) throw Abort{};
    const QString text = ReadTextLines(file).join('\n');
    return (file.endsWith(".txt", Qt::CaseInsensitive) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text).toUtf8();
}
}

TfrmRichViewEditor::TfrmRichViewEditor(const QString& title, const QByteArray& html, const std::vector<print::MergeItem>& fields, QWidget* parent)
    : Dialog(title, parent), opened(html), edit(new RichTextEdit), menus(new QMenuBar), tools(new QToolBar)
{
    setObjectName("frmRichViewEditor");
    edit->Load(html);
    edit->document()->setModified(false);
    edit->setFixedWidth(RichTextEdit::paperWidth + 44);
    edit->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    tools->setIconSize({20, 20});
    auto* desk = new QWidget;
    look::SetGround(desk, look::desk);
    auto* ruler = new IndentRuler(edit);
    ruler->setFixedWidth(edit->width());
    followers.push_back([ruler] { ruler->update(); });
    auto* sheet = new QVBoxLayout(desk);
    sheet->setSpacing(0);
    sheet->addWidget(ruler, 0, Qt::AlignHCenter);
    sheet->addWidget(edit, 1, Qt::AlignHCenter);
    content->setContentsMargins(0, 0, 0, 0);
    content->setSpacing(0);
    content->addWidget(menus);
    content->addWidget(tools);
    content->addWidget(desk, 1);
    AddStatusBar();
    AddButton("&Close", Accepted)->setAutoDefault(false);    // Enter belongs to the text and to the font boxes.

    AddFileMenu();
    AddEditMenu();
    AddFontBoxes();
    AddFontMenu();
    AddParagraphMenu();
    AddInsertMenu(fields);
    AddTableMenu();
    connect(edit, &QTextEdit::cursorPositionChanged, this, &TfrmRichViewEditor::FollowCaret);
    connect(edit, &QTextEdit::currentCharFormatChanged, this, &TfrmRichViewEditor::FollowCaret);
    FollowCaret();
    resize(900, 640);
    edit->setFocus();
}

QByteArray TfrmRichViewEditor::Edit()
{
    exec();
    return HasUnsaved() ? edit->Saved() : opened;
}

bool TfrmRichViewEditor::HasUnsaved() const { return edit->document()->isModified(); }

QAction* TfrmRichViewEditor::Add(QMenu* menu, const QString& text, const Work& work, const QKeySequence& keys)
{
    QAction* action = menu->addAction(Tr(text), this, [this, work] {
        Try(work);
        FollowCaret();
        edit->setFocus();
    });
    action->setShortcut(keys);
    return action;
}

QAction* TfrmRichViewEditor::AddSwitch(QMenu* menu, const QString& text, const QString& icon, const std::function<bool()>& holds,
                                       const std::function<void(bool)>& set, const QKeySequence& keys)
{
    QAction* action = Add(
        menu, text, [holds, set] { set(!holds()); }, keys);
    action->setCheckable(true);
    followers.push_back([action, holds] { action->setChecked(holds()); });
    if (icon.isEmpty()) return action;
    action->setIcon(Icon(icon));
    action->setIconVisibleInMenu(false);
    tools->addAction(action);
    return action;
}

// Tells where the caret stands, and how long the text is.
void TfrmRichViewEditor::AddStatusBar()
{
    auto* bar = new QStatusBar;
    auto *place = new QLabel, *length = new QLabel;
    bar->setSizeGripEnabled(false);
    bar->setContentsMargins(12, 0, 12, 0);
    bar->addWidget(place);
    bar->addPermanentWidget(length);
    content->addWidget(bar);
    followers.push_back([=, this] {
        const QTextCursor caret = edit->textCursor();
        const QTextTable* table = caret.currentTable();
        const QTextTableCell cell = table ? table->cellAt(caret) : QTextTableCell();
        place->setText(Tr(table ? QString("Row %1, column %2 of the table").arg(cell.row() + 1).arg(cell.column() + 1)
                                : QString("Paragraph %1 of %2").arg(caret.blockNumber() + 1).arg(edit->document()->blockCount())));
        const qsizetype words = edit->toPlainText().simplified().count(' ') + !edit->document()->isEmpty();
        length->setText(Tr(QString("Words: %1").arg(words)));
    });
}

void TfrmRichViewEditor::FollowCaret()
{
    for (const Work& follow : followers) follow();
}

QColor TfrmRichViewEditor::AskForColour(const QBrush& start) { return ::AskForColour(start.style() == Qt::NoBrush ? QColor() : start.color(), this); }

int TfrmRichViewEditor::AskForNumber(const QString& title, const QString& prompt, int start, int most)
{
    const QString typed = ask->Text(title, prompt, QString::number(start));
    if (typed.isNull()) throw Abort{};
    if (typed.toInt() < 1 || typed.toInt() > most) throw DatabaseError{QString("Please enter a number from 1 to %1").arg(most)};
    return typed.toInt();
}

void TfrmRichViewEditor::AddFileMenu()
{
    QMenu* menu = menus->addMenu(Tr("&File"));
    // New and Open replace the text as an edit, so that Undo brings the old one back.
    const auto replaceAll = [this](const QByteArray& html) {
        QTextCursor all(edit->document());
        all.beginEditBlock();
        all.select(QTextCursor::Document);
        all.removeSelectedText();
        edit->Insert(html);
        QTextFrame* page = edit->document()->rootFrame();
        QTextFrameFormat format = page->frameFormat();
        const QTextFrameFormat other = print::LoadRichText(html)->rootFrame()->frameFormat();
        for (const int property : {QTextFormat::BackgroundBrush, QTextFormat::BackgroundImageUrl})
            format.setProperty(property, other.property(property));
        page->setFrameFormat(format);
        all.endEditBlock();
    };
    const auto pages = [this] {
        print::Report report{.name = windowTitle(), .page = print::A4(QPageLayout::Portrait, 15), .body = {print::RichBlock(edit->Saved())}};
        return print::LayOut(std::make_shared<const print::Report>(WithPageSetup(std::move(report))));
    };
    Add(menu, "&New", [=] { replaceAll({}); });
    Add(
        menu, "&Open...", [=, this] { replaceAll(AskForText(this)); }, QKeySequence::Open);
    Add(menu, "&Insert File...", [this] { edit->Insert(AskForText(this)); });
    Add(menu, "Save &As...", [this] {
        if (const QString file = AskForFile(this, windowTitle() + ".html", "HTML (*.html)"); !file.isEmpty()) ReplaceFile(file, edit->Saved());
    });
    Add(menu, "&Export...", [=, this] {
        if (const QString file = AskForFile(this, windowTitle() + ".pdf", "PDF Files (*.pdf);;RTF (*.rtf)"); !file.isEmpty())
            print::Write(pages(), file);
    });
    menu->addSeparator();
    Add(menu, "Page &Setup...", [] { TSignalClient().Send(Signal::SystemMenuClick, "PageSetup"); });
    const auto setBackground = [this](const QBrush& ground) {
        print::SetPagePicture(*edit->document(), {});
        QTextFrameFormat format = edit->document()->rootFrame()->frameFormat();
        ground.style() == Qt::NoBrush ? format.clearBackground() : format.setBackground(ground);
        edit->document()->rootFrame()->setFrameFormat(format);
    };
    AddSwitch(
        menu, "Page &Background...", {}, [this] { return edit->document()->rootFrame()->frameFormat().background().style() == Qt::SolidPattern; },
        [=, this](bool set) { setBackground(set ? QBrush(AskForColour({})) : QBrush()); });
    AddSwitch(
        menu, "Background Pi&cture...", {}, [this] { return !print::PagePictureOf(*edit->document()).isEmpty(); },
        [this](bool set) { print::SetPagePicture(*edit->document(), set ? AskForPicture(this) : QImage()); });
    Add(menu, "Print Pre&view", [=, this] {
        Dialog preview("Print Preview", this);
        auto* view = new PageView;
        preview.content->addWidget(view);
        preview.AddButton("&Close", Accepted, true);
        preview.resize(size());
        view->Show(pages());
        preview.exec();
    });
    Add(
        menu, "&Print...", [=, this] { PrintPages(pages(), this); }, QKeySequence::Print);
    menu->addSeparator();
    Add(menu, "E&xit", [this] { accept(); });
}

void TfrmRichViewEditor::AddEditMenu()
{
    QMenu* menu = menus->addMenu(Tr("&Edit"));
    Add(
        menu, "&Undo", [this] { edit->undo(); }, QKeySequence::Undo);
    Add(
        menu, "&Redo", [this] { edit->redo(); }, QKeySequence::Redo);
    menu->addSeparator();
    Add(
        menu, "Cu&t", [this] { edit->cut(); }, QKeySequence::Cut);
    Add(
        menu, "&Copy", [this] { edit->copy(); }, QKeySequence::Copy);
    Add(
        menu, "&Paste", [this] { edit->paste(); }, QKeySequence::Paste);
    Add(menu, "Paste as Te&xt", [this] { edit->insertPlainText(QGuiApplication::clipboard()->text()); });
    Add(
        menu, "Select &All", [this] { edit->selectAll(); }, QKeySequence::SelectAll);
    menu->addSeparator();
    Add(
        menu, "&Find...",
        [this] {
            sought = ask->Text("Find", "Search for", sought);
            FindNext();
        },
        QKeySequence::Find);
    Add(
        menu, "Find &Next", [this] { FindNext(); }, Qt::Key_F3);
    Add(menu, "R&eplace...", [this] { Replace(); });
}

void TfrmRichViewEditor::FindNext()
{
    if (sought.isEmpty() || edit->find(sought)) return;
    const QTextCursor first = edit->document()->find(sought);
    first.isNull() ? ask->Say("No matches were found.") : edit->setTextCursor(first);
}

void TfrmRichViewEditor::Replace()
{
    sought = ask->Text("Replace", "Search for", sought);
    const QString other = sought.isEmpty() ? QString() : ask->Text("Replace", "Replace with", "");
    if (other.isNull()) return;
    QTextCursor found = edit->document()->find(sought), all(edit->document());
    if (found.isNull()) return ask->Say("No matches were found.");
    all.beginEditBlock();
    for (; !found.isNull(); found = edit->document()->find(sought, found)) found.insertText(other);
    all.endEditBlock();
}
