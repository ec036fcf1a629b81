#include "platform/forms/preview/ExportDialog.h"
#include "platform/print/MetafileReader.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Mail.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QDesktopServices>
#include <QFileDialog>
#include <QFontDialog>
#include <QImageReader>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

using namespace entity;

namespace {
const auto kinds = "Adobe Acrobat Document (*.pdf);;HTML Document (*.htm);;RTF Document (*.rtf);;Excel Document (*.xls);;GIF Image File (*.gif);;"
                   "JEPG Image File (*.jpg);;BMP File (*.bmp);;Enhanced Metafile (*.emf);;Windows Metafile (*.wmf)";
constexpr int longestText = 255;    // of a mail

QStringList Generate(const print::Pages& pages, int current, Row chosen)
{
    const QString range = chosen.Text("range");
    Refuse(!chosen.Has("file"), "Export Where must have a value", "file");
    Refuse(range == "P" && !chosen.Has("pages"), "Invalid Page No", "pages");
    try {
        const QStringList files =
            print::Write(pages, InDocuments(chosen.Text("file")), range == "C" ? QString::number(current + 1) : chosen.Text("pages"));
        if (chosen.Bit("open")) OpenFile(files.first());
        return files;
    } catch (DatabaseError& error) {
        if (error.field.isEmpty()) error.field = "file";    // another place may do
        throw;
    }
}

Entity ExportForm(const print::Pages& pages, const Fields& more = {})
{
    const auto choose = [&pages](Row chosen, Screens&) {
        const QString file = AskForFile(QApplication::activeWindow(), MakeSafeFileName(pages.report->name), kinds);
        if (!file.isEmpty()) chosen["file"] = file;
    };
    const auto hasPages = [](Row chosen) { return chosen.Text("range") == "P"; };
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

void ExportReport(const print::Pages& pages, int current, Screens& screens)
{
    Entity form = ExportForm(pages);
    form.save = [&](Row chosen) { Generate(pages, current, chosen); };
    screens.Fill(form);
}

void EmailReport(const print::Pages& pages, int current, Screens& screens, const Codes& addressBook)
{
    Codes people;
    for (const auto& [name, address] : addressBook) people.push_back({name, int(people.size()) + 1});
    Entity form = ExportForm(pages, {{"Email Detail", "",
                                      Fields{{"Person :", "person", people, Wide},
                                             {"Mail.IDS_0 :", "to"},
                                             {"CC :", "cc"},
                                             {"Subject :", "subject", Wide},
                                             {"Message :", "message", Memo}}}});
    form.button = "&Email";
    // What is only mailed needs no place of its own, but a name that tells the reader what it is.
    form.newRow = [&](Row chosen) { chosen["file"] = TempFolder() + '/' + MakeSafeFileName(pages.report->name) + ".pdf"; };
    form.rules.push_back({{"person"}, [&](Row chosen) {
                              if (const size_t person = size_t(chosen.Int("person")) - 1; person < addressBook.size())
                                  chosen["to"] = addressBook[person].second;
                          }});
    form.save = [&](Row chosen) {
        Refuse(!chosen.Has("to"), Tr("Mail.IDS_0") + " must have a value", "to");
        const QStringList files = Generate(pages, current, chosen);
        Send({chosen.Text("to"), chosen.Text("cc"), chosen.Text("subject").left(longestText), chosen.Text("message").left(longestText), files},
             screens);
    };
    screens.Fill(form);
}

QString InDocuments(const QString& name)
{
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    return (documents.exists() ? documents : QDir::home()).absoluteFilePath(name);
}

QString AskForFile(QWidget* parent, const QString& name, const QString& kinds)
{
    QString kind;
    const QString file = QFileDialog::getSaveFileName(parent, Tr("Export To"), InDocuments(name), kinds, &kind);
    const bool isWhole = file.isEmpty() || !QFileInfo(file).suffix().isEmpty();
    return isWhole ? file : file + kind.section('*', 1).section(QRegularExpression("[ )]"), 0, 0);
}

void OpenFile(const QString& file) { QDesktopServices::openUrl(QUrl::fromLocalFile(file)); }

QImage AskForPicture(QWidget* parent, const QString& filter)
{
    const QString file = QFileDialog::getOpenFileName(parent, Tr("Please select the Image File"), {}, filter);
    if (file.isEmpty()) throw Abort{};
    QImageReader reader(file);
    reader.setAutoTransform(true);    // a phone's photo stands upright
    QImage picture = reader.read();
    if (QFile metafile(file); picture.isNull() && metafile.open(QIODevice::ReadOnly)) picture = print::ReadMetafile(metafile.readAll());
    if (picture.isNull()) throw DatabaseError{file + " can't be read"};
    return picture;
}

// Fonts on paper are as large on every device; dialogs speak of points.
QFont AskForFont(QFont start, QWidget* parent)
{
    start.setPointSizeF(start.pixelSize() / print::unitsPerPoint);
    QFontDialog dialog(start, parent);
    dialog.setWindowTitle(Tr("Font"));
    dialog.resize(640, 560);    // its own size shows two fonts
    if (!dialog.exec()) throw Abort{};
    const QFont chosen = dialog.selectedFont();
    QFont font = print::PaperFont(chosen.pointSizeF());
    font.setFamilies(QStringList(chosen.family()) + font.families());
    font.setWeight(chosen.weight());
    font.setItalic(chosen.italic());
    font.setStrikeOut(chosen.strikeOut());
    font.setUnderline(chosen.underline());
    return font;
}
