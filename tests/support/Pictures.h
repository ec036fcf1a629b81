#pragma once
#include <QPixmap>
#include <QWidget>

// Leaves a picture of a window in the folder PICTURES, for people to look at.
inline void KeepPicture(QWidget& window, const QString& name)
{
    const QString folder = qEnvironmentVariable("PICTURES");
    if (!folder.isEmpty()) window.grab().save(folder + '/' + name + ".png");
}
