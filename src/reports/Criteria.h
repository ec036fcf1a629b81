#pragma once
#include "platform/data/Entity.h"

// What most reports let the user choose: fields for their settings, and the ticks as conditions of a query.
namespace reports {

Field Agencies();
Field Modes();
Field Statuses();
Field Policies();                // by family and holder
Field Members();                 // by family
Field DueDates();                // from and to
void ThisMonth(Row settings);    // up to today, as a report starts
Field FiveYears();

// The conditions of a query, with their values. Where nothing is ticked there is none.
class Conditions {
public:
    Conditions& Add(const QString& condition, const Values& bound = {});
    Conditions& In(const QString& column, Row settings, const QString& field);
    // Nothing that is unpaid for more than five years, if so chosen.
    Conditions& NotOlder(const QString& column, Row settings);
    QString Where() const { return all.isEmpty() ? QString() : " where " + all.join(" and "); }

    Values values;

private:
    QStringList all;
};

}
