/*
 * Walks through the program's screens and the texts of its presentations and fails for text that
 * has no Marathi translation. Reader takes the place of the real windows when buttons are pressed,
 * so a dialog that a button opens is read instead of shown. What stays in English gathers in its
 * map from text to place, which each test turns into one failure per text at its end. The first
 * test reads the menus, the entities and what their buttons open; the second reads rich texts in
 * the database and the goals' messages.
 */
#include "core/SmsRequest.h"
#include "fixtures/SampleTest.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/print/RichText.h"
#include "platform/system/Resource.h"
#include "platform/system/Tr.h"
#include "presentations/goals/Goal.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "support/Answers.h"
#include <QRegularExpression>

using namespace entity;

namespace {
// Reads screens as a Marathi user does and notes what he would see in English. That a row has all three languages is the table's own test.
class Reader : public Screens {
public:
    Reader()
    {
        // Both tools get an action that does nothing, so running one of them through the Reader
        // has no effect.
        for (const char* sender : {SmsRequest::Sender, "Send Promotional SMS"}) Add(Tool{sender, {}, [](Screens&, const QVariant&) {}});
        for (const QString& line : ResourceLines("translations/texts.tsv"))
            if (const QStringList cells = line.split('\t'); cells[1] == cells[2]) sameInAll << cells[1];
    }

    void Read(const QString& text, const QString& where)
    {
        // Two letters in a row, or initials such as "P.A", make a text worth translating, while
        // "17" passes. The frame is cut off first: "&Name :" is compared as "Name", but the "&" in
        // "Save & Close" stays because a space follows it.
        static const QRegularExpression word("[A-Za-z]{2}|[A-Z]\\.[A-Z]"), frame("^\\s+|[\\s:]+$|&(?=\\S)");
        const QString bare = QString(text).remove(frame);
        // Tr gets the whole text, not the bare one. A text found in several places is noted with
        // the first of them, since emplace leaves an existing entry alone.
        if (bare.contains(word) && Tr(text) == text && !sameInAll.contains(bare)) english.emplace(bare, where);
    }
    void Read(const Fields& fields, const QString& where)
    {
        for (const Field& field : fields) {
            // A caption such as "Name|Code" is looked up as two texts, so it needs a row for each
            // part.
            for (const QString& line : field.caption.split('|')) Read(line, where);
            for (const auto& [text, code] : field.codes) Read(text, where);
            // The X takes the place of what a user would have typed, so the whole message is
            // looked up as he would meet it.
            if (field.pick && !field.pick->question.isEmpty()) Read(field.pick->question + "X does not exist. Do You want to create ?", where);
            Read(field.fields, where);
        }
    }
    void Read(const Entity& entity)
    {
        const List& list = entity.list;
        for (const QString& text : {entity.Caption(), entity.button, list.caption, list.title, list.question}) Read(text, entity.name);
        if (!list.all.isEmpty()) Read("All " + list.all, entity.name);
        for (const Page& page : entity.pages) {
            Read(page.caption, entity.name);
            Read(page.fields, entity.name);
        }
        Read(list.columns, entity.name);
        for (const Button& button : list.buttons) Read(button.caption, entity.name);
    }

    // Dialogs that stand in no menu are read when a button opens them.
    void Fill(const Entity& form, bool, const Begin&) override
    {
        opened << form.name;
        Read(form);
    }
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }

    std::map<QString, QString> english;    // and where it stands
    QStringList opened;

private:
    const InLanguage marathi{"MAR"};
    QStringList sameInAll;    // "SMS"
};

void PressButtons(Database& db, const List& list, Screens& screens)
{
    RecordSet rows(db, list.sql);
    rows.Open(RegisterFilter(list, nullptr).Parameters());
    if (!rows.Count()) return;
    // The first row is enough to press with. A button that has pressAll gets it as a list of one.
    for (const Button& button : list.buttons)
        Try([&] { button.pressAll ? button.pressAll({{rows.At(0)}}, screens) : button.press(rows.At(0), screens); });
}
}

class Translations : public sample::SampleTest {};
INSTANTIATE_TEST_SUITE_P(, Translations, testing::Values(Engine::BuiltIn));

TEST_P(Translations, NoScreenHasACaptionInEnglishOnly)
{
    TfrmMain window(AddMainScreens);
    Answers answers;
    answers.yes = false;
    Reader reader;
    for (const Screens::Place& place : window.AllScreens().Places())
        for (const QString& entry : Screens::MenuPath(place.menu)) reader.Read(entry, "menus.tsv");
    for (const Entity* entity : window.AllScreens().Entities()) {
        reader.Read(*entity);
        if (!entity->list.buttons.empty()) PressButtons(db, entity->list, reader);
    }
    EXPECT_TRUE(reader.opened.contains("MemberTransfer")) << "the walk reaches what buttons open";
    for (const auto& [text, where] : reader.english) ADD_FAILURE() << qPrintable(where + " needs a row in texts.tsv: " + text);
}

// Presentations print them in the client's language, paragraph by paragraph.
TEST_P(Translations, NoTextThatThePresentationsBringIsInEnglishOnly)
{
    Reader reader;
    // The query itself serves as the place, so a failure tells which table the paragraph stands
    // in.
    for (const QString sql : {"select KeymanDescription from Setting", "select Description from IntroductionDescription",
                              "select Description from RiderDescription", "select Description from PlanDescription"})
        for (QSqlQuery texts = db.Run(sql); texts.next();)
            for (const QString& paragraph : print::LoadRichText(texts.value(0).toByteArray())->toPlainText().split('\n')) reader.Read(paragraph, sql);
    for (const auto& goal : goals::Goals()) reader.Read(goal->row.smsText, "goal");
    for (const auto& [text, where] : reader.english) ADD_FAILURE() << qPrintable(where + ": " + text);
}
