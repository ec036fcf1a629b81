/*
 * Lays out a small page, writes it as EMF and as WMF, reads both back with ReadMetafile and
 * compares shape, colours and the amount of black. It then feeds the reader shortened and altered
 * copies of those files, and small WMF files put together by hand with numbers far out of the
 * ordinary. Of the handmade files it asks only that a picture comes back, for some of them within
 * a time limit.
 */
#include "platform/print/metafiles/MetafileReader.h"
#include "platform/print/metafiles/Records.h"
#include "platform/print/writers/Bytes.h"
#include "platform/print/writers/Write.h"
#include <QElapsedTimer>
#include <QPainter>

using namespace print;

TEST(MetafileReader, ReadsWhatThePagesWereWrittenAs)
{
    // Red fills rows 0 to 14 of 30 and blue the rest, so a picture read upside down would show.
    QImage picture(60, 30, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    QPainter(&picture).fillRect(0, 0, 60, 15, Qt::red);
    const Report report{
        .page = A4(),
        .body = {{.text = "Thank you", .style = Style{.font = PaperFont(40), .ground = QColor(Qt::yellow)}}, {.picture = picture, .height = 40}}};
    const Pages pages = LayOut(std::make_shared<const Report>(report));
    std::vector<int> ink;    // The black dots of the text.
    for (const QByteArray& file : {Emf(pages, 0), Wmf(pages, 0)}) {
        const QImage read = ReadMetafile(file);
        ASSERT_FALSE(read.isNull());
        // With PICTURES set to a folder, the pictures are kept there to look at. An EMF begins
        // with the byte 1, from the type of its header record, which tells the two files apart.
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            read.save(folder + (file[0] == 1 ? "/metafile-emf.png" : "/metafile-wmf.png"));
        EXPECT_NEAR(double(read.height()) / read.width(), 297.0 / 210, 0.01);
        // Boxes are in units of the paper, so a place is scaled by the ratio of the two widths
        // before its pixel is taken.
        const auto colourAt = [&](QPointF place) {
            const double scale = double(read.width()) / pages.paper.width();
            return read.pixelColor((place * scale).toPoint());
        };
        for (const Item& item : pages.pages[0].items) {
            const QRectF box = item.box;
            if (item.kind == Item::Fill) {
                EXPECT_EQ(colourAt(box.bottomRight() - QPointF(60, 60)), QColor(Qt::yellow));
            }
            if (item.kind != Item::Picture) continue;
            // A quarter of the height from the centre is the middle of the red or the blue half,
            // far from where they meet.
            EXPECT_EQ(colourAt(box.center() - QPointF(0, box.height() / 4)), QColor(Qt::red));
            EXPECT_EQ(colourAt(box.center() + QPointF(0, box.height() / 4)), QColor(Qt::blue));
        }
        ink.push_back(0);
        for (int y = 0; y < read.height(); ++y)
            for (int x = 0; x < read.width(); ++x) ink.back() += read.pixelColor(x, y) == QColor(Qt::black);
        // A file that was cut or spoiled gives another picture or none, and does no harm.
        for (qsizetype size = 0; size < file.size(); size += 97) {
            // Size 0 gives the empty file as well. The results aren't looked at: it is enough that
            // each call returns.
            ReadMetafile(file.first(size));
            QByteArray spoiled = file;
            spoiled[size] = char(0xFF);
            ReadMetafile(spoiled);
        }
    }
    EXPECT_GT(ink[0], 1000);
    // EMF stands first and WMF second; both must give the very same count of black dots.
    EXPECT_EQ(ink[0], ink[1]);
    EXPECT_TRUE(ReadMetafile("GIF89a").isNull());
}

TEST(MetafileReader, BearsWhatNoDrawingProgramWrites)
{
    // A WMF record begins with its size in words of 16 bits, its own 6 bytes included:
    // SelectObject with one number has (2 + 6) / 2 = 4. The numbers must therefore fill an even
    // count of bytes.
    const auto record = [](int kind, const Bytes& numbers) { return Bytes().Longs({int(numbers.size() + 6) / 2}).Words({kind}).Plus(numbers); };
    const auto select = record(wmf::SelectObject, Bytes().Words({0}));
    constexpr int dashed = 1;
    const auto reads = [&](const QByteArray& records) {
        // The plain header of 18 bytes, without the placeable one before it. No record that ends
        // the chain is added, so the reader has to accept a file that simply stops.
        const Bytes head = Bytes().Longs({0x00090001}).Words({0x300, 0, 0, 1, 0, 0, 0});
        return !ReadMetafile(QByteArray(head) + record(wmf::SetWindowSize, Bytes().Words({7'488, 24'164})) + records).isNull();
    };
    // The length 10 takes in the zero after the nine letters, which also keeps the record even.
    const Bytes font = Bytes().Words({2, 0, 0, 0, 400}).Plus(QByteArray(8, 0)).Plus(QByteArray("Open Sans", 10));
    EXPECT_TRUE(reads(record(wmf::CreateFont, font) + select + record(wmf::SetWindowSize, Bytes().Words({32'767, 2})) +
                      record(wmf::Text, Bytes().Words({0, 0, 2, 0}).Plus("Ay"))))
        << "text under an extremely uneven scale";
    EXPECT_TRUE(reads(record(wmf::CreatePen, Bytes().Words({dashed, -26'391, 0, 0, 0})) + select +
                      record(wmf::Rectangle, Bytes().Words({1'550, 11'440, 460, 460}))))
        << "a dashed line of a width below 0";
    // Each of these few hundred bytes kept the program busy for a minute.
    const auto within = [&](int seconds, const QByteArray& records) {
        // The clock is read only after the reader returns: a slow file fails the test late, it
        // isn't broken off.
        QElapsedTimer clock;
        clock.start();
        return reads(records) && clock.elapsed() < 1'000 * seconds;
    };
    const auto window = [&](int height, int width) { return record(wmf::SetWindowSize, Bytes().Words({height, width})); };
    EXPECT_TRUE(within(10, record(wmf::CreatePen, Bytes().Words({dashed, 14'739, 0, 0, 0})) + select + window(2, -8'582) +
                               record(wmf::Arc, Bytes().Words({0, -1, 1, -5'370, 344, -5'594, -8, 90}))))
        << "the dashes of a line as wide as a wall";
    QByteArray areas = window(-61, -13'473);
    for (int i = 0; i < 100; ++i) areas += record(wmf::Polygon, Bytes().Words({4, -15, 254, -4, 4'318, 1, 8, 3'721, -13'473}));
    EXPECT_TRUE(within(20, areas)) << "areas far larger than the picture";
    QByteArray palettes;
    // Each record is 6 bytes without any numbers, 480,000 bytes in all, and nothing selects or
    // deletes the palettes.
    for (int i = 0; i < 80'000; ++i) palettes += record(wmf::CreatePalette, {});
    EXPECT_TRUE(within(10, palettes));
}
