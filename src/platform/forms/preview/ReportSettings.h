#pragma once
#include "platform/entity/Screens.h"
#include <QWidget>
class FormPages;

// What a report asks for, as a panel beside its pages. The user's choices stay while it is closed.
class ReportSettings : public QWidget {
    Q_OBJECT
public:
    ReportSettings(Database& db, const Entity& report, Screens& screens, QWidget* parent = nullptr);
    ~ReportSettings() override;

    Row Chosen() const;
    // The report as chosen; throws.
    print::Report Make() const;
    void GoTo(const QString& field);    // which was refused
    // Until there is a report beside them, settings that would scroll take its room and stand in several columns.
    void StandBesideReport();
    void Spread();    // into the room that the preview has now

    QSize sizeHint() const override { return {wanted, QWidget::sizeHint().height()}; }

    std::function<bool()> showReport;    // false: no report came of it
    bool Confirm();                      // as OK does, with what is being typed

signals:
    void Closed();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent*) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void Cancel();

    Screens& screens;
    std::unique_ptr<EntityModule> module;
    FormPages* pages;
    QWidget* bottom;
    int wanted;    // the width
    bool isBesideReport = false;
};
