#include "reports/Frame.h"
#include "core/LetterHead.h"
#include "platform/data/RecordSet.h"
#include "reports/Address.h"

namespace reports {
namespace {
// One that nobody filled in yet shows the first agency.
struct Heading {
    QString name, subHeading, address;
};
Heading ReadHeading(Database& db)
{
    RecordSet letterheads(db, "select * from LetterHead where LetterHeadInternalNo = :key");
    letterheads.Open({{"key", GetDefaultLetterHead()}});
    const Row row = letterheads.At(0);
    Heading heading{row.Text("Name"), row.Text("SubHeading"), (row.Text("Address1").trimmed() + '\n' + row.Text("Address2").trimmed()).trimmed()};
    if (!heading.name.isEmpty()) return heading;
    RecordSet agencies(db, "select AgencyName, " + AddressColumns("a", "") +
                               " from Agency as g left join Address as a on a.AddressInternalNo = g.AddressInternalNo "
                               "where AgencyName <> 'Others' order by AgencyName limit 1");
    agencies.Open();
    if (!agencies.Count()) return heading;
    heading.name = agencies.At(0).Text("AgencyName");
    if (heading.address.isEmpty()) heading.address = AddressLines(agencies.At(0), "").join('\n');
    return heading;
}

// Each page takes the next one, and the next report goes on from there.
std::function<QString(int)> Captions(Database& db)
{
    static int next = 0;
    QStringList texts;
    QSqlQuery captions = db.Run("select Caption1, Caption2 from Caption order by CaptionInternalNo");
    while (captions.next()) texts << captions.value(0).toString() + '\n' + captions.value(1).toString();
    if (texts.isEmpty()) return {};
    return [texts, first = next](int page) {
        next = std::max(next, first + page + 1);
        return texts[(first + page) % texts.size()];
    };
}
}

Block LetterheadBlock(Database& db)
{
    const Heading heading = ReadHeading(db);
    return {.name = "Letterhead",
            .blocks = {{.blocks = {{.text = heading.name, .role = Role::LetterheadName}, {.text = heading.subHeading, .role = Role::Letterhead}},
                        .place = {0, 0, 110, 12}},
                       {.text = heading.address, .role = Role::Letterhead, .align = Qt::AlignRight, .place = {110, 1, 0, 0}}},
            .rule = true};
}

QString LetterheadName(Database& db) { return ReadHeading(db).name; }

Report Framed(const QString& name, QPageLayout::Orientation orientation)
{
    Report report{name, print::A4(orientation)};
    report.firstHeader = {LetterheadBlock(Db())};
    report.footer = {{.blocks = {{.text = "{caption}", .role = Role::Caption, .align = Qt::AlignHCenter, .place = {0, 2, 0, 0}},
                                 {.text = "Page {page} of {pages}", .role = Role::Footer, .align = Qt::AlignRight, .place = {0, 2, 0, 0}}}}};
    report.caption = Captions(Db());
    return report;
}

}
