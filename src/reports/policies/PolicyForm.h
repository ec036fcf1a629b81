#pragma once
#include "platform/entity/EntityModule.h"
#include "reports/common/Worth.h"

// What the forms for revival and for surrender values share: one policy, picked from the book or typed in by hand, and the letter on it.
// Their settings have the day of the calculation in the field `date`.
namespace reports {

// The box that picks one of the policies that meet a condition. Its field is `record`.
Field PolicyBox(const QString& condition = "1 = 1");
// The page with the policy's particulars. They can be typed while no policy is picked; "Refresh" makes it so.
entity::Page PolicyPage();
// The rule that shows a picked policy. It stands before the form's own rules.
entity::Rule ShowPickedPolicy();
// The fields that the figures depend on.
extern const QStringList policyInputs;
// The module of such a form. Its rules run again when the records are saved that its figures rest on.
std::unique_ptr<EntityModule> PolicyFormModule(Database& db, const Entity& form);

// The policy of such a form, on the form's date.
class FormPolicy {
public:
    explicit FormPolicy(Row settings);
    bool IsComplete() const;    // Enough is known of it to work out figures.
    void RequireComplete() const;
    QString PlanText() const;
    Money Premium() const;      // the one that is due next, on the terms of the form's date
    Money LoanTaken() const;    // that ran on the form's date
    Letter LetterTo(const QString& title, const QString& opening, Blocks body) const;

private:
    Query query;
    const bool hasTerm;    // One for life has the term 0.

public:
    const Row stored;    // None for a policy that was typed in. It has PolicyColumns, the columns of Worth and IsServiceTaxApplicable.
    Worth worth;
};

// A report of one such letter.
Report OneLetter(const Letter& letter);

}
