#pragma once
#include <QWidget>

// A page of the main window: the home page, a register, the report browser, a preview. Menus and tool bar ask the page in sight; what
// it has no answer to does nothing. The user's favourites are kept under its object name: "frmPolicy".
class TfrmBase : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;

    virtual void FormPrint() {}
    virtual void FormSearch(bool /*again*/) {}
    virtual void ExportTo() {}
    virtual void ExportToPDF() {}
    virtual void Reload() {}

    // The screens offered beside it: those the user chose, else its own. `firstFavorite` is always the first.
    QStringList Favorites() const;
    void SetFavorites(const QStringList& names);
    static constexpr int MaxFavorites = 9;

    bool hasFavorites = true;

    // What the status bar says while the page is in sight.
    void SetHint(const QString& text);
    const QString& Hint() const { return hint; }

protected:
    bool focusNextPrevChild(bool next) override;

    QStringList defaultFavorites;
    QString firstFavorite;

private:
    QString FavoriteValue(int number) const;
    QStringList ChosenFavorites() const;

    QString hint;
};
