#pragma once
#include "platform/print/Pages.h"
class QPrinter;
class QWidget;

// The page setup of the program: its printer, paper and margins hold for all reports, which keep their own orientation. Reports on a
// paper of their own take only the printer from it.
void AskForPageSetup(QWidget* parent);
print::Report WithPageSetup(print::Report report);

// Asks for printer, pages and copies, and prints.
void PrintPages(const print::Pages& pages, QWidget* parent);
// To a printer that was chosen; throws when it doesn't take them.
void PrintPages(const print::Pages& pages, QPrinter& printer);
