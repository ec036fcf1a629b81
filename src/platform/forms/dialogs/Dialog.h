#pragma once
#include <QDialog>
class QPushButton;

// A small window: what it shows, and below it the row of its buttons, the main one first. Where nothing is typed, a button also answers
// to its letter without Alt.
class Dialog : public QDialog {
    Q_OBJECT
public:
    explicit Dialog(const QString& title, QWidget* parent = nullptr);

    // Ends the dialog with this result; without one it does what it is connected to.
    QPushButton* AddButton(const QString& text, int result = -1, bool main = false);

    QVBoxLayout* content;

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QHBoxLayout* row;
};
