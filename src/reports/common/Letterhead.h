#pragma once
#include "platform/print/Report.h"
class Database;

namespace reports {

// What stands at the top of reports and letters. Its editor changes these objects and stores them as INI text in the letterhead's
// record. Places are in mm from the margins; an object without a width goes to the right one.
struct LetterheadObject {
    QString name;    // rplblName, rplblSubHeading, rpmleaddress1, rpmleaddress2, rpImgLogo, rpimgLeftImage, ppLine3
    QRectF place{};
    QString text{};
    Qt::Alignment align = Qt::AlignLeft;
    print::Style style{};
    QImage picture{};
    bool hidden = false;
};
using Letterhead = std::vector<LetterheadObject>;

Letterhead ReadLetterhead(const QString& stored);
QString LetterheadText(const Letterhead& letterhead);

// The default one; throws when there is none. On wide paper what stood at the right goes on standing there.
print::Block LetterheadBlock(Database& db, QPageLayout::Orientation orientation = QPageLayout::Portrait);
print::Block DesignedLetterhead(const Letterhead& design);    // As it stands on upright paper.
QString LetterheadName(Database& db);                         // as it stands there: letters are signed with it
QString LetterheadFullName(Database& db);                     // With its prefix and suffix, as pages bear it that have no letterhead.
QString LetterheadAddress(Database& db);                      // Its first address; while it has none, the address that it prints.

// Fonts as letterheads store them: character set, colour, height, name, pitch, size and style.
QString FontText(const print::Style& style);
print::Style ReadFont(const QString& text);

}
