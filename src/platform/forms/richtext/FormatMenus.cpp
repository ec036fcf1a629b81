// The menus of the rich text editor that change how a text looks and what stands in it.
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include <QFontComboBox>
#include <QLineEdit>
#include <QMenuBar>
#include <QTextDocumentFragment>
#include <QTextList>
#include <QTextTable>
#include <QToolBar>

namespace {
// Percentages rather than pixels let the table follow the width of its surroundings. The columns
// start out even: with 4 of them each gets 25. SetColumnWidth later reads and rewrites these same
// constraints.
QTextTableFormat RuledTable(int columns)
{
    QTextTableFormat format;
    format.setBorder(1);
    format.setBorderCollapse(true);
    format.setBorderBrush(Qt::black);
    format.setCellPadding(4);
    format.setWidth(QTextLength(QTextLength::PercentageLength, 100));
    format.setColumnWidthConstraints(QList<QTextLength>(columns, QTextLength(QTextLength::PercentageLength, 100.0 / columns)));
    return format;
}

// The other columns share the rest of the table's width.
void SetColumnWidth(QTextTable& table, int column, double percent)
{
    // QTextTable hands out its format by value, so nothing changes until setFormat puts the
    // altered copy back at the end.
    QTextTableFormat format = table.format();
    QList<QTextLength> widths = format.columnWidthConstraints();
    // The list of constraints may be shorter than the table has columns. The entries added here
    // have no percentage, and share() counts such a column as an even part of the width.
    widths.resize(table.columns());
    const auto share = [&](const QTextLength& width) {
        return width.type() == QTextLength::PercentageLength ? width.rawValue() : 100.0 / table.columns();
    };
    // Starting at minus the column's own share makes the sum below that of the other columns
    // alone. With four columns at 25 and the first set to 40, others is 75 and each of the rest
    // becomes 25 * 60 / 75 = 20, so the total stays 100.
    double others = -share(widths[column]);
    for (const QTextLength& width : widths) others += share(width);
    // In a table of one column others is 0, but the division is not reached, since the only column
    // takes the given percentage.
    for (int i = 0; i < widths.size(); ++i)
        widths[i] = QTextLength(QTextLength::PercentageLength, i == column ? percent : share(widths[i]) * (100 - percent) / others);
    format.setColumnWidthConstraints(widths);
    table.setFormat(format);
}

// The selected cells, else the one at the caret.
std::vector<QTextTableCell> ChosenCells(const QTextCursor& caret)
{
    // The caret must stand in a table, because the pointer is used unchecked. The menu entries
    // that lead here are enabled only there, or their callers ask for the table first.
    const QTextTable& table = *caret.currentTable();
    int row = -1, rows = 0, column = -1, columns = 0;
    caret.selectedTableCells(&row, &rows, &column, &columns);
    // The row stays -1 when the selection doesn't span cells, so text selected inside one cell
    // counts as that cell.
    if (row < 0) return {table.cellAt(caret)};
    std::vector<QTextTableCell> cells;
    // The cells come row by row, so front() is the top left and back() the bottom right of the
    // selection; deleting rows and columns relies on that. A merged cell comes once for every
    // place it covers.
    for (int r = row; r < row + rows; ++r)
        for (int c = column; c < column + columns; ++c) cells.push_back(table.cellAt(r, c));
    return cells;
}

// What was typed into a coloured cell, or stored in a coloured paragraph, has got its colour, too. It lets that go before the colour changes.
void RemoveColour(const QTextCursor& text, const QBrush& colour)
{
    // Without this, an absent colour would match all the uncoloured text and rewrite it for
    // nothing.
    if (colour.style() == Qt::NoBrush) return;
    // The words are gathered first and changed after the loop, because a new character format can
    // split or join fragments while the iterator still walks over them.
    std::vector<std::pair<QTextCursor, QTextCharFormat>> words;
    const QTextDocument& document = *text.document();
    // Paragraphs and fragments are taken whole, even where the selection covers only a part of
    // them. Only those with exactly the given colour lose it; a word the user marked in another
    // colour keeps that.
    for (QTextBlock block = document.findBlock(text.selectionStart()); block.isValid() && block.position() <= text.selectionEnd();
         block = block.next()) {
        if (QTextBlockFormat format = block.blockFormat(); format.background() == colour) {
            format.clearBackground();
            QTextCursor(block).setBlockFormat(format);
        }
        for (auto at = block.begin(); !at.atEnd(); ++at) {
            if (at.fragment().charFormat().background() != colour) continue;
            QTextCursor& word = words.emplace_back(text, at.fragment().charFormat()).first;
            word.setPosition(at.fragment().position());
            word.setPosition(at.fragment().position() + at.fragment().length(), QTextCursor::KeepAnchor);
        }
    }
    for (auto& [word, format] : words) {
        // The stored format is the fragment's own with just the background taken out, so
        // setCharFormat can replace everything and font, size and links still survive.
        format.clearBackground();
        word.setCharFormat(format);
    }
}

// The selection runs from the first to the last place within the cell and leaves out the marks
// between cells. For an empty cell it is empty.
QTextCursor TextOf(const QTextTableCell& cell)
{
    QTextCursor text = cell.firstCursorPosition();
    text.setPosition(cell.lastPosition(), QTextCursor::KeepAnchor);
    return text;
}

// The empty paragraph that a document keeps below a table, and that doesn't show.
bool IsOnlyBelowTable(const QTextBlock& block)
{
    const QTextBlock above = block.previous();
    // A length of 1 is a bare paragraph end. The paragraph above must lie in a frame whose parent
    // is this paragraph's own frame, which is how the last cell of a table looks from below. An
    // empty paragraph at the very end of the document doesn't count.
    return block.length() == 1 && above.isValid() && block.next().isValid() &&
           QTextCursor(above).currentFrame()->parentFrame() == QTextCursor(block).currentFrame();
}

// The selected text, each part of which lies in one cell or between two tables or lines.
std::vector<QTextCursor> SelectedTexts(const QTextCursor& selection)
{
    // First come the ranges to go through, one for each chosen cell or the plain selection as a
    // whole; then each is cut wherever its paragraphs don't follow one another directly.
    std::vector<QTextCursor> selected, texts;
    if (selection.hasComplexSelection())
        std::ranges::transform(ChosenCells(selection), back_inserter(selected), TextOf);
    else
        selected = {selection};
    const QTextDocument& document = *selection.document();
    for (const QTextCursor& whole : selected) {
        bool goesOn = false;
        for (QTextBlock block = document.findBlock(whole.selectionStart()); block.isValid() && block.position() <= whole.selectionEnd();
             block = block.next()) {
            const bool isLine = block.blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth);
            // Paragraphs in the same cell or stretch of text are parted by a paragraph separator.
            // Any other character before a block is the edge of a table or cell, so the run ends
            // there. A horizontal line ends it, too, and belongs to no run.
            goesOn = goesOn && !isLine && document.characterAt(block.position() - 1) == QChar::ParagraphSeparator;
            if (!goesOn && (isLine || IsOnlyBelowTable(block))) continue;
            // A new run begins at the selection's start or at the paragraph's, whichever is later.
            // With paragraphs at 0 and 6, of lengths 6 and 5, and a selection from 2 to 8, the
            // first gives 2 to 5 and the second stretches the same cursor to 8. A bare caret gives
            // one empty cursor, or none at all on a horizontal line.
            if (!std::exchange(goesOn, true)) texts.emplace_back(selection).setPosition(std::max(block.position(), whole.selectionStart()));
            texts.back().setPosition(std::min(block.position() + block.length() - 1, whole.selectionEnd()), QTextCursor::KeepAnchor);
        }
    }
    return texts;
}

// Paragraphs right below a list of that style go on with it.
void MakeList(QTextCursor paragraphs, QTextListFormat::Style style)
{
    // The paragraphs must lie in one run, as SelectedTexts gives them, since createList puts all
    // of them into a single list.
    const QTextBlock first = paragraphs.document()->findBlock(paragraphs.selectionStart());
    const bool isTop = paragraphs.document()->characterAt(first.position() - 1) != QChar::ParagraphSeparator;    // of the text or of a cell
    // The list above is looked up before createList runs, and only if the paragraph before stands
    // in the same cell or stretch of text. Otherwise a list could go on from one cell into the
    // next.
    QTextList *above = isTop ? nullptr : first.previous().textList(), *list = paragraphs.createList(style);
    if (!above || above->format().style() != style) return;
    // Each item added to the list above leaves the new one, so the next is again item 0. The count
    // is taken beforehand because Qt deletes a list that has lost its last item, and it must not
    // be asked after that.
    for (int items = list->count(); items > 0; --items) above->add(list->item(0));
}

// Runs the change on a copy of each chosen cell's format, so what the change doesn't touch stays.
// All cells go into one step of undo. The caret must stand in a table.
void ChangeCells(QTextCursor caret, const std::function<void(QTextCharFormat&)>& change)
{
    caret.beginEditBlock();
    for (QTextTableCell& cell : ChosenCells(caret)) {
        const QBrush before = cell.format().background();
        QTextCharFormat format = cell.format();
        change(format);
        cell.setFormat(format);
        // Words that carry the cell's former colour would go on showing it over the new one.
        // Changes that leave the background alone, such as the vertical alignment, skip this.
        if (format.background() != before) RemoveColour(TextOf(cell), before);
    }
    caret.endEditBlock();
}

// Inserts one column and makes room for it in proportion. Two columns of 50 become three of about
// 33.3: the new one gets 100 / 3 and the others share the remaining 66.7.
void AddColumn(QTextTable& table, int at)
{
    // The cursor only groups the edits: the edit block belongs to the document, so the changes
    // made through the table itself join it and are undone together.
    QTextCursor edits = table.firstCursorPosition();
    edits.beginEditBlock();
    table.insertColumns(at, 1);
    SetColumnWidth(table, at, 100.0 / table.columns());
    edits.endEditBlock();
}

// A border around paragraphs is a table of one cell, because a stored text keeps no border of a paragraph.
bool HasBorder(const QTextCursor& cursor)
{
    const QTextTable* table = cursor.currentTable();
    return table && table->rows() == 1 && table->columns() == 1;
}

// Puts a border around the selected paragraphs, or takes it away. Gives the place for the caret.
QTextCursor SetBorder(QTextCursor cursor, bool set)
{
    // Selected cells can't be framed as paragraphs, so the cursor comes back unchanged. To take a
    // border away, the cursor must stand in a table, whose place is read without a check.
    if (cursor.hasComplexSelection()) return cursor;
    // Setting works on whole paragraphs, from the start of the first to the end of the last, even
    // if only a few words are selected. Taking away works on everything in the cell.
    const int from = set ? cursor.document()->findBlock(cursor.selectionStart()).position() : cursor.currentTable()->firstPosition();
    const QTextBlock last = cursor.document()->findBlock(set ? cursor.selectionEnd() : cursor.currentTable()->lastPosition());
    cursor.setPosition(from);
    QTextBlockFormat first = cursor.blockFormat();
    const bool isList = cursor.currentList();
    // Format and list membership are read before the text goes. The copy is taken out of its list,
    // so that the paragraph which receives the table, or the text again, doesn't become an item by
    // itself.
    first.setObjectIndex(-1);
    cursor.setPosition(last.position() + last.length() - 1, QTextCursor::KeepAnchor);
    const QTextDocumentFragment paragraphs = cursor.selection();
    cursor.beginEditBlock();
    cursor.removeSelectedText();
    cursor.setBlockFormat(first);
    if (set) {
        QTextCharFormat cell;
        // The first paragraph's colour moves to the cell, so that the whole framed area is filled.
        if (first.hasProperty(QTextFormat::BackgroundBrush)) cell.setBackground(first.background());
        // insertTable leaves the cursor in the new cell, so the paragraphs below go in there.
        cursor.insertTable(1, 1, RuledTable(1))->cellAt(0, 0).setFormat(cell);
    } else {
        // Removing the only row removes the whole table and leaves the cursor where it stood.
        cursor.currentTable()->removeRows(0, 1);
    }
    // The text that comes back needs an empty paragraph of its own, or it would run into its
    // neighbours. With the cursor between ab and cd, the first insertBlock parts the two, the
    // second makes an empty paragraph above cd, and the cursor steps back into that.
    if (!set && !cursor.atBlockStart()) cursor.insertBlock();
    if (!set && !cursor.atBlockEnd()) {
        cursor.insertBlock();
        cursor.movePosition(QTextCursor::PreviousBlock);
    }
    cursor.setBlockFormat(first);
    print::InsertParagraphs(cursor, paragraphs, isList);
    cursor.endEditBlock();
    return cursor;
}
}

// ---- The lines around the cells of a table

namespace {
// One side of a cell with the three format properties that make up its line; width, style and
// brush are set and cleared together.
struct Side {
    const char* caption;
    QTextFormat::Property width, style, ink;
    int down, right;    // The way to the cell that shares the line.
};
// Opposite sides must stay next to each other, top with bottom and left with right, because
// SetLines finds the opposite by flipping the lowest bit of the index: 0 and 1, 2 and 3.
constexpr std::array sides{
    Side{"&Top", QTextFormat::TableCellTopBorder, QTextFormat::TableCellTopBorderStyle, QTextFormat::TableCellTopBorderBrush, -1, 0},
    Side{"&Bottom", QTextFormat::TableCellBottomBorder, QTextFormat::TableCellBottomBorderStyle, QTextFormat::TableCellBottomBorderBrush, 1, 0},
    Side{"&Left", QTextFormat::TableCellLeftBorder, QTextFormat::TableCellLeftBorderStyle, QTextFormat::TableCellLeftBorderBrush, 0, -1},
    Side{"&Right", QTextFormat::TableCellRightBorder, QTextFormat::TableCellRightBorderStyle, QTextFormat::TableCellRightBorderBrush, 0, 1}};

// The table's own border draws the grid around all cells, so with it each side counts as having a
// line, whatever the cell itself says.
bool HasLine(const QTextTable& table, const QTextTableCell& cell, const Side& side)
{
    return table.format().border() > 0 || cell.format().doubleProperty(side.width) > 0;
}

void SetLine(QTextTableCell cell, const Side& side, bool set)
{
    // Beyond the edge of the table cellAt gives an invalid cell, so callers may ask for a
    // neighbour without checking that there is one.
    if (!cell.isValid()) return;
    QTextCharFormat format = cell.format();
    // Removing a line clears the properties instead of setting a width of 0, so the cell's format
    // holds nothing about that side.
    for (const int property : {side.width, side.style, side.ink}) format.clearProperty(property);
    if (set) {
        format.setProperty(side.width, 1.0);
        format.setProperty(side.style, int(QTextFrameFormat::BorderStyle_Solid));
        format.setProperty(side.ink, QBrush(Qt::black));
    }
    cell.setFormat(format);
}

// All lines of all cells. The grid is the table's own; without it each cell keeps its lines.
void SetGrid(QTextTable& table, bool isTables, bool isCells)
{
    // The cells' own lines are rewritten in either case. Switching the table's grid on therefore
    // drops lines that were set one by one, and passing false twice leaves the table without
    // lines.
    for (int row = 0; row < table.rows(); ++row)
        for (int column = 0; column < table.columns(); ++column)
            for (const Side& side : sides) SetLine(table.cellAt(row, column), side, isCells);
    QTextTableFormat format = table.format();
    format.setBorder(isTables);
    format.setBorderCollapse(true);
    table.setFormat(format);
}

// Sets or removes one side of each chosen cell. The side must be an element of sides itself and
// not a copy, since its index is worked out from its address.
void SetLines(const QTextCursor& caret, const Side& side, bool set)
{
    QTextTable& table = *caret.currentTable();
    QTextCursor edit(caret);
    edit.beginEditBlock();
    // The grid can't lose a single line, so it is first turned into lines of the cells that look
    // the same. This must come before the loop, which would otherwise have its changes
    // overwritten.
    if (table.format().border() > 0) SetGrid(table, false, true);
    for (const QTextTableCell& cell : ChosenCells(caret)) {
        // A merged cell has its lower or right neighbour beyond its span: from row 3 with a span
        // of 2, the cell below is in row 5. Upwards and to the left one step is enough, as the
        // cell's row and column are those of its top left corner.
        const int down = side.down > 0 ? cell.rowSpan() : side.down, right = side.right > 0 ? cell.columnSpan() : side.right;
        SetLine(cell, side, set);
        // Neighbours share a line, so the opposite side of the next cell changes along; otherwise
        // a line taken from one cell would still be drawn by the other.
        SetLine(table.cellAt(cell.row() + down, cell.column() + right), sides[size_t(&side - sides.data()) ^ 1], set);
    }
    edit.endEditBlock();
}
}

void TfrmRichViewEditor::AddSelectMenu(QMenu* menu)
{
    QMenu* select = menu->addMenu(Tr("Select"));
    followers.push_back([=, this] { select->setEnabled(edit->textCursor().currentTable()); });
    // The flags stretch the selection from the caret's cell over all rows, all columns or both.
    // For a row of three columns with the caret in row 2, it runs from cell 2, 0 to cell 2, 2.
    struct Part {
        const char* caption;
        bool allRows, allColumns;
    };
    for (const Part part : {Part{"&Cell", false, false}, {"&Row", false, true}, {"C&olumn", true, false}, {"&Table", true, true}})
        Add(select, part.caption, [=, this] {
            QTextCursor cursor = edit->textCursor();
            const QTextTable& table = *cursor.currentTable();
            const QTextTableCell at = table.cellAt(cursor);
            // The anchor goes to the start of the first cell and the position to the end of the
            // last. A selection that crosses a cell's edge is taken by Qt as one of whole cells,
            // which ChosenCells then reads.
            cursor.setPosition(table.cellAt(part.allRows ? 0 : at.row(), part.allColumns ? 0 : at.column()).firstPosition());
            cursor.setPosition(
                table.cellAt(part.allRows ? table.rows() - 1 : at.row(), part.allColumns ? table.columns() - 1 : at.column()).lastPosition(),
                QTextCursor::KeepAnchor);
            edit->setTextCursor(cursor);
        });
}

void TfrmRichViewEditor::AddBorderMenu(QMenu* menu)
{
    QMenu* borders = menu->addMenu(Tr("Cell B&orders"));
    followers.push_back([=, this] { borders->setEnabled(edit->textCursor().currentTable()); });
    // The stored functions hold on to the element of sides by reference. That array lives as long
    // as the program, and SetLines needs the element's own address.
    for (const Side& side : sides)
        AddSwitch(
            borders, side.caption, {},
            [this, &side] {
                QTextTable* table = edit->textCursor().currentTable();
                return table && HasLine(*table, table->cellAt(edit->textCursor()), side);
            },
            [this, &side](bool set) { SetLines(edit->textCursor(), side, set); });
}

// The change starts from an empty format, and only what it sets is merged, so a selection of mixed
// fonts keeps its other differences. A merge can't take a property away: to switch something off,
// the change must write the off value. Without a selection it holds for what is typed next.
void TfrmRichViewEditor::ChangeChars(const std::function<void(QTextCharFormat&)>& change)
{
    QTextCharFormat format;
    change(format);
    edit->mergeCurrentCharFormat(format);
}

// Merges like ChangeChars, but into each paragraph the selection touches, or into the caret's.
void TfrmRichViewEditor::ChangeParagraphs(const std::function<void(QTextBlockFormat&)>& change)
{
    QTextBlockFormat format;
    change(format);
    edit->textCursor().mergeBlockFormat(format);
}

void TfrmRichViewEditor::AddFontBoxes()
{
    auto* name = new QFontComboBox;
    auto* size = new QComboBox;
    name->setEditable(false);
    name->setFixedWidth(200);
    size->setEditable(true);
    // A typed size must not become an entry of the list, and without a completer a typed 1 isn't
    // filled up to 10 or another entry.
    size->setInsertPolicy(QComboBox::NoInsert);
    size->setCompleter(nullptr);
    size->setFixedWidth(70);
    for (const int points : {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72}) size->addItem(QString::number(points));
    tools->addWidget(name);
    tools->addWidget(size);
    connect(name, &QComboBox::textActivated, this, [this](const QString& family) {
        ChangeChars([&](QTextCharFormat& format) { format.setFontFamilies({family}); });
        edit->setFocus();
    });
    const auto setSize = [this, size] {
        const int points = size->currentText().toInt();
        // toInt gives 0 for anything that isn't a whole number, so words, an empty box and sizes
        // outside 1 to 200 just beep and leave the text alone.
        points > 0 && points <= 200 ? ChangeChars([&](QTextCharFormat& format) { format.setFontPointSize(points); }) : QApplication::beep();
        edit->setFocus();
    };
    connect(size, &QComboBox::activated, this, setSize);
    connect(size->lineEdit(), &QLineEdit::returnPressed, this, setSize);
    followers.push_back([=, this] {
        // The text's format names only what was set on it; the rest comes from the document's
        // default font. Filling the boxes from here doesn't emit the activated signals, so showing
        // a font never applies it.
        const QFont font = edit->currentCharFormat().font().resolve(edit->document()->defaultFont());
        name->setCurrentIndex(name->findText(font.families().value(0)));
        const QString points = QString::number(font.pointSize());
        size->setCurrentIndex(size->findText(points));    // A box that shows another text than its entry sets the size when it is left.
        size->setEditText(points);
    });
}

void TfrmRichViewEditor::AddFontMenu()
{
    QMenu* menu = menus->addMenu(Tr("F&ont"));
    // Makes a switch for one character property. The off value is written rather than cleared
    // because ChangeChars merges. The functions given to AddSwitch copy their values, since they
    // outlive this call.
    const auto style = [&](const QString& text, const QString& icon, int property, const QVariant& on, const QVariant& off,
                           const QKeySequence& keys) {
        AddSwitch(
            menu, text, icon, [=, this] { return edit->currentCharFormat().property(property) == on; },
            [=, this](bool set) { ChangeChars([&](QTextCharFormat& format) { format.setProperty(property, set ? on : off); }); }, keys);
    };
    style("&Bold", "bold", QTextFormat::FontWeight, int(QFont::Bold), int(QFont::Normal), QKeySequence::Bold);
    style("&Italic", "italic", QTextFormat::FontItalic, true, false, QKeySequence::Italic);
    style("&Underline", "underline", QTextFormat::TextUnderlineStyle, int(QTextCharFormat::SingleUnderline), 0, QKeySequence::Underline);
    style("&Strikeout", {}, QTextFormat::FontStrikeOut, true, false, {});
    // Superscript and subscript are two values of the same property, so switching one on replaces
    // the other.
    style("Su&perscript", {}, QTextFormat::TextVerticalAlignment, int(QTextCharFormat::AlignSuperScript), 0, {});
    style("Subsc&ript", {}, QTextFormat::TextVerticalAlignment, int(QTextCharFormat::AlignSubScript), 0, {});
    menu->addSeparator();
    Add(menu, "&Color...", [this] { edit->setTextColor(AskForColour(edit->textColor())); });
    Add(menu, "&Fill Color...", [this] { edit->setTextBackgroundColor(AskForColour(edit->currentCharFormat().background())); });
    Add(menu, "C&hange Case", [this] {
        QTextCursor letter = edit->textCursor();
        // Anchor and position are kept apart, so that a selection made backwards is still one
        // afterwards.
        const int anchor = letter.anchor(), position = letter.position();
        const std::vector<QTextCursor> texts = SelectedTexts(letter);
        // Only text that is wholly upper case turns lower; anything else turns upper first. So Ab1
        // becomes AB1, and the next time ab1.
        const bool isUpper = std::ranges::all_of(texts, [](const QTextCursor& text) { return text.selectedText() == text.selectedText().toUpper(); });
        letter.beginEditBlock();
        for (const QTextCursor& text : texts)
            for (int at = text.selectionStart(), to = text.selectionEnd(); at < to; ++at) {    // Letter by letter, so that each keeps its style.
                const QChar old = edit->document()->characterAt(at), changed = isUpper ? old.toLower() : old.toUpper();
                if (changed == old) continue;
                letter.setPosition(at);
                letter.setPosition(at + 1, QTextCursor::KeepAnchor);
                letter.insertText(changed);
            }
        letter.endEditBlock();
        letter.setPosition(anchor);
        letter.setPosition(position, QTextCursor::KeepAnchor);
        edit->setTextCursor(letter);
    });
}

void TfrmRichViewEditor::AddParagraphMenu()
{
    QMenu* menu = menus->addMenu(Tr("&Paragraph"));
    const auto paragraph = [this] { return edit->textCursor().blockFormat(); };
    // The switch ignores its new state: choosing the current alignment again simply sets it again,
    // because a paragraph always has one.
    const auto side = [&](const QString& text, const QString& icon, Qt::AlignmentFlag align) {
        AddSwitch(
            menu, text, icon, [=, this] { return edit->alignment().testFlag(align); }, [=, this](bool) { edit->setAlignment(align); });
    };
    const auto list = [&](const QString& text, const QString& icon, QTextListFormat::Style style) {
        const auto holds = [=, this] { return edit->textCursor().currentList() && edit->textCursor().currentList()->format().style() == style; };
        AddSwitch(menu, text, icon, holds, [=, this](bool set) {
            QTextCursor text = edit->textCursor();
            // A paragraph leaves its list by getting the object index -1. It has to be written, as
            // the merge would pass over a property that is merely missing.
            if (!set) return ChangeParagraphs([](QTextBlockFormat& format) { format.setProperty(QTextFormat::ObjectIndex, -1); });
            text.beginEditBlock();
            for (const QTextCursor& part : SelectedTexts(text)) MakeList(part, style);    // No list is stored that goes through several cells.
            text.endEditBlock();
        });
    };
    // All selected paragraphs get the same indent, the caret's own plus the step, and it doesn't
    // go below 0.
    const auto indent = [=, this](int by) {
        ChangeParagraphs([&](QTextBlockFormat& format) { format.setIndent(std::max(0, paragraph().indent() + by)); });
    };
    tools->addSeparator();
    side("&Left", "align-left", Qt::AlignLeft);
    side("&Center", "align-center", Qt::AlignHCenter);
    side("&Right", "align-right", Qt::AlignRight);
    side("&Justify", "align-justify", Qt::AlignJustify);
    menu->addSeparator();
    tools->addSeparator();
    list("&Bullets", "bullets", QTextListFormat::ListDisc);
    list("&Numbering", {}, QTextListFormat::ListDecimal);
    Add(menu, "&Increase Indent", [=] { indent(1); });
    Add(menu, "&Decrease Indent", [=] { indent(-1); });
    menu->addSeparator();
    QMenu* spacing = menu->addMenu(Tr("Line &Spacing"));
    // A paragraph without a set line height reports 0, which the lower bound turns into 100, so it
    // is shown as single spaced.
    for (const int percent : {100, 150, 200})
        AddSwitch(
            spacing, QString::number(percent / 100.0), {}, [=] { return std::max(100, int(paragraph().lineHeight())) == percent; },
            [=, this](bool) {
                ChangeParagraphs([&](QTextBlockFormat& format) { format.setLineHeight(percent, QTextBlockFormat::ProportionalHeight); });
            });
    Add(menu, "&Fill Color...", [=, this] {
        // The colour is asked for before the edit block opens, so no unfinished edit is pending
        // while the dialog stands.
        const QColor colour = AskForColour(paragraph().background());
        QTextCursor text = edit->textCursor();
        text.beginEditBlock();
        // The caret's paragraph gives the colour that is removed from all the parts, including
        // words that carry it themselves. It is read once, before the loop changes that paragraph.
        const QBrush before = paragraph().background();
        for (QTextCursor& part : SelectedTexts(text)) {
            RemoveColour(part, before);
            if (part.currentTable()) {    // Stored, the colour of a cell's first paragraph is that of the whole cell.
                ChangeCells(part, [&](QTextCharFormat& format) { format.setBackground(colour); });
                continue;
            }
            QTextBlockFormat format;
            format.setBackground(colour);
            part.mergeBlockFormat(format);
        }
        text.endEditBlock();
    });
    AddSwitch(
        menu, "B&order", {}, [this] { return HasBorder(edit->textCursor()); },
        [this](bool set) { edit->setTextCursor(SetBorder(edit->textCursor(), set)); });
    AddSwitch(
        menu, "Begins a New &Page", {}, [=] { return paragraph().pageBreakPolicy() == QTextFormat::PageBreak_AlwaysBefore; },
        [this](bool set) {
            ChangeParagraphs([&](QTextBlockFormat& format) {
                format.setPageBreakPolicy(set ? QTextFormat::PageBreak_AlwaysBefore : QTextFormat::PageBreak_Auto);
            });
        });
}

// The & in a caption only marks the shortcut letter of a menu, so it is dropped before the caption
// goes into the text.
void TfrmRichViewEditor::InsertMergeField(const QString& caption, const QString& tag)
{
    QTextCursor cursor = edit->textCursor();
    print::InsertMergeItem(cursor, {QString(caption).remove('&'), tag});
    edit->setTextCursor(cursor);
}

void TfrmRichViewEditor::AddInsertMenu(const std::vector<print::MergeItem>& fields)
{
    QMenu* menu = menus->addMenu(Tr("&Insert"));
    if (!fields.empty()) {
        QMenu *all = menu->addMenu(Tr("&Fields")), *inner = nullptr;
        // A caption such as A/B stands as B in an inner menu called A, which the first caption of
        // that kind creates and later ones share. A field without a tag is a separator.
        for (const print::MergeItem& field : fields) {
            const QString caption = field.caption.section('/', -1);
            if (caption != field.caption && !inner) inner = all->addMenu(Tr(field.caption.section('/', 0, 0)));
            if (field.tag.isEmpty())
                all->addSeparator();
            else
                Add(caption == field.caption ? all : inner, caption, [=, this] { InsertMergeField(caption, field.tag); });
        }
        Add(all, "Fill in the blanks...", [this] {
            // The name serves as both caption and tag. Braces and outer blanks are dropped, and if
            // nothing is left, nothing is inserted.
            const QString name = ask->Text("Fill in the Blanks...", "Field Name", "FillAtRunTime").remove('{').remove('}').trimmed();
            if (!name.isEmpty()) InsertMergeField(name, name);
        });
    }
    Add(menu, "&Picture...", [this] {
        QTextCursor cursor = edit->textCursor();
        print::InsertPicture(cursor, AskForPicture(this), RichTextEdit::paperWidth);
    });
    QAction* resize = Add(menu, "Picture &Width...", [this] {
        QTextCursor cursor = edit->textCursor();
        QTextImageFormat picture = cursor.charFormat().toImageFormat();
        // The width is shown and asked for as a percentage of the paper's width: a picture half as
        // wide as the paper gives 50, and an answer of 25 makes it a quarter.
        picture.setWidth(AskForNumber("Picture Width", "Percent of the line", qRound(picture.width() * 100 / RichTextEdit::paperWidth), 100) *
                         RichTextEdit::paperWidth / 100.0);
        // With only a width given, Qt works out the height from the picture's proportions; the old
        // height would distort it.
        picture.clearProperty(QTextFormat::ImageHeight);
        cursor.setPosition(cursor.selectionEnd());
        // A picture is a single character. The cursor's format is that of the character before it,
        // or at the start of a paragraph the one after it, so the same character is selected here
        // to receive the new format.
        cursor.movePosition(cursor.atBlockStart() ? QTextCursor::Right : QTextCursor::Left, QTextCursor::KeepAnchor);
        cursor.setCharFormat(picture);
    });
    followers.push_back([=, this] { resize->setEnabled(edit->textCursor().charFormat().isImageFormat()); });
    Add(menu, "Horizontal &Line", [this] {
        QTextCursor cursor = edit->textCursor();
        cursor.beginEditBlock();
        cursor.removeSelectedText();
        // The line is an empty paragraph with a ruler, while the text after it goes on in the old
        // format. That loses the ruler property, in case the caret stood on a line already.
        QTextBlockFormat text = cursor.blockFormat(), line;
        line.setProperty(QTextFormat::BlockTrailingHorizontalRulerWidth, QTextLength(QTextLength::PercentageLength, 100));
        text.clearProperty(QTextFormat::BlockTrailingHorizontalRulerWidth);
        // At the start the paragraph itself becomes the line, and its text moves on into the next
        // one. Otherwise the paragraph is split twice: ab and cd with the caret between them
        // become ab, the line, and cd.
        if (cursor.atBlockStart()) {
            cursor.setBlockFormat(line);
        } else {
            cursor.insertBlock(line);
            // The upper half keeps the page break; repeated on the lower half, it would start
            // another page in the middle of the paragraph.
            text.clearProperty(QTextFormat::PageBreakPolicy);
        }
        cursor.insertBlock(text);
        cursor.endEditBlock();
        edit->setTextCursor(cursor);
    });
    Add(menu, "&Hyperlink...", [this] {
        const QString address = ask->Text("Hyperlink", "Address", "https://");
        if (address.isEmpty()) return;
        QTextCursor text = edit->textCursor();
        text.beginEditBlock();
        // Without a selection the address itself becomes the text. insertText leaves the cursor
        // behind it, so going back by its length selects just that for the link.
        if (!text.hasSelection()) {
            text.insertText(address);
            text.setPosition(text.position() - int(address.size()), QTextCursor::KeepAnchor);
        }
        edit->Link(text, address);
        text.endEditBlock();
    });
    QMenu* symbols = menu->addMenu(Tr("&Symbol"));
    // The string is walked by UTF-16 units, so each symbol in it must fit into one; a character
    // made of two would be split into two broken entries.
    for (const QChar symbol : QString("₹ॐ•©®™°±×÷½")) Add(symbols, symbol, [=, this] { edit->insertPlainText(symbol); });
}

void TfrmRichViewEditor::AddTableMenu()
{
    QMenu* menu = menus->addMenu(Tr("&Table"));
    Add(menu, "&Insert Table...", [this] {
        const int columns = AskForNumber("Insert Table", "Columns", 4, 12), rows = AskForNumber("Insert Table", "Rows", 2, 100);
        edit->setTextCursor(edit->textCursor().insertTable(rows, columns, RuledTable(columns))->firstCursorPosition());
    });
    // Gives the change the table and the cell at the caret. Both are looked up when the entry is
    // chosen, not when the menu is built, and the entry is enabled only in a table because the
    // lookup isn't checked.
    const auto inTable = [&](const QString& text, const std::function<void(QTextTable&, QTextTableCell)>& change) {
        QAction* action =
            Add(menu, text, [=, this] { change(*edit->textCursor().currentTable(), edit->textCursor().currentTable()->cellAt(edit->textCursor())); });
        followers.push_back([=, this] { action->setEnabled(edit->textCursor().currentTable()); });
    };
    menu->addSeparator();
    inTable("Insert Row &Above", [](QTextTable& table, QTextTableCell cell) { table.insertRows(cell.row(), 1); });
    // The span is added so that the row goes below a merged cell and not through it: a cell in row
    // 1 that spans 2 rows gets the new one at 3.
    inTable("Insert Row &Below", [](QTextTable& table, QTextTableCell cell) { table.insertRows(cell.row() + cell.rowSpan(), 1); });
    inTable("Insert Column &Left", [](QTextTable& table, QTextTableCell cell) { AddColumn(table, cell.column()); });
    inTable("Insert Column &Right", [](QTextTable& table, QTextTableCell cell) { AddColumn(table, cell.column() + cell.columnSpan()); });
    inTable("&Delete Row", [this](QTextTable& table, QTextTableCell) {
        const std::vector<QTextTableCell> cells = ChosenCells(edit->textCursor());
        // With cells from row 1 to row 3 selected, 3 - 1 + 1 = 3 rows go, starting at 1. Without
        // selected cells both ends are the caret's cell and one row goes.
        table.removeRows(cells.front().row(), cells.back().row() - cells.front().row() + 1);
    });
    inTable("Delete &Column", [this](QTextTable& table, QTextTableCell) {
        const std::vector<QTextTableCell> cells = ChosenCells(edit->textCursor());
        table.removeColumns(cells.front().column(), cells.back().column() - cells.front().column() + 1);
    });
    menu->addSeparator();
    // mergeCells does nothing unless the cursor has several cells selected.
    inTable("&Merge Cells", [this](QTextTable& table, QTextTableCell) { table.mergeCells(edit->textCursor()); });
    inTable("&Split Cell", [](QTextTable& table, QTextTableCell cell) { table.splitCell(cell.row(), cell.column(), 1, 1); });
    inTable("Column &Width...", [this](QTextTable& table, QTextTableCell cell) {
        SetColumnWidth(table, cell.column(), AskForNumber("Column Width", "Percent of the line", 100 / table.columns(), 90));
    });
    inTable("&Fill Color...", [this](QTextTable&, QTextTableCell cell) {
        // The dialog starts from the colour of the caret's cell, but the answer goes to all chosen
        // cells.
        const QColor colour = AskForColour(cell.format().background());
        ChangeCells(edit->textCursor(), [&](QTextCharFormat& format) { format.setBackground(colour); });
    });
    // The alignment is set on the cell's own format, not on the words in it, so superscript and
    // subscript, which use the same property, stay as they are.
    for (const auto& [text, side] : {std::pair{"Align Cell &Top", QTextCharFormat::AlignTop},
                                     {"Align Cell Middl&e", QTextCharFormat::AlignMiddle},
                                     {"Alig&n Cell Bottom", QTextCharFormat::AlignBottom}})
        inTable(text, [=, this, side = side](QTextTable&, QTextTableCell) {
            ChangeCells(edit->textCursor(), [&](QTextCharFormat& format) { format.setVerticalAlignment(side); });
        });
    menu->addSeparator();
    AddSelectMenu(menu);
    AddBorderMenu(menu);
    inTable("&Grid Lines", [this](QTextTable& table, QTextTableCell) {
        // This cursor marks no place in the table; it only opens the edit block, so that the many
        // changes to the cells are undone in one step.
        QTextCursor edits(edit->document());
        edits.beginEditBlock();
        SetGrid(table, table.format().border() <= 0, false);
        edits.endEditBlock();
    });
}
