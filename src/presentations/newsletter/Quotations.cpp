/*
 * Declares the settings of three newsletters, handing fields, rules and a loader for each to
 * NewsletterSettings. In two of them rules keep "quotation" and "record" in step, and the loader
 * then turns the choice into an Offer with the lines to print. What "record" holds differs: the
 * key of one line for the specific plan, of a quotation for the multi plan, and a comma-separated
 * list of line keys for the group report.
 */
#include "presentations/common/Quotations.h"
#include "platform/data/Show.h"
#include "presentations/newsletter/Settings.h"

using namespace entity;

// The three newsletters of quotations.
namespace presentations {
namespace {

int QuotationOf(int line)
{
    return Db().Int("select QuotationInternalNo from QuotationDetail where QuotationDetailInternalNo = :line", {{"line", line}});
}

// Lines by their keys, the quotations in the order of their dates.
Offer LoadLines(const QVariantList& keys)
{
    // Several chosen lines may share a quotation. With distinct it has one row, so the loop loads
    // it once and adds its lines once.
    RecordSet quotations(Db(), R"(select distinct d.QuotationInternalNo, t.Date from QuotationDetail as d
        join InsuranceTransaction as t on t.TransactionInternalNo = d.QuotationInternalNo
        where d.QuotationDetailInternalNo in (:lines) order by t.Date, d.QuotationInternalNo)");
    quotations.Open({{"lines", keys}});
    Offer all;
    for (const Row& quotation : quotations.Rows()) {
        const Offer one = LoadQuotation(quotation.Int("QuotationInternalNo"));
        // A number can stand for the whole only if all lines come from one quotation; with two or
        // more it stays empty. The date is overwritten on each pass, so the last quotation in the
        // order leaves its own.
        all.Number = quotations.Count() == 1 ? one.Number : QString();
        all.Date = one.Date;
        std::ranges::copy_if(one.Lines, std::back_inserter(all.Lines), [&](const illustration::Line& line) { return keys.contains(line.Key); });
    }
    return all;
}

// The plan can be chosen among the lines of the quotation; the first one is, unless the caller has named another.
void OfferLines(Row settings)
{
    RecordSet lines(Db(), R"(select d.QuotationDetailInternalNo, p.PlanNo, d.Term, d.PremiumPayiTerm, d.SumAssured from QuotationDetail as d
        join InsurancePlan as p on p.PlanInternalNo = d.PlanInternalNo where d.QuotationInternalNo = :quotation order by d.QuotationDetailInternalNo)");
    lines.Open({{"quotation", settings.Int("quotation")}});
    Codes choices;
    for (const Row& line : lines.Rows())
        choices.push_back(
            {QString("%1/%2/%3  %4")
                 .arg(line.Text("PlanNo"), line.Text("Term"), line.Text("PremiumPayiTerm"), FormatAmount("#,0", line.Amount("SumAssured"))),
             line.Value("QuotationDetailInternalNo")});
    settings.Suggest("record", choices);
    if (!lines.Find({{"QuotationDetailInternalNo", settings.Int("record")}}))
        settings["record"] = choices.empty() ? QVariant() : choices.front().second;
}

}

Entity SpecificPlanPresentation()
{
    // A caller may name just the line. This must stand before OfferLines in the rules: when the
    // settings run them in turn, OfferLines reads the quotation set here and so finds the record
    // among its lines.
    const auto findQuotation = [](Row settings) {
        if (settings.Woke("record") && settings.Has("record")) settings["quotation"] = QuotationOf(settings.Int("record"));
    };
    const auto load = [](Row settings) {
        Offer offer = LoadLines({settings.Int("record")});
        // Without lines there is no plan to name the title after, and front() would be undefined.
        // The empty offer is refused later, when the report is calculated.
        if (!offer.Lines.empty()) offer.Title = plans::PlanRow(offer.Lines.front().PlanInternalNo).PlanName + " Presentation";
        return offer;
    };
    return NewsletterSettings({Kind::SpecificPlan,
                               "Specific Plan Presentation",
                               "Specific Plan Presentation",
                               {QuotationNumber("quotation", true), {"Plan No :", "record", Start{0}}},
                               {{{"record"}, findQuotation}, {{"quotation"}, OfferLines}},
                               load,
                               "Please select a  Plan No"});
}

Entity MultiPlanPresentation()
{
    const auto load = [](Row settings) {
        Offer offer = LoadQuotation(settings.Int("record"));
        offer.Title = "Multi Plan Presentation";
        return offer;
    };
    return NewsletterSettings({Kind::MultiPlan,
                               "Multi-Plan Presentation",
                               "Multi Plan Presentation",
                               {QuotationNumber("record", true)},
                               {},
                               load,
                               "Please, Select Presentation No"});
}

Entity GroupPresentationReport()
{
    // Lines may be ticked in the list of presentations. Without them, those of one presentation are shown.
    Field number = QuotationNumber("quotation", true);
    // When lines were ticked beforehand there is a record but no quotation, and the number does
    // not apply.
    number.only = If{[](Row settings) { return settings.Has("quotation") || !settings.Has("record"); }, true};
    const auto takeLines = [](Row settings) {
        if (!settings.Woke("quotation")) return;
        QStringList keys;
        for (const illustration::Line& line : LoadQuotation(settings.Int("quotation")).Lines) keys << QString::number(line.Key);
        settings["record"] = keys.join(',');
    };
    const auto load = [](Row settings) {
        // A quotation takes precedence over the ticked keys. The keys alone may come from several
        // quotations, which LoadLines merges.
        return settings.Has("quotation") ? LoadQuotation(settings.Int("quotation")) : LoadLines(Ticked(settings, "record"));
    };
    return NewsletterSettings({Kind::Group,
                               "Group Presentation Report",
                               "Group Presentation",
                               {number, {"", "record", Hidden}},
                               {{{"quotation"}, takeLines}},
                               load,
                               "Please select Plans for group presentation"});
}

}
