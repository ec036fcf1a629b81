/*
 * Follows attached documents from their bytes to the screen, the printer and the database. The
 * earlier tests build a photo or a PDF in memory, show it in a DocumentView and measure the
 * widget, its pixels or the printed file. The last test takes the whole dialog through adding,
 * renaming, storing and deleting, with files in a temporary folder that a registry setting names.
 * Writers sit in inner scopes or end with their statement where the file must be complete before
 * it is read.
 */
#include "clients/ui/TfrmPolicyAttachmentDlg.h"
#include "clients/ui/DocumentView.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/TestDatabase.h"
#include <QBuffer>
#include <QImageWriter>
#include <QLabel>
#include <QPdfWriter>
#include <QPrinter>
#include <QPushButton>

TEST(AttachedDocuments, APhotoFromAPhoneStandsUpright)
{
    QImage lying(400, 200, QImage::Format_RGB32);
    lying.fill(Qt::red);
    Document photo{.extension = "JPG"};
    // QImageWriter opens a closed device by itself, so the buffer needs no open() here.
    QBuffer file(&photo.content);
    QImageWriter writer(&file, "jpeg");
    // The pixels stay 400 wide and 200 high; only an orientation mark goes into the file. A view
    // that heeds it shows 200 by 400, so the height is twice the width.
    writer.setTransformation(QImageIOHandler::TransformationRotate90);
    ASSERT_TRUE(writer.write(lying));
    DocumentView view;
    view.Show(&photo);
    EXPECT_EQ(view.widget()->height(), 2 * view.widget()->width());
}

TEST(AttachedDocuments, ThePhotoOfAFineCameraIsShown)
{
    Document photo{.extension = "jpg"};
    {
        // 8,200 x 8,200 is 67,240,000 pixels, or 268,960,000 bytes at four bytes each, just over
        // 256 MiB. QImageReader limits the memory of one image by default, so a photo this large
        // can be refused unless the limit is raised.
        QImage sky(8'200, 8'200, QImage::Format_RGB888);
        sky.fill(Qt::blue);
        QBuffer file(&photo.content);
        sky.save(&file, "jpeg");
    }
    DocumentView view;
    view.Show(&photo);
    EXPECT_FALSE(view.IsEmpty());
}

TEST(AttachedDocuments, ALongNarrowPageIsNotBlownUp)
{
    Document strip{.extension = "PDF"};
    {
        QBuffer file(&strip.content);
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        // The page is 720 times as high as it is wide. Fitted to a width of 600 pixels it would be
        // 432,000 high, hence the upper bound below.
        writer.setPageSize(QPageSize(QSize(20, 14'400)));
        // It draws nothing, but starting a painter begins the document and its one empty page.
        // Declared last, it ends before the writer, and the writer before the buffer.
        const QPainter painter(&writer);
    }
    DocumentView view;
    view.Show(&strip);
    EXPECT_GT(view.widget()->height(), 1'000);
    EXPECT_LE(view.widget()->height(), 6'000);
}

// Printers tell 1,200 dots an inch. Drawn so finely, a page would take seconds and half a gigabyte.
TEST(AttachedDocuments, ArePrintedNoFinerThanPaperShows)
{
    const QTemporaryDir folder;
    Document form{.extension = "pdf"};
    {
        QBuffer file(&form.content);
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        // The painter is a temporary, so it finishes the document at the end of this statement.
        QPainter(&writer).drawText(1'000, 1'000, "Nomination");
    }
    DocumentView view;
    view.Show(&form);
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("printed.pdf"));
    view.Print(printer);
    const qint64 size = QFileInfo(folder.filePath("printed.pdf")).size();
    // A missing file has size 0 and fails the lower bound; a page stored as too fine a picture
    // fails the upper one.
    EXPECT_TRUE(size > 1'000 && size < 1'000'000) << size;
}

TEST(AttachedDocuments, ShowWhatWasFilledInAndSigned)
{
    // The page has no content of its own: a form field covers its left half and a stamp its right,
    // both painted blue by object 6. In packed, "4 0 " says that object 4 starts at offset 0, and
    // its four characters are the /First 4 of the list. qCompress puts a four-byte length before
    // the zlib data, which FlateDecode does not expect, so mid(4) drops it.
    const QByteArray field = "<</Type/Annot/Subtype/Widget/Rect[0 0 50 100]/AP<</N 6 0 R>>>>", packed = qCompress("4 0 " + field).mid(4),
                     page = R"(%PDF-1.5
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Annots[4 0 R 5 0 R]>>endobj
5 0 obj<</Type/Annot/Subtype/Stamp/Rect[50 0 100 100]/AP<</N 6 0 R>>>>endobj
6 0 obj<</Type/XObject/Subtype/Form/BBox[0 0 50 100]/Length 25>>stream
0 0 1 rg 0 0 50 100 re f
endstream endobj
)",
                     list = "7 0 obj<</Type/ObjStm/N 1/First 4/Filter/FlateDecode/Length " + QByteArray::number(packed.size()) + ">>stream\n";
    // The field comes once as a plain object and once inside a compressed object stream; both must
    // be drawn.
    for (const QByteArray& fields : {"4 0 obj" + field + "endobj\n", list + packed + "\nendstream endobj\n"}) {
        const Document proposal{.extension = "pdf", .content = page + fields + "trailer<</Root 1 0 R>>\n"};
        DocumentView view;
        view.Show(&proposal);
        const QImage shown = view.widget()->grab().toImage();
        // In a picture 800 wide these are the columns 200, in the field, and 600, in the stamp.
        for (const int quarter : {1, 3}) EXPECT_EQ(shown.pixelColor(shown.width() * quarter / 4, shown.height() / 2), QColor(Qt::blue)) << quarter;
    }
}

TEST(AttachedDocuments, OpenWithTheirPassword)
{
    const Document policy{.description = "Policy.pdf", .extension = "pdf", .content = R"(%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>endobj
4 0 obj<</Filter/Standard/V 1/R 2/P -4
/O<f33831fbd3b6fe1fd71d31b44fe7a08e1cf0c707946737fb80db5bcdaba4c2aa>
/U<90f973eed9cec923249c67f3a2c53caa3ff6b3a008801894abcadcf54545c4ed>>>endobj
trailer<</Root 1 0 R/Encrypt 4 0 R/ID[<30313233343536373839616263646566><30313233343536373839616263646566>]>>
)"};
    Answers answers;
    DocumentView view;
    ShowOnTop(view);
    view.Show(&policy);
    EXPECT_TRUE(view.IsEmpty());
    KeepPicture(view, "Documents-locked");
    // Queued before the click that opens the prompt. The wrong password is refused and the same
    // prompt takes the second try.
    InNextWindow([] {
        EnterText("wrong");
        EnterText("1980");
    });
    view.findChild<QPushButton*>()->click();
    EXPECT_EQ(answers.said, QStringList("Not a valid password"));
    EXPECT_FALSE(view.IsEmpty());
}

TEST(AttachedDocuments, AreShownRenamedAndStoredByOk)
{
    ApplyLook(*qApp);
    TestDatabase db(Engine::BuiltIn);
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir("Documents");
    // The setting lives outside the test database, so the last line of the test clears it again.
    WriteRegValue("DocumentsFolder", folder.filePath("Documents"));
    Put(*db, "Member", {{"MemberInternalNo", 7}});
    EXPECT_THROW(TfrmPolicyAttachmentDlg(*db, DocumentsOf::Member, 0), DatabaseError);

    QImage scan(600, 800, QImage::Format_RGB32);
    scan.fill(Qt::red);
    scan.save(folder.filePath("scan.jpeg"));
    {
        QPdfWriter file(folder.filePath("policy.pdf"));
        QPainter painter(&file);
        // The first page stays blank and the blue goes on the second.
        file.newPage();
        painter.fillRect(0, 0, 5000, 5000, Qt::blue);
    }
    Answers answers;
    {
        TfrmPolicyAttachmentDlg dialog(*db, DocumentsOf::Member, 7);
        ShowOnTop(dialog);
        dialog.Add(folder.filePath("scan.jpeg"));
        dialog.Add(folder.filePath("policy.pdf"));
        // The copy holds a real PDF, so it is the extension that gets it refused.
        QFile::copy(folder.filePath("policy.pdf"), folder.filePath("letter.docx"));
        EXPECT_THROW(dialog.Add(folder.filePath("letter.docx")), DatabaseError);
        KeepPicture(dialog, "Documents");
        const auto* view = dialog.findChild<DocumentView*>();
        EXPECT_FALSE(view->IsEmpty());
        QPrinter printer;
        printer.setOutputFileName(folder.filePath("printed.pdf"));
        view->Print(printer);
        EXPECT_GT(QFileInfo(folder.filePath("printed.pdf")).size(), 1000);

        // Focus that comes by Tab selects all the text of a line edit, so a single Delete empties
        // it.
        dialog.findChild<QWidget*>("sleDescription")->setFocus(Qt::TabFocusReason);
        PressKey(Qt::Key_Delete);
        PressButton(Qt::Key_O);
        // Taking the messages out leaves the list empty, so the next check sees only what is said
        // later.
        EXPECT_EQ(std::exchange(answers.said, {}), QStringList("Description must have a value"));
        TypeText("Bond");
        PressButton(Qt::Key_O);
    }
    const std::vector<Document> stored = ReadDocuments(*db, DocumentsOf::Member, 7);
    ASSERT_EQ(stored.size(), 2u);
    // The document added last was the current one, so "Bond" replaced policy.pdf and left the
    // scan's name alone.
    EXPECT_EQ(stored[0].description + ' ' + stored[1].description, "scan.jpeg Bond");

    TfrmPolicyAttachmentDlg dialog(*db, DocumentsOf::Member, 7);
    ShowOnTop(dialog);
    KeepPicture(dialog, "Documents-scan");
    const auto* note = dialog.findChild<QLabel*>("note");
    EXPECT_FALSE(note->isVisible());
    // The file goes while the dialog is open on the other document; the note appears once Down
    // selects this one.
    QFile::remove(folder.filePath("Documents/" + stored[1].savedAs));
    PressKey(Qt::Key_Down);
    EXPECT_TRUE(note->isVisible());
    EXPECT_EQ(note->text(), "The file " + stored[1].savedAs + " is not in the folder " + folder.filePath("Documents"));
    PressKey(Qt::Key_Up);
    PressButton(Qt::Key_D);
    EXPECT_EQ(std::exchange(answers.said, {}), QStringList("Do you want to delete Desc : scan.jpeg"));
    // From here questions are answered with no: Escape asks and the dialog stays, while Cancel
    // closes it all the same.
    answers.yes = false;
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to close"));
    EXPECT_TRUE(dialog.isVisible());
    PressButton(Qt::Key_C);
    EXPECT_FALSE(dialog.isVisible());
    // The deletion was confirmed but never stored by OK, so both documents are still there.
    EXPECT_EQ(ReadDocuments(*db, DocumentsOf::Member, 7).size(), 2u) << "cancelled";
    // With the folder renamed the setting points nowhere; the dialog says so when it is made, and
    // does not throw.
    QDir(folder.path()).rename("Documents", "Off");
    TfrmPolicyAttachmentDlg(*db, DocumentsOf::Member, 7);
    EXPECT_EQ(answers.said.last(), "Attachment path '" + folder.filePath("Documents") + "' does not exists");
    WriteRegValue("DocumentsFolder", {});
}
