#pragma once
#include <QWidget>
class QLineEdit;

// The name of a file: typed, or chosen with the button beside the box.
class FileBox : public QWidget {
    Q_OBJECT
public:
    enum Purpose { ToRead, ToWrite };
    // `kinds` is a filter of the file dialog, which opens at `start` while the box is empty.
    FileBox(Purpose purpose, const QString& kinds, const QString& start = {}, QWidget* parent = nullptr);

    QString File() const;
    void SetFile(const QString& file);

    QString kinds;

signals:
    void Changed();
    void Chosen();    // The file dialog has given a name.
    void Left();      // What was typed stands.

private:
    QLineEdit* name;
};
