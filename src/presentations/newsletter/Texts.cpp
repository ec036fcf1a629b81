/*
 * Fills a newsletter's wording from the database: the names, descriptions and pictures of the
 * plans, the riders, the annuity options, the client's name and address, and the introduction.
 * ReadTexts is the way in, and it needs the figures, options and language of the content to be set
 * beforehand. The translated texts pass through InBothLanguages, so whatever lacks a translation
 * keeps its English wording. PlanName looks up what ReadTexts has stored and must come after it,
 * while TaxSlabs needs only the figures.
 */
#include "presentations/newsletter/Content.h"
#include "reports/common/Address.h"

namespace presentations {
namespace {

// Gives the rows in English and then those in the language, so that these replace them.
void InBothLanguages(const QString& sql, Values values, const QString& language, const std::function<void(Row)>& take)
{
    // The condition is appended with "and", so the query passed in must already have a where
    // clause and must call its table of descriptions d.
    RecordSet rows(Db(), sql + " and d.Language in ('ENG', :language) order by case when d.Language = 'ENG' then 0 else 1 end");
    values.push_back({"language", language});
    rows.Open(values);
    for (const Row& row : rows.Rows()) take(row);
}

void Take(Content::Text& text, Row row, const char* name)
{
    // What the second language leaves empty doesn't wipe out the English text taken just before.
    if (row.Has(name)) text.name = Tr(row.Text(name));
    if (const QByteArray description = row.Value("Description").toByteArray(); !description.isEmpty()) text.description = description;
}

// A colour is stored by its name, or as a number with blue in its highest byte.
QColor StoredColour(QString text)
{
    bool isNumber = false;
    // $00FF8040 is read as 0x00FF8040 and gives red 64, green 128 and blue 255. The $ is replaced
    // before the base is chosen. Text that is no number is a name: clRed becomes Red.
    const int value = text.replace('$', "0x").toInt(&isNumber, text.startsWith("0x") ? 16 : 10);
    return isNumber ? QColor(value & 255, value >> 8 & 255, value >> 16 & 255) : QColor(text.startsWith("cl") ? text.mid(2) : text);
}

void ReadPlans(Content& content)
{
    QVariantList plans, riders;
    for (const illustration::LineRow& line : content.figures.Lines) {
        plans << line.PlanInternalNo;
        // The plan's own name goes in first, so that a plan without any description still has one.
        content.plans[line.PlanInternalNo].name = plans::PlanRow(line.PlanInternalNo).PlanName;
        for (const plans::TRider& rider : line.Riders) riders << rider.RiderInternalNo;
    }
    InBothLanguages("select d.*, p.PlanImage, p.HighlightColor from PlanDescription as d "
                    "join InsurancePlan as p on p.PlanInternalNo = d.PlanInternalNo where d.PlanInternalNo in (:plans)",
                    {{"plans", plans}}, content.language, [&](Row row) {
                        Content::Text& text = content.plans[row.Int("PlanInternalNo")];
                        Take(text, row, "PlanName");
                        if (const QByteArray feature = row.Value("MainFeature").toByteArray(); !feature.isEmpty()) text.feature = feature;
                        text.picture = row.Value("PlanImage").toByteArray();
                        text.colour = StoredColour(row.Text("HighlightColor"));
                    });
    InBothLanguages("select d.* from RiderDescription as d where d.RiderInternalNo in (:riders)", {{"riders", riders}}, content.language,
                    [&](Row row) { Take(content.riders[row.Int("RiderInternalNo")], row, "Name"); });
    // The annuity options don't depend on the figures, so all are read; the empty condition is
    // there for the "and" that follows.
    InBothLanguages("select d.* from AnnuityOptionDescription as d where 1 = 1", {}, content.language,
                    [&](Row row) { content.annuityOptions[row.Int("AnnuityOptionInternalNo")] = Tr(row.Text("Name")); });
}

// A prospective client has an address of his own; a client lives with his family.
void ReadClient(Content& content)
{
    // The left joins keep the member's row even when there is no family or address. If both
    // addresses exist, the family's is used.
    RecordSet member(Db(), "select m.Name, m.PrintName, " + reports::AddressColumns("a", "") + R"( from Member as m
        left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo
        left join ProspectiveClient as p on p.ProspectiveClientInternalNo = m.MemberInternalNo
        left join Address as a on a.AddressInternalNo = coalesce(f.AddressInternalNo, p.AddressInternalNo) where m.MemberInternalNo = :member)");
    member.Open({{"member", content.figures.HolderInternalNo}});
    if (!member.Count()) return;
    content.client = member.At(0).Text(member.At(0).Has("PrintName") ? "PrintName" : "Name");
    content.address = reports::FormatDataSetAddress(member.At(0)).join(", ");
}

}

void ReadTexts(Content& content, int introduction)
{
    ReadPlans(content);
    ReadClient(content);
    const bool isScheme = content.options.EmployerEmployeeIncomeTaxRule;
    // For an employer's scheme the introduction is found by its fixed name, and the number passed
    // in is ignored.
    InBothLanguages(
        "select d.*, i.Name from IntroductionDescription as d join Introduction as i on i.IntroductionInternalNo = d.IntroductionInternalNo "
        "where " +
            QString(isScheme ? "i.Name" : "i.IntroductionInternalNo") + " = :wanted",
        {{"wanted", isScheme ? QVariant("Employer Employee") : QVariant(introduction)}}, content.language,
        [&](Row row) { Take(content.introduction, row, "Name"); });
    // Take has just stored the name used for the search, which isn't meant as a heading.
    if (isScheme) content.introduction.name = Tr("Introduction");
}

QString Content::PlanName(const illustration::LineRow& line) const
{
    // The plan must have been read, as at() adds no entry. An option of 2 appends " - " and the 2;
    // an option of 0 appends nothing.
    QString name = plans.at(line.PlanInternalNo).name;
    for (const Money option : {line.SurvivalBenefitOption, Money(line.CancerCoverOption)})
        if (option > 0 && !line.plan->traits.options.empty()) name += " - " + option.ToText();
    return name;
}

QString TaxSlabs(const illustration::Illustration& figures)
{
    QStringList slabs;
    // Payers at 20, 30 and 20 percent give two rates, in that order. They are compared as
    // formatted text, so rates that print alike appear once.
    for (const illustration::Payer& payer : figures.Payers)
        if (const QString slab = Rate(payer.IncomeTaxSlab); payer.IncomeTaxSlab > 0 && !slabs.contains(slab)) slabs << slab;
    return slabs.join(" / ");
}

}
