#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <functional>
#include <optional>
#include <set>

// Amounts, or why there are none, and the notes beside them.

// An amount that a plan's rules give. There is none where it rests on rates that the tariff doesn't have; every place then says "n/a".
struct Figure : std::optional<Money> {
    using optional::optional;
    bool operator==(const Figure&) const = default;
    bool isTooLow = false;      // It leaves out an addition or what the bonus is worth, since no rates of these are loaded for the plan.
    bool isPension = false;     // It is one instalment of a pension that begins, not all that the policy has come to.
    bool isEstimate = false;    // It rests on a fund whose price or units were never entered.
    bool needsAge = false;      // It is missing since it goes by the holder's age, which nobody knows.
    bool LacksRates() const { return !has_value() || isTooLow; }
    bool IsNothing() const { return value_or(1) == 0; }    // What can't be worked out may be something.
};
// A sum that lacks a part is missing.
void AddUp(Figure& sum, const Figure& more);
Figure Rated(const std::function<Money()>& rule);    // What a calculation gives.
// Explains figures that lack rates, beside whatever shows some or in their place. The user reads there how to load them, a client on his paper
// doesn't.
enum class NoteFor { User, Client };
QString MissingRates(const std::set<QString>& planNumbers, NoteFor reader = NoteFor::User);
// Collects what has to be said beside the figures of some policies: that they lack rates or a birth date, or are estimates.
class FigureNotes {
public:
    void Add(const QString& planNo, const Figure& figure);
    // A line for each kind, in the user's language. Empty where the figures need none.
    QString Text(NoteFor reader = NoteFor::User) const;

private:
    std::set<QString> lacking, ageless, estimated;    // numbers of plans
};
// Explains amounts that are instalments of a pension: else a client takes one for all that his premiums have come to.
QString PensionsThatBegin(const QStringList& policyNumbers);
