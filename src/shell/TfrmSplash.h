#pragma once
#include <QWidget>

// In sight until another window is: that may ask something.
class TfrmSplash : public QWidget {
    Q_OBJECT
public:
    TfrmSplash();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
};
