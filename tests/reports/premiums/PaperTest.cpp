/*
 * Prints the premium due, reminder and certificate reports and tests the printed page rather than
 * the figures: each text must lie within the margins, be large enough to read and cover no other.
 * The constructor puts long names in three scripts into the book before a test makes its reports.
 * Check then lays out a finished report, walks through its pages and, if asked, writes them as
 * files.
 */
#include "fixtures/SampleTest.h"
#include "platform/print/writers/Write.h"
#include "reports/Settings.h"
#include "reports/premiums/Reports.h"

// Every kind of every report, printed from the sample book. With the folder PICTURES set they stay there, for people to look at.
class Paper : public sample::SampleTest {
protected:
    // Some clients write their names in their own scripts.
    Paper()
    {
        const QStringList names = {"लक्ष्मीबाई श्रीकृष्ण कुर्‍हाडे", "રમેશભાઈ શ્રીકૃષ્ણ ત્રિવેદી",
                                   "Venkatanarasimha Subrahmanyam Chandrasekharan Iyer"};
        for (int i = 0; i < names.size(); ++i) {
            // The remainder picks the name: members 11 and 22 get the first, 1 and 12 the second,
            // 2 and 13 the third. Remainders 3 to 10 keep the names they have.
            db.Run("update Member set PrintName = :name where MemberInternalNo % 11 = :i", {{"name", names[i]}, {"i", i}});
            db.Run("update Family set PrintName = :name where FamilyInternalNo % 11 = :i", {{"name", names[i]}, {"i", i}});
        }
    }
    void Check(const QString& name, const print::Report& report)
    {
        SCOPED_TRACE(qPrintable(name));
        ASSERT_FALSE(print::IsEmpty(report));
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        const QRectF margins = report.page.paintRect(QPageLayout::Point);
        // The margins come in points and the ink in layout units, hence the scaling. An overhang
        // of 20 units is let through on each side.
        const QRectF room = QRectF(margins.topLeft() * print::unitsPerPoint, margins.size() * print::unitsPerPoint).adjusted(-20, -20, 20, 20);
        for (const print::Page& page : pages.pages) {
            std::vector<std::pair<QRectF, QString>> texts;
            for (const print::Item& item : page.items) {
                if (item.kind != print::Item::Text) continue;
                const QRectF ink = pages.InkOf(item);
                // An empty rectangle lies nowhere, so text without ink has to pass before the
                // margins are asked.
                ASSERT_TRUE(ink.isEmpty() || room.contains(ink)) << qPrintable(item.text);
                ASSERT_GE(pages.styles[item.style].font.pixelSize(), 6.5 * print::unitsPerPoint) << "too small to read: " << qPrintable(item.text);
                // Each text is held against those before it on the same page, which meets every
                // pair once.
                for (const auto& [other, text] : texts) ASSERT_FALSE(ink.intersects(other)) << qPrintable(item.text + " covers " + text);
                texts.push_back({ink, item.text});
            }
        }
        const QString folder = qEnvironmentVariable("PICTURES");
        // Both engines would write the same file names, so only one of them writes.
        if (folder.isEmpty() || GetParam() != Engine::BuiltIn) return;
        for (const char* kind : {".pdf", ".xls", ".rtf", ".htm"}) print::Write(pages, folder + '/' + name + kind);
    }
    const Values quarter{{"from", day.addMonths(-3)}, {"to", day}};
};
BOTH_ENGINES(Paper);

TEST_P(Paper, PremiumDue)
{
    for (const QString order : {"F", "H", "P", "A", "D"})
        for (const QString layout : {"D", "S"}) {
            Values chosen = quarter;
            chosen.insert(chosen.end(), {{"order", order}, {"layout", layout}, {"address", true}});
            Check("due-" + order + layout, Make(reports::PremiumDue(), chosen));
        }
}

TEST_P(Paper, Reminders)
{
    for (const QString order : {"F", "H"})
        for (const bool two : {false, true}) {
            Values chosen = quarter;
            chosen.insert(chosen.end(), {{"order", order}, {"two", two}, {"agencies", "1,2,3"}});
            Check("reminder-" + order + (two ? "2" : "1"), Make(reports::PremiumReminder(), chosen));
        }
}

TEST_P(Paper, Certificates) { Check("certificate", Make(reports::PremiumCertificate())); }
