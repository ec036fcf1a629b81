#pragma once
#include "platform/print/Pages.h"

namespace print {

// Writes the pages in the kind that the file's ending names. A range like "1,3,5-12" takes only these pages. Returns the files made:
// pictures of several pages are name-1.gif, name-2.gif and so on. What stood there before stays when writing fails.
QStringList Write(const Pages& pages, const QString& file, const QString& range = {});
// The files that Write will make.
QStringList FilesOf(const Pages& pages, const QString& file, const QString& range = {});

// The kinds. Numbers of pages count from 0.
using Chosen = std::vector<int>;
QByteArray Pdf(const Pages& pages, const Chosen& chosen);
QByteArray Html(const Pages& pages, const Chosen& chosen);
QByteArray Rtf(const Pages& pages, const Chosen& chosen);
QByteArray Xls(const Pages& pages, const Chosen& chosen);    // the lists alone, as rows and columns
QByteArray Gif(const Pages& pages, int page);
QByteArray Jpeg(const Pages& pages, int page);
QByteArray Bmp(const Pages& pages, int page);
QByteArray Emf(const Pages& pages, int page);
QByteArray Wmf(const Pages& pages, int page);

QImage PictureOf(const Pages& pages, int page);
QImage PictureOf(const Pages& pages, const Item& item);    // a picture, or a drawing as one
QByteArray Png(const Pages& pages, const Item& item);

}
