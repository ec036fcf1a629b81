/*
 * Turns a page range such as "1,3,5-12" into page numbers from 0 and hands them to the writer that
 * the file's ending picks. A document takes all chosen pages in one call and fills one file, while
 * a picture writer takes one page, so several pages need several files. FilesOf and Write read the
 * range in the same way, which keeps the file names in step with the pages.
 */
#include "platform/print/writers/Write.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include <QFileInfo>
#include <map>

namespace print {
namespace {

const std::map<QString, QByteArray (*)(const Pages&, int)> pictures = {{"GIF", Gif}, {"JPG", Jpeg}, {"BMP", Bmp}, {"EMF", Emf}, {"WMF", Wmf}};

// A part without a dash is both ends of its own range. An end beyond the last page is cut: "5-12"
// of 8 pages gives 4 to 7. Repeated pages stay repeated, and a range that leaves no page is
// refused.
Chosen PagesOf(const QString& range, int count)
{
    Chosen chosen;
    const QStringList parts = range.trimmed().isEmpty() ? QStringList("1-" + QString::number(count)) : range.split(',');
    for (const QString& part : parts) {
        const QStringList ends = part.split('-');
        bool isFirst = false, isLast = false;
        const int first = ends.first().trimmed().toInt(&isFirst), last = ends.last().trimmed().toInt(&isLast);
        if (!isFirst || !isLast || ends.size() > 2 || first < 1) throw DatabaseError{"Invalid Page No", "pages"};
        for (int page = first; page <= std::min(last, count); ++page) chosen.push_back(page - 1);
    }
    if (chosen.empty()) throw DatabaseError{"Invalid Page No", "pages"};
    return chosen;
}

}

QStringList FilesOf(const Pages& pages, const QString& file, const QString& range)
{
    const size_t count = PagesOf(range, int(pages.pages.size())).size();
    const QFileInfo info(file);
    if (count == 1 || !pictures.contains(info.suffix().toUpper())) return {file};
    QStringList files;
    // The numbers count files, not pages: "5,7" for list.gif makes list-1.gif and list-2.gif.
    for (size_t i = 1; i <= count; ++i) files << info.path() + '/' + info.completeBaseName() + '-' + QString::number(i) + '.' + info.suffix();
    return files;
}

QStringList Write(const Pages& pages, const QString& file, const QString& range)
{
    const std::map<QString, QByteArray (*)(const Pages&, const Chosen&)> documents = {{"PDF", Pdf}, {"HTM", Html}, {"RTF", Rtf}, {"XLS", Xls}};
    const QFileInfo info(file);
    const QString ending = info.suffix().toUpper();
    const Chosen chosen = PagesOf(range, int(pages.pages.size()));
    const QStringList files = FilesOf(pages, file, range);
    if (const auto document = documents.find(ending); document != documents.end()) {
        ReplaceFile(file, document->second(pages, chosen));
        return files;
    }
    const auto picture = pictures.find(ending);
    if (picture == pictures.end())
        throw DatabaseError{'"' + info.fileName() + "\" is not a .pdf, .htm, .rtf, .xls, .gif, .jpg, .bmp, .emf or .wmf file", "file"};
    for (size_t i = 0; i < chosen.size(); ++i) ReplaceFile(files[qsizetype(i)], picture->second(pages, chosen[i]));
    return files;
}

}
