/*
 * Finds a picture among the resources by the number before the first dot of its name, whatever the
 * ending; if none matches, it reports an error and returns an empty array.
 */
#include "core/Pictures.h"
#include "platform/system/Ask.h"
#include "platform/system/Resource.h"

QByteArray LoadImage(int imageInternalNo)
{
    const QString number = QString::number(imageInternalNo);
    for (const QString& name : ResourceNames("pictures"))
        if (name.section('.', 0, 0) == number) return Resource("pictures/" + name);
    ask->Say("Image No Not fould", Ask::Error);
    return {};
}
