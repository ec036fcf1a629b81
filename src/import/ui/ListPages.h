/*
 * Declares pages for settings, errors, new agencies and changed policies. Those that take a
 * WorkBook keep a reference to it, so the book must outlive them.
 */
#pragma once
#include "import/Import.h"
#include "import/ui/Panel.h"
class Grid;

// The wizard's pages that are little more than a list.
namespace importing {

class SettingsPage : public Panel {
public:
    explicit SettingsPage(Screens& screens);
    FileOptions Options();
};

class ErrorPage : public QWidget {
public:
    ErrorPage();
    void Show(const QStringList& errors);

private:
    QPlainTextEdit* text;
};

class AgencyPage : public Panel {
public:
    AgencyPage(Screens& screens, WorkBook& book);
    void Show();

private:
    WorkBook& book;
};

class ConversionPage : public QWidget {
public:
    explicit ConversionPage(WorkBook& book);
    ~ConversionPage() override;
    void Show();

private:
    WorkBook& book;
    // Show fills these, and grid reads them until it is deleted.
    RecordSet rows;
    Grid* grid;
};

}
