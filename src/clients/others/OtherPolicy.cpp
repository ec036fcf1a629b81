/*
 * Describes a policy held with another company for the entity screens: its pages, register, checks
 * and removal. The form depends on the record, as conditions on the company and on PaidPremiums
 * choose between differently labelled or read-only fields for the same column. Rules and the main
 * check come from OtherPolicyRules and CheckOtherPolicy, while Recheck here compares the deposits
 * once more. Removal goes through RemoveAsked, which joins the warning of LostWithOtherPolicy to
 * ledger::spdOtherPolicy.
 */
#include "clients/others/OtherPolicy.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "core/PolicyBranch.h"
#include "ledger/Deletes.h"
#include "ledger/Ledger.h"
#include "platform/entity/EntityModule.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/system/Tr.h"

using namespace entity;
using ledger::IsGeneralInsurance;

namespace {
bool IsPostOffice(Row p) { return p.Text("CompanyShortName") == "PST"; }

// General insurers and the post office have their own words for some fields. The schedule can't be changed under deposits.
Fields MainFields()
{
    // life depends on the insurer alone, open on the paid premiums as well. Once PaidPremiums is
    // set, PPT and Mode lose their condition, while Term and ECS, which use life, keep theirs.
    const If life{[](Row p) { return !IsGeneralInsurance(p); }}, open{[](Row p) { return !IsGeneralInsurance(p) && !p.Has("PaidPremiums"); }};
    // The conditions given with true belong to columns that appear under more than one label, such
    // as SumAssured as "Sum Assured" or "Maturity Amt.". They must exclude each other, or one
    // column would have two fields at once.
    const If post{IsPostOffice, true}, notPost{[](Row p) { return !IsPostOffice(p); }, true};
    // With the two conditions written out at "Next Reminder" these split all policies four ways:
    // general insurance or not, and premiums paid or not. So one of the four LastUnPaidPremium
    // fields applies at a time, open to typing before the first payment and read-only after it. A
    // general policy with paid premiums, for example, gets the read-only "Next Reminder".
    const If firstUnpaid{open.holds, true}, paidUpTo{[](Row p) { return !IsGeneralInsurance(p) && p.Has("PaidPremiums"); }, true};
    const Pick companies{"Company", "", "select CompanyShortName, CompanyName from Company where CompanyShortName <> 'LIC' order by OrderNo"};
    const Unlisted addCompany{
        [](Row, const QString& typed) { return '"' + typed + "\" is not in the list. Please add new companies under File > Company"; }};
    // Names such as InsuranceTransaction.Date reach the transaction that goes with the policy, not
    // the policy's own row. The commencement date starts as a null date, so no preset day can slip
    // through unnoticed.
    return {{"Company :", "CompanyShortName", companies, addCompany},
            {"Policy No :", "PolicyNo"},
            {"Live Assured :", "HolderInternalNo", Person("The Recored of "), Link},
            {"Comm. Date :", "InsuranceTransaction.Date", Start{QDate()}, Required},
            {"Proposer :", "ProposerInternalNo", Person("The Proposer Recored of "), Link},
            {"Joint Live :", "JointHolderInternalNo", Person("The Recored of "), Link},
            {"", ""},
            {"Plan No/Name:", "PlanName", Recalls},
            {"Sum Assured :", "SumAssured", Format{"#,0"}, notPost},
            {"Maturity Amt. :", "SumAssured", Format{"#,0"}, post},
            {"Term :", "Term", life},
            {"PPT :", "PremiumPayiTerm", open},
            {"Mode :", "Mode", codes::modes, open},
            {"FUP :", "LastUnPaidPremium", firstUnpaid},
            {"FUP :", "LastUnPaidPremium", ReadOnly, paidUpTo},
            {"Next Reminder :", "LastUnPaidPremium", If{[](Row p) { return IsGeneralInsurance(p) && !p.Has("PaidPremiums"); }, true}},
            {"Next Reminder :", "LastUnPaidPremium", ReadOnly, If{[](Row p) { return IsGeneralInsurance(p) && p.Has("PaidPremiums"); }, true}},
            {"Premium :", "Premium", notPost},
            {"Deposit Amt. :", "Premium", post},
            {"ECS", "ECS", life}};
}

Fields AgencyFields()
{
    // The function at the end runs on an agency that is created from this field and gives it the
    // company of the policy, in place of the one that newRow in Agency.cpp presets. The query has
    // no condition on the name, so the row Others, which the agency register leaves out, can be
    // chosen here.
    const Pick agencies{
        "Agency", "The Recored of ", "select AgencyInternalNo, AgencyName from Agency order by AgencyName", {}, [](Row p, EntityModule& created) {
            created.Set().Current()["CompanyShortName"] = p.Value("CompanyShortName");
        }};
    // OpenMemberNamed is told the column to read the name from, so its argument has to match the
    // field that it stands beside.
    return {{"Agency Name :", "AgencyInternalNo", agencies, Link},
            {"Agency Code :", "AgencyCode", If{[](Row p) { return p.Bit("IsOutsideAgent"); }}},
            {"Branch No :", "BranchInternalNo", Pick{"Branch", "The Recored of "}},
            {"Sub Agency :", "SubAgencyInternalNo"},
            {"", ""},
            {"Nominee :", "Nominee", Recalls, Words, clientNames, Link, OpenMemberNamed("Nominee")},
            {"Age :", "AgeOfNominee"},
            {"Relation :", "RelationWithNominee", Recalls, Translated, nomineeRelations},
            {"Appointee :", "Appointee", Recalls, Words, clientNames, Link, OpenMemberNamed("Appointee"), If{NeedsAppointee}},
            {"Tax Benefit To :", "TaxBenefitTo", Link, OpenMemberNamed("TaxBenefitTo")}};
}

List OtherPolicyRegister()
{
    // A policy shares its key with its transaction, hence the join of TransactionInternalNo to
    // OtherPolicyInternalNo. The inner joins written here drop a policy that lacks its
    // transaction, holder, agency or company, while the left join keeps one without a sub-agency.
    // The aliases f, b and Letter are not defined in this text and come from the joins that
    // JoinAddresses and JoinBranch put in, so a change there must keep these names.
    return {.sql = R"(
                select p.OtherPolicyInternalNo, p.PolicyNo, m.MemberInternalNo, m.Name, m.BirthDate, f.Name as FamilyName, t.Date as DOC, p.PlanName,
                    p.Term, p.PremiumPayiTerm, p.Mode, p.SumAssured, p.Premium, p.LastUnPaidPremium as FUP, a.AgencyName, s.Name as SubAgencyName,
                    b.BranchNo, y.CompanyName, Letter.Add1, Letter.Add2, Letter.Add3, Letter.City, Letter.District, Letter.State,
                    Letter.Zip, )" +
                   MobileOfMember() + R"( as Cellular
                from OtherPolicy p
                join InsuranceTransaction t on t.TransactionInternalNo = p.OtherPolicyInternalNo
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
                join Company y on y.CompanyShortName = p.CompanyShortName
                )" +
                   JoinAddresses() + JoinBranch("p", "a") + R"(left join SubAgency s on s.SubAgencyInternalNo = p.SubAgencyInternalNo
                where m.Name like :sprmName order by m.Name, p.OtherPolicyInternalNo)",
            .columns = {{"Policy No", "PolicyNo"},
                        {"Name", "Name"},
                        {"Company Name", "CompanyName"},
                        {"Family Head", "FamilyName"},
                        {"Birth Date", "BirthDate"},
                        {"DOC", "DOC"},
                        {"Plan", "PlanName"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayiTerm"},
                        {"Mode", "Mode", codes::modes},
                        {"SA", "SumAssured", Format{"#,0"}},
                        {"Premium", "Premium"},
                        {"FUP", "FUP"},
                        {"Agency Name", "AgencyName"},
                        {"Sub Agency", "SubAgencyName"},
                        {"Br.", "BranchNo"},
                        {"Mobile", "Cellular"},
                        {"Address1", "Add1", Hidden},
                        {"Address2", "Add2", Hidden},
                        {"Address3", "Add3", Hidden},
                        {"City", "City", Hidden},
                        {"District", "District", Hidden},
                        {"State", "State", Hidden},
                        {"Pin", "Zip", Hidden}}};
}

// The dues on the screen were written for the deposits of that moment.
void Recheck(Row p)
{
    // The deposits count only when the premium or the due lines are to be written; for other
    // changes the query doesn't even run. If the screen was filled with 4 paid installments and
    // the table now adds up to 5, the save is refused. Without deposits the SQL sum is null, and
    // Int has to give the same number for it as for a PaidPremiums that is not set.
    Refuse((p.Changed("Premium") || p.Lines("OtherPolicyPremium").IsChanged()) &&
               Db().Int("select sum(NoOfInstallment) from OtherPremiumDeposit where OtherPolicyInternalNo = :policy",
                        {{"policy", p.Value("OtherPolicyInternalNo")}}) != p.Int("PaidPremiums"),
           "The deposits of this policy have changed meanwhile. Please open it again.");
}
}

// Its deposits go with it.
static QString LostWithOtherPolicy(Database& db, const QVariant& key)
{
    // Without deposits nothing else would be lost, so there is no text to ask with.
    if (!db.Int("select count(*) from OtherPremiumDeposit where OtherPolicyInternalNo = :key", {{"key", key}})) return {};
    // A policy whose number is null is named by its plan instead.
    const QString number =
        db.Value("select coalesce(PolicyNo, PlanName) from OtherPolicy where OtherPolicyInternalNo = :key", {{"key", key}}).toString();
    return Tr("Premium Deposit") + ", Details exists for Policy No : " + number +
           "\nContinuing deletion will delete all the related records also.\nDo you want to Continue deletion ?";
}

Entity OtherPolicy()
{
    // The extra fields stand beside the table's own columns. The pages depend on two of them,
    // PaidPremiums in MainFields and IsOutsideAgent in AgencyFields, so these have to be filled
    // before the conditions can choose the right fields. In the due lines both extra dates are
    // read-only, which leaves only the premium to be typed.
    return {.name = "OtherPolicy",
            .caption = "Other Policy",
            .tables = {{.name = "OtherPolicy",
                        .extra = {{"IsOutsideAgent", Type::Bit},
                                  {"IsNomineeClient", Type::Bit},
                                  {"FormerNominee", Type::Text},
                                  {"PaidPremiums", Type::Int},
                                  {"IsGeneral", Type::Bit}}},
                       {.name = "OtherPolicyPremium", .extra = {{"DepositDate", Type::Date}, {"PaidDueDate", Type::Date}}}},
            .document = "OTP",
            .same = {"PolicyNo", "CompanyShortName"},
            .check = CheckOtherPolicy,
            .recheck = Recheck,
            .rules = OtherPolicyRules(),
            .remove = RemoveAsked(LostWithOtherPolicy, ledger::spdOtherPolicy),
            .pages = {{"Main", MainFields()},
                      {"Agency & Nominee", AgencyFields()},
                      {"Premium / Remark",
                       {{"Remark :", "InsuranceTransaction.Remark", Memo},
                        {"", "OtherPolicyPremium", Ticks,
                         Fields{{"Due Date", "PaidDueDate", ReadOnly}, {"Premium", "Premium"}, {"Deposit Date", "DepositDate", ReadOnly}}}}}},
            .list = OtherPolicyRegister()};
}
