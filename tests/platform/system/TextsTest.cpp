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

TEST_F(Texts, ChangesTheWholeProgram)
{
    Captioned widget;
    SetLanguage("GUJ");
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(LanguageCode(), "GUJ");
    EXPECT_EQ(widget.caption, "સાચવો (&S)");
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "&Yes"), "હા (&Y)");
    SetLanguage("XYZ");
    EXPECT_EQ(LanguageCode(), "GUJ");
    {
        const InLanguage printed("MAR");
        EXPECT_EQ(LanguageCode(), "MAR");
        EXPECT_EQ(Tr("Yes"), "होय");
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
        found.sort();
        return found;
    };
    const auto ends = [](const QString& text) { return std::pair(text.startsWith(' '), text.endsWith(' ')); };
    QSet<QString> seen;
    for (const QString& line : ResourceLines("translations/texts.tsv")) {
        const QStringList cells = line.split('\t');
        ASSERT_EQ(cells.size(), 5) << qPrintable(line);
        const QString name = cells[0].isEmpty() ? cells[1] : cells[0];
        EXPECT_FALSE(seen.contains(name)) << qPrintable(name);
        seen << name;
        for (const QString& text : cells.mid(2)) {
            EXPECT_FALSE(text.isEmpty()) << qPrintable(name);
            EXPECT_EQ(places(text), places(cells[1])) << qPrintable(name);
            if (cells[1].size() > 2) {    // "1st" has no like
                EXPECT_EQ(ends(text), ends(cells[1])) << qPrintable(name);
            }
        }
    }
}
