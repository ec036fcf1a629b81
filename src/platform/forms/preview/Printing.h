#pragma once
#include "platform/print/Pages.h"
class QPrinter;
class QWidget;

// Asks for printer, pages and copies, and prints. False: the user has cancelled.
bool PrintPages(const print::Pages& pages, QWidget* parent);
// To a printer that was chosen; throws when it doesn't take them.
void PrintPages(const print::Pages& pages, QPrinter& printer);
