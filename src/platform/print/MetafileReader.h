#pragma once
#include <QImage>

namespace print {

// The picture of a Windows metafile, EMF or WMF, on a transparent ground. Null if the file is neither. Drawing commands that pictures for
// letters don't use are passed over.
QImage ReadMetafile(const QByteArray& file);

}
