#pragma once
#include <QWidget>
class QLabel;
class QProgressBar;

// What the page in sight has to say, and how far long work has come.
class StatusBar : public QWidget {
    Q_OBJECT
public:
    explicit StatusBar(QWidget* parent = nullptr);

    void DisplayHint(const QString& text);
    void ShowProgress(int percent, const QString& text = {});    // above 99 it is done

private:
    QLabel* hint;
    QProgressBar* progress;
    QString standing;    // The hint that comes back when the work is done.
};
