#pragma once
#include "platform/entity/Screens.h"
#include "platform/forms/TfrmBase.h"
#include "platform/print/Pages.h"
class PageView;
class QPushButton;
class ReportSettings;

// The pages of a report, with its settings beside them: turned, searched, printed and exported from here. A click on a text or a picture
// changes how it looks, until the report is made anew.
class Preview : public TfrmBase {
    Q_OBJECT
public:
    // record: what to report on, where it was chosen already; the report is there at once then, or when there is nothing to choose.
    // The settings then stay closed if they have a field "AutoConfirm" that is ticked.
    Preview(Database& db, const Entity& report, Screens& screens, const QVariant& record = {}, QWidget* parent = nullptr);

    void FormPrint() override;
    void FormSearch(bool again) override;
    void ExportTo() override;
    void ExportToPDF() override;
    void Email(const Codes& addressBook);
    // Whom the report on show lists for messages; null when it is of another kind.
    QVariant Recipients() const;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* MakeHead(const QString& title);
    bool Make();         // false: there is nothing to print
    bool HasReport();    // Who prints or exports before he has pressed OK gets the report as it is chosen.
    void LayOut();
    void ShowSettings(bool on);
    void GoToPage();
    void Turned();

    bool Search(int page, size_t item);
    void Change(const print::Item& item, const QPoint& at);

    Screens& screens;
    PageView* view;
    ReportSettings* settings;
    QPushButton *customize, *goTo, *toPdf;
    std::vector<QPushButton*> back, on;    // off on the first and on the last page
    std::shared_ptr<const print::Report> report;
    print::Look changes;
    bool isTyped = false;    // The user has written something into the pages, and hasn't printed or exported them since.
    struct {
        QString text;
        int page = -1, sight = -1;    // of the last hit, and which one was in sight then
        size_t next = 0;              // of its items
    } search;
};
