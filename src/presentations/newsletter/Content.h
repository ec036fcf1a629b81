#pragma once
#include "presentations/common/Theme.h"
#include "presentations/newsletter/Newsletter.h"

namespace presentations {

enum class Kind { SpecificPlan, MultiPlan, Group, Combination };

// A name that no option has is a fault of the program.
bool IsOn(const QHash<QString, bool>& choices, const char* option);

// All that a newsletter shows. Its sections are made of this alone, and ask the database nothing.
struct Content {
    Kind kind;
    Offer offer;
    illustration::Options options{};
    illustration::Illustration figures{};
    QHash<QString, bool> choices{};    // All options by their names, and whether they are on.
    QString style{}, language{};

    // Stored texts in the newsletter's language, or in English where it has none.
    struct Text {
        QString name{};
        QByteArray description{}, feature{}, picture{};
        QColor colour{};
    };
    std::map<int, Text> plans{}, riders{};
    std::map<int, QString> annuityOptions{};
    Text introduction{};
    QString client{}, address{};

    bool Has(const char* option) const { return IsOn(choices, option); }
    bool HasBalVidya() const { return plans.contains(135); }
    bool NamesHolders() const { return kind == Kind::Group || kind == Kind::Combination; }
    QString PlanName(const illustration::LineRow& line) const;    // With the option of the plan that the line has chosen.
};

// Texts.cpp: reads the client's name and address, and the texts of plans, riders and introduction.
void ReadTexts(Content& content, int introduction);
// Pages.cpp
print::Report MakeNewsletter(const std::shared_ptr<const Content>& content);
// EditTable.cpp: lets the user type remarks and the nominee's ages into the years. False: cancelled.
bool EditTable(std::vector<illustration::YearRow>& years, Screens& screens);

// The sections. Each gives nothing when it has nothing to show.
using print::Blocks;
namespace sections {
// PlanSections.cpp
Blocks Highlights(const Content&), Description(const Content&), ChildPlanTitle(const Content&), PresentationDetail(const Content&),
    OtherPremiums(const Content&), ClassExtra(const Content&), BackDating(const Content&), Commission(const Content&), MedicalReport(const Content&);
// YearSections.cpp
Blocks PremiumRiskLoan(const Content&), RiskCoverWithCashFlow(const Content&), HolderWise(const Content&), JointLife(const Content&),
    ReturnCalender(const Content&), Settlements(const Content&);
// ScenarioSections.cpp
Blocks Dependant(const Content&), Disease(const Content&), EarlyDeath(const Content&), Disability(const Content&), PlanOptions(const Content&),
    IllnessStages(const Content&), BenefitIllustration(const Content&);
// FundSections.cpp
Blocks Funds(const Content&), HealthCover(const Content&), AnnuityPeriod(const Content&);
// AnalysisSections.cpp
Blocks ReturnReinvestment(const Content&), LoanReinvestment(const Content&), BreakEven(const Content&), LicVsPPF(const Content&),
    LicVsMarket(const Content&), Summary(const Content&);
}

QString TaxSlabs(const illustration::Illustration& figures);    // Each payer's own, such as "30.00 / 20.00"; empty if nobody pays any.

// The first column of a table of years: their dates, or their calendar years.
template<class Row> print::Column<Row> DateColumn(const Content& content)
{
    if (content.Has("ShowDate")) return {"Date", [](const Row& row) { return row.Date; }};
    return {"End Of Year", [](const Row& row) { return row.Date.year(); }};
}

}
