#pragma once
#include <QPainter>

// The string of marigolds and mango leaves over the door: at login, on the splash and in About, nowhere else.
void PaintGarland(QPainter& painter, const QRect& under);
// The mark with the program's name beside it.
QWidget* MakeTitle();
