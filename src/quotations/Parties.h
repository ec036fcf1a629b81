#pragma once
#include "clients/people/Lives.h"
#include "lines/LineTable.h"
#include "worth/Figure.h"

// What quotations and keyman quotations have in common.

// Chooses a member in use. An unknown name becomes a prospective client after the question; the caption opens the member's record.
Field LifeField(const QString& caption, const QString& column, const QString& question);
// Children are shown with their completed years, those from `adultFrom` on with the age at the nearest birthday. Null without a member.
QVariant ShownAge(int member, QDate date, int adultFrom);

// The field QuotationNo of this table. Choosing the number of a stored document opens it.
Field NumberField(const QString& table);
// The rule for that field: a typed number that no document has gives way to the document's own.
void TakeNumber(Row document);
// Tells the number of a document that was saved, and what its maturity amounts lack.
std::function<void(Row)> SayNumber(const lines::LineTable& table);
// Explains a line's maturity amount where the tariff lacks rates for it. Empty where it has them all.
QString NoteOnMaturity(const lines::PlanLine& line, const Figure& maturity);

// For registers that list the lines d with their holder m and his addresses: the columns Mode, Mobile, Phone1 and Phone2.
QString ModeAndPhones();
Field ModeColumn();
