#pragma once
#include <QWidget>

// In sight until the main window is.
class TfrmSplash : public QWidget {
    Q_OBJECT
public:
    TfrmSplash();

protected:
    void paintEvent(QPaintEvent*) override;
};
