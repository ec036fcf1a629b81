/*
 * Puts together what surrounds the body of a report. ListReport and LetterReport both pass through
 * WithFoot, which adds the captions and page numbers; a list gets its letterhead in the first
 * header, while letters carry theirs in their own blocks. For those, a Stationery is made once and
 * its Write called for each letter. The position in the captions is shared by all reports of the
 * running program.
 */
#include "reports/common/Frame.h"
#include "platform/data/Database.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace reports {
namespace {
// Each page takes the next one, and the next report goes on from there.
std::function<QString(int)> Captions(Database& db)
{
    // It lives as long as the program, so the captions start from the first one again after a
    // restart.
    static int next = 0;
    QStringList texts;
    QSqlQuery captions = db.Run("select Caption1, Caption2 from Caption order by CaptionInternalNo");
    while (captions.next()) texts << Tr(captions.value(0).toString()) + '\n' + Tr(captions.value(1).toString());
    // Without captions there is nothing to choose from, and the remainder below would divide by
    // zero.
    if (texts.isEmpty()) return {};
    // The start is fixed when the report is made, so a page drawn twice keeps its caption. With 3
    // texts and a start of 2, pages 0 and 1 take texts 2 and 0 and leave `next` at 4; the max
    // keeps it there when page 0 is drawn again.
    return [texts, first = next](int page) {
        next = std::max(next, first + page + 1);
        return texts[(first + page) % texts.size()];
    };
}

Report WithFoot(Report report)
{
    report.footer = {
        {.space = 1, .rule = true},
        {.blocks = {{.text = "{caption}", .role = Role::Caption, .align = Qt::AlignHCenter, .place = {0, 0.1, 0, 0}},
                    {.text = Tr("Page %1 of %2").arg("{page}", "{pages}"), .role = Role::Footer, .align = Qt::AlignRight, .place = {0, 0.1, 0, 0}}}}};
    report.caption = Captions(Db());
    return report;
}

QString DateText() { return Tr("Date") + " : " + FormatDate(Today()); }
}

Report ListReport(const QString& title, QPageLayout::Orientation orientation, Blocks body, const QString& note)
{
    const Block heading{.blocks = {{.text = title, .role = Role::Title, .align = Qt::AlignHCenter, .place = {0, 1, 0, 8}},
                                   {.text = DateText(), .role = Role::Note, .align = Qt::AlignRight, .place = {0, 2.3, 0, 0}}}};
    // The name ends before the first " (", so a period in the title stays out of it.
    Report report = WithFoot({.name = title.section(" (", 0, 0),
                              .page = print::A4(orientation),
                              .firstHeader = {LetterHeadBlock(Db(), orientation), heading},
                              .body = std::move(body)});
    // The note goes in front of the rule and the captions that WithFoot has already put there.
    if (!note.isEmpty()) report.footer.insert(report.footer.begin(), {.text = note, .role = Role::Note});
    return report;
}

// This copies the header as it is now; later changes to `firstHeader` don't reach the other pages.
void HeadEveryPage(Report& report) { report.header = report.firstHeader; }

Report LetterReport(const QString& name, Blocks letters)
{
    return WithFoot({.name = name, .page = print::A4(Portrait, 12), .body = std::move(letters)});
}

Block Boxed(const QString& title) { return {.text = title, .role = Role::Title, .align = Qt::AlignHCenter, .space = 3, .frame = true}; }
Block Dated() { return {.text = DateText(), .align = Qt::AlignRight}; }
Blocks Continued(const QStringList& names) { return {{.text = names.join("   ·   "), .role = Role::Strong, .rule = true}}; }

Block Addressed(const QString& name, const QStringList& address)
{
    return {.blocks = {{.text = name, .role = Role::Strong}, {.text = address.join('\n')}}};
}

Block Section(const QString& heading, std::vector<std::pair<QString, Cell>> fields, int across)
{
    return {
        .blocks = {{.text = heading, .role = Role::Strong, .rule = true}, {.fields = std::move(fields), .across = across}}, .space = 4, .keep = true};
}

// Letterhead and signature are read here once, so that Write needs no database.
Stationery::Stationery() : letterhead(LetterHeadBlock(Db())), signature(LetterHeadName(Db())) {}

Block Stationery::Write(const Letter& letter) const
{
    Blocks blocks{letterhead,
                  Boxed(letter.title),
                  Dated(),
                  Addressed(letter.to, letter.address),
                  {.text = letter.greeting, .space = 4},
                  {.text = letter.opening, .space = 2}};
    blocks.insert(blocks.end(), letter.body.begin(), letter.body.end());
    // The signature stands in one kept block with the regards, so a page break can't part them. A
    // letter that shares its page leaves half the room for signing.
    if (!letter.regards.isEmpty())
        blocks.push_back({.blocks = {{.text = letter.regards}, {.text = signature, .space = letter.ownPage ? 12. : 6.}}, .space = 3, .keep = true});
    return {.blocks = std::move(blocks),
            .header = Continued({letter.title, letter.to}),
            .space = 10,
            .start = letter.ownPage ? Begin::NewRun : Begin::Sharing,
            .keep = true,
            .about = {{"Name", letter.to}}};
}

}
