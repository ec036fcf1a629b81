/*
 * Lays out a list of people as small leaves printed on both sides of a sheet. Diary goes through
 * the sheets, front then back, and works out which leaf falls in each cell; Side picks the people
 * of one side by their index, and Entry sets the text of one person. The constants at the top tie
 * these together: changing them moves people to other sides, and the heights must still fit the
 * paper.
 */
#include "reports/clients/Diary.h"
#include "platform/print/Look.h"
#include "platform/system/CleanText.h"
#include "reports/clients/AddressTable.h"
#include <QPageSize>

using namespace print;

namespace reports {
namespace {
// A sheet has 2 columns of 3 leaves, with 2 sides of 6 entries each: 4 * 3 * 6 = 72. A leaf is 6 *
// 14.55 + 3.7 = 91 mm high, so three take 273 of the 284.4 mm between the margins.
constexpr int entriesPerSide = 6, leavesPerColumn = 3, entriesPerSheet = 4 * leavesPerColumn * entriesPerSide;
constexpr double entryHeight = 14.55, footHeight = 3.7, leafWidth = 70.87;

Block Small(const QString& text, double points, bool bold = false)
{
    return {.text = text, .role = Role::Data, .style = Style{PaperFont(points, bold)}};
}

// The print gets smaller where the lines would not fit the entry: the leaves of both sides must stay in register.
Blocks Entry(Row person, bool withAddress)
{
    QStringList address, phones;
    for (const char* part : {"Add1", "Add2", "Add3", "City", "District", "Zip", "State"})
        if (const QString text = person.Text(part).trimmed(); withAddress && !text.isEmpty()) address << text;
    // A district that repeats the city is dropped whatever its case. If both are spelled alike,
    // removeOne takes out just one of them.
    if (const QString town = person.Text("City").trimmed(); person.Text("District").trimmed().compare(town, Qt::CaseInsensitive) == 0)
        address.removeOne(person.Text("District").trimmed());
    for (const auto& [label, column] :
         {std::pair("R1:", "RPhone1"), {"R2:", "RPhone2"}, {"O1:", "OPhone1"}, {"O2:", "OPhone2"}, {"M:", "Cellular"}, {"Pg:", "Pager"}})
        if (person.Has(column)) phones << label + person.Text(column);
    const QString first = address.join(", "), second = "Phone  " + phones.join("  ");
    // An estimate: the smaller the print, the more letters on a line. An address of 120 letters
    // with 40 of phones needs 3 + 1 lines at 6 points, 11.76 mm, where 10.95 are free; at 5.5
    // points the four lines take 10.78 and fit. It stops at 4 points, fitting or not.
    const auto height = [&](double points) {
        const double lettersPerLine = 325 / points;
        return (std::ceil(double(first.size()) / lettersPerLine) + std::ceil(double(second.size()) / lettersPerLine)) * points * 0.49;
    };
    double points = 6;
    while (points > 4 && height(points) > entryHeight - 3.6) points -= 0.25;
    // Long names shrink to stay on one line: 64 letters get 320 / 64 = 5 points. The max avoids a
    // division by zero.
    const QString name = WithoutNumber(person.Text("Name").trimmed());
    return {Small(name, std::min(7., 320. / double(std::max<qsizetype>(1, name.size()))), true), Small(first, points), Small(second, points)};
}

// Side 1 is the front of the first leaf, side 2 its back, and so on.
Block Side(const std::vector<Row>& people, int side, bool withAddress)
{
    Block block;
    for (int i = 0; i < entriesPerSide; ++i)
        if (const auto index = size_t((side - 1) * entriesPerSide + i); index < people.size()) {
            Blocks entry = Entry(people[index], withAddress);
            entry.front().listed = int(index);
            block.blocks.push_back({.name = "Entry", .blocks = std::move(entry), .place = {2, i * entryHeight, leafWidth - 4, entryHeight}});
        }
    // The number is printed even on sides left without people.
    Block number = Small(QString::number(side), 6);
    number.align = Qt::AlignHCenter;
    number.place = {0, entriesPerSide * entryHeight, leafWidth, footHeight};
    block.blocks.push_back(number);
    return block;
}
}

Report Diary(const std::vector<Row>& people, bool withAddress)
{
    const QPageLayout paper(QPageSize(QSizeF(215.9, 297.1), QPageSize::Millimeter, "16K", QPageSize::ExactMatch), QPageLayout::Portrait,
                            {34.8, 6.35, 0, 6.35}, QPageLayout::Millimeter);
    Report report{.name = "Diary", .page = paper, .ownPaper = true, .list = {AddressTable(people)}};
    for (int sheet = 0; sheet * entriesPerSheet < int(people.size()); ++sheet)
        for (const int back : {0, 1}) {
            Block page{.name = "Leaves", .tracks = {0, leafWidth}, .rowByRow = true, .start = Begin::NewPage};
            for (int row = 0; row < leavesPerColumn; ++row)
                for (const int column : {back, 1 - back}) {    // The backs are mirrored.
                    // On the first sheet, the top row of the front has leaves 0 and 3, so sides 1
                    // and 7; the top row of the back has leaves 3 and 0, so sides 8 and 2. Turned
                    // over, 2 lies behind 1.
                    const int leaf = (2 * sheet + column) * leavesPerColumn + row;
                    page.blocks.push_back(Side(people, 2 * leaf + 1 + back, withAddress));
                }
            report.body.push_back(std::move(page));
        }
    return report;
}

}
