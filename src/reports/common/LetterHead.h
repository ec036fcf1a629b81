#pragma once
#include "platform/print/Report.h"
class Database;

namespace reports {

// What stands at the top of reports and letters. Its editor changes these objects and stores them as INI text in the letterhead's
// record. Places are in mm from the margins; an object without a width goes to the right one.
struct LetterHeadObject {
    QString name;    // rplblName, rplblSubHeading, rpmleaddress1, rpmleaddress2, rpImgLogo, rpimgLeftImage, ppLine3
    QRectF place{};
    QString text{};
    Qt::Alignment align = Qt::AlignLeft;
    print::Style style{};
    QImage picture{};
    bool hidden = false;
};
using LetterHeadObjects = std::vector<LetterHeadObject>;

LetterHeadObjects ReadLetterHead(const QString& stored);
QString LetterHeadText(const LetterHeadObjects& letterhead);

// The default one; throws when there is none. On wide paper what stood at the right goes on standing there.
print::Block LetterHeadBlock(Database& db, QPageLayout::Orientation orientation = QPageLayout::Portrait);
print::Block DesignedLetterHead(const LetterHeadObjects& design);    // As it stands on upright paper.
QString LetterHeadName(Database& db);                                // as it stands there: letters are signed with it
QString LetterHeadFullName(Database& db);                            // With its prefix and suffix, as pages bear it that have no letterhead.
QString LetterHeadAddress(Database& db);                             // Its first address; while it has none, the address that it prints.

// Fonts as letterheads store them: character set, colour, height, name, pitch, size and style.
QString FontText(const print::Style& style);
print::Style ReadFont(const QString& text);

}
