#pragma once
#include "platform/entity/Entity.h"
#include <map>

// What follows from a choice is filled in: the proposer from the life assured, the pin from the city. When the choice changes it is filled in
// anew, or emptied where nothing follows from the new one. What the user has typed stays.
//
//     FilledIn("ProposerInternalNo", {"HolderInternalNo"}, [](Row p) { return IsAdult(p) ? p.Value("HolderInternalNo") : QVariant(); })
//
// A stored value counts as typed, unless it is what the stored choice fills in: therefore the rules fill in while a record is being shown, too.
namespace entity {

// The rule for one column.
Rule FilledIn(const QString& column, const QStringList& choices, std::function<QVariant(Row)> value);
// The same for a rule that finds several values at once.
void FillIn(Row row, const QString& column, const QVariant& value);
// The same for an amount or a number of years of which less may be wanted. What the user has typed holds as far as `most` allows, and again when
// more is allowed.
void FillInUpTo(Row row, const QString& column, Money usual, Money most);
// Where another field rules out what the user has typed, the usual value takes its place. What he typed comes back once it `canBe` again.
void FillInWhile(Row row, const QString& column, bool canBe, const QVariant& usual);
// Puts what follows from another field in the place of what the user has typed. That stays known as typed (`TypedValue`), so that the rule can let
// it come back: the other field may have been a slip.
void SetOver(Row row, const QString& column, const QVariant& value);
// The user has typed the value himself.
bool IsTyped(Row row, const QString& column);

// What the user has typed into a record; null where the value was filled in. The module notes every change here.
class TypedValues {
public:
    void Note(UndoLog& undo, Row row, const QString& column, const QVariant& typed);
    // `value` is what stands there.
    QVariant Of(Row row, const QString& column, const QVariant& value) const
    {
        const auto known = cells.find({row.Id(), column.toLower()});
        return known != cells.end() ? known->second : row.IsNew() ? QVariant() : value;
    }

private:
    std::map<std::pair<const void*, QString>, QVariant> cells;
};

}
