#pragma once
#include "import/ui/Panel.h"
class QCheckBox;
class QListWidget;

namespace importing {

// Lets the user choose the layout of a data file, see the file cut by it, and make a layout of his own.
class FormatPage : public QWidget {
public:
    explicit FormatPage(Screens& screens);

    // Selects `wanted`, else the layout of the last import, else the one whose width fits best.
    void Begin(const QStringList& lines, const QStringList& names, const QString& wanted);
    void ToggleEditor();

    const Layout& Chosen();
    QString ChosenName() const;
    bool HasModeInCharacters() const;

private:
    QWidget* MakeEditor(Screens& screens);
    void Select(const QString& name);
    void ShowLayout(int currentColumn = 0);
    void ShowPreview();
    int CurrentColumn() const;
    void MoveLayoutRow(int by);
    void Save();
    void Delete();

    QStringList firstLines;
    Layout chosen;
    QListWidget* list;
    QCheckBox* modeInCharacters;
    QWidget* editor;
    Panel* columns;
    SourceGrid* preview;
    QPlainTextEdit* raw;
};

}
