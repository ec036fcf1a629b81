#pragma once
#include "platform/forms/editors/Editor.h"
#include "platform/forms/editors/NameLists.h"
class ListBox;
class QCheckBox;
class QPlainTextEdit;

// What a row shows in a field: as the record says, but for a record chosen its name, and for an offered choice its text.
QString ShownText(const Field& field, const Editor::Place& place, Row row);

// The caption of a tick box in lines that fit into the room; the box itself doesn't break it.
QString BrokenCaption(const QString& caption, int room);

// All that is typed: texts, numbers, amounts, dates, and names or codes with their list.
class TextEditor : public Editor {
    Q_OBJECT
public:
    TextEditor(const Field& field, const Place& place, QWidget* parent);
    QString NamesFor(Row shown) const override;

protected:
    void OfferChoices() override;
    void ShowValue() override;
    void Enter() override;
    void SetOn(bool on) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Prepare();
    QVariantList KeysOf(const QString& typed);
    void EnterName(const QString& typed);
    bool MeansStored(const QVariantList& namesakes);
    QVariant NamesakeMeant(const QVariant& key);
    void OfferNamesakes();
    void EnterPick(const QString& typed);
    NameLists::List& Names() const;
    bool IsClosed() const;
    void OpenCalendar();

    ListBox* box;
    bool prepared = false, comesByMouse = false;
};

class TickEditor : public Editor {
    Q_OBJECT
public:
    TickEditor(const Field& field, const Place& place, QWidget* parent);

protected:
    void ShowValue() override;
    void Enter() override;

private:
    QCheckBox* box;
};

// A memo for which a rule suggests choices is a template: its context menu inserts them, and the rules follow each key.
class MemoEditor : public Editor {
    Q_OBJECT
public:
    MemoEditor(const Field& field, const Place& place, QWidget* parent);
    QSize sizeHint() const override;    // it takes the room that is left, and asks for no more

protected:
    void ShowValue() override;
    void Enter() override;
    void SetOn(bool on) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool IsTemplate() const { return row && place.module.Offered(row, ColumnName()); }
    void ShowMenu(const QPoint& at);

    QPlainTextEdit* box;
};

// Shows the picture that a column holds. It is stored twice as large as it shows, so that it is sharp on every screen.
class PictureView : public Editor {
    Q_OBJECT
public:
    PictureView(const Field& field, const Place& place, QWidget* parent);

protected:
    void ShowValue() override;
    void Enter() override {}
    void SetOn(bool) override {}

private:
    QByteArray shown;
};
