#include "platform/print/Reader.h"
#include "platform/print/writers/Write.h"

namespace print {
namespace {

QString StyleOf(const Pages::Face& face)
{
    QString style = QString("margin:0 0 0 2pt;font:%1 %2pt '%3','Noto Sans',sans-serif")
                        .arg(face.font.weight())
                        .arg(face.font.pixelSize() / unitsPerPoint)
                        .arg(face.font.families().value(0).remove('<').remove('\''));
    if (InkOnWhite(face) != Qt::black) style += ";color:" + face.ink.name();
    if (face.ground.isValid()) style += ";background:" + face.ground.name();
    if (face.font.italic()) style += ";font-style:italic";
    if (face.font.strikeOut() || face.font.underline())
        style += QString(";text-decoration:") + (face.font.strikeOut() ? " line-through" : "") + (face.font.underline() ? " underline" : "");
    return style;
}

// One element with its text, in the style and at the side that it has on paper.
QString Element(const QString& tag, const Passage& passage, const Passage::Part& part)
{
    QString start = '<' + tag, style;
    if (part.like && part.runs.empty()) start += QString(" class=\"s%1\"").arg(part.like->style);
    if (part.span > 1) start += QString(" colspan=\"%1\"").arg(part.span);
    if (part.like) start += QString(" align=\"%1\"").arg(part.align & Qt::AlignRight ? "right" : part.align & Qt::AlignHCenter ? "center" : "left");
    if (passage.space) style += QString("padding-top:%1pt;").arg(passage.space / unitsPerPoint);
    if (part.indent) style += QString("padding-left:%1pt;").arg(part.indent / unitsPerPoint);
    if (passage.rule.isValid()) style += "border-top:0.5pt solid " + passage.rule.name();
    if (!style.isEmpty()) start += " style=\"" + style + '"';
    QString content = part.runs.empty() ? part.text.toHtmlEscaped() : QString();
    for (const auto& [text, face] : part.runs)
        content += QString("<span class=\"s%1\" style=\"margin:0\">%2</span>").arg(face).arg(text.toHtmlEscaped());
    if (part.like && part.text.isEmpty()) content = "&nbsp;";    // An empty line of a letter.
    return start + '>' + content.replace('\n', "<br>") + "</" + tag + '>';
}

// Widths in dots, as attributes: word processors, too, then keep the columns.
QString TableTag(const std::vector<int>& ends, const QRect& paint)
{
    QString table = R"(<table width="100%" cellspacing="0" cellpadding="2"><colgroup>)";
    for (int at = paint.left() * int(unitsPerPoint); const int end : ends)
        table += QString("<col width=\"%1\">").arg((end - std::exchange(at, end)) / unitsPerDot);
    return table + "</colgroup>\n";
}

QString ImageTag(const Pages& pages, const Item& item, QSize size)
{
    return QString("<p><img alt=\"\" style=\"width:%1pt;height:%3pt\" src=\"data:image/png;base64,%2\"></p>\n")
        .arg(size.width() / unitsPerPoint)
        .arg(QString::fromLatin1(Png(pages, item).toBase64()))
        .arg(size.height() / unitsPerPoint);
}

QString PageTag(const Pages& pages, int page, const QRect& paint)
{
    QString html;
    const std::vector<Passage> passages = Read(pages, page);
    for (size_t i = 0; i < passages.size(); ++i) {
        const Passage& passage = passages[i];
        if (passage.table < 0 && passage.parts.size() == 1) {
            html += passage.IsPicture() ? ImageTag(pages, *passage.parts[0].like, passage.picture) : Element("p", passage, passage.parts[0]) + '\n';
            continue;
        }
        const auto goesOn = [&](size_t other) { return passage.table >= 0 && other < passages.size() && passages[other].table == passage.table; };
        std::vector<int> ends;
        for (const Passage::Part& part : passage.parts) ends.push_back(part.end);
        if (!goesOn(i - 1)) {    // Where another list stands beside it, the first row has the columns of both.
            const std::vector<int> columns = passage.table >= 0 ? pages.sources[size_t(passage.table)].columns : ends;
            html += TableTag(columns.size() < ends.size() ? ends : columns, paint);
        }
        html += "<tr valign=\"top\">";
        for (const Passage::Part& part : passage.parts) html += Element(part.like && part.like->role == Role::Heading ? "th" : "td", passage, part);
        html += goesOn(i + 1) ? "</tr>\n" : "</tr></table>\n";
    }
    return "<div>\n" + html + "</div>\n";
}

}

// One file, whatever is in it: texts, lists as tables, and pictures.
QByteArray Html(const Pages& pages, const Chosen& chosen)
{
    QString html = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" + pages.report->name.toHtmlEscaped() + "</title>\n<style>\n";
    const QRect paint = pages.report->page.paintRectPoints();
    html += QString("@page{size:%1pt %2pt;margin:%3pt}\n@media screen{div{width:%4pt;margin:24pt auto}}\n")
                .arg(pages.paper.width() / unitsPerPoint)
                .arg(pages.paper.height() / unitsPerPoint)
                .arg(paint.left())
                .arg(paint.width());
    // Only sheets break pages: at a paragraph that does, LibreOffice may never come to an end of laying out its web view.
    // It also wants to hear by itself that the texts of a table have no space below them.
    html += "p{margin:0}td p{margin-bottom:0cm}th p{margin-bottom:0cm}table{border-collapse:collapse}div+div{page-break-before:always}\n";
    for (size_t i = 0; i < pages.styles.size(); ++i) html += QString(".s%1{%2}\n").arg(i).arg(StyleOf(pages.styles[i]));
    html += "</style></head>\n<body>\n";
    for (const int page : chosen) html += PageTag(pages, page, paint);
    return (html + "</body></html>\n").toUtf8();
}

}
