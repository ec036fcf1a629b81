/*
 * Numbers the styles of a report, measures texts in them and breaks texts into lines. Metrics
 * stand at the same index as their style, so styles must grow through Add alone. Width is the base
 * of the rest: Lines fills lines by it, EvenLines runs Lines again with less room, and Fitting
 * tries smaller fonts until it is content.
 */
#include "platform/print/layout/Ruler.h"
#include <QTextBoundaryFinder>
#include <cmath>

namespace print {

StyleNo Ruler::Add(const Style& style)
{
    // Equal styles share a number, so callers can compare numbers instead of styles.
    for (size_t i = 0; i < styles.size(); ++i)
        if (styles[i].ink == style.ink && styles[i].ground == style.ground && styles[i].font == style.font) return StyleNo(i);
    Metrics measured{QFontMetricsF(style.font), {}};
    // Characters before the blank keep a width of 0.
    for (size_t c = ' '; c < measured.latin.size(); ++c) measured.latin[c] = float(measured.font.horizontalAdvance(QChar(char16_t(c))));
    styles.push_back({style, int(std::ceil(measured.font.ascent())), int(std::ceil(measured.font.height()))});
    metrics.push_back(std::move(measured));
    return StyleNo(styles.size() - 1);
}

int Ruler::Width(int style, QStringView text)
{
    const Metrics& m = metrics[size_t(style)];
    float width = 0;
    for (const QChar c : text) {
        // One character beyond the table sends the whole text to the font, since such letters may
        // change their shape beside others.
        if (c.unicode() >= m.latin.size()) return int(std::ceil(m.font.horizontalAdvance(text.toString()))) + 1;
        width += m.latin[c.unicode()];
    }
    return int(std::ceil(width));
}

int Ruler::WidestWord(int style, const QString& text)
{
    int widest = 0;
    for (const QStringView word : QStringView(text).split(' ')) widest = std::max(widest, Width(style, word));
    return widest;
}

QStringList Ruler::Lines(int style, const QString& text, int width)
{
    // A text that fits comes back as it is, with all its blanks.
    if (!text.contains('\n') && Width(style, text) <= width) return {text};
    QStringList lines;
    for (const QString& paragraph : text.split('\n')) {
        if (Width(style, paragraph) <= width) {
            lines << paragraph;
            continue;
        }
        // Nothing joins across a blank, so words can be measured one by one. But among Indian words, their font draws the figures as well.
        const bool isLatin = std::ranges::all_of(paragraph, [](QChar c) { return c.unicode() < 0x250; });
        const int blank = Width(style, u" ");
        QString line;
        int used = 0;
        for (QString word : paragraph.split(' ')) {
            int needed = Width(style, word);
            // Outside Latin the joined line is measured as well, as the sum of its words may be
            // too small.
            if (!line.isEmpty() && (used + blank + needed > width || (!isLatin && Width(style, line + ' ' + word) > width))) {
                lines << line;
                line.clear();
                used = 0;
            }
            while (needed > width) {    // a word of its own line that is still too long: between two letters
                QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, word);
                // The first letter is taken even if it is too wide, so that each round makes the
                // word shorter.
                qsizetype fits = letters.toNextBoundary();
                for (qsizetype next = fits; next > 0 && Width(style, QStringView(word).left(next)) <= width; next = letters.toNextBoundary())
                    fits = next;
                // A single letter can't be divided and stays wider than the line.
                if (fits <= 0 || fits >= word.size()) break;
                lines << word.left(fits);
                word.remove(0, fits);
                needed = Width(style, word);
            }
            // An empty word at the start of a line adds nothing, so blanks there vanish.
            if (!line.isEmpty() || used) {
                line += ' ' + word;
                used += blank + needed;
            } else {
                line = word;
                used = needed;
            }
        }
        lines << line;
    }
    return lines;
}

QStringList Ruler::EvenLines(int style, const QString& text, int width)
{
    const QStringList lines = Lines(style, text, width);
    // Left alone if the last line fills more than half the width, or if the text has breaks of its
    // own.
    if (lines.size() < 2 || text.contains('\n') || 2 * Width(style, lines.back()) > width) return lines;
    const int least = std::max(WidestWord(style, text), Width(style, text) / int(lines.size()));
    // Tries halfway between the least useful width and the full one: 600 and 1000 give 800. The
    // result counts only if it needs no further line.
    const QStringList even = least < width ? Lines(style, text, (least + width) / 2) : lines;
    return even.size() == lines.size() ? even : lines;
}

StyleNo Ruler::Fitting(StyleNo style, const QString& text, int width)
{
    for (const QString& line : text.split('\n')) {
        for (int needed = Width(style, line); needed > width; needed = Width(style, line)) {
            // A copy, because Add may move the list.
            Style smaller = styles[style];
            const int size = smaller.font.pixelSize();
            if (size <= 1) return style;
            // Shrinks in proportion, but by at least 1, so that the loop ends: size 30 with 1200
            // needed and 1000 there gives 25. Lines done before still fit.
            smaller.font.setPixelSize(std::clamp(size * width / needed, 1, size - 1));
            style = Add(smaller);
        }
    }
    return style;
}

}
