/*
 * Checks the translation of captions and messages, both one by one through Tr and as a whole in
 * the table translations/texts.tsv. The language is a state of the whole program: SetLanguage
 * changes it for every later Tr and tells the widgets by an event, while an InLanguage object
 * changes it without telling them. The fixture puts English back after each test. Expected
 * messages are mostly put together from rows of the table, so that a reworded row needs no change
 * here.
 */
#include "platform/system/Resource.h"
#include "platform/system/Tr.h"
#include "support/Print.h"
#include <QCoreApplication>
#include <QRegularExpression>
#include <QSet>
#include <QWidget>
#include <gtest/gtest.h>

namespace {
struct Texts : testing::Test {
    // Runs also when a test has failed midway, so the next test doesn't begin in a foreign
    // language.
    ~Texts() override { SetLanguage("ENG"); }
};
class Captioned : public QWidget {
public:
    QString caption;

protected:
    void changeEvent(QEvent* event) override
    {
        if (event->type() == QEvent::LanguageChange) caption = Tr("&Save");
    }
};
}

TEST_F(Texts, FindsKeysCaptionsAndBuiltMessages)
{
    // A key gives its text in English, too, while a caption stands for itself. In Hindi the
    // shortcut letter follows the word in brackets: "S&ave" becomes "सहेजें (&A)", and with dots
    // "(&F)" stands before them. The "&" at the end of "Cut&" marks no letter and is dropped. What
    // the table lacks, such as a person's name, comes back unchanged.
    static const struct {
        const char *text, *english, *hindi;
    } cases[] = {
        {"IDS_3", "Yly", "वार्षिक"},
        {"Illustration.IDS_23", "Yes", "हाँ"},
        {"Save", "Save", "सहेजें"},
        {"S&ave", "S&ave", "सहेजें (&A)"},
        {"&Find...", "&Find...", "खोजें (&F)..."},
        {"City :", "City :", "शहर :"},
        {"Cut&", "Cut&", "काटें"},
        {"Main Features && Image", "Main Features && Image", "मुख्य विशेषताएँ और चित्र"},
        {"This Branch Number 962 does not exist. Do You want to create ?", "This Branch Number 962 does not exist. Do You want to create ?",
         "शाखा संख्या 962 मौजूद नहीं है। क्या आप बनाना चाहते हैं?"},
        {"Agency Code must have a value", "Agency Code must have a value", "एजेंसी कोड भरना आवश्यक है"},
        {"View Details: Client Name starting with A", "View Details: Client Name starting with A", "विवरण: A से शुरू होने वाले ग्राहक का नाम"},
        {"Brother 2", "Brother 2", "भाई 2"},
        {"Ramesh Patil", "Ramesh Patil", "Ramesh Patil"},
        {"", "", ""},
    };
    for (const auto& c : cases) {
        SetLanguage("ENG");
        EXPECT_EQ(Tr(c.text), c.english);
        SetLanguage("HIN");
        EXPECT_EQ(Tr(c.text), c.hindi);
    }
}

// A company named "General" keeps its name, though the program has a translation of that word. Captions inside messages are translated.
TEST_F(Texts, MessagesKeepWhatTheUserNamed)
{
    // Finds the Hindi cell by the English one. For a row that is gone it returns a text that no
    // translation equals, so the failed comparison names what is missing.
    const auto row = [](const QString& english) {
        for (const QString& line : ResourceLines("translations/texts.tsv"))
            if (const QStringList cells = line.split('\t'); cells[1] == english) return cells[4];
        return QString("no row: ") + english;
    };
    // Two places are filled by one call of arg with two texts, which replaces them in a single
    // pass. Chained calls would take the "%2" in the name "Grow by 5%2" for a place and put
    // "April" there.
    const struct {
        const char* message;
        QString hindi;
    } cases[] = {
        {"The Company Record of General does not exist. Do You want to create ?",
         row("The Company Record of %1 does not exist. Do You want to create ?").arg("General")},
        {"The Company Record of L&T Finance does not exist. Do You want to create ?",
         row("The Company Record of %1 does not exist. Do You want to create ?").arg("L&T Finance")},
        {"The Proposer Recored of Others does not exist. Do You want to create ?",
         row("The %1 Recored of %2 does not exist. Do You want to create ?").arg(row("Proposer"), "Others")},
        {"Target Name Grow by 5%2 is being used in criteria date range April",
         row("Target Name %1 is being used in criteria date range %2").arg("Grow by 5%2", "April")},
        {"Premium Pending : Today with policies marked as General",
         row("%1 with policies marked as %2").arg(row("%1 Pending : Today").arg(row("Premium")), "General")},
    };
    SetLanguage("HIN");
    for (const char* name : {"General", "Others", "April"}) EXPECT_NE(Tr(name), name);    // else the cases would show nothing
    for (const auto& c : cases) EXPECT_EQ(Tr(c.message), c.hindi);
}

// Reason and advice have rows of their own.
TEST_F(Texts, AMessageInsideAnotherIsTranslatedToo)
{
    SetLanguage("HIN");
    const QString reason = "The tariff has no rate for plan 814 at age 35 and term 20";
    // Without a translation of the reason, the next comparison would show nothing about the inner
    // message.
    ASSERT_NE(Tr(reason), reason);
    EXPECT_EQ(Tr(reason + ". Please enter the premium"), Tr(reason) + "। कृपया प्रीमियम लिखें");
    EXPECT_EQ(Tr("Please enter a number from 1 to 9"), "कृपया 1 से 9 तक की संख्या भरें") << "not as a caption after \"Please enter\"";
}

TEST_F(Texts, ChangesTheWholeProgram)
{
    Captioned widget;
    SetLanguage("GUJ");
    // The caption is set by an event, so posted events are delivered before it is read.
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(LanguageCode(), "GUJ");
    EXPECT_EQ(widget.caption, "સાચવો (&S)");
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "&Yes"), "હા (&Y)");
    // An unknown code leaves the language as it was.
    SetLanguage("XYZ");
    EXPECT_EQ(LanguageCode(), "GUJ");
    {
        const InLanguage printed("MAR");
        EXPECT_EQ(LanguageCode(), "MAR");
        EXPECT_EQ(Tr("Yes"), "होय");
        // Even with all events delivered, the window keeps its Gujarati caption: a print in
        // Marathi doesn't relabel the screen.
        QCoreApplication::sendPostedEvents();
        EXPECT_EQ(widget.caption, "સાચવો (&S)");
    }
    SetLanguage("ENG");
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(widget.caption, "&Save");
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "&Yes"), "&Yes");
}

// Placeholders, the blanks at the ends (texts are put together) and completeness, in every row.
TEST_F(Texts, TableIsWhole)
{
    static const QRegularExpression place("%s|%%|%\\d");
    const auto places = [](const QString& text) {
        QStringList found;
        for (const auto& hit : place.globalMatch(text)) found << hit.captured();
        // Sorted, because a translation may name the places in another order.
        found.sort();
        return found;
    };
    const auto ends = [](const QString& text) { return std::pair(text.startsWith(' '), text.endsWith(' ')); };
    QSet<QString> seen;
    for (const QString& line : ResourceLines("translations/texts.tsv")) {
        const QStringList cells = line.split('\t');
        ASSERT_TRUE(cells.size() == 5 || cells.size() == 6) << qPrintable(line);
        // A row goes by its key or, lacking one, by its English text. Two rows of one name would
        // leave open which of them counts.
        const QString name = cells[0].isEmpty() ? cells[1] : cells[0];
        EXPECT_FALSE(seen.contains(name)) << qPrintable(name);
        seen << name;
        // The sixth cell is optional and lists digits with blanks between them. Each must be a
        // place of the English text: "1 2" needs %1 and %2. The heading, whose name is "Key", is
        // excepted.
        for (const QString& digit : cells.value(5).split(' ', Qt::SkipEmptyParts))
            EXPECT_TRUE(name == "Key" || cells[1].contains('%' + digit)) << qPrintable(name);
        // Cells 2 to 4 hold the three translations.
        for (const QString& text : cells.mid(2, 3)) {
            EXPECT_FALSE(text.isEmpty()) << qPrintable(name);
            EXPECT_EQ(places(text), places(cells[1])) << qPrintable(name);
            if (cells[1].size() > 2) {    // "1st" has no like
                EXPECT_EQ(ends(text), ends(cells[1])) << qPrintable(name);
            }
        }
    }
}
