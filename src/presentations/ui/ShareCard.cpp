/*
 * Saves a goal's card as a PDF or a JPEG, with a profile picture if one is given. ShareCard opens
 * a form whose buttons fill in the two paths, and saving the form runs WriteCard, which checks the
 * name, asks about replacing, and writes the page. The path picked in the file dialog is kept in
 * agreed, which both steps share.
 */
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Tr.h"
#include "presentations/goals/GoalCard.h"
#include "presentations/ui/TfrmCombinationDlg.h"
#include <QDir>
#include <QImageReader>

using namespace entity;

namespace goals {
namespace {

// The picture is optional: an empty path gives a null image, while a path that can't be found or
// read is refused.
QImage ReadProfile(const QString& file)
{
    if (file.isEmpty()) return {};
    Refuse(!QFile::exists(file), "Profile Image File ( " + file + " Not found", "profile");
    QImageReader reader(file);
    // Turns the picture as the orientation stored in it says; photographs are often saved lying on
    // their side.
    reader.setAutoTransform(true);
    const QImage picture = reader.read();
    Refuse(picture.isNull(), file + " can't be read", "profile");
    return picture;
}

void WriteCard(const GoalCard& card, Row chosen, const QString& agreed)
{
    const QFileInfo named(InDocuments(chosen.Text("file")));
    Refuse(!chosen.Has("file") || named.isDir(), "Invalid File Name", "file");
    // The chosen kind decides the ending and replaces the last one only: card.old.pdf saved as
    // jpeg becomes card.old.jpeg.
    const QString file = named.dir().filePath(named.completeBaseName() + '.' + chosen.Text("kind"));
    AskToReplace({file}, agreed);
    // Reads the profile picture before the file is replaced, so a bad picture leaves an existing
    // file as it was.
    const print::Pages page = print::LayOut(std::make_shared<print::Report>(SharedPage(card, ReadProfile(chosen.Text("profile")))));
    ReplaceFile(file, chosen.Text("kind") == "pdf" ? print::Pdf(page, {0}) : print::Jpeg(page, 0));
    chosen["file"] = file;
    ask->Say("File " + file + " Successfully generated");
}

}

void ShareCard(Screens& screens, const GoalCard& card)
{
    QString agreed;
    const auto chooseFile = [&card, &agreed](Row chosen, Screens&) {
        const QString kinds = chosen.Text("kind") == "pdf" ? "Adobe Acrobat (*.pdf);;All (*)" : "JPEG (*.jpeg);;All (*)";
        const QString file = AskForFile(QApplication::activeWindow(), MakeSafeFileName(card.caption), kinds);
        if (file.isEmpty()) return;
        chosen["file"] = agreed = file;
        // Any other ending leaves the kind alone, and WriteCard swaps the ending: x.jpg is written
        // as x.jpeg while JPEG is chosen.
        if (const QString ending = QFileInfo(file).suffix().toLower(); ending == "pdf" || ending == "jpeg") chosen["kind"] = ending;
    };
    const auto chooseProfile = [](Row chosen, Screens&) {
        const QString file = AskForFileToRead(QApplication::activeWindow(), Tr("Profile Picture Path"), "JPEG Files (*.jpeg *.jpg)");
        if (!file.isEmpty()) chosen["profile"] = file;
    };
    // The functions given here refer to locals of ShareCard, so the form must be done with them
    // when Fill returns.
    screens.Fill({.name = "ExportCombinationImage",
                  .caption = "Export To",
                  .save = [&](Row chosen) { WriteCard(card, chosen, agreed); },
                  .pages = {{"Main",
                             {{"File Name :", "file", Wide, Press{chooseFile}},
                              {"Profile Picture Path", "profile", Wide, Press{chooseProfile}},
                              {"", "kind", Codes{{"PDF", "pdf"}, {"JPEG", "jpeg"}}, Radio, Start{"jpeg"}}}}}});
}

}
