#pragma once
#include "import/Import.h"
#include "platform/forms/TfrmBase.h"
#include "platform/system/Signals.h"
class QLabel;
class QPushButton;
class QStackedWidget;
class Screens;

namespace importing {
class AgencyPage;
class ConversionPage;
class ErrorPage;
class FormatPage;
class SettingsPage;
class SourcePage;
class TreePage;

// Leads the user from a file to its saved policies. The analysis runs when he leaves the last page that says what to read.
class TfrmImportWizard : public TfrmBase {
public:
    explicit TfrmImportWizard(Screens& screens);
    void BeginAnew() { ShowPage(FileName); }    // Corrections come back if the user chooses the same file again.

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    enum Page { FileName, SelectDataFormat, Setting, ErrorMessage, Agency, PremiumChange, VerifySave };
    QWidget* MakeBottomBar();
    bool Applies(Page page) const;
    Page LastOfSource() const;
    void GoToPage(bool forward);
    void Leave(Page page);
    void ShowPage(Page page);
    void FollowPage();
    bool IsFromPortal() const;
    void AnalyseData();
    void Save();
    void OpenPortal();

    WorkBook book;
    using Input = std::tuple<QString, std::vector<LayoutColumn>, FileOptions>;
    Input analysed;        // What the book was made from.
    QString formatsFor;    // What the list of layouts was made for.
    QString portalFile;
    bool usesHttpsPortal = false, busy = false, isSaved = false;
    bool mayBeCorrected = false;    // The user has seen what the analysis has found.
    TSignalClient bus;

    SourcePage* source;
    FormatPage* format;
    SettingsPage* settings;
    ErrorPage* errors;
    AgencyPage* agencies;
    ConversionPage* conversions;
    TreePage* tree;
    QStackedWidget* pages;
    QLabel *heading, *explanation;
    QPushButton *ownFormat, *previous, *next;
};

}
