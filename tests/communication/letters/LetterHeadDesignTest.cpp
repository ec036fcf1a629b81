/*
 * Tests how a letterhead is designed, kept and printed. The current row of the form holds the
 * design: ChangeObject and the forms of ObjectProperties change single objects in it, and DesignOf
 * reads the objects back. FormSave writes it to the database, from which LetterHeadBlock makes
 * what reports print. A new letterhead takes its first texts from the agency, so tests that look
 * at these texts add an agency and its address before they open the form.
 */
#include "communication/letters/LetterHeadDesign.h"
#include "communication/ui/PreviewDialogs.h"
#include "communication/ui/screens.h"
#include "core/LetterHead.h"
#include "ledger/Ledger.h"
#include "platform/entity/EntityModule.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/preview/PageView.h"
#include "support/Answers.h"
#include "support/Readable.h"
#include "support/TestDatabase.h"

using namespace letters;

class LetterHeads : public DatabaseTest {};
BOTH_ENGINES(LetterHeads);

TEST_P(LetterHeads, ThatOfANewBookShowsTheAgencyWithoutHavingChanged)
{
    ledger::Attach(*db);
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"City", "Pune"}, {"District", "PUNE"}, {"Zip", "411030"}, {"Cellular", "98220 12345"}});
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Ravi Joshi"}, {"AddressInternalNo", 1}});
    EXPECT_EQ(reports::LetterHeadAddress(*db), "Pune 411030\nMob : 98220 12345") << "its only number";
    EntityModule module(*db, LetterHeadCustomisation());
    module.FormShowRecord(GetDefaultLetterHead());
    EXPECT_EQ(module.Set().Current().Text("Name"), "Ravi Joshi");
    EXPECT_EQ(module.Set().Current().Text("Address1"), "Pune-411030\n98220 12345");
    // The texts taken over from the agency must not count as an edit. The first change by the user
    // is the subheading below.
    EXPECT_FALSE(module.Changed());

    module.Set().Current()["SubHeading"] = "Adviser";
    EXPECT_TRUE(module.Changed());
    module.FormSave();
    // The save also writes the name, which the form only took over from the agency and nobody
    // typed.
    EXPECT_EQ(db->Value("select Name from LetterHead where SubHeading = 'Adviser'"), "Ravi Joshi");
}

TEST_P(LetterHeads, ANewOneStartsFromTheAgencyAndReportsPrintItAsDesigned)
{
    ledger::Attach(*db);
    Put(*db, "Address",
        {{"AddressInternalNo", 1}, {"Add1", "4 Hill Road"}, {"City", "Nashik"}, {"Zip", "422001"}, {"Phone1", "11"}, {"Phone2", "22"}});
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Ravi Joshi"}, {"AddressInternalNo", 1}});
    EntityModule module(*db, LetterHeadCustomisation());
    module.FormRefresh();
    // The row is a handle on the form's own record. It is const, yet what is assigned through it
    // is seen by the property forms and written by FormSave.
    const Row row = module.Set().Current();
    EXPECT_EQ(row.Text("Address1"), "4 Hill Road\nNashik-422001\n11/22");
    const Values style{{"style", row.Int("LetterHeadStyleInternalNo")}};
    EXPECT_EQ(db->Value("select Name from LetterHeadStyle where LetterHeadStyleInternalNo = :style", style), "Classic");
    row["LetterHeadName"] = "Festive";
    ChangeObject(row, logoObject, [](auto& logo) { logo.picture = QImage(8, 8, QImage::Format_RGB32); });
    row["LetterHeadStyleInternalNo"] = 2;
    EntityModule properties(*db, ObjectProperties(row, "rplblName"));
    properties.FormRefresh();
    properties.Set().Current()["top"] = 3;
    EntityModule logo(*db, ObjectProperties(row, logoObject));
    logo.FormRefresh();
    logo.Set().Current()["sample"] = db->Int("select LetterHeadStyleObjectInternalNo from LetterHeadStyleObject where Name = 'House'");
    // A second form on the logo moves it after the sample was chosen. The picture has to survive
    // that: its width of 440 below is that of the sample and not the 8 of the first picture.
    EntityModule moved(*db, ObjectProperties(row, logoObject));
    moved.FormRefresh();
    moved.Set().Current()["top"] = 5;
    row["SubHeading"] = "Adviser";
    module.FormSave();

    // LetterHeadBlock is given no key and has to find the letterhead by itself, so there must be
    // exactly one default after the save.
    EXPECT_EQ(db->Int("select count(*) from LetterHead where IsDefault = 1"), 1);
    const print::Blocks printed = reports::LetterHeadBlock(*db).blocks;
    ASSERT_GE(printed.size(), 3u);
    EXPECT_EQ(printed[0].picture.width(), 440);
    EXPECT_EQ(printed[1].text, "Ravi Joshi");
    EXPECT_EQ(printed[1].place.top(), 3);
    EXPECT_EQ(printed[1].align, Qt::AlignHCenter);
    EXPECT_EQ(printed[2].text, "Adviser");

    module.FormShowRecord(module.Key());
    module.Set().Current()["HideLogo"] = true;
    module.FormSave();
    // A hidden logo stays in the list as block 0, so the objects behind it keep their indices.
    EXPECT_TRUE(reports::LetterHeadBlock(*db).blocks[0].hidden);
}

// What a click on the preview changes belongs to the design that it shows.
TEST_P(LetterHeads, TheOnlyOneIsDeletedAfterAQuestion)
{
    Answers answers;
    const int first = GetDefaultLetterHead();
    Put(*db, "LetterHead", {{"LetterHeadInternalNo", first + 1}, {"LetterHeadName", "Festive"}});
    EntityModule module(*db, LetterHeadCustomisation());
    // Pairs a key with the number of messages expected by then. The first letterhead goes without
    // a question while another is left, and the last one asks.
    for (const auto& [key, questions] : {std::pair(first, 0), {first + 1, 1}}) {
        module.FormShowRecord(key);
        module.FormDelete();
        EXPECT_EQ(answers.said.size(), questions);
    }
}

TEST_P(LetterHeads, AStyleOrALogoComesBackAfterAnObjectWasChanged)
{
    ledger::Attach(*db);
    EntityModule module(*db, LetterHeadCustomisation());
    module.FormShowRecord(GetDefaultLetterHead());
    const Row row = module.Set().Current();
    // Moves the name down by 3 from where it stands. As it starts at 0 in both styles, a top of 3
    // proves that just one move is in force.
    const auto change = [&] { ChangeObject(row, "rplblName", [](auto& name) { name.place.moveTop(name.place.top() + 3); }); };
    const auto nameOf = [&] { return DesignOf(row)[1]; };
    const int classic = row.Int("LetterHeadStyleInternalNo");
    row["LetterHeadStyleInternalNo"] = 2;
    change();
    EXPECT_EQ(nameOf().align, Qt::AlignHCenter);
    EXPECT_EQ(nameOf().place.top(), 3);
    // Going back to the first style gives up what was changed under the other, so the name is at
    // the left again.
    row["LetterHeadStyleInternalNo"] = classic;
    EXPECT_EQ(nameOf().align, Qt::AlignLeft);

    row["HideLogo"] = true;
    change();
    EXPECT_TRUE(DesignOf(row)[0].hidden);
    // The name was moved while the logo was hidden. Showing the logo again must neither leave it
    // hidden nor undo the move.
    row["HideLogo"] = false;
    EXPECT_FALSE(DesignOf(row)[0].hidden);
    EXPECT_EQ(nameOf().place.top(), 3);
}

TEST_P(LetterHeads, LongTextsCoverNoOther)
{
    ledger::Attach(*db);
    for (QSqlQuery style = db->Run("select LetterHeadStyleInternalNo, Name from LetterHeadStyle"); style.next();) {
        SCOPED_TRACE(qPrintable(style.value(1).toString()));
        // A new form for each style keeps the design of one from reaching the next.
        EntityModule module(*db, LetterHeadCustomisation());
        module.FormRefresh();
        const Row row = module.Set().Current();
        row["LetterHeadStyleInternalNo"] = style.value(0);
        row["Name"] = "Shree Siddhivinayak Insurance & Investment Service";
        row["SubHeading"] = "Chairman's Club Member, MDRT, Insurance Consultant";
        row["Address1"] = "Office No. 12, Second Floor, Siddhivinayak Towers\nNear Maharaj Chowk\nNashik-422001\n0253-2345678/0253-2345679";
        row["Address2"] = "Mob : 98220 12345\nE-mail : siddhivinayak@example.com";
        const print::Report paper{.page = print::A4(), .body = {reports::DesignedLetterHead(DesignOf(row))}};
        ExpectReadable(paper, print::LayOut(std::make_shared<const print::Report>(paper)));
    }
}

TEST_P(LetterHeads, AHighOneHasRoomInItsPreview)
{
    ledger::Attach(*db);
    ScreenWindows screens;
    AddCommunicationScreens(screens);
    TfrmLetterHead dialog(screens);
    dialog.FormRefresh();
    const Row row = dialog.Module().Set().Current();
    row["Address1"] = QStringList(12, "A line").join('\n');
    // A second page would mean that the paper of the preview had not grown with the twelve lines
    // of the address.
    EXPECT_EQ(dialog.findChild<PageView*>()->Count(), 1);
}
