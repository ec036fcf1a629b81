/*
 * Builds the tree of ticks for a newsletter's sections and columns, and turns the ticks into
 * choices for the sections and the illustration. ReportTree joins the pieces above it as the kind
 * requires, and OptionRules gives the rules that answer changes in the settings. ApplyReportTree
 * then corrects the settings and reads them into a map by option name, which OptionsOf takes
 * together with the settings. The names in the tree are also the keys of the settings, the rules
 * and the map, so a new name must be carried through to each of them.
 */
#include "presentations/newsletter/Choices.h"
#include "platform/entity/Options.h"
#include "platform/system/Settings.h"

using namespace entity;

namespace presentations {
namespace {

// The order counts: MakeRoom unticks from the end, so later columns give way first. The tree, the
// rules and ColumnsOf go through the same list, so a column added here reaches them too.
const std::vector<Option> tableColumns{{"Show Cash In Hand", "CashInHand", On},
                                       {"Show Surrender Value", "SurrenderValueList"},
                                       {"Show Surrender Value After Applicable Income Tax", "SurrenderValueAfterTax"},
                                       {"Show New Loan", "LoanList"},
                                       {"Total Loan Available", "TotalLoanList", On},
                                       {"Show Yield On Death", "YieldOnDeath"}};

Option YearTable(Kind kind)
{
    Option table{"Annual Premium, Risk Cover & Loan Table", "srpPremiumRiskLoan", On, tableColumns};
    if (kind == Kind::Group || kind == Kind::Combination)
        table.below.push_back({"Beneficiary", "GoalName", kind == Kind::Group ? On | NotKept : NotKept});
    // This changes only how the first column names the years (see DateColumn), so it stays out of
    // tableColumns and takes up no room among them.
    table.below.push_back({"Show Date Instead of Year", "ShowDate"});
    return table;
}

const Option details{"Presentation Details",
                     "srpPresentationDetail",
                     On,
                     {{"Rider Details", "srpRiders", On},
                      {"Maturity Installment Details", "srpMaturityInstallmentDetail"},
                      {"Print On Last Page", "PrintOnLastPage"}}};

// The two ways of taking a loan are alternatives. FollowBreakEven sets these options by name, so
// the names must agree.
const Option breakEven{"Breakeven Analysis",
                       "srpBreakevenInterest",
                       0,
                       {{"Use Survival & Maturity Amt In Premium Payment", "Survival"},
                        {"Use Interest Received for Premium Payment", "SurvivalInterest"},
                        {"Use Loan for Premium Payment",
                         "Loan",
                         0,
                         {{"Take loan only when loan can satisfy  premium", "LoanSatisfyPremium", OneOf},
                          {"Take loan whenever possible", "TakeLoanWhenAvailable", OneOf}}}}};

const Option formatting =
    Heading("Formatting", {{"Page No.", "PageNo", On},
                           {"Show Tax Benefit", "TaxBenefit", On},
                           {"Colourful Titles", "TransparentTitle"},
                           {"Data on Grey Background", "TransparentData"},
                           {"Letterhead On Every Page", "LetterHeadEveryPage"},
                           Heading("Yield", {{"Without Tax Benefit", "YieldWithoutTaxBenefit", On}, {"With Tax Benefit", "YieldWithTaxBenefit", On}}),
                           {"Show Pictures", "ShowImages", On},
                           Heading("Data Font Size", {{"Large", "FontLarge", OneOf},
                                                      {"Medium", "FontMedium", OneOf | On},
                                                      {"Small", "FontSmall", OneOf},
                                                      {"Very Small", "FontVerySmall", OneOf}})});

// No account and no market earns 0 %, and nothing grows by it.
const struct {
    const char *rate, *section;
    // True where entering the rate also ticks the section. The two comparisons leave it false and
    // wait for the user's own tick.
    bool comesWithIt = false;
} needed[]{{"reinvestmentRate", "srpReturnReinvestment", true},
           {"loanRate", "srpLoanReinvestment", true},
           {"reinvestmentRate", "srpLicVsPPF"},
           {"loanRate", "srpLicVsMarket"}};

// The year table shows two of its optional columns.
void FillColumns(Row settings, Kind kind)
{
    // The beneficiary takes one of the two places. The kind is tested first, since the other kinds
    // have no such option in their trees.
    int shown = (kind == Kind::Group || kind == Kind::Combination) && settings.Bit("GoalName");
    for (const Option& column : tableColumns) shown += settings.Bit(column.name);
    // With only CashInHand ticked, shown is 1, SurrenderValueList makes it 2 and TotalLoanList
    // stays as it is. With nothing ticked, both are set.
    for (const char* column : {"SurrenderValueList", "TotalLoanList"})
        if (shown < 2 && !settings.Bit(column)) {
            settings[column] = true;
            ++shown;
        }
}

// It has room for no more, so another tick takes the place of the last one.
void MakeRoom(Row settings)
{
    int shown = 0;
    for (const Option& column : tableColumns) shown += settings.Bit(column.name);
    // Passes over the column just ticked, or the user's own click would be undone. With CashInHand
    // and TotalLoanList on and YieldOnDeath newly ticked, shown is 3: YieldOnDeath is skipped,
    // TotalLoanList goes off, and the loop ends at 2.
    for (auto column = tableColumns.rbegin(); column != tableColumns.rend() && shown > 2; ++column)
        if (settings.Bit(column->name) && !settings.Woke(column->name)) {
            settings[column->name] = false;
            --shown;
        }
}

// The other presentations keep these by name, and follow what the user ticks here.
const QStringList shared{"TransparentTitle", "TransparentData", "ShowImages", "LetterHeadEveryPage", "YieldWithoutTaxBenefit", "YieldWithTaxBenefit"};

void Share(Row settings)
{
    // Writes just the options that changed, so the stored values of the others stay, even where
    // this newsletter's settings differ from them.
    for (const QString& option : shared)
        if (settings.Woke(option)) WriteRegValue(option, settings.Bit(option));
}

// The break-even analysis takes its options with it.
void FollowBreakEven(Row settings)
{
    // Only the section's own tick counts. A change to one of its options must not reset the rest.
    if (!settings.Woke("srpBreakevenInterest")) return;
    const bool on = settings.Bit("srpBreakevenInterest");
    // LoanSatisfyPremium follows the section and its alternative is cleared, so switching on
    // leaves one of the pair ticked and switching off leaves neither.
    for (const char* option : {"Survival", "SurvivalInterest", "Loan", "LoanSatisfyPremium"}) settings[option] = on;
    settings["TakeLoanWhenAvailable"] = false;
}

}

Field ReportTree(Kind kind)
{
    std::vector<Option> options{
        {"Include Previous Policy in Presentation", "IncludePreviousPolicy"},
        YearTable(kind),
        Heading("Early Death / Permanent Disability", {{"Early Death Benefit", "srpEarlyDeath"}, {"Permanent Disability Benefit", "srpDisability"}}),
        {"Risk Cover & Net Benefit Analysis", "srpRiskCoverWithCashFlow"},
        {"Benefit Illustration As Per LIC", "srpIllustrationPlanDetail"},
        {"Employer Employee Scheme Presentation", "EmployerEmployeeIncomeTaxRule", NotKept},
        {"Exclude Service Tax (NRI Clients)", "ExcludeServiceTax", NotKept},
        {"Financial Year Wise Return Calender", "srpReturnCalender", On},
        {"Maturity Amount in Installment", "srpMaturityInstallment", 0, {{"Maturity Options", "srpMaturityOption"}}},
        {"Breakup of Maturity Amount", "srpMaturityBreakup", On, {{"Graph of Maturity Breakup", "BreakupGraph", On}}},
        {"Other Premium Details", "srpOtherPremiums", On},
        {"Commission Details", "srpCommissionDetail"},
        {"Class Extra Premium", "srpClassExtra"},
        {"Back Dating Suggestions", "srpBackDating", On},
        {"Special Medical Report", "srpMedicalReport", On},
        {"Return Re-investment Table", "srpReturnReinvestment", On, {{"Returns in Sec 88", "ReturnsSec88"}}},
        {"Loan Re-investment Table", "srpLoanReinvestment", On},
        {"Include Loyalty Addition in Maturity", "IncludeLAInMaturity", On},
        breakEven,
        Heading("Annuity Plans", {{"Use Annuity For Yield Calculation", "AnnuityForYield", OneOf | On},
                                  {"Use  Purchase Price for Yield Calculation", "NCOForYield", OneOf}}),
        Heading("Comparison", {{"LIC v/s PPF", "srpLicVsPPF"}, {"LIC v/s Market Investment", "srpLicVsMarket"}}),
        formatting};
    // The place is found by name, so the graph stays just before the re-investment table when
    // entries above it are added or moved. Without that name, find would give the end and the
    // graph would come last.
    if (kind == Kind::SpecificPlan || kind == Kind::MultiPlan)
        options.insert(std::ranges::find(options, "srpReturnReinvestment", &Option::name),
                       {"Total Premium, Risk Cover Graph", "srpTotalPremiumGraph", On});
    // Position 1 lies right behind the option for previous policies, which must stay first for
    // this to hold.
    if (kind != Kind::Combination) options.insert(options.begin() + 1, details);
    return OptionTree(options, KeptByCaption);
}

OptionTicks ColumnsOf(Row settings)
{
    OptionTicks columns;
    for (const Option& column : tableColumns) columns.push_back({column.name, settings.Bit(column.name)});
    return columns;
}

std::vector<Rule> OptionRules()
{
    // MakeRoom starts without names to wake it and gets them in the next loop. It must be last in
    // the list at that moment, because the loop reaches it through back(); the rules for rates may
    // be added only afterwards.
    std::vector<Rule> rules{{shared, Share}, {{"srpBreakevenInterest"}, FollowBreakEven}, {{}, MakeRoom}};
    for (const Option& column : tableColumns) rules.back().when << column.name;
    for (const auto& [rate, section, comesWithIt] : needed)
        rules.push_back({{rate, section}, [=](Row settings) {
                             const bool hasRate = settings.Amount(rate) > 0;
                             // A new reinvestmentRate of 8 ticks srpReturnReinvestment here, but
                             // not srpLicVsPPF.
                             if (settings.Woke(rate) && hasRate && comesWithIt) settings[section] = true;
                             // Refuses a section just ticked without its rate. Setting the rate
                             // back to 0 under a ticked section passes here, and
                             // UntickWithoutRates clears that case.
                             Refuse(settings.Woke(section) && settings.Bit(section) && !hasRate, "Please enter " + settings.In().captionOf(rate));
                         }});
    return rules;
}

// Unlike the rules, this doesn't ask what has changed, so it also reaches ticks that were set from
// the start, such as those of the two re-investment tables.
void UntickWithoutRates(Row settings)
{
    for (const auto& [rate, section, comesWithIt] : needed)
        if (settings.Amount(rate) <= 0) settings[section] = false;
}

QHash<QString, bool> ApplyReportTree(Row settings, Kind kind)
{
    // The corrections must come before the loops below, because choices takes over the ticks as
    // they stand then. They are written into the settings themselves, not only into the result.
    UntickWithoutRates(settings);
    // The riders follow the presentation details, whatever their own tick said. The tree of
    // Combination has neither option.
    if (kind != Kind::Combination) settings["srpRiders"] = settings.Bit("srpPresentationDetail");
    FillColumns(settings, kind);

    QHash<QString, bool> choices;
    // Starting with these options off gives an entry even to names that the present kind lacks, so
    // IsOn doesn't throw for them. A SpecificPlan gets GoalName as false this way.
    for (const Kind each : {Kind::MultiPlan, Kind::Group})    // These two have them all.
        for (const Field& option : ReportTree(each).fields) choices[option.column] = false;
    for (const Field& option : ReportTree(kind).fields)
        if (!option.column.isEmpty()) choices[option.column] = settings.Bit(option.column);
    // The details can't be ticked in a Combination, so these three are on without asking. The
    // riders aren't listed and stay off.
    if (kind == Kind::Combination)
        for (const char* always : {"srpPresentationDetail", "srpMaturityInstallmentDetail", "PrintOnLastPage"}) choices[always] = true;
    return choices;
}

bool IsOn(const QHash<QString, bool>& choices, const char* option)
{
    // A const lookup by operator[] would give false for an unknown name, and a misspelt option
    // would pass for one that is off.
    const auto choice = choices.constFind(option);
    if (choice == choices.cend()) throw ProgramFault(QString("The newsletter has no option ") + option);
    return *choice;
}

illustration::Options OptionsOf(Row settings, const QHash<QString, bool>& choices)
{
    const auto on = [&](const char* option) { return IsOn(choices, option); };
    std::vector<int> deaths;
    // A year of 0 or less counts as not entered: 5, 0 and 12 give the list 5, 12.
    for (const char* field : {"earlyDeath1", "earlyDeath2", "earlyDeath3"})
        if (settings.Int(field) > 0) deaths.push_back(settings.Int(field));
    // The names asked for here must be in choices, which the map from ApplyReportTree provides.
    // Either of two sections asks for OtherPremiums, and PlanTables is on whatever the choices.
    // The members must stay in the order of their declaration, as C++ demands of designated
    // initializers.
    return {.ReportUpto = settings.Date("reportUpto"),
            .IncludeTaxBenefit = on("TaxBenefit"),
            .EmployerEmployeeIncomeTaxRule = on("EmployerEmployeeIncomeTaxRule"),
            .ExcludeServiceTax = on("ExcludeServiceTax"),
            .IncludePreviousPolicy = on("IncludePreviousPolicy"),
            .IncludeLAInMaturity = on("IncludeLAInMaturity"),
            .MaturityInstallment = on("srpMaturityInstallment"),
            .NCOForYield = on("NCOForYield"),
            .BenefitStartAge = settings.Int("benefitStartAge"),
            .ReturnReinvestmentRate = settings.Amount("reinvestmentRate"),
            .LoanReinvestmentRate = settings.Amount("loanRate"),
            .ReturnsSec88 = on("ReturnsSec88"),
            .Survival = on("Survival"),
            .SurvivalInterest = on("SurvivalInterest"),
            .Loan = on("Loan"),
            .TakeLoanWhenAvailable = on("TakeLoanWhenAvailable"),
            .BreakEvenFromYear = settings.Int("breakEvenFromYear"),
            .EarlyDeathYears = deaths,
            .DisabilityPeriod = settings.Int("disabilityPeriod"),
            .EarlyDeath = on("srpEarlyDeath"),
            .Disability = on("srpDisability"),
            .YieldOnDeath = on("YieldOnDeath"),
            .OtherPremiums = on("srpOtherPremiums") || on("srpClassExtra"),
            .CommissionDetail = on("srpCommissionDetail"),
            .BackDating = on("srpBackDating"),
            .MedicalReport = on("srpMedicalReport"),
            .BenefitIllustration = on("srpIllustrationPlanDetail"),
            .PlanTables = true};
}

}
