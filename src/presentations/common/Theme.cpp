/*
 * Gives presentations their common look and the blocks they are built from. ThemeOf picks four
 * colours for a style, SchemeOf turns them into fonts and inks for each role, and
 * PresentationReport puts the scheme on a letter report. Section, Intro, Notes, Prose, Beside and
 * Figures build the body. Most of them translate their texts on the way, so callers pass captions
 * in English.
 */
#include "presentations/common/Theme.h"
#include "platform/data/Show.h"
#include "platform/print/Look.h"
#include "platform/print/RichText.h"
#include "reports/common/Frame.h"
#include <QTextBlock>

namespace presentations {
using namespace print;

namespace {
const QColor darkInk(0x22, 0x22, 0x22), softInk(0x55, 0x55, 0x55);

void NumberPages(Blocks& blocks, bool shown)
{
    // Searches nested blocks too. The whole text of a block with the placeholder is replaced, and
    // `arg` puts the placeholders back into the translated sentence for the later count of pages.
    for (Block& block : blocks) {
        NumberPages(block.blocks, shown);
        if (block.text.contains("{page}")) block.text = shown ? Tr("Page %1 of %2").arg("{page}", "{pages}") : QString();
    }
}

QString LineByLine(const QString& text)
{
    QStringList lines = text.split('\n');
    // Each line is looked up by itself, so one without a translation doesn't keep the others in
    // English.
    for (QString& line : lines) line = Tr(line);
    return lines.join('\n');
}

// The texts that come with the program are stored in English only. Paragraphs that have no translation stay as the user wrote them.
RichText Translated(RichText document)
{
    for (QTextBlock paragraph = document->begin(); paragraph.isValid(); paragraph = paragraph.next()) {
        const QString text = paragraph.text(), translation = Tr(text);
        // An embedded picture is a single replacement character in the paragraph's text. Writing
        // over such a paragraph would delete the picture.
        if (translation == text || text.contains(QChar::ObjectReplacementCharacter)) continue;
        QTextCursor cursor(paragraph);
        // Selects the text without the paragraph's end, so that the paragraph itself remains and
        // the loop can go on from it.
        cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
        cursor.insertText(translation);
    }
    return document;
}
}

const Theme& ThemeOf(const QString& style)
{
    static const Theme blue{{153, 179, 202}, Qt::black, {205, 223, 239}, {0x24, 0x50, 0x7A}};
    static const std::map<QString, Theme> themes{{"N1", blue},
                                                 {"N2", blue},
                                                 {"NE", blue},
                                                 {"KM", {blue.accent, Qt::white, blue.heading, blue.accent}},
                                                 {"N3", {{136, 181, 181}, Qt::black, {193, 213, 213}, {0x1B, 0x5F, 0x62}}},
                                                 {"N4", {{0x1D, 0x5B, 0x43}, Qt::white, {0xD5, 0xE7, 0xDC}, {0x1D, 0x5B, 0x43}}},
                                                 {"N5", {{105, 40, 44}, Qt::white, {204, 204, 153}, {105, 40, 44}}},
                                                 {"N6", {{204, 204, 153}, Qt::black, {214, 224, 224}, {0x59, 0x59, 0x24}}},
                                                 {"N7", {{204, 0, 0}, Qt::white, {192, 190, 99}, {0xA8, 0, 0}}}};
    // An unknown style gets "N4" instead of an exception from `at`.
    return themes.at(themes.contains(style) ? style : "N4");
}

Scheme SchemeOf(const Theme& theme, double size)
{
    return {.roles = {{Role::Title, {PaperFont(12, true), theme.titleInk, theme.title}},
                      {Role::Heading, {PaperFont(std::min(size, 7.5), true), darkInk, theme.heading}},
                      {Role::Total, {PaperFont(size, true), darkInk, theme.heading}},
                      {Role::Group, {PaperFont(9.5, true), theme.accent}},
                      {Role::Data, {PaperFont(size)}},
                      {Role::Text, {PaperFont(9), darkInk}},
                      {Role::Strong, {PaperFont(9.5, true), theme.accent}},
                      {Role::LetterHeadName, {PaperFont(15, true), theme.accent}},
                      {Role::Caption, {PaperFont(7.5, true), theme.accent}}},
            .rule = theme.accent,
            .rowRule = {0xDD, 0xDD, 0xDD},
            .rowPadding = 0.3};
}

Scheme SchemeOf(const Theme& theme, const Ink& ink)
{
    // The user's change counts from 8 points, so -1 gives 7.
    Scheme scheme = SchemeOf(theme, 8 + ink.dataSizeChange);
    if (ink.greyData) scheme.rowRule = Qt::white;
    ApplyTitleTransparency(ink.filledTitles, scheme);
    ApplyDataTransparency(ink.greyData, scheme);
    ApplyShowImages(ink.showsImages, scheme);
    // Set after the three calls above, so that these inks hold whatever those have done to the
    // roles.
    scheme.roles[Role::Group].ink = theme.accent;
    // Some themes have white title ink, which couldn't be read on paper without the filling.
    if (!ink.filledTitles)
        for (const Role role : {Role::Title, Role::Heading, Role::Total}) scheme.roles[role].ink = theme.accent;
    return scheme;
}

Report PresentationReport(const QString& name, Blocks body, const Scheme& scheme, bool pageNumbers)
{
    Report report = reports::LetterReport(name, std::move(body));
    // Page and scheme replace those of the letter report, while its other parts stay.
    report.page = A4(QPageLayout::Portrait, 12.7);
    report.scheme = scheme;
    NumberPages(report.footer, pageNumbers);
    return report;
}

Block Section(const QString& title, Blocks blocks)
{
    // Looks at the first block before the title is put in front of it. A table or a group moves
    // close to the title; plain text keeps its own space.
    if (!blocks.empty() && (blocks.front().table || !blocks.front().blocks.empty())) blocks.front().space = 1;
    // A table that fills more than a page doesn't begin at the foot of one, and no other leaves a row or two there.
    size_t rows = 0;
    // Counts only tables that stand directly in the section, not those in nested groups, and the
    // longest decides.
    for (const Block& block : blocks)
        if (block.table) rows = std::max(rows, block.table->rows.size());
    blocks.insert(blocks.begin(), {.text = Tr(title), .role = Role::Title, .padding = 1, .rule = true});
    // A table of 36 rows or more asks for 80 mm, one of 6 to 35 rows for 45, and anything shorter
    // for 30.
    return {.blocks = std::move(blocks), .space = 7, .room = rows > 35 ? 80. : rows > 5 ? 45. : 30., .keep = true};
}

Block Intro(const QString& text)
{
    // A rate stays in one line with its sign.
    return {.text = text.trimmed().replace("@ ", QString("@") + QChar(QChar::Nbsp)), .style = Style{PaperFont(8.5), softInk}};
}

Block Notes(const QStringList& notes)
{
    QStringList lines;
    for (const QString& note : notes) lines << Tr(note);
    // Without notes the block is hidden, so callers can add it unconditionally.
    return {.text = lines.join('\n'), .role = Role::Note, .space = 2, .keep = true, .hidden = notes.isEmpty()};
}

Block Prose(const QByteArray& stored)
{
    const QString text = QString::fromUtf8(stored);
    // Qt guesses from the text whether it has markup. Rich text is translated by paragraphs, plain
    // text by lines.
    if (Qt::mightBeRichText(text)) return {.rich = Translated(LoadRichText(stored))};
    return {.text = LineByLine(text)};
}

Block Beside(Block left, Block right, double width)
{
    constexpr double gap = 8;
    // For a width of 186 mm each block gets (186 - 8) / 2 = 89, and the right one begins at 97.
    left.place = {0, 0, (width - gap) / 2, 0};
    right.place = left.place.translated((width + gap) / 2, 0);
    return {.blocks = {std::move(left), std::move(right)}};
}

Block Figures(const std::vector<std::pair<QString, Cell>>& figures)
{
    using Line = std::pair<QString, Cell>;
    const auto caption = [](const Line& line) {
        Cell cell = Tr(line.first);
        // The caption follows its amount, so a bold total has a bold description.
        cell.bold = line.second.bold;
        return cell;
    };
    return Table<Line>(figures, {{"Description", caption}, {"Amount", &Line::second, "#,0.00"}});
}

QString Rate(Money percent) { return FormatAmount("#,0.00", percent); }
// A missing yield gives an empty cell, not "0.00 %".
Cell Percentage(const std::optional<Money>& yield) { return yield ? Cell(Rate(*yield) + " %") : Cell(); }

QString TrCaption(const QString& caption)
{
    // The parts around each '|' are translated one by one, and the separator is put back between
    // them.
    QStringList halves = caption.split('|');
    for (QString& half : halves) half = Tr(half);
    return halves.join('|');
}

}
