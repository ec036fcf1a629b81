#pragma once
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/print/Pages.h"
class PageView;

// The dialog of an entity, with a preview that follows the record and a row of buttons above that.
class PreviewDialog : public EntityDialog {
    Q_OBJECT
public:
    using MakeReport = std::function<print::Report(Row)>;
    PreviewDialog(Screens& screens, const Entity& entity, const MakeReport& make, int previewHeight);

    void Run(const QVariant& key);

protected:
    void AddButton(const QString& text, const QString& icon, const std::function<void()>& press);
    Row Record() const { return Module().Set().Current(); }

    Screens& screens;
    PageView* view;

private:
    QHBoxLayout* buttons;
};

class TfrmLetterCreateDlg : public PreviewDialog {
    Q_OBJECT
public:
    explicit TfrmLetterCreateDlg(Screens& screens);
};

// A click on an object of the preview changes it.
class TfrmLetterHead : public PreviewDialog {
    Q_OBJECT
public:
    explicit TfrmLetterHead(Screens& screens);

private:
    void OfferChanges(const QString& object, bool isPicture, const QPoint& at);
    void LoadPicture(const QString& object);
};
