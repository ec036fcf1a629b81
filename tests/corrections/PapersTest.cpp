/*
 * Checks that what is printed or shown follows from the present entries alone, and that an offer's
 * paper names the amounts of its lines. For reports and calculator pages, Remains uses one form
 * again and again, copies its final entries into a new one and compares what both tell. For
 * offers, NotPrinted saves a document, prints it by its key and looks for each sum and premium
 * among the printed words. Both are run through TryEach, where the seed picks the document and
 * also sets the dice.
 */
#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "corrections/SavedChanges.h"
#include "corrections/WrongRecords.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "lines/Price.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/print/Pages.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/reckoners/Reckoners.h"
#include "programs/MainScreens.h"
#include "quotations/calculator/Calculator.h"

// What papers tell, and the settings beside them: whatever stood there before, OK prints what they show. RECORD=Reckoner keeps to the reports with
// Reckoner in their name.

using namespace corrections;

namespace {
// The document keeps a reference to the report, not a copy, so the entity must outlive each module
// made from it. Every input counts as open here.
Document SettingsOf(const Entity& report, const Screens& screens)
{
    Document document{report.name, [&report] { return MakeModule(Db(), report); }, {}};
    for (const Page& page : report.pages) AddInputs(document.inputs, page.fields, screens, {}, [](EntityModule&) { return true; });
    return document;
}

// What it prints, or why it doesn't.
QStringList PrintedBy(EntityModule& settings)
{
    QStringList words;
    // A report that fails halfway may have left some words behind. They are dropped for the reason
    // alone, so two forms that refuse alike compare as equal.
    const QString refusal = RefusalOf([&] {
        for (const auto& page : print::LayOut(std::make_shared<const print::Report>(settings.entity.report(settings.Set().Current()))).pages)
            for (const auto& item : page.items) words << item.text;
    });
    return refusal.isEmpty() ? words : QStringList("refused: " + refusal);
}

// Fields shown as empty are left out, so an empty field and one that isn't shown at all count as
// the same.
QStringList FilledBy(EntityModule& form)
{
    QStringList filled = ShownBy(form);
    filled.removeIf([](const QString& field) { return field.endsWith(" = empty"); });
    return filled;
}

// What `tell` says of a form that was used for other things before, and what it says of a new one with the same entries.
QStringList Remains(const Document& document, unsigned seed, QStringList& story, QStringList (*tell)(EntityModule&))
{
    Dice dice(seed);
    story << document.name + ", again and again:";
    Entry used(document, story);
    {
        // The wrong records last until the end of this block. The form is filled and told once
        // while they stand, and that result is thrown away; what matters is whether it leaves
        // anything behind in the later one.
        const WrongRecords wrong(Db(), dice);
        used.TypeAll(dice);
        tell(*used.module);
    }
    // One to four fields are typed again, so most entries of a longer form stay from the first
    // filling. The index needs at least one input, as the range would otherwise end at -1.
    for (int changes = dice.Roll(1, 4); changes > 0; --changes) used.TypeAny(size_t(dice.Roll(0, int(document.inputs.size()) - 1)), dice);
    const QStringList is = tell(*used.module);    // A presentation reads changed lines anew, and its title with them.

    story << "opened anew:";
    Entry anew(document, story);
    // Only inputs that are open in the used form are compared. One that is open there but closed
    // in the new form counts as a difference, whatever its value.
    const auto differs = [&](const Input& input) {
        return input.isOpen(*used.module) && (!input.isOpen(*anew.module) || anew.Read(input) != used.Read(input));
    };
    // Typing one field can change or open another that was already passed, so the copying goes
    // round three times. Each round types just what still differs.
    for (int round = 0; round < 3; ++round)
        for (size_t field = 0; field < document.inputs.size(); ++field)
            if (differs(document.inputs[field])) anew.Type(field, used.Read(document.inputs[field]));
    QStringList remains;
    for (const Input& input : document.inputs)
        if (differs(input)) remains << "shown    " + input.name + " = " + Shown(used.Read(input)) + ", anew " + Shown(anew.Read(input));
    const QStringList wanted = tell(*anew.module);
    // The told lines are compared only if all entries agree, since other entries would explain
    // another text. The loop ends at the first difference, and value() gives an empty text past
    // the end of the shorter list.
    for (int i = 0; remains.isEmpty() && i < std::max(is.size(), wanted.size()); ++i)
        if (is.value(i) != wanted.value(i)) remains << "told     = " + is.value(i) + " for " + wanted.value(i);
    return remains;
}

// The lines of a saved offer whose sum or premium its paper doesn't tell.
QStringList NotPrinted(const Document& document, const lines::LineTable& lines, const Entity& paper, unsigned seed, const SavedChanges& saved,
                       QStringList& story)
{
    QStringList missing;
    story << document.name + ':';
    saved.By([&] {
        Dice dice(seed);
        Entry entry(document, story);
        entry.TypeAll(dice);
        entry.module->FormSave();
        const auto settings = MakeModule(Db(), paper);
        settings->FormRefresh();
        // The paper finds its offer by this key, so the document must have been saved before.
        settings->Set().Current()["record"] = entry.module->Key();
        const QString words = PrintedBy(*settings).join(' ');
        story << words.left(300);
        // The offer is opened anew, so the paper is held against the lines as they were stored,
        // not as the form still shows them.
        Entry again(document, story, entry.module->Key());
        for (const Row& row : again.module->Set(lines.name).Rows()) {
            const lines::PlanLine line = lines.Read(row);
            const auto tells = [&](Money amount) { return words.contains(FormatAmount("#,0", amount)); };
            if (!tells(line.SumAssured)) missing << "sum of " + QString::number(line.PlanInternalNo) + " = " + line.SumAssured.ToText();
            // A paper may give the premium with or without the first year's tax. For a premium of
            // 10,000 and a tax of 450, either 10,000 or 10,450 will do.
            if (!tells(line.Premium) && !tells(line.Premium + lines::FirstYearTax(line)))
                missing << "premium of " + QString::number(line.PlanInternalNo) + " = " + line.Premium.ToText();
        }
    });
    return missing;
}
}

class Papers : public sample::SampleTest {
protected:
    Papers() { db.Run("delete from Caption"); }    // Each paper closes with any of them.
};
BOTH_ENGINES(Papers);

// It comes first, since the others leave settings that no offer is printed with.
TEST_P(Papers, TellWhatTheirOffersShow)
{
    struct Offer {
        Document document;
        // The table is held by reference, while the document and the paper are copies that live as
        // long as the list of offers.
        const lines::LineTable& lines;
        Entity paper;
    };
    std::vector<Offer> offers{{Quotations(), quotationLines, presentations::MultiPlanPresentation()},
                              {Keymen(), keymanLine, presentations::KeymanPresentation()},
                              {GroupPresentations(), planning::groupLines, planning::GroupPreview()},
                              {Optaras(), goals::combinationLines, goals::OptaraPresentation()}};
    for (const Document& goal : Goals()) offers.push_back({goal, goals::combinationLines, goals::OptaraPresentation()});
    if (db.inSave.empty()) ledger::Attach(db);
    const SavedChanges saved(db);
    TryEach(int(offers.size()), [&](int seed, QStringList& story) {
        // The remainder keeps any seed within the list: with 6 offers, seed 8 gives 8 % 6 = 2, the
        // group presentation.
        const auto& [document, lines, paper] = offers[size_t(seed) % offers.size()];
        return std::pair(document.name, NotPrinted(document, lines, paper, unsigned(seed), saved, story));
    });
}

TEST_P(Papers, PrintWhatTheirSettingsShow)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    std::vector<Document> documents;
    // Reports without any input are passed over, because Remains has to pick a field to change.
    // The entities belong to the screens, which are declared first and so outlive the documents
    // that refer to them.
    for (const Entity* entity : screens.Entities())
        if (entity->report && !entity->pages.empty() && entity->name.contains(qEnvironmentVariable("RECORD")))
            if (Document settings = SettingsOf(*entity, screens); !settings.inputs.empty()) documents.push_back(settings);
    if (documents.empty()) GTEST_SKIP() << "no report has the name RECORD";
    TryEach(int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, Remains(document, unsigned(seed), story, PrintedBy));
    });
}

TEST_P(Papers, CalculatorPagesShowWhatIsTyped)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    // The documents refer to the entities of these pages, so the calculator has to stay alive
    // until the last try.
    calculator::Calculator pages(db);
    std::vector<Document> documents;
    for (int i = 0; i < pages.Count(); ++i) {
        documents.push_back(SettingsOf(pages.Module(i).entity, screens));
        std::erase_if(documents.back().inputs, [](const Input& input) { return input.name == "PolicyPropInternalNo"; });    // It fills all pages.
    }
    // There are twice as many tries as pages, and the remainder leads a higher seed back to a
    // page: with 4 pages, seed 5 takes the second.
    TryEach(2 * int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, Remains(document, unsigned(seed), story, FilledBy));
    });
}
