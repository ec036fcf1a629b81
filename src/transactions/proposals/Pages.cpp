/*
 * Describes the pages on which a proposal is entered, as data rather than as drawing code. A field
 * joins a caption to a column or a set of lines, followed by options such as pick lists, formats
 * and conditions. The conditions take the current row, so what is asked follows the answers given
 * so far. Several lists and flags used here, such as Questions, PreviousPolicies and IsMinor, are
 * filled by the rules in HistoryRules, and the names must agree with those. Pages puts the pages
 * in their order.
 */
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using namespace entity;

namespace proposal {
namespace {
// The caption comes first and the value that is kept second.
const Codes yesNo{{"Yes", true}, {"No", false}};
If Holds(const char* column)
{
    // The name is held as a bare pointer, so it must outlive the page. The callers pass literals.
    // It is looked up in the row the condition is given: IsPregnant in the female details, IsMinor
    // in the proposal itself.
    return {[column](Row row) { return row.Has(column); }};
}

// The members in use, and whoever earlier proposals have named in this column.
Names MembersAnd(const QString& column, const QString& members = "InUse = 1")
{
    // Both texts go into the SQL as they stand, so they must be written in code and never come
    // from input. A caller's own condition replaces "InUse = 1" unless it repeats it. The union
    // shows a name once even if it is both a member and in an earlier proposal, and the test
    // against '' drops nulls as well.
    return {"select Name from Member where " + members + " union select " + column + " from Proposal where " + column + " <> '' order by 1"};
}

Page ProposalPage()
{
    // One condition for the appointee, his age and his relation, so the three come and go
    // together.
    const If minor{HasMinorNominee};
    // The fixed objectives are there even before the first proposal. Others join the list once a
    // proposal has used them.
    const Names objectives{"select InsuranceObjective from Proposal where InsuranceObjective <> '' union select 'Risk Cover' union select 'Saving' "
                           "union select 'Old Age Saving' union select 'Children Marriage' union select 'Children Education' order by 1"};
    const Names numbers{
        "select ProposalInternalNo, ProposalNo, Name from Proposal join Member on MemberInternalNo = HolderInternalNo order by ProposalNo"};
    // The relation decides which people are asked for. With "S" the live assured is not asked for
    // beside the proposer, and with "J" the joint holder is asked for as well. The nominee's age
    // is asked for when a nominee is named and IsNomineeAgeKnown is not set. The appointee's
    // fields depend on the nominee being a minor, not on the life assured.
    return {
        "Proposal",
        {{"Proposal Date :", document::date},
         {"Proposal No :", "ProposalNo", OwnName, numbers},
         {"Agent Name :", "AgencyInternalNo", Pick{"Agency"}, Link},
         {"Proposal For :", "RelationWithHolder", codes::relations},
         {"", "",
          Fields{{"Proposer :", "ProposerInternalNo", Person("The Proposer Recored of ", true), Link, OpenParty("ProposerInternalNo")},
                 {"Income :", "ProposerAnnualIncome", ReadOnly, Format{"#,0"}},
                 {"Employer Kind :", "ProposerEmploymentType", codes::occupations},
                 {"Nature of Duty :", "ProposerNatureOfDuty", Recalls},
                 {"Live Assured :", "HolderInternalNo", Person("The Recored of ", true), Link, OpenParty("HolderInternalNo"),
                  If{[](Row p) { return p.Text("RelationWithHolder") != "S"; }}},
                 {"Joint Holder :", "JointHolderInternalNo", Person("The Recored of ", true), Link,
                  If{[](Row p) { return p.Text("RelationWithHolder").toUpper() == "J"; }}},
                 {"Father Name :", "FatherName", Recalls, Words, MembersAnd("FatherName", "Sex = 'M'"), Link, OpenMemberNamed("FatherName")},
                 {"Age Proof :", "AgeProof", codes::ageProofs}}},
         {"Nominee :", "Nominee", Recalls, Words, MembersAnd("Nominee"), Link, OpenMemberNamed("Nominee"), OfferNewMember("Nominee", "NomineeAge")},
         {"Age :", "NomineeAge", If{[](Row p) { return p.Has("Nominee") && !p.Bit("IsNomineeAgeKnown"); }}},
         {"Relation :", "NomineeRelationWithHolder", Recalls, Translated, Words, Wide},
         {"Appointee :", "Appointee", Recalls, Words, MembersAnd("Appointee"), Link, OpenMemberNamed("Appointee"),
          OfferNewMember("Appointee", "ApointeeAge"), minor},
         {"Age :", "ApointeeAge", minor},
         {"Relation :", "AppointeeRelationWithNominee", Recalls, Translated, Words, Wide, minor},
         {"", "", Fields{{"Back Dating :", "BackDating"}, {"Objective :", "InsuranceObjective", Recalls, objectives}}}}};
}

Page PremiumPage()
{
    // A field is asked for while it is not settled. Term, paying term and mode each test their own
    // name, so one may be settled while the others are still open.
    const auto choice = [](const char* field) { return If{[field](Row p) { return !p.IsSettled(field); }}; };
    // The return type is spelled out because a lambda would otherwise return a copy of the plan's
    // row.
    const auto plan = [](Row p) -> const plans::tariff::InsurancePlan& { return plans::PlanRow(p.Int("PlanInternalNo")); };
    // Exact opposites. SumAssured stands twice on the page below under different captions, and
    // these two make sure that just one of them applies. A change to one must be made to the
    // other.
    const If pension{IsPension, true}, other{[](Row p) { return !IsPension(p); }, true};
    // The suggested figures are read only and stand beside the fields that the user fills, so a
    // suggestion can differ from what is entered. The riders are read only as well and are changed
    // through EditRiders.
    return {"Premium",
            {{"Plan No :", "PlanInternalNo", Wide, Then{AskPlanOptions}},
             {"Term :", "Term", choice("Term")},
             {"PP Term :", "PremiumPayingTerm", choice("PremiumPayingTerm")},
             {"Mode :", "Mode", choice("Mode")},
             {"Annuity Option :", "AnnuityOptionInternalNo", pension},
             {"Ann. Mode :", "AnnuityMode", pension},
             {"Sum Assured :", "SumAssured", Format{"#,0"}, other},
             {"SA / NCO :", "SumAssured", Format{"#,0"}, pension},
             {"Accident Amt :", "AccidentAmount", Format{"#,0"}},
             {"Suggested SA/NCO :", "SuggestedSumAssured", ReadOnly, pension},
             {"Riders :", "OptionDetail", ReadOnly, Press{EditRiders}, Wide},
             {"Premium :", "Premium"},
             {"Suggested Premium :", "SuggestedPremium", ReadOnly, Link, Press{ShowPremiumWorking}},
             {"Annuity :", "Annuity", pension},
             {"Suggested Annuity :", "SuggestedAnnuity", ReadOnly, Link, Press{ShowAnnuityWorking}, pension},
             {"Cash Option", "CashOption", If{[plan](Row p) { return plan(p).CashOption; }}},
             {"", "",
              Fields{{"Amount :", "AmountDeposited"},
                     {"Deposit Date :", "DepositDate"},
                     {"Cheque No :", "ChequeNo"},
                     {"Bank Name :", "BankName", Recalls},
                     {"B O C No. :", "BOCNo"}}}}};
}

Page PersonalHistoryPage()
{
    // Plan and term of an own policy are filled in from that policy by FollowOtherNumber, so they
    // are asked for on lines that are not marked as own.
    const If typed{[](Row other) { return !other.Bit("IsOwnPolicy"); }};
    // These columns are the ones FollowOtherNumber and OfferOtherTerms read and fill. A column
    // renamed here must be renamed there too.
    const Fields pending{{"Type", "PolicyProposal", codes::earlierApplications},
                         {"Number", "No"},
                         {"Branch No", "BranchInternalNo", Pick{"Branch"}},
                         {"Year", "Year"},
                         {"Sum Assured", "SumAssured", Format{"#,0"}},
                         {"Plan No", "PlanInternalNo",
                          Pick{"InsurancePlan", "", "select PlanInternalNo, PlanNo, PlanName from InsurancePlan order by OrderNo"}, typed},
                         {"Term", "Term", typed}};
    // A copy, since the pending list is still needed without the extra column.
    Fields decided = pending;
    // Goes in second, right after the type. The rest keeps its order, so both tables read alike.
    decided.insert(decided.begin() + 1, {"Type Of Application", "TypeOfApplication", codes::applicationOutcomes});
    return {"Personal History",
            {{"Is your life now being proposed for another assurance too, or is any other proposal, or an application for revival of a policy on "
              "your life, under consideration of this or any other office of the Corporation ? If so, which is the office and give details :",
              "PendingApplications", pending},
             {"Has a proposal on Life Assured or an application for revival of a policy on Life Assured ever been withdrawn, Deferred, Dropped, "
              "Declined, Accepted with extra premium or lien or Accepted on terms otherwise than those proposed ?.",
              "DecidedApplications", decided}}};
}

Page MedicalPage()
{
    // ListQuestions supplies the question rows, and SetPersonalHistory turns ticks and remarks
    // into stored answers. The two hidden columns must stay: the number finds the answer that
    // belongs to a question, and Compulsory keeps its tick from being taken away.
    return {"Medical",
            {{"Height :", "Height"},
             {"Weight :", "Weight"},
             {"Chest :", "Chest"},
             {"Abdomen :", "Abdomen"},
             {"Teeth :", "Teeth"},
             {"Denture :", "Denture"},
             {"Left Eye No:", "SpectacleNoL"},
             {"Right Eye No:", "SpectacleNoR"},
             {"Blood Group :", "BloodGroup"},
             {"B. P. :", "BP"},
             {"ID Mark :", "IdMark", Wide},
             {"", "Questions", Ticks,
              Fields{{"", "Selected", entity::Start{false}},
                     {"Question", "Description", Translated, ReadOnly, entity::Start{QString("")}},
                     {"Remark", "Remark"},
                     {"", "PersonalHistoryInternalNo", Hidden},
                     {"", "Compulsory", Hidden}}}}};
}

Page FamilyHistoryPage()
{
    // The family table is read only because ListHolder builds it from the holder's family records,
    // with ages as on the proposal's date. Anything typed here would be lost when it is built
    // again. The documents below it are entered by hand.
    return {"Family History",
            {{"", "HolderFamilyHistory", ReadOnly,
              Fields{{"Relationship", "Relationship", Translated},
                     {"Age", "Age"},
                     {"Stage Of Health", "HealthStage"},
                     {"Death Yr", "DeathYear"},
                     {"Death Age", "DeathAge"},
                     {"Illness Duration", "IllnessDuration"},
                     {"Cause of Death", "DeathCause"}}},
             {"Documents Required :", "DocumentStatus",
              Fields{{"Document Name", "DocumentInternalNo", Translated,
                      Pick{"Document", "", "select DocumentInternalNo, Name from Document order by Name"}},
                     {"With Me", "WithMe"},
                     {"With Client", "WithClient"},
                     {"With LIC", "WithLic"},
                     {"Complete", "Complete"}}}}};
}

Field PolicyList(const QString& caption, const QString& set)
{
    // Serves the holder's and the husband's policies alike. Fill copies values by column name out
    // of the select in PoliciesBefore, so a column added here must be in that select too.
    return {caption, set, ReadOnly,
            Fields{{"Policy No", "PolicyNo"},
                   {"Date", "Date"},
                   {"Plan No", "PlanNo"},
                   {"Term", "Term"},
                   {"Mode", "Mode", codes::modes},
                   {"Sum Assured", "SumAssured", Format{"#,0"}}}};
}

Page EmployerPage()
{
    // Compared in capitals, so "emg" counts as well. It governs the service number, wing, rank and
    // the two medical dates, which are asked for with this kind of employer.
    const If government{[](Row p) { return p.Text("HolderEmploymentType").toUpper() == "EMG"; }};
    // The last part acts on a record that is created from this list, and has its entry begin at
    // PACode.
    const Pick paCodes{"CompanyPACode",
                       "The PA Code Recored of ",
                       "select CompanyPACodeInternalNo, PACode, CompanyName from CompanyPACode order by PACode",
                       {},
                       [](Row, EntityModule& created) { created.beginAt = "PACode"; }};
    // The previous policies at the end are those where the life assured is holder or joint holder,
    // dated before this proposal.
    return {"Employer",
            {{"Employer Kind :", "HolderEmploymentType", codes::occupations},
             {"P. A. Code :", "CompanyPACodeInternalNo", paCodes},
             {"Employer Name :", "NameOfEmployer", Recalls},
             {"Department :", "Department"},
             {"Designation :", "Designation", Recalls},
             {"Nature of Duty :", "NatureOfDuty", Recalls},
             {"Service Yrs :", "ServiceLength"},
             {"Annual Income :", "AnnualIncome", Format{"#,0"}},
             {"Employee Code :", "EmployeeCode"},
             {"Paysheet Code :", "PaysheetCode"},
             {"S R No. :", "SRNo", government},
             {"Wing :", "Wing", Recalls, government},
             {"Rank :", "Rank", Recalls, government},
             {"Last Med Report Date :", "LastMedical", government},
             {"If ever below A1 Category specify Date :", "BelowA1Date", government},
             PolicyList("Previous Policy Details :", "PreviousPolicies")}};
}

Page FemalePage()
{
    // The condition names its table as m and has to repeat InUse itself. The husband picked here
    // is also the one whose policies ListHusband looks up.
    const Pick men{"Member", "The Member Recored of ", PeopleWho("m.InUse = 1 and m.Sex = 'M'")};
    // The prefix ProposalFemale leads to the separate row of female details, while HusbandPolicies
    // belongs to the proposal. The weeks are asked for while IsPregnant is set, and
    // FollowPregnancy sets them to 0 when it is not. The condition at the end is for the page as a
    // whole and tests the sex of the life assured, not of the proposer.
    return {"Female",
            {{"Last Delivery Date :", "ProposalFemale.LastDelivery"},
             {"Last Menstruation Date :", "ProposalFemale.LastMenstruation"},
             {"Pregnant :", "ProposalFemale.IsPregnant", yesNo},
             {"No Of Weeks :", "ProposalFemale.WeekPregnant", Holds("IsPregnant")},
             {"Observer Purdah", "ProposalFemale.ObservePurdah"},
             {"Menstrual periods always regular and painless", "ProposalFemale.RegularMenstruation"},
             {"Suffered or Suffering from any disease of breast, ovaries or uterus ? Give Details :", "", Wide},
             {"", "ProposalFemale.FemaleDiseaseRemark", Wide},
             {"Eduction :", "ProposalFemale.Education", Recalls},
             {"", ""},
             {"Husband Name :", "ProposalFemale.HusbandInternalNo", men, Link},
             {"Annual Income :", "ProposalFemale.HusbandAnnualIncome", Format{"#,0"}},
             {"Employer Kind :", "ProposalFemale.HusbandEmploymentType", codes::occupations},
             {"Nature of Duty :", "ProposalFemale.HusbandNatureOfDuty", Recalls},
             PolicyList("Details of Husband Insurance :", "HusbandPolicies")},
            If{[](Row p) { return p.Text("HolderSex") == "F"; }}};
}

Page MinorPage()
{
    // Caption and kept value are the same word.
    const Codes relatives{{"Father", "Father"}, {"Mother", "Mother"}, {"Brother", "Brother"}, {"Sister", "Sister"}};
    // The page depends on IsMinor, which FindMinor works out from the back date if there is one,
    // so entering a back date can bring this page up. The relatives' policies typed here count as
    // history of the life assured: FollowHolder asks before removing them when the holder changes.
    return {
        "Minor",
        {{"Do you agree to the condition that the policy if issued on the basis of this proposal will automatically vest in the life to be "
          "assured on the deferred date.",
          "ProposalMinor.AutomaticVesting", Wide},
         {"Student :", "ProposalMinor.Student", yesNo},
         {"Standard :", "ProposalMinor.Standard", Holds("Student")},
         {"Give Below the particulars of all the assurance in full force on the lives of parents, brothers and sisters", "ProposalMinorRelationship",
          Fields{{"Relationship", "Relationship", relatives}, {"Policy No", "PolicyNo"}, {"Sum Assured", "SumAssured", Format{"#,0"}}}}},
        Holds("IsMinor")};
}
}

std::vector<Page> Pages()
{
    // The female and minor pages are in the list for every proposal and carry their own
    // conditions, so nothing has to be chosen here. The order is that of the list, with the remark
    // page shared from document at the end.
    return {ProposalPage(), PremiumPage(), PersonalHistoryPage(), MedicalPage(),         FamilyHistoryPage(),
            EmployerPage(), FemalePage(),  MinorPage(),           document::RemarkPage()};
}

}
