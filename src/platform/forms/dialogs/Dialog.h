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
    // The main button. It runs `work` and accepts the dialog; if that fails, the user is told and the dialog stays.
    QPushButton* AddAction(const QString& text, const std::function<void()>& work);
    // These add a line to the content: the caption of the field that follows, and a text that explains.
    void AddCaption(const QString& text, QWidget* field);
    void AddNote(const QString& text);
    void done(int result) override;

    QVBoxLayout* content;

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QHBoxLayout* row;
};
