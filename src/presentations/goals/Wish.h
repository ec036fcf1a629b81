#pragma once
#include "lines/PlanLine.h"

namespace goals {

// A life that a goal insures or provides for, with all that the plans ask about it, so that a search needs no query.
struct Person {
    int key = 0;
    QString name{}, sex = "M";
    QDate born{};
    std::vector<plans::HeldPolicy> held{};
};
Person ReadPerson(int member);

// An age of a child at which money is needed.
struct Milestone {
    QString EventName;
    int Age = 0;
    Money Amount{};
};

// What the client wants: the inputs of a goal's dialog. Each goal reads those that it offers.
struct Wish {
    QDate Date{};
    Person holder{};    // The life assured.
    Person second{};    // His child or his proposer, in the goals that have one.
    Money IncomeTaxSlab{};
    Money Amount{}, PremiumBudget{};    // The budget counts where no amount is given.
    bool IncludeAccidentBenefit = true;

    int BenefitStartAge = 0, BenefitEndAge = 0;    // Of the life assured; for a marriage, of the child.
    bool MinNoOfPolicy = true;
    Money InflationRate{};
    int PlanInternalNo = 0;
    int BenefitStartTerm = 0;    // The years until an income begins.
    int PPT = 0;                 // The years for which premiums are paid.
    Money RequiredRiskCover{};
    Money RegularAmount{};    // Wanted in each year between the milestones.
    bool IncludeTermRider = true;
    std::vector<Milestone> milestones{};

    int Age(const Person& person) const;    // By the nearer birthday.
    int AgeLastBirthday(const Person& person) const;
};

}
