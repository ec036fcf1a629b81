#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/NamedValues.h"

// From templates and rows to messages.
namespace sms {

struct TSMSMessage {
    QString Message;
    bool AddSignature = false;
};
// An empty one if there is none.
TSMSMessage GetSMSTemplateById(int key);
// Whether the user has written the text himself, or has changed the template's. Such a text goes to all as he typed it.
bool IsTyped(const QString& text, int templateKey);
inline constexpr int premiumDueTemplate = 225, dueSummaryTemplate = 230;
// The names and keys of a group's templates.
Values TemplatesOf(int group, bool onlyInUse = false);

// With the user's signature at its end, unless it has it already or there is none.
QString Signed(const QString& text, bool addSignature = true);
// "161 char (2SMS), 339 left".
QString LengthText(const QString& text, const QString& unit);
void RefuseTooLong(const QString& text, const QString& field);
// Ends the step silently if the text costs several SMS and the user doesn't want that.
void ConfirmLength(const QString& text);

// Replaces each "{Name}" that the row knows. What a value holds is not looked at again.
QString FillTemplate(const QString& message, const NamedValues& row);
// The first "{Name}" of a template for which the row has no value. The client would read it as it stands, or nothing in its place.
enum FieldKind { AnyField, KnownField };    // KnownField: one that the row has.
QString FieldWithoutValue(const QString& message, const NamedValues& row, FieldKind kind = AnyField);
// Ends the step silently if a message lacks a value and the user doesn't want to send it so.
void ConfirmFields(const std::vector<Message>& messages);
// The number of a row, whichever of the usual names its column has.
QString MobileOf(const NamedValues& row);
// A family's health policy goes on after its holder's death. Its premiums are asked of the spouse then, or of the eldest if it covers none.
class Payers {
public:
    explicit Payers(Database& db);
    bool Have(const NamedValues& row) const { return inPlace.contains(row.Int("PolicyPropInternalNo")); }
    void Address(NamedValues& row) const;    // If his policy has one, the row gets this person's key, name and number in place of the holder's.

private:
    QHash<int, NamedValues> inPlace;    // by policy
};
// The value of a row that tells its place in its list. The messages take it over.
inline const QString placeInList = "PlaceInList";
// The value of a row that tells what it is about (see Subjects.h). The messages take it over as their subject.
inline const QString about = "About";
// The filled and signed template, addressed to the person of the row.
Message MessageTo(const NamedValues& row, const TSMSMessage& text);

// What reminds of a premium. Whoever pays by ECS, so that the row has an ECSDate, is told when his bank will pay, lest he pays it twice. A text
// that was typed is the same for all.
class PremiumText {
public:
    explicit PremiumText(const TSMSMessage& text, bool isTyped = false);
    bool IsByBank(const NamedValues& due) const { return !due.Text("ECSDate").isEmpty() && !byBank.Message.isEmpty(); }
    const TSMSMessage& For(const NamedValues& due) const { return IsByBank(due) ? byBank : own; }

private:
    TSMSMessage own, byBank;
};

// The rows of each mobile number, in the order of their dates.
std::vector<std::vector<NamedValues>> ByMobile(const std::vector<NamedValues>& rows, const QString& dateColumn);
bool IsSummary(const QString& message);
// One message about all these premiums, which stand in the order of their dates: of how many policies they are, and the NetPremium of each day.
Message SummaryOf(const std::vector<NamedValues>& rows, const QString& dateColumn, const TSMSMessage& summary);

}
