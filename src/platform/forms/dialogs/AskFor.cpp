#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/print/Look.h"
#include "platform/print/metafiles/MetafileReader.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"
#include <QColorDialog>
#include <QDesktopServices>
#include <QDir>
#include <QFileDialog>
#include <QFontDatabase>
#include <QFontDialog>
#include <QImageReader>
#include <QLineEdit>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

void AskForPassword(const std::function<bool(const QString& typed)>& fits, QWidget* parent)
{
    Dialog dialog("Password Required to open this file", parent);
    auto* password = new QLineEdit;
    password->setEchoMode(QLineEdit::Password);
    password->setMinimumWidth(340);
    dialog.AddCaption("Password :", password);
    dialog.content->addWidget(password);
    dialog.AddAction("OK", [&] {
        password->selectAll();
        if (!fits(password->text())) throw DatabaseError{"Not a valid password"};
    });
    dialog.AddButton("Cancel", QDialog::Rejected);
    password->setFocus();
    if (!dialog.exec()) throw Abort{};
}

QString InDocuments(const QString& name)
{
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    return (documents.exists() ? documents : QDir::home()).absoluteFilePath(name);
}

// GTK's dialog tells capitals from small letters, and many cameras write "IMG_0001.JPG": "(*.jpg)" becomes "(*.[jJ][pP][gG])".
QString AskForFileToRead(QWidget* parent, const QString& title, const QString& kinds, const QString& start)
{
    QString filter;
    bool isPattern = false;
    for (const QChar c : kinds) {
        if (c == '(' || c == ')') isPattern = c == '(';
        filter += isPattern && c.isLetter() ? QString('[') + c.toLower() + c.toUpper() + ']' : QString(c);
    }
    return QFileDialog::getOpenFileName(parent, title, start, filter, nullptr, QFileDialog::HideNameFilterDetails);
}

QString AskForFile(QWidget* parent, const QString& name, const QString& kinds)
{
    QString kind;
    QString file = QFileDialog::getSaveFileName(parent, Tr("Export To"), InDocuments(name), kinds, &kind);
    // What follows a point in "Dues 31.12.2026" or "Mr. Rao" is no ending.
    static const QRegularExpression ending("\\.[a-z][a-z0-9]{2,3}$", QRegularExpression::CaseInsensitiveOption);
    const QString given = ending.match(file).captured(), ofKind = kind.section('*', 1).section(QRegularExpression("[ )]"), 0, 0);
    // GTK's dialog leaves the suggested ending when another kind is chosen.
    const bool isLeft = given == ending.match(name).captured() && !ofKind.isEmpty() && !kind.contains('*' + given);
    if (file.isEmpty() || (!given.isEmpty() && !isLeft)) return file;
    file.chop(given.size());
    file += ofKind;
    return Try([&] { AskToReplace({file}); }) ? file : QString();    // The dialog has asked about the name before.
}

void OpenFile(const QString& file) { QDesktopServices::openUrl(QUrl::fromLocalFile(file)); }

QImage AskForPicture(QWidget* parent, const QString& filter)
{
    const QString file = AskForFileToRead(parent, Tr("Please select the Image File"), filter);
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
    // The dialog finds a style by its name alone, and "DemiBold" may be the family's "Semibold". Of several styles of one weight, that with the
    // shortest name is the plain one, and not a condensed one.
    QStringList alike = QFontDatabase::styles(start.family());
    alike.removeIf([&](const QString& style) {
        return QFontDatabase::weight(start.family(), style) != start.weight() || QFontDatabase::italic(start.family(), style) != start.italic();
    });
    if (!alike.isEmpty()) start.setStyleName(*std::ranges::min_element(alike, {}, &QString::size));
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

QColor AskForColour(const QColor& start, QWidget* parent)
{
    const QColor colour = QColorDialog::getColor(start.isValid() ? start : Qt::white, parent, Tr("Color"));
    if (!colour.isValid()) throw Abort{};
    return colour;
}
