/*
 * Turns a plan's traits, its tariff and the database into choices for a line, most of them as a
 * text with its key. One answer leads to the next: the entry age decides the terms, the term the
 * paying terms, the paying term the modes, and the maturity age the annuity options, so a line has
 * to be filled in that order. Where terms can't be told the answer is none, which AreTermsOffered
 * lets pass, whereas an empty list refuses every number.
 */
#include "lines/Offers.h"
#include "core/Codes.h"
#include "core/People.h"
#include "platform/data/Dates.h"

namespace lines {
using plans::Rows;
using plans::TDMPlan;
namespace tariff = plans::tariff;

static bool IsRated(const PlanLine& line) { return HasAnnuityRates(*line.Plan()) && line.HolderBirthDate.isValid(); }

bool IsOffered(const Codes& choices, const QVariant& value)
{
    return std::ranges::any_of(choices, [&](const auto& choice) { return choice.second == value; });
}

Codes Numbers(const std::vector<int>& list)
{
    Codes choices;
    for (const int number : list) choices.push_back({QString::number(number), number});
    return choices;
}

QString PeopleToInsure() { return PeopleWho("m.InUse = 1 and m.MemberInternalNo not in " + peopleWhoDied); }

Codes PlansWhere(const QString& condition, const Values& values, int own)
{
    // The condition goes into the SQL as it stands, so what varies belongs in `values`, under
    // names other than `own`. The brackets around it keep an `or` inside from letting in another
    // insurer's plans.
    Values all = values;
    all.push_back({"own", own});
    QSqlQuery query =
        Db().Run("select PlanInternalNo, PlanNo, PlanName from InsurancePlan where PlanInternalNo = :own or (CompanyShortName = 'LIC' and " +
                     condition + ") order by OrderNo",
                 all);
    Codes plans;
    while (query.next()) plans.push_back({query.value(1).toString().trimmed() + "   " + query.value(2).toString().trimmed(), query.value(0)});
    return plans;
}

Codes PlansOnSale(QDate date, int own)
{
    // A plan without an expiry date passes whatever the date. An invalid date is asked as 1
    // January 1900, so that the comparison still has a day to go by.
    const auto offered = [&](int more) {
        return PlansWhere("UseInPresentation = 1 and (ExpiryDate is null or :date between StartDate and ExpiryDate)",
                          {{"date", date.isValid() ? date : QDate(1900, 1, 1)}}, more);
    };
    const Codes plans = offered(0);    // All lines of a document ask this alike.
    // A second query runs only if the plan already chosen is not on sale; it gives the list with
    // that plan in its place by OrderNo.
    return !own || IsOffered(plans, own) ? plans : offered(own);
}

Codes OptionsOfPlan(int plan)
{
    Codes options;
    if (const plans::TDMPlan* found = plans::FindPlan(plan))
        for (const plans::Option& option : found->traits.options) options.push_back({option.text, QVariant::fromValue(option.value)});
    return options;
}

Codes FundsOfPlan(int plan)
{
    return codes::Of(Db().Run("select distinct f.Name, f.FundInternalNo from PlanNAVReturn r join Fund f on f.FundInternalNo = r.FundInternalNo "
                              "where r.PlanInternalNo = :plan order by f.Name",
                              {{"plan", plan}}));
}

Codes LoyaltyBases(const plans::TDMPlan& plan)
{
    Codes bases;
    for (const auto& basis : codes::loyaltyBases)
        if (plan.traits.loyalty.basisCodes.contains(basis.second.toString())) bases.push_back(basis);
    return bases;
}

Codes OccupationClasses()
{
    Codes classes;
    for (int i = 1; i <= 10; ++i) classes.push_back({"Class " + QString::number(i), i});
    return classes;
}

int EntryAge(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    const int completed = GetAgeOnDate(false, line.HolderBirthDate, line.DOC);
    // A quoted child below 17 counts by completed years unless the plan's switch for minors is
    // set: at 10 years and 8 months it enters at 10, even where Age() gives 11. A joint holder's
    // age goes by the plan's rule in any case.
    const int age = line.IsQuoted && completed < 17 && !plan.traits.switches.FAgeBasisForMinors ? completed : line.Age();
    return plan.Row().JointLife && line.JointHolderBirthDate.isValid() ? plan.GetJointLifeAge(age, plan.GetAge(line.JointHolderBirthDate, line.DOC))
                                                                       : age;
}

Allowed AllowedTerms(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    const tariff::InsurancePlan& row = plan.Row();
    // Without the list, a fixed term can still be told: limits of 20 and 20 give {20}, limits of
    // 10 and 20 give none.
    if (!IsKnown(plan, plan.traits.terms))
        return row.MinimumTerm && row.MinimumTerm == row.MaximumTerm ? Allowed(std::vector{row.MinimumTerm}) : Allowed();
    if (!line.HolderBirthDate.isValid() || !line.DOC.isValid()) return {};
    return plan.GetEntryTermList(EntryAge(line), line.NomineeAge, line.DOC);
}

Allowed AllowedPayingTerms(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (!IsKnown(plan, plan.traits.ppts)) {
        // If "P" is the only mode, the premium is paid once, and the paying term is 1 even without
        // a list.
        const auto& modes = Rows<tariff::Mode>(plan.traits.planNo);
        return modes.size() == 1 && modes[0].Letter == "P" ? Allowed(std::vector{1}) : Allowed();
    }
    if (!line.HolderBirthDate.isValid() || !line.DOC.isValid()) return {};
    return plan.GetPPTList(EntryAge(line), line.Term, line.DOC);
}

bool AreTermsOffered(const PlanLine& line)
{
    const auto holds = [](const Allowed& allowed, int years) { return !allowed || std::ranges::count(*allowed, years); };
    return holds(AllowedTerms(line), line.Term) && holds(AllowedPayingTerms(line), line.PremiumPayingTerm);
}

// A premium paid once is a premium-paying term of one year, and the other way round.
Codes AllowedModes(const PlanLine& line, const Codes& names, const QVariant& stored)
{
    Codes modes;
    for (const auto& mode : names) {
        // A stored mode needs no row in the tariff, but it too must match the paying term: a
        // stored "P" is left out if premiums are paid for 10 years.
        const bool isAllowed = mode.second == stored || !Rows<tariff::Mode>(line.PlanInternalNo, mode.second.toString()).empty();
        if (isAllowed && (mode.second == "P") == (line.PremiumPayingTerm == 1)) modes.push_back(mode);
    }
    return modes;
}

Codes AllowedAnnuityOptions(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (!IsPension(plan)) return {};
    const auto rates = IsRated(line) ? plan.FillAnnuityOptionList(line.MaturityAge) : std::vector<std::pair<int, QString>>();
    Codes options;
    for (const auto& option : Rows<tariff::AnnuityOption>(plan.traits.annuityPlan)) {
        const int key = option.AnnuityOptionInternalNo;
        // The option already chosen stays, even if the tariff has no rate for it at this maturity
        // age.
        if (rates.empty() || key == line.AnnuityOptionInternalNo || std::ranges::count(rates, key, &std::pair<int, QString>::first))
            options.push_back({option.Name, key});
    }
    return options;
}

Codes AllowedAnnuityModes(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (!IsPension(plan)) return {};
    const QStringList letters = IsRated(line) ? plan.FillAnnuityModeList(line) : QStringList();
    Codes modes;
    for (const auto& mode : codes::annuityModes) {
        const QString letter = mode.second.toString();
        // The plan's own flags count only if the tariff names no mode. Unlike an option, a mode
        // already chosen is not kept.
        if (letters.isEmpty() ? plan.traits.annuityModes & plans::ModeOf(letter) : letters.contains(letter)) modes.push_back(mode);
    }
    return modes;
}

}
