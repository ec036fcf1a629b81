#include "quotations/calculator/Calculator.h"
#include "ledger/TermsHeld.h"

namespace calculator {

Calculator::Calculator(Database& db) : pages{PremiumPage(), BonusPage(), SurrenderPage(), MedicalPage(), YieldPage(), LateFeePage(), BackDatingPage()}
{
    const entity::Rule spread{{"PolicyPropInternalNo"}, [this](Row page) {
                                  if (page.Woke("PolicyPropInternalNo")) ShowPolicy(page.Int("PolicyPropInternalNo"));
                              }};
    for (Page& page : pages) {
        // It stands first, so that the page's own rules work on what was loaded.
        if (page.entity.pages[0].fields[0].column == spread.when[0]) page.entity.rules.insert(page.entity.rules.begin(), spread);
        modules.push_back(MakeModule(db, page.entity));
    }
    Refresh();
}

int Calculator::IndexOf(const QString& name) const
{
    return int(std::ranges::find_if(pages, [&](const Page& page) { return page.entity.name == name; }) - pages.begin());
}

void Calculator::ShowPolicy(int key)
{
    TdmPolicy policy(key);
    if (!policy.PolicyPropInternalNo) return;
    if (ledger::ReadTerms(Db(), {key}).value(key).HaveChanged()) ledger::FitRiders(policy);
    for (int i = 0; i < Count(); ++i)
        if (const auto& load = pages[size_t(i)].load) Module(i).Set().Quietly([&] { load(Module(i).Set().Current(), policy); });
}

void Calculator::Refresh()
{
    for (const auto& module : modules) module->FormRefresh();
}

}
