#pragma once
#include "platform/entity/Screens.h"
#include <QWidget>

// The control of one field: on a page, in a grid or in a setting panel. It shows what the record holds and hands back what was entered;
// rules do the rest, and the form shows the outcome.
class Editor : public QWidget {
    Q_OBJECT
public:
    // What the fields of one dialog share.
    struct Place {
        EntityModule& module;
        Screens& screens;
        int room = 560;    // for choices that stand beside each other
    };
    // The column of the data dictionary behind a field; none for a figure.
    static const ColumnInfo* StoredOf(const Field& field, const EntityModule& module);
    static Type TypeOf(const Field& field, const EntityModule& module);
    static Editor* Make(const Field& field, const Place& place, QWidget* parent);

    // The row's value, its choices and whether it may be changed. What is being typed stays.
    void Show(Row row);
    // Writes what was typed into the record. False: refused; it stays in the box, marked red, until it is changed.
    virtual bool TakeOver();
    virtual void Refuse(const QString& cell = {});    // marks it, and the user goes on here; `cell`: in this column of the current line
    virtual bool IsTyped() const { return typed; }
    virtual void Forget() { typed = false; }    // what was typed: another record comes
    // The field may be changed as the record stands.
    bool IsOn() const { return on; }

    const Field field;

signals:
    void Refused();    // after the mouse left the field

protected:
    Editor(const Field& field, const Place& place, QWidget* control, QWidget* parent);
    virtual void ShowValue() = 0;
    virtual void Enter() = 0;    // may throw
    virtual void SetOn(bool on);
    bool eventFilter(QObject* watched, QEvent* event) override;

    const QString& ColumnName() const { return column; }
    QVariant Value() const { return row.Value(column); }
    // What a rule offered for this row, else the field's own.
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
