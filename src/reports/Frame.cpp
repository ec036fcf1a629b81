/*
 * Builds the frame that reports are filled into, with letterhead, footer and a caption for each
 * page, taken in turn from the Caption table.
 */
#include "reports/Frame.h"
#include "platform/data/Database.h"

namespace reports {
namespace {
// Each page takes the next one, and the next report goes on from there.
std::function<QString(int)> Captions(Database& db)
{
    // Shared by the reports of one run of the program, and back at zero when it starts again.
    static int next = 0;
    QStringList texts;
    QSqlQuery captions = db.Run("select Caption1, Caption2 from Caption order by CaptionInternalNo");
    while (captions.next()) texts << captions.value(0).toString() + '\n' + captions.value(1).toString();
    // Without captions there is no function, which also keeps the remainder below from dividing by
    // zero.
    if (texts.isEmpty()) return {};
    return [texts, first = next](int page) {
        // A page may be asked for twice: from 5, page 2 moves next to 8, and page 0 afterwards
        // leaves it there.
        next = std::max(next, first + page + 1);
        return texts[(first + page) % texts.size()];
    };
}
}

Report Framed(const QString& name, QPageLayout::Orientation orientation)
{
    Report report{name, print::A4(orientation)};
    report.firstHeader = {LetterheadBlock(Db(), orientation)};
    report.footer = {{.blocks = {{.text = "{caption}", .role = Role::Caption, .align = Qt::AlignHCenter, .place = {0, 2, 0, 0}},
                                 {.text = "Page {page} of {pages}", .role = Role::Footer, .align = Qt::AlignRight, .place = {0, 2, 0, 0}}}}};
    report.caption = Captions(Db());
    return report;
}

}
