/*
 * Puts the whole newsletter together: sections, cover, header and the means to edit its table.
 * MakeNewsletter sets the language, and Body then runs through a fixed list of section makers,
 * each of which turns the same Content into blocks or into nothing. The order of that list is the
 * order on paper, unless an option moves some sections to the end. After an edit the report is
 * made anew from a changed copy of the content, so all sections see the new figures.
 */
#include "core/People.h"
#include "platform/system/Today.h"
#include "presentations/common/Covers.h"
#include "presentations/newsletter/Content.h"
#include "quotations/Parties.h"
#include "reports/common/LetterHead.h"

namespace presentations {
using namespace print;

namespace {

struct Entry {
    const char* name;
    const char* option;    // Without one it always prints.
    // Gives an empty list when the section doesn't apply to these plans; Body then adds nothing
    // for it.
    Blocks (*make)(const Content&);
    int last = 0;             // With "Print On Last Page" it moves to this place at the end.
    bool mayBreak = false;    // Its long tables go on on the next page. All others stay whole if they fit on one.
};

// An offer may come without details, and calling an empty std::function would throw. The call
// happens while the body is built, when MakeNewsletter has already set the language.
Blocks Details(const Content& content) { return content.offer.Details ? content.offer.Details() : Blocks(); }

// One option may govern several entries: "srpPresentationDetail" switches the highlights, the plan
// table and the annuity table together. The numbers order the end of the report under
// "PrintOnLastPage": plan table 1, other premiums 2, class extra 3, back dating 4, commission 5,
// highlights 6, all after the entries with 0.
const Entry entries[] = {{"srpHighLight", "srpPresentationDetail", sections::Highlights, 6},
                         {"srpDescription", nullptr, sections::Description},
                         {"srpDescription135", nullptr, sections::ChildPlanTitle},
                         {"srpCombinationPresentationDetail", nullptr, Details},
                         {"srpPresentationDetail", "srpPresentationDetail", sections::PresentationDetail, 1},
                         {"srpPremiumRiskLoan", "srpPremiumRiskLoan", sections::PremiumRiskLoan},
                         {"srpRiskCoverWithCashFlow", "srpRiskCoverWithCashFlow", sections::RiskCoverWithCashFlow, 0, true},
                         {"srpHolderWise", nullptr, sections::HolderWise},
                         {"srpPlan114", nullptr, sections::Dependant},
                         {"srpPlan121", nullptr, sections::Disease},
                         {"srpJointPremiumRiskLoan", nullptr, sections::JointLife},
                         {"srpEarlyDeath", "srpEarlyDeath", sections::EarlyDeath},
                         {"srpDisability", "srpDisability", sections::Disability},
                         {"srpJeevanTarun", nullptr, sections::PlanOptions},
                         {"srpCancerCoverOption", nullptr, sections::IllnessStages},
                         {"srpReturnCalender", "srpReturnCalender", sections::ReturnCalender, 0, true},
                         {"srpOtherPremiums", "srpOtherPremiums", sections::OtherPremiums, 2},
                         {"srpClassExtra", "srpClassExtra", sections::ClassExtra, 3},
                         {"srpBackDating", "srpBackDating", sections::BackDating, 4},
                         {"srpFund", nullptr, sections::Funds, 0, true},
                         {"srpHealthPlus", nullptr, sections::HealthCover},
                         {"srpAnnuityPeriod", "srpPresentationDetail", sections::AnnuityPeriod},
                         {"srpMaturityInstallment", "srpMaturityOption", sections::Settlements, 0, true},
                         {"srpReturnReinvestment", "srpReturnReinvestment", sections::ReturnReinvestment},
                         {"srpLoanReinvestment", "srpLoanReinvestment", sections::LoanReinvestment},
                         {"srpBreakevenInterest", "srpBreakevenInterest", sections::BreakEven},
                         {"srpLicVsPPF", "srpLicVsPPF", sections::LicVsPPF, 0, true},
                         {"srpLicVsMarket", "srpLicVsMarket", sections::LicVsMarket, 0, true},
                         {"srpIllustrationPlanDetail", "srpIllustrationPlanDetail", sections::BenefitIllustration, 0, true},
                         {"srpSummary", nullptr, sections::Summary},
                         {"srpMedicalReport", "srpMedicalReport", sections::MedicalReport},
                         {"srpCommissionDetail", "srpCommissionDetail", sections::Commission, 5}};

bool HasLongTable(const Block& section)
{
    // A table of 12 rows still counts as short, one of 13 as long. Only the blocks directly in the
    // section are looked at, not tables nested deeper.
    return std::ranges::any_of(section.blocks, [](const Block& block) { return block.table && block.table->rows.size() > 12; });
}

Blocks Body(const Content& content)
{
    // A copy, because the list itself is constant and the next line may reorder it.
    std::vector<Entry> order(std::begin(entries), std::end(entries));
    // The sort must be stable: most entries share the number 0 and have to keep the order in which
    // they are listed.
    if (content.Has("PrintOnLastPage")) std::ranges::stable_sort(order, {}, &Entry::last);
    Blocks body;
    // A maker runs only if its entry has no option or the option is on, so a section that is
    // switched off costs no work.
    for (const Entry& entry : order)
        if (Blocks blocks = !entry.option || content.Has(entry.option) ? entry.make(content) : Blocks(); !blocks.empty()) {
            // This can only take "keep" away, never give it. In an entry that may break, a section
            // with a table of 20 rows loses it and one with 10 rows doesn't; other entries keep
            // what the maker has set.
            for (Block& section : blocks) section.keep &= !entry.mayBreak || !HasLongTable(section);
            body.push_back({.name = entry.name, .blocks = std::move(blocks)});
        }
    return body;
}

CoverTexts CoverOf(const Content& content)
{
    // The cover speaks for the first line, so the offer needs at least one line, and its plan must
    // be among content.plans, as at() throws otherwise.
    const int first = content.offer.Lines.front().PlanInternalNo;
    const Content::Text& plan = content.plans.at(first);
    const bool isOnePlan = content.kind == Kind::SpecificPlan;
    // A title that the user has typed stays as it is. The usual one of a single plan has no translation, but the plan's name has.
    const bool namesPlan = isOnePlan && content.language != "ENG" && content.offer.Title.startsWith(plans::PlanRow(first).PlanName);
    // The employer scheme comes first and replaces even a typed title. After it comes the plan's
    // translated name, and last the offer's title.
    const QString title = content.options.EmployerEmployeeIncomeTaxRule ? Tr("Employer Employee Scheme Presentation")
                          : namesPlan                                   ? plan.name
                                                                        : Tr(content.offer.Title);
    // The values go in by position. The later of the offer's date and today is printed: an offer
    // of last month shows today's date, one dated ahead keeps its own.
    return {title,
            content.client,
            content.address,
            content.offer.Number,
            std::max(content.offer.Date, Today()),
            content.introduction.name,
            content.introduction.description,
            isOnePlan ? plan.feature : QByteArray()};
}

// The agent at the left and the client at the right, or the whole letterhead above the client.
Blocks Header(const Content& content)
{
    // The age is that of today, not that of the offer's date. A text that isn't a plain whole
    // number would become 0 through toInt.
    QStringList about{Tr("Age %1 Yrs").arg(ShownAge(content.figures.HolderInternalNo, Today(), fullAge).toInt())};
    if (!content.offer.Number.isEmpty()) about << Tr("Presentation No :") + ' ' + content.offer.Number;
    const bool whole = content.Has("LetterHeadEveryPage");
    // When the full letterhead stands above, the left part stays empty and only the client's side
    // has text.
    const Block line{.blocks = {{.text = whole ? QString() : reports::LetterHeadFullName(Db()), .role = Role::Strong, .place = {0, 0, 80, 0}},
                                {.blocks = {{.text = content.client, .role = Role::Strong, .align = Qt::AlignRight},
                                            {.text = about.join("   ·   "), .role = Role::Note, .align = Qt::AlignRight}},
                                 .place = {80, 0, 0, 12}}},
                     .space = 1};
    return whole ? Blocks{reports::LetterHeadBlock(Db()), line} : Blocks{line};
}

Ink InkOf(const Content& content)
{
    // The first font option that is set wins, so large goes before small and small before very
    // small. Without one the change is 0.
    const int change = content.Has("FontLarge") ? 1 : content.Has("FontSmall") ? -1 : content.Has("FontVerySmall") ? -2 : 0;
    return {content.Has("TransparentTitle"), content.Has("TransparentData"), content.Has("ShowImages"), change};
}

}

Report MakeNewsletter(const std::shared_ptr<const Content>& shared)
{
    const Content& content = *shared;
    // Must come before the body, cover and header are made, since their texts are translated while
    // they are built, and must live until the function returns.
    const InLanguage speaking(content.language);
    Report report = PresentationReport(content.offer.Title, Body(content), SchemeOf(ThemeOf(content.style), InkOf(content)), content.Has("PageNo"));
    AddCover(report, content.style, CoverOf(content));
    report.header = Header(content);
    // Holds the shared pointer by value, which keeps the content alive for as long as the report
    // can be edited.
    report.editTable = [shared](Screens& screens) -> std::optional<Report> {
        // The edit works on a copy, so the present report's content stays as it was, also when the
        // edit is given up.
        const auto edited = std::make_shared<Content>(*shared);
        if (!EditTable(edited->figures.Years, screens)) return {};
        // The new report carries an edit function over the edited content, so a second edit goes
        // on from the first.
        return MakeNewsletter(edited);
    };
    return report;
}

}
