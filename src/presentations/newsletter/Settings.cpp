#include "presentations/newsletter/Settings.h"
#include "core/LookUps.h"
#include "core/Milestones.h"
#include "lines/LineTable.h"
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/Settings.h"
#include "presentations/common/Covers.h"
#include "presentations/common/Quotations.h"
#include "presentations/newsletter/Choices.h"
#include "presentations/newsletter/TopUps.h"

using namespace entity;

namespace presentations {
namespace {
using illustration::IsLifelong, illustration::Line;

// What one open newsletter has loaded, with the user's changes.
struct Loaded {
    Offer offer;
    TopUpSchedule schedule;
    std::vector<Line> stored;    // The lines as they were read.
    bool isOutdated = false;     // Something has been saved since.
    std::unique_ptr<QObject> listener;
    OptionTicks beforeFund, beforeInstalments;    // What stood in place of that which the lines have asked for.
};
using State = std::shared_ptr<Loaded>;

// The day on which the presentation's oldest holder is so old.
QDate DateAtAge(const std::vector<Line>& lines, int age)
{
    const QDate start = illustration::GetPresentationStartDate(lines);
    const Line& oldest = illustration::OldestOf(lines);
    return start.addYears(age - oldest.Plan()->GetAge(oldest.HolderBirthDate, start));
}

// The report ends with the last maturity, or at an age that the user chooses if a line goes on for life.
void SuggestEnd(Row settings, const std::vector<Line>& lines)
{
    QDate end;
    for (const Line& line : lines) end = std::max(end, line.DOC.addYears(line.Term));
    Codes ages;
    for (int age = 0; age <= 100 && std::ranges::any_of(lines, IsLifelong); ++age)
        if (DateAtAge(lines, age).year() >= end.year()) ages.push_back({QString::number(age), age});
    settings.Suggest("maturityAge", ages);
    settings["maturityAge"] = ages.empty() ? QVariant() : ages.back().second;
    settings["reportUpto"] = ages.empty() ? end : DateAtAge(lines, 100);
}

void SuggestScenarios(Row settings, const std::vector<Line>& lines)
{
    std::vector<PolicySpan> spans;
    QDate start = lines.front().DOC, end;
    for (const Line& line : lines) {
        spans.push_back({line.DOC, line.Term});
        start = std::min(start, line.DOC);
        end = std::max(end, line.DOC.addYears(line.Term > 0 ? line.Term : 100 - GetAgeOnDate(false, line.HolderBirthDate, line.DOC)));
    }
    const QStringList years = GetMilestoneYears(spans, lines.front().HolderBirthDate).split(',');
    for (int i = 0; i < 3; ++i) settings["earlyDeath" + QString::number(i + 1)] = years.value(i).toInt();
    settings["disabilityPeriod"] = WholeYears(start, end) / 2;
}

// What the lines ask for holds for them alone: `own` comes back when others are loaded, unless the user has unticked the option since.
void Follow(Row settings, bool isAsked, const char* option, const OptionTicks& own, OptionTicks& before)
{
    if (isAsked == !before.empty()) return;
    if (isAsked && !settings.Bit(option)) {
        before = own;
        settings[option] = true;
    } else if (const OptionTicks ticks = std::exchange(before, {}); settings.Bit(option))
        for (const auto& [name, on] : ticks) settings[name] = on;
}

// A fund is shown with what it could be surrendered for, and a goal with the instalments that it was made for.
void FollowLines(Row settings, Kind kind, Loaded& loaded)
{
    const std::vector<Line>& lines = loaded.offer.Lines;
    const bool isFund = kind == Kind::SpecificPlan && lines.front().Plan()->traits.unitLinked;
    Follow(settings, isFund, "SurrenderValueList", ColumnsOf(settings), loaded.beforeFund);
    const bool isInInstalments =
        kind == Kind::Combination && std::ranges::any_of(lines, [](const Line& line) { return line.InstallmentPeriod >= 2; });
    Follow(settings, isInInstalments, "srpMaturityInstallment", {{"srpMaturityInstallment", false}}, loaded.beforeInstalments);
}

// The year table has room for two columns. Once the user unticks the one that a fund is shown with, that comes back whose place it took.
void GiveBack(Row settings, const OptionTicks& beforeFund)
{
    if (!settings.Woke("SurrenderValueList") || settings.Bit("SurrenderValueList")) return;
    if (std::ranges::count(ColumnsOf(settings), true, &OptionTicks::value_type::second) > 1) return;
    const auto left = std::find_if(beforeFund.rbegin(), beforeFund.rend(), [&](const auto& own) { return own.second && !settings.Bit(own.first); });
    if (left != beforeFund.rend()) settings[left->first] = true;
}

QString TitleOf(const Offer& offer) { return offer.Title.isEmpty() ? "Group Plan Presentation" : offer.Title; }

void Load(const Source& source, Loaded& loaded, Row settings)
{
    Offer offer = source.load(settings);
    for (const Line& line : offer.Lines) Refuse(!line.Plan(), "Please select plan no");
    loaded.offer = std::move(offer);
    const std::vector<Line>& lines = loaded.stored = loaded.offer.Lines;
    loaded.schedule = TopUpSchedule(lines);
    loaded.isOutdated = false;
    loaded.listener = std::make_unique<QObject>();
    Db().OnSave(loaded.listener.get(), [&loaded](const Changes&) { loaded.isOutdated = true; });
    if (lines.empty()) return;
    if (source.kind != Kind::Combination) loaded.schedule.LoadQuotationTopups();
    settings["title"] = TitleOf(loaded.offer);
    SuggestEnd(settings, lines);
    SuggestScenarios(settings, lines);
    FollowLines(settings, source.kind, loaded);
}

// What the user has entered here was meant for the lines as they were: title, details and top-ups go with them.
void LoadAnew(const Source& source, Loaded& loaded, Row settings)
{
    for (const Rule& rule : source.rules) rule.then(settings);
    Load(source, loaded, settings);
}

// The lines may have been changed in their own dialog, or at another desk.
void LoadIfChanged(const Source& source, Loaded& loaded, Row settings)
{
    if (!loaded.isOutdated) return;
    for (const Rule& rule : source.rules) rule.then(settings);    // Which lines there are to choose.
    const auto isSame = [](const Line& one, const Line& other) {
        return one.HolderBirthDate == other.HolderBirthDate && one.HolderSex == other.HolderSex && one.IncomeTaxSlab == other.IncomeTaxSlab &&
               one.GoalName == other.GoalName && lines::HaveSameFigures(one, other);
    };
    Offer offer = source.load(settings);
    if (!std::ranges::equal(offer.Lines, loaded.stored, isSame)) return Load(source, loaded, settings);
    if (settings.Text("title") == TitleOf(loaded.offer)) settings["title"] = TitleOf(offer);
    offer.Lines = std::move(loaded.offer.Lines);              // With what the user has changed here.
    for (Line& line : offer.Lines) plans::LoadLives(line);    // Of several lives it keeps the names.
    loaded.offer = std::move(offer);
    loaded.isOutdated = false;
}

QString StyleOf(Row settings) { return settings.Bit("EmployerEmployeeIncomeTaxRule") ? "NE" : settings.Text("style"); }

void CheckNumbers(Row settings)
{
    CheckRates(settings);
    for (const char* years : {"breakEvenFromYear", "benefitStartAge", "earlyDeath1", "earlyDeath2", "earlyDeath3", "disabilityPeriod"})
        Refuse(settings.Int(years) < 0 || settings.Int(years) > 100, "Please enter a number from 0 to 100", years);
}

print::Report CalculatePresentation(const Source& source, Loaded& loaded, Row settings)
{
    LoadIfChanged(source, loaded, settings);
    const std::vector<Line>& lines = loaded.offer.Lines;
    Refuse(lines.empty(), source.nothingChosen, source.fields.back().Is(Hidden) ? source.fields.front().column : "record");
    // Cover and pensions go by the age, and each page names it.
    for (const Line& line : lines)
        if (!line.HolderBirthDate.isValid())
            Refuse(true, "Birth date of " + GetMemberName(line.HolderInternalNo) + " is not entered in Member record");
    CheckNumbers(settings);
    Refuse(settings.Date("reportUpto") > lines.front().DOC.addYears(120), "The report can't go on for more than 120 years", "reportUpto");
    if (source.kind != Kind::Combination && loaded.schedule.SaveTopupsToQuotations()) loaded.stored = source.load(settings).Lines;

    const auto content = std::make_shared<Content>(Content{source.kind, loaded.offer});
    content->offer.Title = settings.Text("title");
    content->style = StyleOf(settings);
    content->language = settings.Has("language") ? settings.Text("language") : "ENG";
    content->choices = ApplyReportTree(settings, source.kind);
    content->options = OptionsOf(settings, content->choices);
    loaded.schedule.ApplyTo(content->offer.Lines);
    const InLanguage speaking(content->language);
    content->figures = illustration::Illustrate(content->offer.Lines, content->options);
    // The plan has company if the holder's policies come in.
    if (content->kind == Kind::SpecificPlan && content->figures.Lines.size() > 1) content->kind = Kind::MultiPlan;
    ReadTexts(*content, settings.Int("introduction"));
    return MakeNewsletter(content);
}

Fields MainFields()
{
    const If notScheme{[](Row settings) { return !settings.Bit("EmployerEmployeeIncomeTaxRule"); }};
    Codes styles;
    for (int style = 1; style <= 7; ++style) styles.push_back({"Style " + QString::number(style), 'N' + QString::number(style)});
    const Codes languages{{"English", "ENG"}, {"Marathi", "MAR"}, {"Hindi", "HIN"}, {"Gujrati", "GUJ"}};
    const Pick introductions{.sql = "select IntroductionInternalNo, Name from Introduction order by Name"};
    return {{"Report Title :", "title", Wide, notScheme},
            {"Format Style :", "style", styles, notScheme, Start{"N2"}, Kept{"PresentationFormat"}},
            {"", "preview", Picture, Start{QByteArray("")}},
            {"Introduction Type :", "introduction", introductions, Translated, notScheme, Start{0}},
            {"Language :", "language", languages, Start{"ENG"}, Kept{"Language"}},
            {"Don't show this dialog box", "AutoConfirm", Start{false}}};
}

Fields DetailFields(const State& state)
{
    const If hasLines{[state](Row) { return !state->offer.Lines.empty(); }};
    // Only the plans sold since 2014 have such scenarios.
    const If isRecent{[state](Row) { return std::ranges::any_of(state->offer.Lines, [](const Line& line) { return line.DOC.year() >= 2014; }); }};
    // This section stays ticked for the next presentation, so only the user ticks it.
    const auto editLines = [state](Row settings, Screens& screens) {
        if (EditLineDetails(state->offer.Lines, screens) && !settings.Bit("srpMaturityInstallment"))
            ask->Say("The instalments are shown once \"Maturity Amount in Installment\" is ticked under Sections");
    };
    return {{"Report Upto :", "reportUpto", Start{QDate()}},
            {"Maturity Age :", "maturityAge", Start{0}, If{[state](Row) { return std::ranges::any_of(state->offer.Lines, IsLifelong); }, true}},
            ReinvestmentRate("Taxfree Investment Rate :"),
            LoanRate("Loan Reinvestment Rate :"),
            {"Breakeven From Year :", "breakEvenFromYear", Start{0}},
            {"Benefit Start Age :", "benefitStartAge", Start{0}},
            {"Death Scenario Period :", "earlyDeath1", Start{0}, isRecent},
            {"", "earlyDeath2", Start{0}, isRecent},
            {"", "earlyDeath3", Start{0}, isRecent},
            {"Disability Scenario Period :", "disabilityPeriod", Start{0}, isRecent},
            {"Quotation Detail...", "", Wide, hasLines, Press{editLines}},
            {"Topup && Withdrawal...", "", Wide, hasLines, Press{[state](Row, Screens& screens) { EditTopUps(state->schedule, screens); }}}};
}

std::vector<Rule> Rules(const Source& source, const State& state)
{
    std::vector<Rule> rules = source.rules;
    const auto chooseAge = [state](Row settings) {
        if (settings.Has("maturityAge") && !state->offer.Lines.empty())
            settings["reportUpto"] = DateAtAge(state->offer.Lines, settings.Int("maturityAge"));
    };
    const auto keep = [](Row settings) {
        if (settings.Woke("AutoConfirm")) SetShowPresentationOnSave(settings.Bit("AutoConfirm"));
    };
    rules.insert(rules.end(),
                 {{{"record"}, [source, state](Row settings) { Load(source, *state, settings); }},
                  {{"maturityAge"}, chooseAge},
                  {{"style", "EmployerEmployeeIncomeTaxRule"}, [](Row settings) { settings["preview"] = QVariant(CoverPreview(StyleOf(settings))); }},
                  {{"AutoConfirm"}, keep},
                  {{"SurrenderValueList"}, [state](Row settings) { GiveBack(settings, state->beforeFund); }}});
    std::ranges::move(OptionRules(), std::back_inserter(rules));
    return rules;
}

void Begin(Row settings)
{
    UntickWithoutRates(settings);
    settings["AutoConfirm"] = IsShowPresentationOnSave();
    settings["introduction"] = Db().Value("select IntroductionInternalNo from Introduction order by coalesce(IsDefault, 0) desc, Name limit 1");
}

// The link of the number opens the document. Only when that was saved is it read anew.
Fields Reloading(Fields fields, const Source& source, const State& state)
{
    for (Field& field : fields)
        if (field.Is(Link) && field.pick)
            field.press = Press{[source, state, entity = field.pick->entity, column = field.column](Row settings, Screens& screens) {
                Refuse(!settings.Has(column), "Invalid No", column);
                bool isSaved = false;
                QObject whileOpen;
                Db().OnSave(&whileOpen, [&](const Changes& changes) { isSaved |= !changes.keys.isEmpty(); });
                screens.Open(entity, settings.Value(column));
                if (isSaved) LoadAnew(source, *state, settings);
            }};
    return fields;
}

Entity Declare(const Source& source)
{
    const auto state = std::make_shared<Loaded>();
    Fields main = Reloading(source.fields, source, state);
    std::ranges::move(MainFields(), std::back_inserter(main));
    return {.name = source.name,
            .caption = source.caption,
            .newRow = Begin,
            .rules = Rules(source, state),
            .pages = {{"Main", main}, {"Details", DetailFields(state)}, {"Sections", {ReportTree(source.kind)}}},
            .report = [source, state](Row settings) { return CalculatePresentation(source, *state, settings); }};
}

}

// Each opening is declared anew, so that it has lines of its own.
Entity NewsletterSettings(const Source& source)
{
    Entity settings = Declare(source);
    settings.module = [source](Database& db) { return std::make_unique<EntityModule>(db, Declare(source)); };
    return settings;
}

Entity CombinationPresentation(const QString& name, const Field& number, const std::function<Offer(int key)>& load)
{
    const auto chosen = [load](Row settings) { return settings.Has("record") ? load(settings.Int("record")) : Offer(); };
    return NewsletterSettings({Kind::Combination, name, name, {number}, {}, chosen, "Please, Select Presentation No"});
}

}
