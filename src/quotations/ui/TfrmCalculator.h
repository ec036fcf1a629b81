#pragma once
#include "quotations/calculator/Calculator.h"
#include <QDialog>
class FormPages;
class QButtonGroup;
class QStackedWidget;

// The window of the insurance calculator: the names of its pages at the left, and one page at a time beside them.
class TfrmCalculator : public QDialog {
    Q_OBJECT
public:
    explicit TfrmCalculator(Screens& screens, QWidget* parent = nullptr);
    ~TfrmCalculator() override;

    calculator::Calculator& Pages() { return pages; }
    void ShowPage(int page);

protected:
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void Build();
    QWidget* MakeNavigation();
    QWidget* MakeButtons();
    FormPages& Shown() const;
    void Calculate();

    Screens& screens;
    calculator::Calculator pages;
    std::vector<FormPages*> forms;
    QButtonGroup* labels = nullptr;
    QStackedWidget* stack = nullptr;
};
