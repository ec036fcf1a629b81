/*
 * Shows the forms that write a report's pages to files, and for a mail hands those files to the
 * mail sender. Both public functions build on the same form, set its save step, run it through
 * Screens::Fill and return whether a save went through to its end. Saving checks the input, asks
 * about files that would be replaced, writes the pages and may open the first file. A shared list
 * of agreed names links the file chooser with the save step, so that nobody is asked twice about
 * one name.
 */
#include "platform/forms/preview/ExportDialog.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Files.h"
#include "platform/system/Mail.h"
#include "platform/system/Tr.h"
#include <QApplication>

using namespace entity;

namespace {
const auto kinds = "Adobe Acrobat Document (*.pdf);;HTML Document (*.htm);;RTF Document (*.rtf);;Excel Document (*.xls);;GIF Image File (*.gif);;"
                   "JEPG Image File (*.jpg);;BMP File (*.bmp);;Enhanced Metafile (*.emf);;Windows Metafile (*.wmf)";

// The files that may be replaced: the user has chosen them in a dialog that asks about them, or the program has made them.
using Agreed = std::shared_ptr<QStringList>;

QStringList Generate(const print::Pages& pages, int current, Row chosen, const Agreed& agreed)
{
    const QString range = chosen.Text("range");
    // These checks stand before the try, so each refusal keeps the field it names.
    Refuse(!chosen.Has("file"), "Export Where must have a value", "file");
    Refuse(range == "P" && !chosen.Has("pages"), "Invalid Page No", "pages");
    try {
        // The current page counts from 0 but the page numbers from 1: current 4 gives "5". For "A"
        // the pages text is passed on too, which relies on dropPages having cleared it.
        const QString file = InDocuments(chosen.Text("file")), numbers = range == "C" ? QString::number(current + 1) : chosen.Text("pages");
        QStringList others = print::FilesOf(pages, file, numbers);    // Each page of a picture is a file of its own.
        // Names already agreed to drop out; the other files of a many-page picture stay in the
        // list and are asked about.
        others.removeIf([&](const QString& name) { return agreed->contains(name); });
        AskToReplace(others);
        const QStringList files = print::Write(pages, file, numbers);
        *agreed << files;    // A mail may have to be sent once more.
        if (chosen.Bit("open")) OpenFile(files.first());
        return files;
    } catch (DatabaseError& error) {
        // Caught by reference, so that the bare throw passes on the same error with its field
        // filled in.
        if (error.field.isEmpty()) error.field = "file";    // another place may do
        throw;
    }
}

Entity ExportForm(const print::Pages& pages, const Agreed& agreed, const Fields& more = {})
{
    // Holds its own share of the list, since the form outlives this function. The pages are held
    // by reference and must outlive the form.
    const auto choose = [&pages, agreed](Row chosen, Screens&) {
        const QString file = AskForFile(QApplication::activeWindow(), MakeSafeFileName(pages.report->name), kinds);
        if (file.isEmpty()) return;
        *agreed << file;
        chosen["file"] = file;
    };
    const auto hasPages = [](Row chosen) { return chosen.Text("range") == "P"; };
    // Runs when the range changes, so that numbers typed under "P" don't linger after a switch to
    // "A" or "C".
    const auto dropPages = [hasPages](Row chosen) {
        if (!hasPages(chosen)) chosen["pages"] = QVariant();
    };
    Fields fields{{"Export Where :", "file", Wide, Press{choose}},
                  {"Page range", "range", Codes{{"&All", "A"}, {"C&urrent", "C"}, {"&Pages :", "P"}}, Radio, Start{"A"}},
                  {"", "pages", Wide, If{hasPages}},
                  {"Enter page numbers and/or page ranges seperated by commas. For example, 1,3,5-12", "", Wide},
                  {"Open After Generate", "open", Start{true}}};
    fields.insert(fields.end(), more.begin(), more.end());
    return {.name = "ExportTo", .caption = "Export To...", .rules = {{{"range"}, dropPages}}, .button = "&Generate", .pages = {{"Main", fields}}};
}

// The tool says what became of it.
void Send(const Mail& mail, Screens& screens)
{
    try {
        screens.Hand(Mail::Sender, QVariant::fromValue(mail));
    } catch (const DatabaseError& error) {
        throw DatabaseError{Tr("Email Failed") + '\n' + Tr(error.message)};
    }
}
}

bool ExportReport(const print::Pages& pages, int current, Screens& screens)
{
    const auto agreed = std::make_shared<QStringList>();
    Entity form = ExportForm(pages, agreed);
    bool isWritten = false;
    // An error thrown by Generate skips the flag, so a failed try counts as not written, while a
    // later one can still set it.
    form.save = [&](Row chosen) {
        Generate(pages, current, chosen, agreed);
        isWritten = true;
    };
    screens.Fill(form);
    return isWritten;
}

bool EmailReport(const print::Pages& pages, int current, Screens& screens, const Codes& addressBook)
{
    Codes people;
    QHash<QString, int> namesakes;
    // All names are counted before the first label is made, so that the first of two namesakes
    // gets its address as well.
    for (const auto& [name, address] : addressBook) ++namesakes[name];
    for (const auto& [name, address] : addressBook)
        people.push_back({namesakes[name] > 1 ? name + ", " + address.toString() : name, int(people.size()) + 1});
    // What is only mailed needs no place of its own, but a name that tells the reader what it is.
    const QString usual = TempFolder() + '/' + MakeSafeFileName(pages.report->name) + ".pdf";
    // The temporary file counts as agreed from the start, so mailing the same report again
    // replaces it without a question.
    const auto agreed = std::make_shared<QStringList>(QStringList{usual});
    Entity form = ExportForm(pages, agreed,
                             {{"Email Detail", "",
                               Fields{{"Person :", "person", people, Wide},
                                      {"Mail.IDS_0 :", "to"},
                                      {"CC :", "cc"},
                                      {"Subject :", "subject", Wide},
                                      {"Message :", "message", Memo}}}});
    form.button = "&Email";
    form.newRow = [&](Row chosen) { chosen["file"] = usual; };
    form.rules.push_back({{"person"}, [&](Row chosen) {
                              // Codes run from 1 in the order of the address book: 3 gives index
                              // 2. A 0 wraps round to the largest size_t and fails the test, which
                              // leaves "to" as it was.
                              if (const size_t person = size_t(chosen.Int("person")) - 1; person < addressBook.size())
                                  chosen["to"] = addressBook[person].second;
                          }});
    bool isSent = false;
    form.save = [&](Row chosen) {
        // Checked before Generate, so that a missing recipient leaves no files behind.
        Refuse(!chosen.Has("to"), Tr("Mail.IDS_0") + " must have a value", "to");
        const QStringList files = Generate(pages, current, chosen, agreed);
        Send({chosen.Text("to"), chosen.Text("cc"), chosen.Text("subject"), chosen.Text("message"), files}, screens);
        isSent = true;
    };
    screens.Fill(form);
    return isSent;
}
