/*
 * Writes the chosen pages as one HTML page that needs no other file. The styles of the pages
 * become CSS classes numbered by their place in the list, and an element refers to its class by
 * that number. Read gives the passages of a page in turn: rows go into tables, pictures into
 * embedded PNGs, the rest into paragraphs. Measures are converted from layout units to points.
 */
#include "platform/print/Reader.h"
#include "platform/print/Write.h"
#include <QBuffer>

namespace print {
namespace {

QString StyleOf(const Pages::Face& face)
{
    // The pixel size counts layout units: 150 of them are 7.5pt. Below, only what differs from
    // plain black text without a ground is added.
    QString style = QString("font:%1 %2pt '%3','Noto Sans',sans-serif")
                        .arg(face.font.weight())
                        .arg(face.font.pixelSize() / unitsPerPoint)
                        .arg(face.font.families().value(0));
    if (face.ink != Qt::black) style += ";color:" + face.ink.name();
    if (face.ground.isValid()) style += ";background:" + face.ground.name();
    if (face.font.italic()) style += ";font-style:italic";
    if (face.font.strikeOut()) style += ";text-decoration:line-through";
    return style;
}

// One element with its text, in the style and at the side that it has on paper.
QString Element(const QString& tag, const Passage::Part& part, int space)
{
    QString start = '<' + tag, place;
    if (part.like) {
        start += QString(" class=\"s%1\"").arg(part.like->style);
        if (part.like->align != Qt::AlignLeft) place = part.like->align & Qt::AlignRight ? "text-align:right;" : "text-align:center;";
    }
    if (space) place += QString("margin-top:%1pt").arg(space / unitsPerPoint);
    if (!place.isEmpty()) start += " style=\"" + place + '"';
    // Escaping comes before the line breaks, or the inserted break tags would be escaped too and
    // show as text.
    return start + '>' + part.text.toHtmlEscaped().replace('\n', "<br>") + "</" + tag + '>';
}

// All tables of a list have the same columns, whatever stands between them.
QString TableWith(const std::vector<int>& ends, int left)
{
    // The ends are the right edges of the columns. From a left edge of 800, ends of 1800 and 3800
    // give widths of 50pt and 100pt.
    QString table = "<table><colgroup>";
    for (int at = left; const int end : ends) {
        table += QString("<col style=\"width:%1pt\">").arg((end - at) / unitsPerPoint);
        at = end;
    }
    return table + "</colgroup>\n";
}

QString ImageTag(const Pages& pages, const Item& item)
{
    QByteArray png;
    QBuffer buffer(&png);
    PictureOf(pages, item).save(&buffer, "PNG");
    // Only the width is stated, so the height follows from the picture's own proportions.
    return QString("<p><img alt=\"\" style=\"width:%1pt\" src=\"data:image/png;base64,%2\"></p>\n")
        .arg(item.box.width() / unitsPerPoint)
        .arg(QString::fromLatin1(png.toBase64()));
}

}

// One file, whatever is in it: texts, lists as tables, and pictures.
QByteArray Html(const Pages& pages, const Chosen& chosen)
{
    QString html = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" + pages.report->name.toHtmlEscaped() + "</title>\n<style>\n";
    const QRect paint = pages.report->page.paintRectPoints();
    html += QString("section{width:%1pt;margin:16pt auto}\n").arg(paint.width()) +
            "p{margin:0}table{width:100%;table-layout:fixed;border-collapse:collapse}td,th{padding:2pt 2.75pt;vertical-align:bottom}\n"
            "th{text-align:left}.line{display:flex}.line p{flex:1}\n";
    for (size_t i = 0; i < pages.styles.size(); ++i) html += QString(".s%1{%2}\n").arg(i).arg(StyleOf(pages.styles[i]));
    html += "</style></head>\n<body>\n";
    for (const int page : chosen) {
        html += "<section>\n";
        // The source whose table is open, or -1. Rows of one source that follow each other share a
        // table; a paragraph between them closes it, and the next row opens another with the same
        // columns.
        int table = -1;
        const auto end = [&](int next) {
            if (table >= 0 && table != next) html += "</table>\n";
            // The page gives its edge in points, while the columns are in layout units.
            if (next >= 0 && table != next) html += TableWith(pages.sources[size_t(next)].columns, paint.left() * int(unitsPerPoint));
            table = next;
        };
        for (const Passage& passage : Read(pages, page)) {
            end(passage.kind == Passage::Row ? passage.source : -1);
            if (passage.kind == Passage::Picture) {
                html += ImageTag(pages, *passage.parts[0].like);
                continue;
            }
            const bool isRow = passage.kind == Passage::Row, isLine = !isRow && passage.parts.size() > 1;
            html += isRow ? "<tr>" : isLine ? "<div class=\"line\">" : "";
            for (const Passage::Part& part : passage.parts)
                html += Element(!isRow ? "p" : part.like && part.like->role == Role::Heading ? "th" : "td", part, passage.space);
            html += isRow ? "</tr>\n" : isLine ? "</div>\n" : "\n";
        }
        // Closes a table that is still open, so that it doesn't run on past its section.
        end(-1);
        html += "</section>\n";
    }
    return (html + "</body></html>\n").toUtf8();
}

}
