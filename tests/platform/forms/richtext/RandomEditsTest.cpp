/*
 * Opens one letter per seed in the editor, edits it in up to eight random steps and compares what
 * would show on paper. Printed lays a document out as a list of Seen, and ExpectSame reports where
 * two such lists part. After a step the letter on screen, the saved one and the one saved twice
 * must agree. At the end the whole undo history is walked back and then forward again. The
 * fixture's one random generator decides every place, key and menu entry, so a seed stands for a
 * fixed series of steps.
 */
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/print/Pages.h"
#include "support/Keys.h"
#include <QBuffer>
#include <QClipboard>
#include <QColorDialog>
#include <QTextBlock>
#include <random>

// Random keys and menu entries at random places of a letter. It must be printed after saving as it was before, and as often as it is saved. Undo must
// bring back the letter as it was opened, and Redo what came of it. LETTERS=5000 tries more of them, SEED=17 begins with others.

namespace {
constexpr int lineWidth = QTextFormat::BlockTrailingHorizontalRulerWidth;    // Only a horizontal line has it.

QByteArray Letter()
{
    // The picture is made in memory and put into the HTML as data, so the letter needs no file.
    // The rest mixes what is easily lost in saving: an empty paragraph, an empty cell, a cell with
    // two paragraphs and merge items in text and table.
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QBuffer file;
    picture.save(&file, "PNG");
    return "<p>Dear <a href=\"field:PrintName\">{Name}</a>, your <b>premium</b> is due</p><p style='-qt-paragraph-type:empty'><br></p>"
           "<p align=center>Pay <img width=40 src='data:image/png;base64," +
           file.data().toBase64() +
           "'> in time</p><ol><li>First</li><li>Second</li></ol><table border=1 width='100%'><tr><td>No</td><td>Term</td><td></td></tr>"
           "<tr><td>a</td><td align=right><a href=\"field:Term\">{Term}</a></td><td>b<p>c</p></td></tr></table><p>Yours</p>";
}

// Something that can be seen on a page.
struct Seen {
    size_t page;
    QRect box;
    QString looks;

    // Words that consist of several pieces are measured piece by piece, which may move what follows by a hair.
    bool operator==(const Seen& other) const
    {
        // The distances across and down are added: 12 and 7 are still near, 12 and 8 are not.
        // Testing two opposite corners limits a change of size as well as a shift.
        const auto isNear = [](QPoint one, QPoint two) { return (one - two).manhattanLength() < 20; };
        return page == other.page && looks == other.looks && isNear(box.topLeft(), other.box.topLeft()) &&
               isNear(box.bottomRight(), other.box.bottomRight());
    }
    friend std::ostream& operator<<(std::ostream& out, const Seen& seen)
    {
        const QRect& box = seen.box;
        return out << "page " << seen.page << " at " << box.x() << ", " << box.y() << ": " << box.width() << " x " << box.height() << ' '
                   << qPrintable(seen.looks);
    }
};

// Changes the document it is given, even though the pointer to it is const. Whoever still needs
// the document as it was must pass a clone.
std::vector<Seen> Printed(const print::RichText& text)
{
    // A horizontal line is stored without indents and spacing, and the number of an item in the style that all its words share.
    for (QTextBlock block = text->begin(); block.isValid(); block = block.next()) {
        QTextBlockFormat line;
        line.setProperty(lineWidth, block.blockFormat().property(lineWidth));
        // setBlockFormat replaces the whole format, so of a line's properties only the width of
        // the rule remains.
        if (block.blockFormat().hasProperty(lineWidth)) QTextCursor(block).setBlockFormat(line);
        if (block.textList() && !QTextCursor(block).currentTable()) QTextCursor(block).setBlockCharFormat({});
    }
    const print::Pages pages = print::LayOut(std::make_shared<const print::Report>(print::Report{.page = print::A4(), .body = {{.rich = text}}}));
    std::vector<Seen> all;
    for (size_t page = 0; page < pages.pages.size(); ++page)
        for (const print::Item& item : pages.pages[page].items) {
            const print::Style& style = pages.styles[item.style];
            Seen seen{page + 1, item.box, "picture"};
            if (item.kind == print::Item::Fill) {
                seen.looks = style.ground.name();
                const auto isUnder = [&](const Seen& other) {
                    return other.looks == seen.looks && other.page == seen.page && other.box.contains(seen.box);
                };
                // A fill inside an earlier one of the same colour adds nothing that can be seen.
                // Without this, the same area stored as one box or as nested boxes would count as
                // a difference.
                if (seen.box.isEmpty() || std::ranges::any_of(all, isUnder)) continue;
            }
            if (item.kind == print::Item::Text) {
                // Colour and font are part of the looks, so a word that only lost its bold type is
                // a difference too.
                seen.looks = item.text.trimmed() + ' ' + style.ink.name() + ' ' + style.font.toString();
                seen.box.setWidth(0);    // Blanks at its end don't show.
                if (item.text.trimmed().isEmpty()) continue;
            }
            all.push_back(seen);
        }
    return all;
}

// Tells the first difference, as the others often follow from it.
void ExpectSame(const std::vector<Seen>& is, const std::vector<Seen>& was, const char* what)
{
    // When one list is merely the beginning of the other, mismatch stops at its end. The missing
    // side is then shown as an empty Seen on page 0, which no real item has, since pages count
    // from 1.
    const auto [one, other] = std::ranges::mismatch(is, was);
    if (one == is.end() && other == was.end()) return;
    ADD_FAILURE() << what << "\nis:  " << testing::PrintToString(one == is.end() ? Seen() : *one)
                  << "\nwas: " << testing::PrintToString(other == was.end() ? Seen() : *other);
}

class RandomEdits : public testing::Test {
protected:
    RandomEdits()
    {
        // Qt stores links underlined, and keeps the colour and the alignment of a cell where its first words have theirs.
        const QStringList leftOut{"&Insert/&Picture...", "F&ont/&Underline", "F&ont/&Fill Color...", "F&ont/Su&perscript", "F&ont/Subsc&ript"};
        // The submenus are found by this search as well, so an entry that only opens one is left
        // out below. The menu is kept beside its entry because Act asks whether both are enabled.
        for (const QMenu* menu : editor.findChildren<QMenu*>())
            for (QAction* entry : menu->actions())
                if (!menu->title().contains("File") && !menu->title().contains("Edit") && !entry->menu() && !entry->isSeparator() &&
                    !leftOut.contains(menu->title() + '/' + entry->text()))
                    entries.emplace_back(menu, entry);
        ShowOnTop(editor);
    }

    // Gives 0 to end - 1, so end must be above 0. Each call uses up a number: one call more or
    // less anywhere changes what all seeds do.
    int Below(qsizetype end) { return int(random() % size_t(end)); }

    // Works on a clone, as Printed would otherwise change the letter being edited and its undo
    // history.
    std::vector<Seen> Shown() const { return Printed(print::RichText(edit->document()->clone())); }

    void Select()
    {
        QTextCursor selection(edit->document());
        // The count includes the end of the last paragraph, so the last valid position is end - 1.
        // With end 100, a start at 95 and 9 more characters, the selection stops at 99.
        const int end = edit->document()->characterCount();
        selection.setPosition(Below(end));
        if (Below(2)) selection.setPosition(std::min(end - 1, selection.position() + Below(12)), QTextCursor::KeepAnchor);
        edit->setTextCursor(selection);
    }

    // Text on a horizontal line and a new page are stored above it.
    bool HasMoreThanLine() const
    {
        for (QTextBlock block = edit->document()->begin(); block.isValid(); block = block.next())
            if (const QTextBlockFormat format = block.blockFormat();
                format.hasProperty(lineWidth) && (block.length() > 1 || format.pageBreakPolicy()))
                return true;
        return false;
    }

    // Tells what was done.
    QString Act()
    {
        static const std::vector<QKeyCombination> keys{Qt::Key_Return,
                                                       Qt::Key_Enter,
                                                       Qt::SHIFT | Qt::Key_Return,
                                                       Qt::Key_Backspace,
                                                       Qt::Key_Delete,
                                                       Qt::Key_Q,
                                                       Qt::Key_Space,
                                                       Qt::Key_Tab,
                                                       Qt::SHIFT | Qt::Key_Tab,
                                                       Qt::CTRL | Qt::Key_Backspace,
                                                       Qt::CTRL | Qt::Key_Delete,
                                                       Qt::CTRL | Qt::Key_Return,
                                                       Qt::CTRL | Qt::Key_K,
                                                       Qt::CTRL | Qt::Key_C,
                                                       Qt::CTRL | Qt::Key_X,
                                                       Qt::CTRL | Qt::Key_V};
        if (Below(2)) {
            const QKeyCombination key = keys[size_t(Below(qsizetype(keys.size())))];
            QTest::keyClick(edit, key.key(), key.keyboardModifiers());
            return QKeySequence(key).toString();
        }
        const auto [menu, entry] = entries[size_t(Below(qsizetype(entries.size())))];
        // An entry that is disabled leaves a step in which nothing happens, and the log shows only
        // the selection.
        if (!menu->isEnabled() || !entry->isEnabled()) return {};
        if (entry->text().contains("Color"))
            InNextWindow([] {
                qobject_cast<QColorDialog*>(TopWindow())->setCurrentColor(Qt::yellow);
                PressKey(Qt::Key_Return);
            });
        entry->trigger();
        return menu->title() + '/' + entry->text();
    }

    std::mt19937 random;
    Answers answers;
    TfrmRichViewEditor editor{"Editor", {}, {{"Sum &Assured", "SumAssured"}}};
    // Found inside editor, so it has to be declared after it: members are initialised in the order
    // of their declaration.
    RichTextEdit* edit = editor.findChild<RichTextEdit*>();
    std::vector<std::pair<const QMenu*, QAction*>> entries;
};
}

TEST_F(RandomEdits, AreSavedAndUndone)
{
    answers.text = "3";    // columns, rows, percents and names
    // Loaded and saved once beforehand, so that each letter starts from HTML in the form that
    // SaveRichText writes.
    const QByteArray letter = print::SaveRichText(*print::LoadRichText(Letter()));
    // A variable that is not set counts as 0, so 60 letters are the least. SEED=17 alone tries 17
    // to 76.
    const int first = qEnvironmentVariableIntValue("SEED"), count = std::max(60, qEnvironmentVariableIntValue("LETTERS"));
    for (int seed = first; seed < first + count; ++seed) {
        // Seeded anew for each letter, so a failure found at seed 42 comes again when SEED=42 is
        // the first one.
        random.seed(unsigned(seed));
        edit->Load(letter);
        // Otherwise Ctrl+V could paste what an earlier letter had copied, and the seed would not
        // give the same steps on its own.
        QGuiApplication::clipboard()->clear();
        const std::vector<Seen> start = Shown();
        QStringList done{"SEED=" + QString::number(seed)};
        for (int step = 0; step < 8; ++step) {
            Select();
            // Since C++17 the chained calls are evaluated from left to right, so anchor and
            // position are read before Act moves them.
            done << QString("%1-%2 %3").arg(edit->textCursor().anchor()).arg(edit->textCursor().position()).arg(Act());
            // Leaves out the comparison with the saved letter, which would differ here, but undo
            // and redo are still tested below.
            if (HasMoreThanLine()) break;
            SCOPED_TRACE(qPrintable(done.join('\n')));
            const print::RichText saved = print::LoadRichText(edit->Saved());
            // Printed has already simplified the lines and item numbers of saved when it is saved
            // again below.
            const std::vector<Seen> printed = Printed(saved);
            ExpectSame(printed, Shown(), "printed after it was saved");
            ExpectSame(Printed(print::LoadRichText(print::SaveRichText(*saved))), printed, "saved again");
        }
        SCOPED_TRACE(qPrintable(done.join('\n')));
        // Taken before the first undo, as the state that redo must reach. Nothing may edit the
        // letter between the two loops, since an edit discards what could be redone.
        const std::vector<Seen> last = Shown();
        while (edit->document()->isUndoAvailable()) edit->undo();
        ExpectSame(Shown(), start, "undone");
        while (edit->document()->isRedoAvailable()) edit->redo();
        ExpectSame(Shown(), last, "redone");
        if (HasFailure()) return;
    }
}
