/*
 * Describes a searchable list of policies: one SQL statement, with the columns, totals and buttons
 * that go with it, handed over together as a List. The statement is put together from shared
 * fragments for the first unpaid date, the next premium, the branch, the addresses and the contact
 * details. Columns pick its fields by name, and the listed rows go as a whole to
 * ledger::SetSumsInForce. The mode travels as a code that the statement makes and the table of
 * modes translates, so those two have to change together.
 */
#include "clients/Attachment.h"
#include "clients/policies/PolicyRules.h"
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "core/NextPremium.h"
#include "core/PolicyBranch.h"
#include "core/PolicyStatus.h"
#include "core/SmsRequest.h"
#include "ledger/TermsHeld.h"

using namespace entity;

namespace {
// Letters of the mode, with an E where its premiums are cleared electronically.
const Codes modes{{"Yly", "Y"},     {"Hly", "H"},     {"Qly", "Q"}, {"Mly", "M"},    {"Yly(E)", "YE"},
                  {"Hly(E)", "HE"}, {"Qly(E)", "QE"}, {"SSS", "S"}, {"ECS(M)", "E"}, {"One", "P"}};

// The address is that where the holder wants his letters; mobile and e-mail are those of his office, else of his family.
const QString policies = R"(
    select p.PolicyPropInternalNo, p.HolderInternalNo as MemberInternalNo, p.PolicyNo, m.Name, f.Name as FamilyName, m.BirthDate,
        t.Date as DOC, i.PlanNo, nullif(p.Term, 0) as Term, p.PremiumPayiTerm, p.SumAssured, p.AccidentAmount,
        )" + PayableFrom("p.LastUnPaidPremium") +
                         R"( as FUP,
        )" + nextPremium +
                         R"( as Premium,
        nullif(p.Unit, 0) as Unit, p.Nominee,
        p.Mode || case when p.ECS = 1 and p.Mode in ('Y', 'H', 'Q') then 'E' else '' end as ShownMode,
        p.Mode, p.PolicyStatus, p.NEFTFormSubmitted, p.IsAadharVerified, a.AgencyName, s.Name as SubAgencyName, b.BranchNo, u.Name as FundName,
        r.Name as ProposerName, j.Name as JointName,
        Letter.Add1, Letter.Add2, Letter.Add3, Letter.City, Letter.District, Letter.State, Letter.Zip,
        )" + MobileOfMember() +
                         " as Cellular, " + EmailOfMember() + R"( as Email,
        c.IdMark, c.Height, c.Weight, c.Chest, c.Abdomen,
        case when exists (select 1 from TransactionAttachment x where x.TransactionInternalNo = p.PolicyPropInternalNo) then 1 else 0 end
            as DocumentAttached,
        MonthsBetween(t.Date, coalesce(p.LastUnPaidPremium, AddMonths(t.Date, 12 * p.PremiumPayiTerm))) / 12 as PremiumPaid
    from PolicyProposal p
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
    )" + JoinAddresses() +
                         R"(left join Member r on r.MemberInternalNo = p.ProposerInternalNo
    left join Member j on j.MemberInternalNo = p.JointHolderInternalNo
    left join Fund u on u.FundInternalNo = p.FundInternalNo)" +
                         JoinBranch("p", "a") + R"(left join SubAgency s on s.SubAgencyInternalNo = p.SubAgencyInternalNo
    where p.PolicyNo <> '' and m.Name like :sprmName order by m.Name, p.PolicyPropInternalNo)";
}

// A policy needs a number, a holder whose name matches :sprmName, and an existing transaction,
// plan and agency, as these are inner joins; proposer, joint holder, fund and sub agency may be
// missing. A term or a number of units of 0 comes out as null. Paid years run from the
// commencement to the first unpaid premium, or to the end of the paying term where that date is
// null: from 1 April 2015 to 1 April 2020 is 60 / 12 = 5, and a paying term of 10 years gives 120
// / 12 = 10.
List PolicyRegister()
{
    // Apart from the document mark, a column's second text is the name of a field in the
    // statement, so an alias renamed there has to be renamed here. Mode reads ShownMode: Y with
    // ECS set becomes YE and shows as Yly(E), while M stays M whatever ECS holds, as the E is
    // added to Y, H and Q alone. PolicyPropInternalNo serves the document mark and the attaching
    // button because a policy shares its key with its transaction.
    return {.caption = "Policy Register",
            .sql = policies,
            .complete = [](const std::vector<Row>& listed) { ledger::SetSumsInForce(Db(), listed); },
            .columns = {DocumentAttached(DocumentsOf::Transaction, "PolicyPropInternalNo"),
                        {"Policy No", "PolicyNo", Count},
                        {"Name", "Name"},
                        {"Family Head", "FamilyName"},
                        {"Birth Date", "BirthDate"},
                        {"DOC", "DOC"},
                        {"Plan", "PlanNo", GroupCount},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayiTerm"},
                        {"Mode", "ShownMode", modes},
                        {"SA", "SumAssured", Format{"#,0"}, Sum, GroupSum},
                        {"Premium", "Premium", Format{"#,0"}, GroupSum},
                        {"FUP", "FUP"},
                        {"Agency Name", "AgencyName"},
                        {"Sub Agency", "SubAgencyName"},
                        {"Br.", "BranchNo"},
                        {"Mobile", "Cellular"},
                        {"Fund Name", "FundName"},
                        {"Units", "Unit", Format{"#,0.0000"}},
                        {"NEFT", "NEFTFormSubmitted"},
                        {"Aadhar", "IsAadharVerified"},
                        {"Status", "PolicyStatus", codes::registerStatuses},
                        {"Address1", "Add1", Hidden},
                        {"Address2", "Add2", Hidden},
                        {"Address3", "Add3", Hidden},
                        {"City", "City", Hidden},
                        {"District", "District", Hidden},
                        {"State", "State", Hidden},
                        {"Pin", "Zip", Hidden},
                        {"Id Mark", "IdMark", Hidden},
                        {"Height", "Height", Hidden},
                        {"Weight", "Weight", Hidden},
                        {"Chest", "Chest", Hidden},
                        {"Abdomen", "Abdomen", Hidden},
                        {"Email", "Email", Hidden},
                        {"Nominee", "Nominee", Hidden},
                        {"Paid Yrs", "PremiumPaid", Hidden}},
            .buttons = {AttachDocument(DocumentsOf::Transaction, "PolicyPropInternalNo"),
                        SmsButton(PolicySms, "Presentation SMS not defined. Please create SMS related to Presentation")}};
}
