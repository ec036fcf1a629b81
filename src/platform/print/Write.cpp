/*
 * Reads a range of pages, such as "1,3,5-12", and replaces a file with these pages. The range and
 * the ending are checked, and the bytes made, before ReplaceFile is called.
 */
#include "platform/print/Write.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include <QFileInfo>

namespace print {
namespace {

Chosen PagesOf(const QString& range, int count)
{
    Chosen chosen;
    const QStringList parts = range.trimmed().isEmpty() ? QStringList("1-" + QString::number(count)) : range.split(',');
    for (const QString& part : parts) {
        const QStringList ends = part.split('-');
        bool isFirst = false, isLast = false;
        // For a single number, first and last are the same element.
        const int first = ends.first().trimmed().toInt(&isFirst), last = ends.last().trimmed().toInt(&isLast);
        if (!isFirst || !isLast || ends.size() > 2 || first < 1) throw DatabaseError{"Invalid Page No"};
        // Of 10 pages, "8-99" takes 8 to 10, while "5-2" takes none. Order and repeats stay as
        // typed.
        for (int page = first; page <= std::min(last, count); ++page) chosen.push_back(page - 1);
    }
    if (chosen.empty()) throw DatabaseError{"Invalid Page No"};
    return chosen;
}

}

QStringList Write(const Pages& pages, const QString& file, const QString& range)
{
    const Chosen chosen = PagesOf(range, int(pages.pages.size()));
    const QString ending = QFileInfo(file).suffix().toUpper();
    if (ending != "PDF") throw DatabaseError{"Reports can't be exported to ." + QFileInfo(file).suffix()};
    ReplaceFile(file, Pdf(pages, chosen));
    return {file};
}

}
