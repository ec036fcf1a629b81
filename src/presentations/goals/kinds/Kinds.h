#pragma once
#include "presentations/goals/Goal.h"

// The classes of the goals, each made from its row, and the fields that their dialogs share.
namespace goals {

using MakeGoal = std::unique_ptr<Goal>(GoalRow);
MakeGoal Retirement814, Retirement815, FourTimesReturn, SixTimesReturn, AkshayDhan, RegularIncomeAfter13Years, FreeInsurance, JeevanUmang, ChildCare,
    MarriageFund, JeevanSaakar, Schooling, RegularIncome836, Crorepati, LimitedUmang, Bandhan;

// The dialog puts the age beside each of these two.
Field HolderField(const QString& caption = "Life Assured :");
Field SecondField(const QString& caption);
Field TaxSlabField(const QString& caption = "Income Tax Slab :");
// An amount or a budget, which tells at once why it can't be worked out.
Field AmountField(const QString& caption = "Amount Required (Yly):");
Field BudgetField(const QString& caption = "Premium Budget :");
Field AccidentField(const QString& caption = "Provide Accident Benefit");
Field ReturnField(const QString& caption = "Expected Return (Yly) :");
Field PremiumField(const QString& caption = "Premium (Yly) :");
// The whole dialog of a goal that asks for nothing but an amount or a budget.
Fields PlainInputs(const GoalRow& row, const QString& amountCaption = "Amount Required (Yly):");

QString MilestoneAge(size_t index);    // The columns of the milestones.
QString MilestoneAmount(size_t index);

}
