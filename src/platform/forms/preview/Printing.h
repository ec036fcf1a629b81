#pragma once
#include "platform/print/Pages.h"
#include <functional>
class QPainter;
class QPrinter;
class QWidget;

// Asks for printer, pages and copies. False: the user has cancelled.
bool AskForPrinter(QPrinter& printer, int count, QWidget* parent);
// Lets the pages that were chosen be painted; throws when the printer doesn't take them.
void PrintChosen(QPrinter& printer, int count, const std::function<void(QPainter&, int page)>& paint);

// Asks for the printer, and prints. False: the user has cancelled.
bool PrintPages(const print::Pages& pages, QWidget* parent);
// To a printer that was chosen; throws when it doesn't take them.
void PrintPages(const print::Pages& pages, QPrinter& printer);
