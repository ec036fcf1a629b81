#pragma once
#include "clients/policies/TdmPolicy.h"
#include "platform/entity/EntityModule.h"

// The insurance calculator: quick figures on one plan at a time, of which nothing is stored.
namespace calculator {

// A page is an entity without tables. Its rules keep the figures up to date as far as the inputs go; its `save` is the button Calculate,
// which says what is missing or what the plan objects to.
struct Page {
    QString label;    // In the navigation panel.
    Entity entity;
    std::function<void(Row, const TdmPolicy&)> load{};    // Fills it from a stored policy.
};
Page PremiumPage();
Page BonusPage();
Page SurrenderPage();
Page MedicalPage();
Page YieldPage();
void FillDownYieldColumn(Row year);    // Gives its premium to all later years but that of maturity.
Page LateFeePage();
Page BackDatingPage();

// All pages with their modules. A policy chosen on one of them fills the others.
class Calculator {
public:
    explicit Calculator(Database& db);

    int Count() const { return int(pages.size()); }
    const QString& Label(int page) const { return pages[size_t(page)].label; }
    EntityModule& Module(int page) const { return *modules[size_t(page)]; }
    int IndexOf(const QString& name) const;    // Of the page whose entity has this name: "tsLateFee".

    // An unknown key changes nothing. A policy that is corrected later, or pays a premium, is shown anew.
    void ShowPolicy(int policy);
    void Refresh();    // Empties all pages.

private:
    Database& db;
    std::vector<Page> pages;
    std::vector<std::unique_ptr<EntityModule>> modules;
    int chosen = 0;
    QStringList record;    // of the chosen policy, when it was shown
};

}
