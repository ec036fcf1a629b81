/*
 * Writes one long report as a spreadsheet, as RTF and as HTML, has LibreOffice turn all three into
 * PDF, and reads the text of those PDF pages back. The report is made large enough that the list
 * and the addresses run over several pages or columns. The checks then compare texts, repeated
 * headings and the number of pages with our own layout. It needs the program soffice on the path.
 */
#include "platform/print/Table.h"
#include "platform/print/writers/Write.h"
#include "support/Print.h"
#include <QImage>
#include <QPdfDocument>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>
using namespace print;

namespace {

struct Payment {
    QString name;
    int year;
    Money amount;
};

Report WithEverything()
{
    std::vector<Payment> payments;
    // Odd rows are negative and even ones positive, so both forms of a number come up; the years
    // run from 1990 to 2019 and begin again.
    for (int i = 0; i < 110; ++i)
        payments.push_back({"Venkatanarasimha Subrahmanyam " + QString::number(i), 1990 + i % 30, i % 2 ? -1'24'350 : 64'726});
    // What is added up differs from what is shown: each row adds 1,000 whatever its amount, so 110
    // rows give the total 1,10,000 p.a. that the test looks for.
    const Column<Payment> yearly{.caption = "Premium Of The Whole Year",
                                 .value = &Payment::amount,
                                 .format = "#,0",
                                 .sum = Add::EachRow,
                                 .adds = [](const Payment&) { return Money(1'000); },
                                 .unit = "p.a."};
    Block addresses{.tracks = {4, 67, 130}};
    for (int i = 0; i < 30; ++i)
        addresses.blocks.push_back(
            {.blocks = {{.text = "Name " + QString::number(i), .role = Role::Total}, {.text = "House\nStreet\nTown"}}, .height = 30});
    QImage picture(400, 260, QImage::Format_RGB32);
    picture.fill(Qt::darkBlue);
    Report report{"Payments", A4()};
    report.cover = {{.picture = picture}, {.text = "For the family", .role = Role::Title}, {.text = "Nashik", .space = 20}};
    report.body = {{.text = "Payments", .role = Role::Title},
                   MakeTable<Payment>(payments, {{"Name", &Payment::name}, {"Year", &Payment::year}, yearly}, {}, "Grand Total"),
                   {.blocks = {addresses}, .start = Begin::NewPage}};
    return report;
}

}

// LibreOffice opens each kind once. It must come to an end, with the same on its pages as on ours.
TEST(Office, FilesLookThereAsOnPaper)
{
    const Pages pages = LayOut(std::make_shared<Report>(WithEverything()));
    // Holds the written files, the PDFs and the profile of the office, and goes away with the
    // test.
    const QTemporaryDir folder;
    QStringList files;
    for (const char* name : {"list.xls", "text.rtf", "page.htm"}) files << Write(pages, folder.filePath(name));
    QProcess office;
    office.setProcessChannelMode(QProcess::MergedChannels);
    // A profile of its own keeps the run apart from the settings of the user and from an office
    // that is already open. One process converts all the files.
    office.start("soffice", QStringList{"-env:UserInstallation=file://" + folder.filePath("profile"), "--headless", "--convert-to", "pdf", "--outdir",
                                        folder.path()} +
                                files);
    // Ten minutes at most. It is also false if the program can't be started, and the rest has
    // nothing to read then.
    ASSERT_TRUE(office.waitForFinished(600'000)) << "it opens a file without end";

    // Gives the text of each page with runs of white space made into single blanks, so that the
    // searches don't hang on line breaks. A PDF that is absent or broken gives an empty list, and
    // the failure shows what the office printed.
    const auto opened = [&](const QString& name) {
        QPdfDocument document;
        QStringList texts;
        if (document.load(folder.filePath(name)) == QPdfDocument::Error::None)
            for (int page = 0; page < document.pageCount(); ++page) texts << document.getAllText(page).text().simplified();
        EXPECT_FALSE(texts.isEmpty()) << qPrintable(name) << office.readAll().constData();
        return texts;
    };
    const QStringList list = opened("list.pdf"), text = opened("text.pdf"), page = opened("page.pdf");
    for (const char* shown : {"-1,24,350", " 64,726", " 1991 ", "1,10,000 p.a."}) EXPECT_TRUE(list.join(' ').contains(shown)) << shown;
    for (const QString& sheet : list) EXPECT_TRUE(sheet.startsWith("Name Year Premium Of The Whole Year")) << "each page has the headings";
    ASSERT_EQ(text.size(), qsizetype(pages.pages.size())) << "a page stays a page";
    EXPECT_TRUE(text[0].contains("For the family") && text[0].contains("Nashik"));
    // The last address has to be on the last page, so nothing was pushed beyond it or lost.
    EXPECT_TRUE(text.last().contains("Name 29"));
    EXPECT_TRUE(page.join(' ').contains("Name 29"));
}
