#pragma once
#include "platform/print/Pages.h"

namespace print {

// Writes the pages in the kind that the file's ending names. A range like "1,3,5-12" takes only these pages. Returns the files made:
// pictures of several pages are name-1.gif, name-2.gif and so on. What stood there before stays when writing fails.
QStringList Write(const Pages& pages, const QString& file, const QString& range = {});

// The bytes of one kind, for the pages chosen.
using Chosen = std::vector<int>;
QByteArray Pdf(const Pages& pages, const Chosen& chosen);

}
