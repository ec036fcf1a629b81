/*
 * Builds the settings screen of the family presentation and turns the settings into reports. The
 * settings row is the state that all steps share: the pages write to it, ShowFunds fills its fund
 * grid, and Make reads it. For one family or holder, Make refreshes the grid, takes the returns
 * from it and hands back a report. For several families it writes one PDF for each ticked family
 * and then aborts, so no report comes back.
 */
#include "core/People.h"
#include "platform/entity/Options.h"
#include "platform/entity/Screens.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include "presentations/family/Presentation.h"
#include "reports/common/Query.h"
#include <QDir>

using namespace entity;

namespace family {
namespace {

// The box has a second column for their towns, the tree hasn't.
const QString withPolicies = R"( from Family as f where f.FamilyInternalNo in
    (select h.FamilyInternalNo from PolicyProposal as p join Member as h on h.MemberInternalNo = p.HolderInternalNo)
    order by f.Name, f.FamilyInternalNo)";
const QString familiesInBox = "select f.FamilyInternalNo, f.Name, " + familyPlace + " as City" + withPolicies;
const QString familiesInTree = "select f.FamilyInternalNo, " + familyInTree + " as Name" + withPolicies;
const QString holders =
    PeopleWho("m.MemberInternalNo in (select HolderInternalNo from PolicyProposal union select JointHolderInternalNo from PolicyProposal)");

// The second text of an option is the column that keeps its answer, so it must match the name used
// where the answer is read. The two cash flows marked OneOf exclude each other.
Field Sections()
{
    return OptionTree(
        {{"Show Plan Name / Hide Premium With G.S.T", "PLANNAME", On},
         {"Include Non Policy Family Member", "IncludeNonPolicyMember"},
         {"Show Policy Status", "srpPolicyStatus", On, {{"Show Loan Details", "LOANDETAIL", On}, {"Show Surrender Details", "SURRENDERDETAIL", On}}},
         {"Show Returns", "srpReturn", On, {{"Show Past Returns", "PASTRETURN", On}, {"Show Annuity Plan Return", "ANNUITYRETURN", On}}},
         {"Show Cashflow Statement",
          "srpCashFlow",
          On,
          {{"Simple Cash Flow", "srpCashFlowSimple", OneOf | On},
           {"Advance Cashflow", "srpCashFlowAdvance", OneOf, {{"Show Each Year Record", "DetailedCashFlow"}}}}},
         Heading("Premium Calendar", {{"Show Quick View Premium Calender", "srpPremiumCalender", On},
                                      {"Show Detailed Premium Calender", "srpPremiumDetail"},
                                      {"Group Using Tax Benefit", "PrintTaxBenefitTo"}}),
         {"Show Normal & Accident Risk Cover", "srpRiskCover"},
         Heading("Start Report On New Page", {{"Policy Details", "chbNewPagePolicyDetail"},
                                              {"Policy Status", "chbNewPagePolicyStatus"},
                                              {"Detailed Premium Calender", "chbNewPagePremiumDue"},
                                              {"Quick View Premium Calender", "chbNewPagePremiumCalender"},
                                              {"Normal & Accident Risk Cover", "chbNewPageRiskCover"}}),
         Heading("Formatting", {{"Economy Mode", "TransparentTitle"}, {"Letterhead On Every Page", "LetterHeadEveryPage"}})});
}

bool ByFamily(Row settings) { return settings.Text("by") == "F"; }
bool IsBatch(Row settings) { return settings.Bit("batch"); }

// A key of 0 means that nothing has been picked, as Name starts both columns at 0; Make refuses
// it. Anything but "F" in `by` counts as holder wise.
Selection SelectionOf(Row settings)
{
    return ByFamily(settings) ? Selection{Selection::Family, settings.Int("record")} : Selection{Selection::Member, settings.Int("holder")};
}

// Called once for families and once for holders. The condition ties each field to one value of
// `by`, and as each has its own column, a family's key never stands in for a member's.
Field Name(const QString& column, const QString& entity, const QString& sql, bool byFamily)
{
    return {"Name : ",
            column,
            Start{0},
            Wide,
            Pick{entity, {}, sql},
            Unlisted{[](Row, const QString&) { return QString("Name must be selected"); }},
            If{[byFamily](Row settings) { return ByFamily(settings) == byFamily; }, true}};
}

// AnnualReturn is the one column that the agent can type in. The hidden EarnedReturn keeps the
// calculated figure, and a difference between the two is how ShowFunds recognises a correction.
Field FundGrid()
{
    const Start amount{QVariant::fromValue(Money())}, date{QDate()}, text{QString("")};
    const Format price{"#,0.0000"};
    return {"", "funds", Ticks,
            Fields{{"Policy No", "PolicyNo", ReadOnly},
                   {"Annual Return %|Calculated", "AnnualReturn", amount},
                   {"", "EarnedReturn", Hidden, amount},    // The same before the agent has corrected it.
                   {"Annual Return %|Policy", "PolicyAnnualReturn", amount, ReadOnly},
                   {"Plan", "PlanNo", ReadOnly},
                   {"Fund", "FundName", text, ReadOnly},
                   {"At Commencement|NAV", "DOCNAV", amount, price, ReadOnly},
                   {"At Commencement|Date", "DOC", date, ReadOnly},
                   {"Last Entered|NAV", "LastKnownNAV", amount, price, ReadOnly},
                   {"Last Entered|Date", "LastKnownDate", date, ReadOnly}}};
}

// The returns that the agent has corrected stay.
void ShowFunds(Row settings)
{
    RecordSet& funds = settings.Lines("funds");
    // Has to be gathered before the grid is refilled. With 8 calculated and 10 typed in, the
    // policy is kept here with 10; a row with 8 in both columns isn't, and follows the new
    // calculation.
    std::map<QString, Money> corrected;
    for (const Row& fund : funds.Rows())
        if (fund.Amount("AnnualReturn") != fund.Amount("EarnedReturn")) corrected[fund.Text("PolicyNo")] = fund.Amount("AnnualReturn");
    std::vector<QVariantList> rows;
    for (const FundValue& v : BuildPlanNAVReturn(SelectionOf(settings))) {
        const auto amount = [](Money value) { return QVariant::fromValue(value); };
        const auto own = corrected.find(v.policyNo);
        // The values stand in the order of the column names given to Append. EarnedReturn gets the
        // fresh calculation even in a corrected row, so 10 beside a new 8.5 still counts as a
        // correction at the next refresh.
        rows.push_back({v.policyNo, amount(own == corrected.end() ? v.annualReturn : own->second), amount(v.annualReturn),
                        amount(v.policyAnnualReturn), v.planNo, v.fund, amount(v.docNAV), v.doc, amount(v.lastKnownNAV), v.lastKnownDate});
    }
    funds.Open();
    funds.Append(
        {"PolicyNo", "AnnualReturn", "EarnedReturn", "PolicyAnnualReturn", "PlanNo", "FundName", "DOCNAV", "DOC", "LastKnownNAV", "LastKnownDate"},
        rows);
}

// Calculates the values anew and takes just the return from the grid, which has no column for the
// policy's key that UseFundValues needs. A policy without a row in the grid keeps the calculated
// return.
std::vector<FundValue> FundsAsShown(Row settings)
{
    std::vector<FundValue> funds = BuildPlanNAVReturn(SelectionOf(settings));
    for (FundValue& fund : funds)
        if (const Row shown = settings.Lines("funds").Find({{"PolicyNo", fund.policyNo}})) fund.annualReturn = shown.Amount("AnnualReturn");
    return funds;
}

// The second family of a name gets "Name (2)". Some file systems don't tell capitals from small letters.
QString FreeFileName(const QString& family, QSet<QString>& taken)
{
    const QString safe = MakeSafeFileName(family);
    QString name = safe;
    // The number is added to the plain name each time, so a third "Shah" becomes "Shah (3)" and
    // not "Shah (2) (3)". After "Shah", a family "SHAH" gets "SHAH (2)", since `taken` holds small
    // letters.
    for (int number = 2; taken.contains(name.toLower()); ++number) name = safe + " (" + QString::number(number) + ')';
    taken << name.toLower();
    return name + ".pdf";
}

// The settings are checked first, and all file names are settled before the question about
// replacing, so that it covers the whole batch and comes before anything is written.
void WriteBatch(Row settings)
{
    const QVariantList ticked = Ticked(settings, "families");
    const QString folder = settings.Text("folder").trimmed();
    Refuse(ticked.isEmpty(), "No Family selected for PDF File Generation", "families");
    Refuse(folder.isEmpty(), "Since you have opted for Multiple Families, Please enter the directory where PDF files will be generated", "folder");
    Refuse(!QDir(folder).exists(), "Invalid Directory", "folder");

    reports::Query query;
    // The key breaks ties between equal names, so the same family gets the "(2)" when the same
    // ticks are run again.
    const std::vector<Row> families = query.Rows(
        "select FamilyInternalNo, Name from Family where FamilyInternalNo in (:ticked) order by Name, FamilyInternalNo", {{"ticked", ticked}});
    QStringList files;
    QSet<QString> taken;
    for (const Row& row : families) files << QDir(folder).filePath(FreeFileName(row.Text("Name"), taken));
    AskToReplace(files);
    Progress progress("Writing the presentations", qint64(families.size()));
    for (size_t i = 0; i < families.size(); ++i) {
        const Selection family{Selection::Family, families[i].Int("FamilyInternalNo")};
        // The returns come straight from the calculation: the grid belongs to the selection on the
        // first page and not to this family, so its corrections don't apply here.
        const auto report = std::make_shared<print::Report>(Present(family, BuildPlanNAVReturn(family), settings));
        print::Write(print::LayOut(report), files[qsizetype(i)]);
        progress.Step();
    }
}

print::Report Make(Row settings)
{
    Refuse(settings.Amount("rate") < 0 || settings.Amount("rate") > 100, "The rate must lie between 0 and 100", "rate");
    if (IsBatch(settings)) {
        WriteBatch(settings);
        ask->Say("Presentation Generated Successfully...");
        throw Abort{};    // The preview shows nothing.
    }
    const Selection selection = SelectionOf(settings);
    Refuse(!selection.key, "Name must be selected", ByFamily(settings) ? "record" : "holder");
    // FundsAsShown reads the grid, so this comes first. Otherwise an untouched row would put its
    // old calculated return over the new one.
    ShowFunds(settings);    // Policies and prices may have been entered since.
    return Present(selection, FundsAsShown(settings), settings);
}

void ChooseFolder(Row settings, Screens&)
{
    if (const QString folder = ask->Folder("Direcotry", settings.Text("folder").trimmed()); !folder.isEmpty()) settings["folder"] = folder;
}

}

// A change of `by`, `record` or `holder` runs ShowFunds, so the grid follows the selection. The
// page with the folder and the tree depends on `batch`.
Entity PolicyPresentation()
{
    return {.name = "Family Policy Presentation",
            .rules = {{{"by", "record", "holder"}, ShowFunds}},
            .pages = {{"Main",
                       {Name("record", "Family", familiesInBox, true),
                        Name("holder", "Member", holders, false),
                        {"", "by", Codes{{"Family wise", "F"}, {"Holder wise", "H"}}, Radio, Start{"F"}},
                        {"Taxfree Investment Rate :", "rate", Start{QVariant::fromValue(Money())}},
                        {"Enable Multiple Family Selection", "batch", Start{false}}}},
                      {"Family",
                       {{"Direcotry", "folder", Wide, Press{ChooseFolder}}, {"Select All Families", "families", Tree{{familiesInTree}}}},
                       If{IsBatch, true}},
                      {"Sections", {Sections()}},
                      {"Fund Details", {{"Following Information will be used for Unit Linked Life Insurance Policies", "", Wide}, FundGrid()}}},
            .report = Make};
}

}
