/*
 * Makes presentations and reckoners from rows of the test database and hands the printed reports
 * to the checks of PaperTest, each under its own name. Keyman puts in the quotation it prints,
 * while the other tests that need a record or holder look up one already there. The cover tests go
 * further: they build a bare report behind a cover, lay it out with print::LayOut and inspect the
 * items page by page for place, colour and font size. A letterhead has to be in the database
 * before the cover that shows it is built.
 */
#include "reports/Paper.h"
#include "presentations/common/Covers.h"
#include "presentations/family/Presentation.h"
#include "presentations/goals/OlderCombination.h"
#include "presentations/reckoners/Reckoners.h"
#include "reports/common/Frame.h"
#include "reports/common/LetterHead.h"
#include <QPainter>

using namespace presentations;

// Every order and layout of the smaller presentations and the family's has rows, stays within the margins and can be read.
class PresentationPaper : public PaperTest {
protected:
    // Appends its own limit, so the query must end where a limit may follow. Where several rows
    // match, the query's own order decides which one is taken.
    int First(const QString& sql) { return db.Int(sql + " limit 1"); }
    // A page behind a cover of this style.
    static print::Report WithCover(const QString& style, const CoverTexts& texts)
    {
        // "family" is no style of AddCover: it selects AddFamilyCover, which takes no style, and a
        // landscape page instead of a portrait one.
        const bool isFamily = style == "family";
        print::Report report = reports::ListReport("Cover", isFamily ? reports::Landscape : reports::Portrait, {{.text = style}});
        if (isFamily)
            AddFamilyCover(report, texts);
        else
            AddCover(report, style, texts);
        return report;
    }
    // Both tests that loop over these styles pick up a new one at once. The lists of styles with
    // highlights and with an introduction, in CoversHaveRoomForWhatTheAgentWrites, must then be
    // brought into line.
    static constexpr auto coverStyles = {"family", "N1", "N2", "N3", "N4", "N5", "N6", "N7", "NE", "KM"};
    // The holder of the lowest-numbered proposal on plan 814. It is read while the fixture is
    // constructed, so db of the base class must be ready by then.
    const int holder = First("select HolderInternalNo from PolicyProposal where PlanInternalNo = 814 order by PolicyPropInternalNo");
};
// Each TEST_P below runs once for every engine named here.
INSTANTIATE_TEST_SUITE_P(, PresentationPaper, testing::Values(Engine::BuiltIn));

TEST_P(PresentationPaper, Keyman)
{
    // One new number serves as the key of both the transaction and the quotation, and later as the
    // record to print.
    const int key = db.GetNextId("InsuranceTransaction");
    Put(db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", day}});
    Put(db, "KeymanQuotation",
        {{"KeymanQuotationInternalNo", key},
         {"HolderInternalNo", holder},
         {"HolderDesignation", "Managing Director"},
         {"CompanyName", "Godavari Precision Castings Pvt. Ltd."},
         {"CorporateIncomeTaxSlab", 25},
         {"CommencementDate", day},
         {"PlanInternalNo", 814},
         {"Term", 25},
         {"PremiumPayiTerm", 25},
         {"SumAssured", 50'00'000},
         {"Mode", "Y"},
         {"Premium", 2'05'000}});
    // The record must stay first, because the plain case below takes it as quotation[0] and leaves
    // the reinvestment rate out.
    const Values quotation{{"record", key}, {"reinvestmentRate", 7}};
    Values all = quotation;
    for (const char* option : {"DraftResolution", "CopyofParticular", "KeymanQuestionare", "AnnexureD", "SpecialAnnexure", "ShowImages"})
        all.push_back({option, true});
    all.push_back({"loanRate", 12});
    Check("keyman", Make(KeymanPresentation(), quotation));
    Check("keyman-all", Make(KeymanPresentation(), all));
    Check("keyman-plain",
          Make(KeymanPresentation(), {quotation[0], {"TransparentTitle", false}, {"TransparentData", false}, {"BreakupGraph", false}}));
}

TEST_P(PresentationPaper, ShowsPicturesWhereTheyAreTicked)
{
    // The last two cases make the same presentation, once for a combination plan below 4 and once
    // for plan 4 itself.
    const struct {
        Entity report;
        const char* records;
    } cases[]{{KeymanPresentation(), "select KeymanQuotationInternalNo from KeymanQuotation"},
              {goals::QuorvanePresentation(), "select CombinationInternalNo from Combination where CombinationPlanInternalNo < 4"},
              {goals::QuorvanePresentation(), "select CombinationInternalNo from Combination where CombinationPlanInternalNo = 4"}};
    for (const auto& [report, records] : cases) {
        // Counts over all pages the items whose kind comes after Fill in the enumeration, so the
        // order of print::Item's kinds matters here: a new kind placed after Fill would be counted
        // as a picture.
        const auto pictures = [&](bool shown) {
            const auto paper = std::make_shared<print::Report>(Make(report, {{"record", First(records)}, {"ShowImages", shown}}));
            qsizetype count = 0;
            for (const print::Page& page : print::LayOut(paper).pages)
                count += std::ranges::count_if(page.items, [](const print::Item& item) { return item.kind > print::Item::Fill; });
            return count;
        };
        // Pictures printed either way cancel out: with 2 when unticked, exactly 3 are expected
        // when ticked. The query in the message tells which case failed.
        EXPECT_EQ(pictures(true), pictures(false) + 1) << records;
    }
}

TEST_P(PresentationPaper, BestSuitablePlan)
{
    // Holds neither a premium nor a sum: the first check below starts from a premium of 60,000,
    // the second from a sum of 1,000,000.
    const Values wish{{"holder", holder}, {"mode", "Y"}, {"term", 20}, {"slab", 30.6}, {"reinvestmentRate", 7}, {"loanRate", 12}};
    CheckEach("best-premium", BestSuitablePlan(), Choices{{"premium", {60'000}}, {"best", {5, 0, -1}}}, wish);
    CheckEach("best-sum", BestSuitablePlan(), Choices{{"sum", {10'00'000}}, {"best", {10, -1}}}, wish);
}

TEST_P(PresentationPaper, Reckoners)
{
    const Values sums{{"sum1", 10'00'000}, {"sum2", 5'00'000}, {"sum3", 3'00'000}};
    CheckEach("reckoner-plan", ReadyReckoner(), Choices{{"plan", {814, 817, 820, 834}}}, sums);
    // Brings its own two sums instead of the three shared by the plan and age reckoners.
    CheckEach("reckoner-cancer", ReadyReckoner(), Choices{{"plan", {905}}, {"sex", {"F"}}}, {{"sum1", 10'00'000}, {"sum2", 20'00'000}});
    CheckEach("reckoner-age", ReadyReckoner(), Choices{{"kind", {"A"}}, {"age", {8, 35}}, {"dotMatrix", {false, true}}}, sums);
    CheckEach("summarised", SummarisedReadyReckoner(), Choices{{"plan", {814, 817, 820, 845}}, {"holder", {holder}}, {"sum", {10'00'000}}},
              {{"yield", true}});
    Check("pension", Make(VarishtaPensionReckoner()));
    Check("vriddhi-808", Make(JeevanVriddhiReckoner(), {{"plan", 808}, {"premium", 50'000}}));
    Check("vriddhi-813", Make(JeevanVriddhiReckoner(), {{"plan", 813}, {"maturitySum", 1'00'000}, {"loyalty", 100}, {"basis", "M"}}));
    // The quotation with the most detail rows, to fill the tables well. The lowest number wins a
    // tie, which keeps the choice the same on every run: if 12 and 15 both have four rows, 12 is
    // printed.
    const int quotation = First("select QuotationInternalNo from QuotationDetail group by 1 order by count(*) desc, 1");
    Check("returns", Make(ProductReturnPresentation(), {{"record", quotation}}));
    Check("annexure", Make(ProposalAnnexure(), {{"record", quotation}}));
}

TEST_P(PresentationPaper, Family)
{
    // The family whose members hold the most proposals, the lowest number winning a tie. Proposals
    // whose holder has no Member row drop out in the join.
    const int family = First("select h.FamilyInternalNo from PolicyProposal as p join Member as h on h.MemberInternalNo = p.HolderInternalNo "
                             "group by 1 order by count(*) desc, 1");
    const Values all{{"srpPremiumDetail", true}, {"srpRiskCover", true}, {"srpCashFlowAdvance", true}, {"srpCashFlowSimple", false}};
    // Takes its first list by value, so appending to it leaves the caller's list and the shared
    // options untouched.
    const auto with = [](Values more, const Values& rest) {
        more.insert(more.end(), rest.begin(), rest.end());
        return more;
    };
    Check("family", Make(family::PolicyPresentation(), {{"record", family}}));
    Check("family-all", Make(family::PolicyPresentation(), with({{"record", family}, {"PLANNAME", false}, {"PrintTaxBenefitTo", true}}, all)));
    Check("family-economy", Make(family::PolicyPresentation(), {{"record", family}, {"TransparentTitle", true}, {"LetterHeadEveryPage", true}}));
    // Chosen by holder instead of by family, so no record is given.
    Check("holder", Make(family::PolicyPresentation(), with({{"by", "H"}, {"holder", holder}}, all)));
}

TEST_P(PresentationPaper, CoversHaveRoomForTheLongestNameAndAddress)
{
    const CoverTexts texts{.title = "New Endowment Plan Presentation",
                           .client = "WING COMMANDER YASHWANTRAO KRISHNARAO DESHMUKH MBB",
                           .address = "FLAT NO 1204 B WING SHRI MAHALAXMI, COOPERATIVE HOUSING SOCIETY LIMITED, BEHIND KASHI VISHVESHWAR TEMPLE RD, "
                                      "THIRUVANANTHAPURAM CANTONMENT, THIRUVANANTHAPURAM RURAL 695001, Tel: 0471-2345678901 0471-2345678902",
                           .date = day,
                           .introductionName = "Family Protection",
                           .introduction = "Thank you for your time."};
    for (const char* style : coverStyles) Check(QString("cover-") + style, WithCover(style, texts));
}

// A letterhead with many lines, a long name and address in the band, and the many features of a plan.
TEST_P(PresentationPaper, CoversHaveRoomForWhatTheAgentWrites)
{
    // The pieces add up to address blocks of one line (short), five (usual) and seven (long).
    const QString street = "Flat No 203, Second Floor, Shri Siddhivinayak Apartment\nBehind Hotel Panchavati, Sharanpur Road\n",
                  town = "Nashik 422002, Maharashtra\n", phones = "Phone : 0253 2575757  Mob : 9822012345\nE-mail : suresh.kulkarni@gmail.com";
    const QByteArray feature = "<p>Death during the term: the sum assured or ten yearly premiums, whichever is more, with all bonuses.</p>";
    const struct {
        const char* name;
        QString address;
        int features;
        QString place;    // Where they and the introduction stand.
    } cases[]{{"short", town, 3, "cover"}, {"usual", street + town + phones, 5, "cover"}, {"long", street + town + street + phones, 9, "next pages"}};
    for (const auto& [name, address, features, place] : cases) {
        const print::Style small{print::PaperFont(8), Qt::gray};
        const reports::LetterHeadObjects centred{{"rplblName", {0, 0, 0, 7}, "Venkatesh Iyer", Qt::AlignHCenter, {print::PaperFont(15, true)}},
                                                 {"rplblSubHeading", {0, 7.5, 0, 4}, "Insurance Advisor", Qt::AlignHCenter, small},
                                                 {"rpmleAddress1", {0, 12, 0, 4}, address, Qt::AlignHCenter, small},
                                                 {"ppLine1"}};
        // Has no where clause, so every letterhead row gets this address and design, and each case
        // overwrites the one before. It must run before WithCover builds the covers.
        db.Run("update LetterHead set Prefix = 'Shri', Name = 'Venkatesh Subramanian Iyer', Suffix = 'B.Com., LL.B., MDRT (USA)', "
               "Address1 = :address, LetterHeadTemplate = :design",
               {{"address", address}, {"design", reports::LetterHeadText(centred).toUtf8()}});
        for (const QString style : coverStyles) {
            SCOPED_TRACE(qPrintable(style + ' ' + name));
            const print::Report report = WithCover(style, {.title = "New Endowment Plan Presentation",
                                                           .client = "Ramesh Patil",
                                                           .address = "7, Gangapur Road, Nashik, 422013",
                                                           .date = day,
                                                           .introductionName = "Family Protection",
                                                           .introduction = feature.repeated(place == "cover" ? 3 : 16),
                                                           .highlights = feature.repeated(features)});
            Check("cover-" + style + '-' + name, report);
            const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
            // A small picture of the first page, one pixel for 60 paper units, with the painter
            // scaled to match. A new QImage holds undefined pixels, hence the white fill, and
            // painting must have ended before pixels are read.
            QImage picture(pages.paper / 60, QImage::Format_RGB32);
            picture.fill(Qt::white);
            QPainter painter(&picture);
            painter.scale(1 / 60., 1 / 60.);
            print::Paint(painter, pages, 0);
            painter.end();
            const bool hasLetterHead = style == "family" || !HasBandCover(style);
            for (const print::Item& item : pages.pages[0].items) {
                if (item.kind != print::Item::Text) continue;
                const QRectF ink = pages.InkOf(item);
                // Text must end at least 3.5 mm above the lower edge of the paper.
                EXPECT_LE(ink.bottom(), pages.paper.height() - 3.5 * print::unitsPerMm) << qPrintable(item.text);
                // Only letterhead text on covers that carry a letterhead is held to this. The
                // pixel is taken near the left edge at the height of the text's lower end, since
                // the text itself would colour pixels beneath it. Ink ending at 6000 units is
                // looked up in row 100, and any colour but white there means the painting has
                // begun.
                const bool isOnWhite = !hasLetterHead || item.role != print::Role::LetterHeadObjects ||
                                       picture.pixelColor(1, int(ink.bottom() / 60)) == QColor(Qt::white);
                EXPECT_TRUE(isOnWhite) << "in the painting: " << qPrintable(item.text);
            }
            // Goes by the first item whose whole text is the heading, and gives an empty string if
            // no page has it.
            const auto placeOf = [&pages](const QString& heading) -> QString {
                for (const print::Page& page : pages.pages)
                    for (const print::Item& item : page.items)
                        if (item.text == heading) return &page == &pages.pages[0] ? "cover" : "next pages";
                return {};
            };
            // Styles without highlights must not print the heading at all. N4 in the long case
            // expects "next pages", N1 an empty string.
            EXPECT_EQ(placeOf("Highlights"), QStringList({"N4", "N5", "N6", "N7"}).contains(style) ? place : QString());
            // N7 has highlights but no introduction, so the two lists differ.
            EXPECT_EQ(placeOf("Family Protection"), QStringList({"family", "N7", "KM"}).contains(style) ? QString() : place);
        }
    }
}

// Letters of Indian scripts take three bytes each.
TEST_P(PresentationPaper, CoversPrintMarathiAsLargeAsEnglish)
{
    // The font size of the first cover item that begins the sentence. A line may hold only part of
    // the sentence, so the item is matched as its start; empty items are skipped because every
    // string starts with an empty one. Gives 0 if the introduction is not on the cover.
    const auto sizeOf = [](const QString& sentence) {
        const print::Report report = WithCover("N4", {.title = "New Endowment Plan",
                                                      .client = "Ramesh Patil",
                                                      .date = day,
                                                      .introductionName = "Family Protection",
                                                      .introduction = ("<p>" + sentence + "</p>").repeated(5).toUtf8()});
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        for (const print::Item& item : pages.pages[0].items)
            if (!item.text.isEmpty() && sentence.startsWith(item.text)) return pages.styles[item.style].font.pixelSize();
        return 0;
    };
    const int english = sizeOf("Death during the term: the sum assured with all bonuses.");
    // Without this, two introductions both missing from the cover would compare equal at 0 and
    // pass.
    EXPECT_GT(english, 0);
    EXPECT_EQ(sizeOf("मुदतीत मृत्यू झाल्यास: विमा रक्कम आणि सर्व बोनस कुटुंबाला मिळतात, कोणतीही वजावट न करता."), english);
}
