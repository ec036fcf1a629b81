/*
 * Builds the entry form, the register and the entity description with which changes to a policy's
 * terms or nominee are recorded. Conversion() joins these to the handlers of the conversion
 * namespace, which do the calculating and checking. When a policy is chosen, the rules fill extra
 * columns such as the ages and MayChangePlan, and conditions on the fields read them back from the
 * row. Form, register and rules meet through column names given as strings, so a column renamed in
 * one place must be renamed in the others.
 */
#include "clients/people/Lives.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "platform/entity/Screens.h"
#include "transactions/PolicyDocument.h"
#include "transactions/claims/Claims.h"
#include "transactions/claims/ConversionRules.h"

using namespace entity;
using namespace document;

namespace {
// The policy as it stands is on the left, what changes on the right.
Fields MainFields()
{
    // Joint-life plans are left out of this choice. The field that uses it depends on
    // MayChangePlan, which FollowPolicy takes from the variant trait of the policy's present plan.
    // Choosing a policy without that trait also empties the plan.
    const Pick plans{"InsurancePlan", "", "select PlanInternalNo, PlanNo, PlanName from InsurancePlan where JointLife = 0 order by OrderNo"};
    // FollowPolicy stores null, not 0, where a policy has no joint holder. The joint holder and
    // the age beside it share this condition, so the two go together.
    const If joint{[](Row c) { return c.Has("JointHolderInternalNo"); }, true};
    Field jointHolder = Holder("Joint Holder :", "JointHolderInternalNo");
    jointHolder.only = joint;
    // After the first blank entry, read-only values of the policy alternate with the fields that
    // may change them, so a field added alone would break the pairs. FUP also serves as a check:
    // for a new conversion of terms, Recheck compares it with the policy's next premium and
    // refuses to go on if they differ.
    return {{"Policy No :", policyKey, Policies(), Link},
            {"Applicable From :", date},
            Holder(),
            {"Age :", "HolderAge", ReadOnly},
            jointHolder,
            {"Age :", "JointHolderAge", ReadOnly, joint},
            {"", ""},
            {"P/T/PPT :", "PTPPT", ReadOnly},
            {"Plan No :", "PlanInternalNo", plans, If{[](Row c) { return c.Bit("MayChangePlan"); }}},
            {"Comm. Date :", "DOC", ReadOnly},
            {"Term :", "Term"},
            {"Status :", "Status", codes::statuses, ReadOnly},
            {"PP Term :", "PremiumPayingTerm"},
            {"Sum Assured:", "PolicySum", ReadOnly},
            {"S.A. :", "SumAssured", Format{"#,0"}},
            {"F U P :", "FUP", ReadOnly},
            {"Accident  Amt :", "AccidentAmount", Format{"#,0"}},
            {"Mode :", "PolicyMode", ReadOnly},
            {"Mode :", "Mode"},
            {"Premium :", "PolicyPremium", ReadOnly},
            {"Premium :", "Premium"},
            {"", ""},
            {"Nominee :", "PolicyNominee", ReadOnly, Link, OpenMemberNamed("PolicyNominee")},
            {"Nominee :", "Nominee", Recalls, Words, clientNames, Link, OpenMemberNamed("Nominee")},
            {"Age :", "PolicyAgeOfNominee", ReadOnly},
            {"Age :", "AgeOfNominee"},
            {"Relation :", "PolicyRelationWithNominee", Translated, ReadOnly},
            {"Relation :", "RelationWithNominee", Recalls, Translated, nomineeRelations},
            {"Appointee :", "PolicyAppointee", ReadOnly, Link, OpenMemberNamed("PolicyAppointee")},
            {"Appointee :", "Appointee", Recalls, Words, clientNames, Link, OpenMemberNamed("Appointee"), If{NeedsAppointee}}};
}

List ConversionRegister()
{
    // The plan is joined with a left join because a conversion that keeps the plan stores none,
    // and an inner join would drop it from the register. An empty term, sum or premium likewise
    // means that the conversion didn't name one.
    return {.caption = "Conversion Register",
            .sql = R"(
                select c.*, p.PolicyNo, m.MemberInternalNo, m.Name, i.PlanNo
                from Conversion c
                join PolicyProposal p on p.PolicyPropInternalNo = c.PolicyPropInternalNo
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                left join InsurancePlan i on i.PlanInternalNo = c.PlanInternalNo
                where m.Name like :sprmName order by m.Name, p.PolicyNo, c.ApplicableFrom)",
            .columns = {{"Policy No", "PolicyNo"},
                        {"Date", "ApplicableFrom"},
                        {"Name", "Name"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayingTerm"},
                        {"Mode", "Mode", codes::modes},
                        {"SA", "SumAssured", Format{"#,0"}},
                        {"Accident Amount", "AccidentAmount", Format{"#,0"}},
                        {"Premium", "Premium"},
                        {"Nominee", "Nominee"},
                        {"Relation", "RelationWithNominee", Translated},
                        {"Age", "AgeOfNominee"},
                        {"Appointee", "Appointee"},
                        {"Term Rider", "TermRider", Hidden},
                        {"Term Rider Amount", "TermRiderAmount", Hidden},
                        {"Premium Waiver", "PremiumWaiver", Hidden},
                        {"Cash Option", "CashOption", Hidden}}};
}
}

Entity Conversion()
{
    // ProposedDate remembers the last date that the rules offered. While the entered date still
    // equals it, a change of terms may move both; once the user types another, FollowChange leaves
    // that alone. The module calls Conversion() inside a lambda, since a direct call here would
    // recurse without end. FollowPeople then rewrites Lives in a new conversion, which is what the
    // rules for ages, terms and premium also listen to.
    return {.name = "Conversion",
            .tables = {{.name = "Conversion",
                        .extra = WithPolicySummary({{"ProposedDate", Type::Date},
                                                    {"Lives", Type::Text},
                                                    {"JointHolderInternalNo", Type::Int},
                                                    {"HolderAge", Type::Int},
                                                    {"JointHolderAge", Type::Int},
                                                    {"MayChangePlan", Type::Bit},
                                                    {"PolicyNominee", Type::Text},
                                                    {"PolicyAgeOfNominee", Type::Int},
                                                    {"PolicyRelationWithNominee", Type::Text},
                                                    {"PolicyAppointee", Type::Text},
                                                    {"IsNomineeClient", Type::Bit},
                                                    {"FormerNominee", Type::Text}})}},
            .document = "CON",
            .same = {policyKey, date},
            .sameIsFixed = true,
            .check = conversion::Check,
            .recheck = conversion::Recheck,
            .rules = conversion::Rules(),
            .remove = conversion::Delete,
            .pages = {{"Main", MainFields()}, RemarkPage()},
            .list = ConversionRegister(),
            .module = [](Database& db) { return ListeningModule(db, Conversion(), conversion::FollowPeople); }};
}
