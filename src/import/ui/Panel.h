#pragma once
#include "import/sources/Layout.h"
#include "platform/forms/dialogs/Form.h"
class QPlainTextEdit;

// The parts that the wizard's pages are made of.
namespace importing {

// Declared fields over values that the wizard holds itself.
class Panel : public QWidget {
public:
    // `changed` hears what the user has entered: a field, or a line of the grid of that name. It may refuse it.
    using Changed = std::function<void(Row, const QString& field)>;
    Panel(Screens& screens, const Fields& fields, const Changed& changed = {}, Form::Width width = Form::PageWidth);

    ~Panel() override;

    // Empties all fields and lets `fill` set them.
    void Fill(const std::function<void(Row)>& fill);
    Row Shown() const { return module.Set().Current(); }
    // Takes over what is being typed. Throws Abort if that is refused.
    void TakeOver();

protected:
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    Entity Declare(const Fields& fields, const Changed& changed);

    bool filling = false;
    EntityModule module;
    Form* form;
};

// Refuses what the columns of these tables can't hold.
void CheckLengths(Row fields, const QStringList& tables);

// The first rows of a source, in the columns of a layout.
class SourceGrid : public QWidget {
public:
    SourceGrid();
    ~SourceGrid() override;
    void Show(const SourceRows& source, const Layout& layout);

private:
    std::unique_ptr<RecordSet> rows;
    std::unique_ptr<QWidget> grid;
};

inline constexpr int previewRows = 200;
// A view of plain text whose columns stand below each other.
QPlainTextEdit* MakeTextView(const QString& name);

}
