#pragma once
#include <QByteArray>

// A picture of forms and reports by its number: resources/pictures/112.png. A missing one is told and empty.
QByteArray LoadImage(int imageInternalNo);
