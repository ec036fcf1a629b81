#pragma once
#include <QImage>

// Pictures in Windows metafiles, on a transparent ground. Null if the file is of another kind. Drawing commands that pictures for letters
// don't use are passed over.
namespace print {

QImage ReadEmf(const QByteArray& file);
QImage ReadWmf(const QByteArray& file);    // the older kind

inline QImage ReadMetafile(const QByteArray& file)
{
    const QImage picture = ReadEmf(file);
    return picture.isNull() ? ReadWmf(file) : picture;
}

}
