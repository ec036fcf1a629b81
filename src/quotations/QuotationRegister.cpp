/*
 * Lists the quotations of clients whose name matches the search, one row for each plan line, and
 * offers buttons that send an SMS or open a report on the chosen rows. Joint holder and proposer
 * are left-joined, so a quotation without them still appears, whereas one without lines doesn't.
 * The buttons read their keys from the rows by column name, so an alias or key column changed in
 * the query has to be changed there too.
 */
#include "core/MemberAddresses.h"
#include "core/SmsRequest.h"
#include "quotations/Parties.h"
#include "quotations/Quotation.h"

using namespace entity;

namespace {
// One row for each line.
const QString quotations = R"(
    select q.QuotationInternalNo, d.QuotationDetailInternalNo, q.QuotationNo, m.MemberInternalNo, m.Name as HolderName,
        j.Name as JointHolderName, r.Name as ProposerName, q.HolderIncomeTaxSlab, q.IncomeTaxRebate, d.CommencementDate, d.PlanInternalNo,
        i.PlanNo, nullif(d.Term, 0) as Term, d.PremiumPayiTerm, d.SumAssured, d.Premium, d.AccidentAmount, d.CashOption, d.BonusIncreaseRate,
        d.Bonus, d.Premium2, d.MaturityAmount, d.HandicapChildAge, )" +
                           ModeAndPhones() + R"(
    from Quotation q
    join QuotationDetail d on d.QuotationInternalNo = q.QuotationInternalNo
    join InsurancePlan i on i.PlanInternalNo = d.PlanInternalNo
    join Member m on m.MemberInternalNo = q.HolderInternalNo
    left join Member j on j.MemberInternalNo = q.JointHolderInternalNo
    left join Member r on r.MemberInternalNo = q.ProposerInternalNo )" +
                           JoinAddresses() + R"(
    where m.Name like :sprmName order by q.QuotationNo, d.CommencementDate, d.QuotationDetailInternalNo)";

// SmsButton and SendPromotion both pass this text on, together with the kind PresentationSms.
const QString noTemplate = "Presentation SMS not defined. Please create SMS related to Presentation";

void SendPromotion(const ChosenRows& chosen, Screens& screens)
{
    // The request travels inside a QVariant, so the receiving screen has to unpack it as an
    // SmsRequest.
    screens.Hand("Send Promotional SMS", QVariant::fromValue(SmsRequest{chosen, PresentationSms, noTemplate}));
}

// The key sets the scope of the report. A quotation of three plans has three rows here:
// QuotationInternalNo gives the same value on each of them, QuotationDetailInternalNo a different
// one.
Button ReportOn(const QString& report, const char* key)
{
    // The copy in [=] is needed because a press comes after this function has returned. Of `key`
    // only the pointer is copied, so it must be a literal or something else that outlives the
    // list.
    return {.caption = report, .press = [=](Row row, Screens& screens) { screens.ShowReport(report, row.Value(key)); }, .opensReport = true};
}

void ShowGroupPresentation(const ChosenRows& chosen, Screens& screens)
{
    QStringList keys;
    for (const Row& row : chosen.rows) keys << row.Text("QuotationDetailInternalNo");
    screens.ShowReport("Group Presentation Report", keys.join(','));
}
}

List QuotationRegister()
{
    const Format rupees{"#,0"};
    // The favourites repeat captions of the buttons, so the two have to be changed together.
    return {.caption = "Presentation Register",
            .sql = quotations,
            .columns = {{"No", "QuotationNo", Count},
                        {"Holder Name", "HolderName"},
                        {"Proposer Name", "ProposerName"},
                        {"Joint Holder Name", "JointHolderName", Hidden},
                        {"DOC", "CommencementDate"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayiTerm"},
                        ModeColumn(),
                        {"Sum Assured", "SumAssured", rupees},
                        {"Premium", "Premium", rupees},
                        {"Maturity/Annuity", "MaturityAmount", rupees},
                        {"Mobile", "Mobile"}},
            .buttons = {SmsButton(PresentationSms, noTemplate),
                        {.caption = "Promotional SMS...", .icon = "sms", .pressAll = SendPromotion, .inMenu = true},
                        ReportOn("Multi-Plan Presentation", "QuotationInternalNo"),
                        ReportOn("Specific Plan Presentation", "QuotationDetailInternalNo"),
                        {.caption = "Group Presentation Report", .pressAll = ShowGroupPresentation, .opensReport = true},
                        ReportOn("Annexure For Proposal", "QuotationInternalNo")},
            .favourites = {"Multi-Plan Presentation", "Specific Plan Presentation", "Group Presentation Report", "Annexure For Proposal"}};
}
