/*
 * Builds a form of tick boxes in a tree, where a heading passes its state on to the boxes below
 * it. Each kind's string serves both as caption and as field name, which is how the rules find the
 * boxes from the same lists that build the tree.
 */
#include "communication/contact/Contact.h"
#include "platform/entity/Options.h"

using namespace entity;

namespace contact {
namespace {
std::vector<Option> OptionsOf(const QStringList& kinds)
{
    std::vector<Option> options;
    for (const QString& kind : kinds) options.push_back({kind, kind});
    return options;
}
}

Entity DataValidation()
{
    const QStringList masters{"Agency",           "Prospective Client", "Family", "Family Member",    "Branch", "Doctor",
                              "Company P A Code", "Captions",           "Users",  "MDRT / COT / TOT", "Letters"};
    const QStringList kinds{"Masters",
                            "Policy",
                            "Proposal",
                            "Policy Confirmation",
                            "Premium Deposit",
                            "Commission",
                            "Conversion",
                            "Maturity / Claim",
                            "Policy Loan",
                            "Policy Loan Deposit",
                            "Agency Loan",
                            "Presentation",
                            "Annuity Presentation",
                            "Keyman Presentation",
                            "Quorvane",
                            "Appointment",
                            "Targets"};
    std::vector<Option> all = OptionsOf(kinds);
    // "Masters" has to stay first in kinds, because its boxes are hung below index 0.
    all[0].below = OptionsOf(masters);
    // The state is copied both ways, ticked and cleared. Nothing goes upwards: clearing one box
    // below leaves its heading as it was. The names are captured by value, as the rule outlives
    // this function.
    const auto passesOn = [](const QString& above, const QStringList& below) {
        return Rule{{above}, [=](Row form) {
                        for (const QString& kind : below) form[kind] = form.Bit(above);
                    }};
    };
    return {.name = "DataValidation",
            .caption = "Data Validation",
            .rules = {passesOn("All Records", kinds), passesOn("Masters", masters)},
            .save = [](Row) {},
            .pages = {{"Main", {OptionTree({{"All Records", "All Records", 0, all}})}}}};
}

}
