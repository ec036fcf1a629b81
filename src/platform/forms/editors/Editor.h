#pragma once
#include "platform/entity/Screens.h"
#include <QWidget>

// An editor is the control of one field, on a page, in a grid or in the settings of a report. It shows the value of the record and writes
// back what the user has entered. The rules of the entity do the rest, and the form then shows the record anew.
class Editor : public QWidget {
    Q_OBJECT
public:
    // What the fields of one dialog share.
    struct Place {
        EntityModule& module;
        Screens& screens;
        int room = 560;    // The width in pixels for choices that stand side by side.
    };
    // The field's column in the data dictionary; null if its value is not stored.
    static const ColumnInfo* StoredOf(const Field& field, const EntityModule& module);
    static Type TypeOf(const Field& field, const EntityModule& module);
    static Editor* Make(const Field& field, const Place& place, QWidget* parent);

    // Shows the row's value and choices, and enables or disables the control. A text that is being typed stays.
    void Show(Row row);
    // Writes the typed text into the record. False if it was refused; the text then stays in the box, marked red, until it is changed.
    virtual bool TakeOver();
    // The same on the way to where the cause of a refusal may stand: a text that was refused may stay, and so may an unfinished line.
    virtual bool TakeOverSoFar() { return IsRefused() || TakeOver(); }
    // The same at once for a field that the user has just left by mouse. Whatever a press of the mouse changes in the record asks this first,
    // since the text may change the record, too: another client's quotation begins without lines.
    static bool TakeOverLeft();
    // Marks the field as refused and gives it the focus. In a grid, `cell` names the column in the current line.
    virtual void Refuse(const QString& cell = {});
    bool IsRefused() const { return control->property("refused").toBool(); }    // Its text is still the one that was refused.
    virtual bool IsTyped() const { return typed; }
    virtual void Forget() { typed = false; }    // Drops the typed text, since another record is about to be shown.
    // The query of the names that it will offer for this row; empty if it offers none.
    virtual QString NamesFor(Row) const { return {}; }
    // True if the user may change the field in the record as it stands.
    bool IsOn() const { return on; }

    const Field field;
    bool isCell = false;    // It stands in a grid, where a hint has no room.

signals:
    void Refused();    // The text was refused after the user had left the field by mouse.

protected:
    Editor(const Field& field, const Place& place, QWidget* control, QWidget* parent);
    virtual void OfferChoices() {}    // Lists what the record now allows, also below a text that is being typed.
    virtual void ShowValue() = 0;
    virtual void Enter() = 0;    // Writes the typed text into the row; throws if it is refused.
    virtual void SetOn(bool on);
    void TakeClick();    // A tick goes into the record at once. One that is refused shows again as the record has it.
    bool eventFilter(QObject* watched, QEvent* event) override;

    const QString& ColumnName() const { return column; }
    QVariant Value() const { return row.Value(column); }
    // The choices that a rule has offered for this row, else the field's own codes.
    const Codes& Choices() const;

    Place place;
    QWidget* control;
    Row row;
    Type type = Type::Text;
    const ColumnInfo* stored = nullptr;
    bool typed = false;

private:
    QString column;
    bool on = true, required = false, taking = false;
};
