#pragma once
#include "platform/forms/TfrmBase.h"
#include "quotations/glance/PlanDetails.h"
#include <QTimer>
class ChartView;
class Form;
class LinkLabel;
class QLabel;
class QStackedWidget;
class QTreeWidget;
class RichTextEdit;
class TablePanel;

// The agent's reference to the plans: a tree of them, and for the chosen one its features, tariff and descriptions.
class TfrmPlanGlance : public TfrmBase {
    Q_OBJECT
public:
    explicit TfrmPlanGlance(Screens& screens, QWidget* parent = nullptr);
    ~TfrmPlanGlance() override;

    void FormPrint() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    enum PageNo { Features, Bonus, Rates, MainFeatures, Description };
    QWidget* MakeTree();
    void FillTree();
    QWidget* MakeDetail();
    QWidget* MakeTextPage(const char* column, bool withPicture);
    void ChoosePlan();
    void ShowPlanPage();
    void ShowTexts();
    void ChooseLanguage();
    void ChangePicture();
    bool MayLeave();    // Offers to save what has changed. False: that failed, and the plan stays.
    bool Save();

    Screens& screens;
    glance::PlanDetails plan;
    QString language = "ENG";
    QTimer rested;    // The page is loaded once the selection has come to rest.
    QTreeWidget* tree;
    QLabel *title, *dates, *picture;
    QStackedWidget* pages;
    Form *features, *defaults;
    TablePanel *bonus, *rates;
    ChartView* graph;
    std::vector<std::pair<const char*, RichTextEdit*>> texts;
    std::vector<LinkLabel*> languageLinks;
};
