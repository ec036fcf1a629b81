/*
 * Turns the paragraphs of a rich text into strips, one for each printed line, and hands them to
 * the out callback from top to bottom. Lay walks a frame and the frames inside it. A paragraph is
 * cut into words and gaps, these are gathered until a line is full, and LayLine places them on a
 * common base line. The ruler's style numbers also index pages.styles, so both must share one
 * list. The space and page break that a paragraph asks for wait in spaceBelow and turnsPage until
 * Emit puts them on the next strip.
 */
#include "platform/print/layout/RichLayout.h"
#include "platform/print/RichText.h"
#include <QTextList>
#include <QTextTable>

namespace print {
namespace {

constexpr int indentStep = 40 * unitsPerDot, tabStep = 80 * unitsPerDot;
bool IsGap(const QString& text) { return text == ' ' || text == '\t'; }

// Lays the format over the base style. Italics can be added but not taken away; underline,
// strikeout and ground come from the format alone, whatever the base has.
Style StyleOf(Style style, const QTextCharFormat& format)
{
    QFont& font = style.font;
    if (const QStringList own = format.fontFamilies().toStringList(); !own.isEmpty()) font.setFamilies(own + font.families());
    // A relative size wins over points, and points over dots. Each step is a factor of 1.2: 1000
    // becomes 1200 at +1 and 833 at -1.
    if (format.hasProperty(QTextFormat::FontSizeAdjustment))
        font.setPixelSize(qRound(font.pixelSize() * std::pow(1.2, format.intProperty(QTextFormat::FontSizeAdjustment))));
    else if (format.fontPointSize() > 0)
        font.setPixelSize(qRound(format.fontPointSize() * unitsPerPoint));
    else if (const int dots = format.intProperty(QTextFormat::FontPixelSize); dots > 0)
        font.setPixelSize(Dots(dots));
    // Two weights remain: what is heavier than Medium prints as DemiBold, the rest as Normal.
    if (format.hasProperty(QTextFormat::FontWeight)) font.setWeight(format.fontWeight() > QFont::Medium ? QFont::DemiBold : QFont::Normal);
    if (format.fontItalic()) font.setItalic(true);
    font.setUnderline(format.fontUnderline());
    font.setStrikeOut(format.fontStrikeOut());
    font.setKerning(false);    // The ruler measures without it, and the next text of the line must join exactly.
    if (format.foreground().style() != Qt::NoBrush) style.ink = format.foreground().color();
    style.ground = format.background().style() != Qt::NoBrush ? format.background().color() : QColor();
    return style;
}

bool BeginsPage(const QTextBlock& paragraph) { return paragraph.blockFormat().pageBreakPolicy().testFlag(QTextFormat::PageBreak_AlwaysBefore); }

// A document keeps an empty paragraph on either side of a table, which an editor doesn't show.
bool IsOnlyBesideTable(const QTextBlock& paragraph, const QTextFrame* before, const QTextFrame* after)
{
    const QTextBlockFormat format = paragraph.blockFormat();
    // A length of 1 is the closing mark alone. Before a table the paragraph goes even if it begins
    // a page, since Lay carries that break over; after one, a page break or a list keeps it.
    return paragraph.length() == 1 && (qobject_cast<const QTextTable*>(before) || qobject_cast<const QTextTable*>(after)) &&
           !format.hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth) && format.background().style() == Qt::NoBrush &&
           (qobject_cast<const QTextTable*>(after) || (!BeginsPage(paragraph) && !paragraph.textList()));
}

}

RichLayout::RichLayout(Pages& pages, Ruler& ruler, Composer::Out out, int source, Role role, Style base)
    : pages(pages), ruler(ruler), out(std::move(out)), source(source), role(role), base(std::move(base))
{
}

void RichLayout::Emit(Strip&& strip)
{
    // The exchange clears the wish, so that the further lines of the paragraph don't get the same
    // gap again.
    strip.space = std::max(strip.space, std::exchange(spaceBelow, 0));
    if (std::exchange(turnsPage, false)) strip.start = Begin::NewPage;
    out(std::move(strip));
}

void RichLayout::Lay(QTextFrame::iterator at, int left, int width)
{
    // The frame just passed, or null after a paragraph. With the frame that follows, it tells
    // whether an empty paragraph touches a table.
    const QTextFrame* before = nullptr;
    // A table is a frame too, so it is asked for first; otherwise its cells would be laid below
    // one another like plain paragraphs.
    for (; !at.atEnd(); before = at.currentFrame(), ++at) {
        if (const auto* table = qobject_cast<const QTextTable*>(at.currentFrame()))
            LayTable(*table, left, width);
        else if (at.currentFrame())
            Lay(at.currentFrame()->begin(), left, width);
        else if (auto next = at; !IsOnlyBesideTable(at.currentBlock(), before, (++next).currentFrame()))
            LayParagraph(at.currentBlock(), left, width);
        else
            turnsPage |= BeginsPage(at.currentBlock());
    }
}

RichLayout::Piece RichLayout::PieceOf(const QString& text, const QTextCharFormat& format)
{
    Style style = StyleOf(base, format);
    const int size = style.font.pixelSize();
    // Raised text goes up by a third of its size, lowered text down by a sixth, and both shrink to
    // two thirds: at 1200 that is 400 up or 200 down, with letters of 800.
    const int rise = format.verticalAlignment() == QTextCharFormat::AlignSuperScript ? size / 3
                     : format.verticalAlignment() == QTextCharFormat::AlignSubScript ? -size / 6
                                                                                     : 0;
    if (rise) style.font.setPixelSize(std::max(1, size * 2 / 3));
    const StyleNo number = ruler.Add(style);
    return {text, number, ruler.Width(number, text), pages.styles[number].ascent, ruler.Height(number), rise};
}

RichLayout::Piece RichLayout::PicturePiece(const QTextImageFormat& format, int widest)
{
    constexpr int highest = 200 * 57;    // 200 mm leave room for a letterhead.
    // Pictures are kept by name, so a second use shares the block. It has to stay in pages,
    // because the source added below holds a bare pointer to it.
    std::shared_ptr<const Block>& block = pages.inlinePictures[format.name()];
    if (!block) block = std::make_shared<const Block>(Block{.picture = PictureOf(format)});
    if (block->picture.isNull()) return PieceOf({}, format);
    QSizeF size = block->picture.size();
    // One given side scales the other, and two are taken as they are: 200 by 100 with a width of
    // 50 becomes 50 by 25.
    if (format.width() > 0) size *= format.width() / size.width();
    if (format.height() > 0) size = format.width() > 0 ? QSizeF(format.width(), format.height()) : size * format.height() / size.height();
    size *= unitsPerDot;
    // Scaling to these bounds would also enlarge, so it is left to pictures that exceed one of
    // them.
    if (size.width() > widest || size.height() > highest) size.scale(widest, highest, Qt::KeepAspectRatio);
    pages.sources.push_back({block.get(), qHash(format.name())});
    // The ascent equals the height, so the picture stands on the base line.
    return {{}, 0, int(size.width()), int(size.height()), int(size.height()), 0, int(pages.sources.size()) - 1};
}

RichLayout::Line RichLayout::PiecesOf(const QTextBlock& paragraph, int widest)
{
    // A word is a run without blank, tab or line separator, and each of those is a piece of its
    // own: two words with two blanks between them give four pieces. A no-break space isn't a gap
    // here and holds its words together.
    static const QRegularExpression token("[^ \\t\\x{2028}]+|[ \\t\\x{2028}]");
    Line pieces;
    for (auto at = paragraph.begin(); !at.atEnd(); ++at) {
        const QTextCharFormat format = at.fragment().charFormat();
        QString text = at.fragment().text();
        if (format.isImageFormat()) {
            // Equal pictures side by side form one fragment with a character for each, so the
            // piece is repeated.
            pieces.insert(pieces.end(), size_t(text.size()), PicturePiece(format.toImageFormat(), widest));
            continue;
        }
        if (format.objectType() == MergeItem::objectType) text.replace(QChar::ObjectReplacementCharacter, MergeItem::Of(format).Shown());
        // Measured once for the fragment: the loop changes just the text and the width.
        Piece piece = PieceOf({}, format);
        for (auto words = token.globalMatch(text); words.hasNext();) {
            const QString word = words.next().captured();
            // A word wider than a whole line is cut into parts. A gap is kept from the ruler,
            // which could split it at the blank.
            for (const QString& part : IsGap(word) ? QStringList{word} : ruler.Lines(piece.style, word, widest)) {
                piece.text = part;
                piece.width = part == QChar::LineSeparator ? 0 : ruler.Width(piece.style, part);
                pieces.push_back(piece);
            }
        }
    }
    return pieces;
}

void RichLayout::LayParagraph(const QTextBlock& paragraph, int left, int width)
{
    const QTextBlockFormat format = paragraph.blockFormat();
    const QTextList* list = paragraph.textList();
    const int indent =
        std::clamp(Dots(format.leftMargin()) + indentStep * (format.indent() + (list ? list->format().indent() : 0)), 0, width * 3 / 4);
    left += indent;
    // Deep indents can't use up the room: of 8000, the indent takes 6000 at most, and a quarter of
    // the rest, here 500, stays for the text.
    width = std::max(width - indent - Dots(format.rightMargin()), (width - indent) / 4);
    turnsPage |= BeginsPage(paragraph);
    // The larger margin counts, not the sum: 300 below the last paragraph and 200 above this one
    // leave 300.
    spaceBelow = std::max(spaceBelow, Dots(format.topMargin()));
    ++passage;

    const Piece empty = PieceOf({}, paragraph.charFormat());
    // A negative indent reaches back to the left edge of the frame, but not beyond it.
    int first = std::clamp(Dots(format.textIndent()), -indent, width / 2);    // The indent of the line being filled.
    Line line;
    if (list) {
        // Qt numbers its list styles downwards from -1: disc, circle, square, then the counting
        // ones. So this holds for the three bullets.
        const bool hasBullets = list->format().style() >= QTextListFormat::ListSquare;
        QTextCharFormat number = paragraph.charFormat();
        number.clearBackground();    // At the top of a cell it is that of the cell.
        line.push_back(PieceOf((hasBullets ? QString("•") : list->itemText(paragraph)) + "  ", number));
        // The number hangs to the left of the text: if it is 500 wide, first is -500 and used is
        // 500, so the first word starts at 0 like the lines below.
        first = -line[0].width;
    }
    int used = list ? line[0].width : 0;
    QChar joint;
    // Closes the line and starts the next with rest. A line that wraps may be justified, and the
    // next is joined to it by a blank; after one that ends by itself, the joint is a newline.
    // LayLine gets the joint left by the line before, so the first line of a paragraph has none.
    const auto end = [&](Line rest, bool wraps) {
        while (!line.empty() && IsGap(line.back().text)) line.pop_back();
        if (line.empty()) line.push_back(empty);
        const Qt::Alignment align = format.alignment() & Qt::AlignJustify && !wraps ? Qt::AlignLeft : format.alignment();
        Strip strip = LayLine(line, align, left + first, width - first, std::exchange(joint, wraps ? ' ' : '\n'));
        if (format.lineHeightType() == QTextBlockFormat::ProportionalHeight) strip.height = qRound(strip.height * format.lineHeight() / 100);
        if (format.background().style() != Qt::NoBrush)
            strip.items.insert(strip.items.begin(),
                               FillItem({left, 0, width, strip.height}, ruler.Add({.ground = format.background().color()}), source));
        if (format.hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth))
            strip.items.push_back(FillItem({left, strip.height / 2, width, 2 * hairline}, ruler.Add({.ground = Qt::black}), source));
        Emit(std::move(strip));
        line = std::move(rest);
        // The rest comes from behind the last gap and so holds no tab, whose width would depend on
        // its place.
        first = used = 0;
        for (const Piece& piece : line) used += piece.width;
    };
    for (Piece& piece : PiecesOf(paragraph, width)) {
        if (piece.text == QChar::LineSeparator) {
            end({}, false);
            continue;
        }
        // Up to the next stop, counted from the left edge of the text: at 100 dots a tab is 60
        // wide and ends at 160. The added step keeps the remainder positive where a hanging indent
        // makes the place negative.
        if (piece.text == '\t') piece.width = tabStep - (first + used + tabStep) % tabStep;
        // A gap may stand over the edge, since end strips it; it takes a word or a picture to
        // begin a new line.
        if (!IsGap(piece.text) && !line.empty() && first + used + piece.width > width) {
            // A word may change its style in the middle; it goes to the next line as a whole.
            auto word = std::find_if(line.rbegin(), line.rend(), [](const Piece& before) { return IsGap(before.text); }).base();
            // Without a gap in the line, the break comes right before this piece.
            if (word == line.begin()) word = line.end();
            Line rest(word, line.end());
            line.erase(word, line.end());
            end(std::move(rest), true);
        }
        used += piece.width;
        line.push_back(std::move(piece));
    }
    // Runs for an empty paragraph too, which thus gets a line as high as its own letters.
    end({}, false);
    // Emit has just cleared both wishes, so plain assignment loses nothing.
    spaceBelow = Dots(format.bottomMargin());
    turnsPage = format.pageBreakPolicy().testFlag(QTextFormat::PageBreak_AlwaysAfter);
}

// Neighbours of one style become one text, so that the search finds a phrase.
Strip RichLayout::LayLine(const Line& line, Qt::Alignment align, int left, int width, QChar joint)
{
    // The highest part above the base line and the deepest below it may come from different
    // pieces.
    int ascent = 0, descent = 0, rest = width, blanks = 0;
    for (const Piece& piece : line) {
        ascent = std::max(ascent, piece.ascent + piece.rise);
        descent = std::max(descent, piece.height - piece.ascent);
        rest -= piece.width;
        blanks += piece.text == ' ';
    }
    // Blanks share the free room, tabs don't. What the division leaves stays at the right: 700
    // over 6 blanks gives 116 each and 4 over.
    const int stretch = align & Qt::AlignJustify && blanks ? std::max(0, rest / blanks) : 0;
    const Qt::Alignment side = align & (Qt::AlignRight | Qt::AlignHCenter) ? align & (Qt::AlignRight | Qt::AlignHCenter) : Qt::AlignLeft;
    int x = left + (side & Qt::AlignRight ? rest : side & Qt::AlignHCenter ? rest / 2 : 0);
    Strip strip{.height = ascent + descent};
    for (const Piece& piece : line) {
        const QRect box(x, ascent - piece.ascent - piece.rise, piece.width + (piece.text == ' ' ? stretch : 0), piece.height);
        x += box.width();
        Item* last = strip.items.empty() ? nullptr : &strip.items.back();
        if (piece.picture >= 0) {
            strip.items.push_back({.kind = Item::Picture, .role = role, .align = quint8(side), .source = piece.picture, .box = box});
        } else if (piece.text == '\t') {
            // A tab leaves no item. Its width has moved x, and the joint makes the next text begin
            // an item of its own.
            joint = ' ';
        } else if (last && joint.isNull() && last->kind == Item::Text && last->style == piece.style && last->box.top() == box.top()) {
            last->text += piece.text;
            last->box.setRight(box.right());
        } else {
            strip.items.push_back({.role = role,
                                   .align = quint8(side),
                                   .style = piece.style,
                                   .source = source,
                                   .line = passage,
                                   .box = box,
                                   .text = piece.text,
                                   .joint = std::exchange(joint, {}),
                                   .stretch = qint16(stretch)});
        }
    }
    // AddGround is handed the strip itself, so the loop walks a copy, which stays whole if items
    // are added.
    for (const Item& item : std::vector<Item>(strip.items))
        if (item.kind == Item::Text) AddGround(strip, pages.styles[item.style], FillItem(item.box, item.style, source));
    return strip;
}

}
