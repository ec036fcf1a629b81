#pragma once
#include "platform/entity/Entity.h"
#include <QWidget>

// What a register reads of its list. The parameter in the list's SQL tells by what: :sprmName names by their first letter, :sprmNo
// numbers by their first digit, :dtprmStartDate and :dtprmEndDate a month, :dtprmFromDate and :dtprmToDate a financial year.
class RegisterFilter : public QWidget {
    Q_OBJECT
public:
    explicit RegisterFilter(const entity::List& list, QWidget* parent = nullptr);

    Values Parameters() const;
    Values WideOpen() const;    // The parameters that let every record through.
    // Turns to the letter, month or year under which a row of the list stands; `holds` tries the parameters. False if none is found.
    bool TurnTo(Row row, const std::function<bool(const Values&)>& holds);
    QString Title() const;
    bool TakesAll() const { return (by == Letter || by == Digit) && !chosen; }
    bool Takes(QChar letter) const;    // a key that chooses here
    void Choose(int index);            // of the letters, 0 is all; of the months. The chosen one again reads its list anew.
    void Choose(QChar letter) { Choose(int(texts.indexOf(letter.toUpper()))); }
    void ChooseAll()
    {
        if ((by == Letter || by == Digit) && (chosen != 0 || !isMarked)) Choose(0);
    }
    void ChooseNone();    // No month is marked, since the list shows other days.
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

signals:
    void Changed();

protected:
    void paintEvent(QPaintEvent*) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent*) override;

private:
    enum By { Nothing, Letter, Digit, Month, Year };
    std::vector<QRect> Places() const;
    std::vector<QRect> Places(int letterWidth) const;
    int At(const QPoint& at) const;
    Values Chosen() const;
    QDate First() const;

    const entity::List list;
    By by = Nothing;
    QStringList texts;
    int chosen = 0, year = 0, under = -1;
    bool isMarked = true;
};
