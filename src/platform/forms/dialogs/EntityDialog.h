#pragma once
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/HoldsUnsaved.h"
#include <QDialog>
class FormPages;
class QPushButton;

// Enters and changes the records of an entity. After the last field Enter stands on Save, which then makes room for the next record.
class EntityDialog : public QDialog, public HoldsUnsaved {
    Q_OBJECT
public:
    EntityDialog(Screens& screens, const Entity& entity, QWidget* parent = nullptr);
    ~EntityDialog() override;

    void FormRefresh();    // a new record
    void FormShowRecord(const QVariant& key);
    void SetName(const QString& typed);    // of a new record
    void BeginAt(const QString& column);
    EntityModule& Module() const { return *module; }

    bool closeOnSave = false;    // one record or question; Cancel closes it without asking, but Escape asks before work is lost

    void reject() override;
    void done(int result) override;
    bool HasUnsaved() const override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void FormSave();
    void Begin();
    void ShowAnew();
    QString NameOfRecord() const;
    bool MayLeave(const QString& question) const;
    void FillGoMenu(class QMenu& menu);

    Screens& screens;
    std::unique_ptr<EntityModule> module;
    FormPages* pages;
    QPushButton *save, *cancel, *go;
    bool isUsed = false;    // The user has changed something since the record came on show.
};
