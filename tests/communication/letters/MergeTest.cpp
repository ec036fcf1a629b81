/*
 * Tests how letters are merged from a template and the policies of the book. The template is HTML
 * in which links stand for fields, and the merge makes a report with one block for each receiver.
 * Most checks read the text document within that block, a few the pages laid out from it. Letter()
 * is the form that edits a template, Letters() the one that chooses a template and its receivers,
 * whose tree is filled by queries that some tests run directly. Tests that change the book do so
 * within Trying, which rolls the changes back.
 */
#include "communication/SmsDesk.h"
#include "communication/letters/Letter.h"
#include "core/People.h"
#include "fixtures/SampleTest.h"
#include "platform/print/writers/Write.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/Texts.h"
#include <QTextList>
#include <QTextTable>

using namespace letters;
using namespace testing;

namespace {
// The link is what makes a field, and the braces are its visible text: Item("City") gives <a
// href="field:City">{City}</a>. Braces that were typed without a link are asked about when the
// letter is saved.
QString Item(const QString& tag) { return QString("<a href=\"field:%1\">{%1}</a>").arg(tag); }
// The text is the last block of a letter, behind the letterhead, and has to be a rich one. The
// document belongs to the report, so with a temporary report the reference is good only within the
// same expression.
const QTextDocument& TextOf(const print::Block& letter) { return *letter.blocks.back().rich; }

// With PICTURES set, the pages are left there to be looked at.
print::Pages Laid(const print::Report& report)
{
    print::Pages pages = print::LayOut(std::make_shared<const print::Report>(report));
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) print::Write(pages, folder + "/letter-" + report.name + ".pdf");
    return pages;
}
}

class Merging : public sample::SampleTest {
protected:
    // Changes to the book are undone.
    void Trying(const std::function<void()>& work)
    {
        // Abort makes the transaction roll back, and EXPECT_THROW then catches it. An ASSERT that
        // fails in the work leaves only that function, so the book is restored in this case, too.
        // Any other exception counts as a failure.
        EXPECT_THROW(db.Transaction([&] {
            work();
            throw Abort{};
        }),
                     Abort);
    }
};
BOTH_ENGINES(Merging);

TEST_P(Merging, EveryShippedLetterAndEveryFieldOfTheMenuIsFilled)
{
    const int holder = db.Int("select min(HolderInternalNo) from PolicyProposal where Nominee <> '' and PolicyStatus = 'I'");
    const QString name = db.Value("select Name from Member where MemberInternalNo = :key", {{"key", holder}}).toString();
    for (QSqlQuery keys = db.Run("select LetterInternalNo from Letter"); keys.next();) {
        const Template letter = Template::Stored(keys.value(0).toInt());
        EXPECT_THAT(FillInNames(letter), IsEmpty());
        const print::Report report = LetterTo(letter, holder);
        ASSERT_EQ(Laid(report).pages.size(), 1u);
        EXPECT_TRUE(report.caption) << "the letterhead's footer is that of every letter";
        // The first word of the holder's name has to occur, and no brace may be left, since that
        // would be a field without a value.
        EXPECT_THAT(TextOf(report.body[0]).toPlainText().toStdString(), AllOf(HasSubstr(name.section(' ', 0, 0).toStdString()), Not(HasSubstr("{"))));
    }
    QString all;
    for (const print::MergeItem& field : MergeFields()) all += field.tag.isEmpty() ? "" : Item(field.tag);
    // FillInNames returns the tags that the book can't fill and the user has to type, so the
    // fields of the menu must yield none.
    EXPECT_THAT(FillInNames({"All", all.toUtf8(), "N", true}), IsEmpty());
    const QString ofPerson = Item("PrintName") + Item("IncomeTaxNo") + Item("AadharNo") + Item("City") + Item("Cellular") + Item("Email");
    EXPECT_THAT(FillInNames({"All", ofPerson.toUtf8(), "N", false}), IsEmpty()) << "known also where the letter goes to all clients";
}

TEST_P(Merging, AFieldThatWasTypedIsAskedAbout)
{
    Answers user;
    user.yes = false;
    Trying([&] {
        // Each call fills a new letter in a form of its own. It gives the message of the refusal,
        // or an empty text when the letter was saved; "stopped" is what the user's no leads to.
        const auto save = [&](const QString& body) {
            EntityModule module(db, Letter());
            module.FormRefresh();
            const Row letter = module.Set().Current();
            letter["LetterName"] = "New";
            for (const char* column : {"LetterType", "ApplicableTo", "LetterHeadType"}) letter[column] = "A";
            letter["LetterBody"] = body.toUtf8();
            return RefusalOf([&] { module.FormSave(); });
        };
        EXPECT_EQ(save("Dear {Holder Print Name}"), "stopped");
        EXPECT_TRUE(user.said.value(0).startsWith("{Holder Print Name} was typed"));
        EXPECT_EQ(save("Dear " + Item("PrintName")), "");
    });
}

TEST_P(Merging, NoFieldTellsACode)
{
    QString all;
    // With a paragraph for each field, splitting the text at the line breaks below gives one value
    // at a time.
    for (const print::MergeItem& field : MergeFields()) all += field.tag.isEmpty() ? "" : "<p>" + Item(field.tag) + "</p>";
    std::set<QString> told;
    // Takes one policy of each combination of the three columns, so each code that the book has in
    // them gets printed at least once.
    for (QSqlQuery keys = db.Run("select max(PolicyPropInternalNo) from PolicyProposal group by Mode, PolicyStatus, AnnuityMode"); keys.next();)
        for (const QString& text : TextOf(MergedLetters({"All", all.toUtf8(), "N", true}, {keys.value(0)}).body[0]).toPlainText().split('\n')) {
            EXPECT_FALSE(IsInternal(text)) << qPrintable(text);
            told.insert(text);
        }
    // Guards the check above, which would also pass if the fields came out empty.
    for (const char* words : {"Hly", "Surrendered", "Yearly"}) EXPECT_TRUE(told.contains(words)) << words;
    const QVariant annuity = db.Value("select min(PolicyPropInternalNo) from PolicyProposal where Term = 0");
    EXPECT_EQ(TextOf(MergedLetters({"Term", Item("Term").toUtf8(), "N", true}, {annuity}).body[0]).toPlainText(), "") << "it is paid for life";
}

// Its mode, its plan and the foot of its pages, too.
TEST_P(Merging, AHindiLetterIsAllInHindi)
{
    const QVariant policy = db.Value("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 814 and Mode = 'H'");
    const print::Pages pages =
        Laid(MergedLetters({"Hindi", ("यह पॉलिसी आपकी है: " + Item("PlanName") + ", " + Item("Mode")).toUtf8(), "N", true}, {policy}));
    QStringList texts;
    // The pages are read here and not the letter's document, so that the foot is checked along
    // with the text.
    for (const print::Item& item : pages.pages.at(0).items) texts << item.text;
    EXPECT_THAT(texts, Contains("यह पॉलिसी आपकी है: न्यू एंडोमेंट प्लान, छमाही"));
    EXPECT_THAT(texts.filter(QRegularExpression("[A-Za-z]")), IsEmpty());
}

TEST_P(Merging, ATableGetsARowForEachPolicyAndNamesakesGetALetterEach)
{
    // Each cell has a format of its own, bold, right-aligned or a numbered list with a page break,
    // so that the rows added by the merge can be checked for each of them.
    const QString row = "<tr><td bgcolor=#eeeeee><b>" + Item("PolicyNo") + "</b></td><td align=right>Rs. " + Item("premium") +
                        "</td><td><ol><li style='page-break-before:always'>" + Item("Term") + "</li></ol></td></tr>";
    // Four equal rows stand where the policies go, and the merge has to replace them by as many as
    // there are. The second table has a field of the person only and has to keep its three rows.
    const QString body = "<p align=justify>Dear " + Item("PrintName") + QString(", these are the policies that you hold with us").repeated(5) +
                         "</p><table border=1 width=100%><tr><th>No</th><th>Premium</th><th>Term</th></tr>" + row.repeated(4) +
                         "</table><ul><li>Pay <i>in time</i></li></ul><table><tr><td>" + Item("City") +
                         "</td></tr><tr><td>a</td></tr><tr><td>b</td></tr></table>";
    Trying([&] {
        // Two members get the same name but stay two people. All policies go to holder 3 first,
        // then the 71 with the lowest keys to holder 1, and the lowest of these to holder 2. That
        // leaves 70 for one letter and 1 for the other.
        db.Run("update Member set Name = 'Same' where MemberInternalNo in (1, 2)");
        db.Run("update PolicyProposal set HolderInternalNo = 3");
        db.Run("update PolicyProposal set HolderInternalNo = 1 where PolicyPropInternalNo in (select PolicyPropInternalNo from PolicyProposal order "
               "by 1 limit 71)");
        db.Run("update PolicyProposal set HolderInternalNo = 2 where PolicyPropInternalNo = (select min(PolicyPropInternalNo) from PolicyProposal)");
        QVariantList keys;
        QStringList expected;
        // Sorted by holder, date and number, which is the order in which the tables have to list
        // the policies.
        for (QSqlQuery own = db.Run("select PolicyPropInternalNo, PolicyNo from PolicyProposal join InsuranceTransaction on TransactionInternalNo = "
                                    "PolicyPropInternalNo where HolderInternalNo < 3 order by HolderInternalNo, Date, PolicyNo");
             own.next();) {
            keys << own.value(0);
            expected << own.value(1).toString();
        }
        const print::Report report = MergedLetters({"Seventy", body.toUtf8(), "M", true}, keys);
        ASSERT_EQ(report.body.size(), 2u);
        EXPECT_FALSE(report.body[0].blocks[0].blocks.empty()) << "the agency's letterhead stands above it";
        QStringList listed;
        for (const print::Block& letter : report.body) {
            const QList<QTextFrame*> tables = TextOf(letter).rootFrame()->childFrames();
            const auto* policies = static_cast<QTextTable*>(tables[0]);
            // Row 0 holds the headings, so the policies begin at 1.
            for (int i = 1; i < policies->rows(); ++i) listed << policies->cellAt(i, 0).firstCursorPosition().block().text();
            // In the longer letter this is a row that the merge added, in the other the first and
            // only one. The formats are checked on both.
            const int last = policies->rows() - 1;
            EXPECT_EQ(policies->cellAt(last, 0).lastCursorPosition().charFormat().fontWeight(), QFont::Bold);
            EXPECT_TRUE(policies->cellAt(last, 1).firstCursorPosition().blockFormat().alignment() & Qt::AlignRight);
            const QTextBlock item = policies->cellAt(last, 2).firstCursorPosition().block();
            // The list has to begin anew in each row: a term of 20 reads "1.20" in the last row as
            // well, and not with the number of a list that runs on.
            EXPECT_EQ(item.textList()->itemText(item) + item.text().trimmed(), "1." + QString::number(item.text().toInt()));
            // The page break stays with the first policy. Copied along, it would put each of the
            // 70 rows on a page of its own.
            EXPECT_EQ(item.blockFormat().pageBreakPolicy() == QTextFormat::PageBreak_AlwaysBefore, last == 1) << "The further rows go on below";
            EXPECT_EQ(static_cast<QTextTable*>(tables[1])->rows(), 3);
        }
        EXPECT_EQ(listed.size(), 71);
        EXPECT_EQ(listed, expected);
        EXPECT_EQ(Laid(report).pages.back().number, 2);
    });
}

// Agents write tables of all kinds. Rows are parted by ";" here and cells by "|".
TEST_P(Merging, OnlyARowThatIsAlikeForEachPolicyIsRepeated)
{
    // ofOne is what comes out for the first policy alone, ofThree for all three. A table with its
    // labels at the left, as in No|{PolicyNo};Nominee|{Nominee}, is not repeated and shows the
    // first policy. Under headings the row {PolicyNo}|{Nominee} becomes three, and the empty or
    // numbered rows that were left for more policies disappear. The same row written twice, even
    // with {policyno} in small letters, counts as one.
    const struct {
        std::string written, ofOne, ofThree;
    } tables[]{
        {"No|{PolicyNo};Nominee|{Nominee};Name|{PrintName}", "No|1;Nominee|Asha;Name|Same", "No|1;Nominee|Asha;Name|Same"},
        {"Your policy|;No|{PolicyNo};Nominee|{Nominee}", "Your policy|;No|1;Nominee|Asha", "Your policy|;No|1;Nominee|Asha"},
        {"About you|;Name|{PrintName};Today|{CurrentDate}", "About you|;Name|Same;Today|26/12/2026", "About you|;Name|Same;Today|26/12/2026"},
        {"Meeting|;Day|{Day};Place|{Place}", "Meeting|;Day|Monday 1;Place|Home 1", "Meeting|;Day|Monday 1;Place|Home 1"},
        {"No|Nominee;{PolicyNo}|{Nominee};|;|", "No|Nominee;1|Asha", "No|Nominee;1|Asha;2|Bina;3|Chitra"},
        {"No|Nominee;{PolicyNo}|{Nominee};2|;3|;4|", "No|Nominee;1|Asha", "No|Nominee;1|Asha;2|Bina;3|Chitra"},
        {"No|Day;{PolicyNo}|{Day};Total|{Place}", "No|Day;1|Monday 1;Total|Home 1", "No|Day;1|Monday 1;2|Monday 2;3|Monday 3;Total|Home 1"},
        {"{PrintName}|;{PolicyNo}|{Nominee};|;As on|{CurrentDate}", "Same|;1|Asha;As on|26/12/2026", "Same|;1|Asha;2|Bina;3|Chitra;As on|26/12/2026"},
        {"{PolicyNo}|{Nominee};{policyno}|{Nominee}", "1|Asha", "1|Asha;2|Bina;3|Chitra"},
        {"No|Nominee;{PolicyNo}|{Nominee};Ask for|{Nominee}", "No|Nominee;1|Asha;Ask for|Asha", "No|Nominee;1|Asha;2|Bina;3|Chitra"},
        {"By|{DOCode};{PolicyNo}|{Nominee}", "By|0123A;1|Asha", "By|0123A;1|Asha;2|Bina;3|Chitra"},
        {"Day|Place;{Day}|{Place}", "Day|Place;Monday 1|Home 1", "Day|Place;Monday 1|Home 1;Monday 2|Home 2;Monday 3|Home 3"},
    };
    Trying([&] {
        db.Run("update Member set PrintName = 'Same' where MemberInternalNo = 1");
        db.Run("update Agency set DOCode = '0123A'");
        QVariantList keys;
        Blanks blanks;
        for (const char* nominee : {"Asha", "Bina", "Chitra"}) {
            const QString number = QString::number(keys.size() + 1);
            // Takes the next higher key each time, which gives three different policies.
            keys << db.Value("select min(PolicyPropInternalNo) from PolicyProposal where PolicyPropInternalNo > :last",
                             {{"last", keys.isEmpty() ? 0 : keys.last()}});
            // The dates rise from 1 to 3 January 2020, so an order by date is Asha, Bina, Chitra.
            // The leading :: is needed because the namespace testing has a Values of its own.
            const ::Values policy{{"key", keys.last()}, {"no", number}, {"nominee", nominee}, {"date", QDate(2020, 1, int(keys.size()))}};
            db.Run("update PolicyProposal set HolderInternalNo = 1, PolicyNo = :no, Nominee = :nominee where PolicyPropInternalNo = :key", policy);
            db.Run("update InsuranceTransaction set Date = :date where TransactionInternalNo = :key", policy);
            // What was typed is kept by the policy's key and then by the tag in small letters, so
            // {Day} finds "day".
            blanks[keys.last().toInt()] = {{"day", "Monday " + number}, {"place", "Home " + number}};
        }
        for (const auto& [written, ofOne, ofThree] : tables) {
            QString body = "<p>Dear " + Item("PrintName") + "</p><table border=1>";
            for (const QString& row : QString::fromStdString(written).split(';')) {
                body += "<tr>";
                // Item runs before the replacement and puts \1 into both places of the link. The
                // expression then fills in the tag there, so {Day} becomes the same text as
                // Item("Day").
                for (const QString& cell : row.split('|'))
                    body += "<td>" + QString(cell).replace(QRegularExpression("\\{(\\w+)\\}"), Item("\\1")) + "</td>";
                body += "</tr>";
            }
            const auto printed = [&](const QVariantList& policies) {
                const print::Report report = MergedLetters({"Tables", (body + "</table>").toUtf8(), "N", true}, policies, blanks);
                // Called for the picture that it writes when PICTURES is set. The rows are read
                // from the document.
                Laid(report);
                const auto* table = static_cast<QTextTable*>(TextOf(report.body.at(0)).rootFrame()->childFrames().at(0));
                QStringList rows;
                for (int row = 0; row < table->rows(); ++row)
                    rows << table->cellAt(row, 0).firstCursorPosition().block().text() + '|' +
                                table->cellAt(row, 1).firstCursorPosition().block().text();
                return rows.join(';').toStdString();
            };
            EXPECT_EQ(printed({keys[0]}), ofOne) << written;
            // Rows around the policies differ in their fate: "Total|{Place}" stays and shows the
            // place of the first policy, while "Ask for|{Nominee}" is there for one policy and
            // left out for three.
            EXPECT_EQ(printed(keys), ofThree) << written;
        }
        // Cells that are merged across or down keep the table from getting further rows. The three
        // numbers then stand together in the one cell of the field.
        const QString merged = "<table><tr><th>Yours</th><th colspan=2>No</th></tr><tr><td rowspan=2>These</td><td colspan=2>" + Item("PolicyNo") +
                               "</td></tr><tr><td>Keep</td><td>them</td></tr></table>";
        EXPECT_EQ(TextOf(MergedLetters({"Merged", merged.toUtf8(), "N", true}, keys).body.at(0)).toPlainText().simplified(),
                  "Yours No These 1 2 3 Keep them");
    });
}

TEST_P(Merging, LettersGoToThoseWhomTheTreeShows)
{
    // The smallest agency of the book.
    QSqlQuery agency = db.Run("select AgencyInternalNo, count(distinct HolderInternalNo) from PolicyProposal where HolderInternalNo not in (select "
                              "HolderInternalNo from PolicyProposal p join Maturity m on m.PolicyPropInternalNo = p.PolicyPropInternalNo where "
                              "MaturityType = 'DT') group by AgencyInternalNo order by 2 limit 1");
    ASSERT_TRUE(agency.next());
    EntityModule settings(db, Letters());
    settings.FormRefresh();
    settings.Set().Current()["record"] = 4;
    settings.Set().Current()["agencies"] = agency.value(0).toString();
    // No members were chosen, so the agency alone decides. The expected number leaves out holders
    // who have a maturity of the type DT, so the form has to leave them out as well.
    EXPECT_EQ(settings.entity.report(settings.Set().Current()).body.size(), size_t(agency.value(1).toInt()));
}

// The book keeps the dues that a surrendered policy would have had, or one that is left to the heirs to claim.
TEST_P(Merging, APolicyThatHasEndedHasNoNextPremium)
{
    const QString unpaid = "select distinct p.PolicyPropInternalNo, case when p.EndedOn is null then p.PolicyStatus else 'left to claim' end "
                           "from PolicyProposal p join PremiumDue d on d.PolicyPropInternalNo = p.PolicyPropInternalNo "
                           "where PremiumAmount > AdjustAmount and PolicyStatus in ('I', 'C', 'S')";
    std::map<QString, QVariantList> policies;
    for (QSqlQuery found = db.Run(unpaid); found.next();) policies[found.value(1).toString()] << found.value(0);
    // The statuses I, C and S and, as a group of its own whatever the status, the policies with an
    // EndedOn.
    ASSERT_EQ(policies.size(), 4u);
    for (const auto& [status, keys] : policies) {
        const auto data = OpenLetterData({"", "", "N", true}, keys);
        // The query found an unpaid due for each of these policies. A missing date therefore comes
        // from the state of the policy and not from a lack of dues.
        for (const Row& row : data->Rows()) EXPECT_EQ(row.Has("DueDate"), status == "I") << qPrintable(status);
    }
}

TEST_P(Merging, OnlyTheMarriedAreCongratulatedOnTheirWedding)
{
    const QString holders = "select count(distinct HolderInternalNo) from PolicyProposal join Client on MemberInternalNo = HolderInternalNo "
                            "where HolderInternalNo not in " +
                            peopleWhoDied,
                  widowed = " and HolderInternalNo in " + widowedPeople, unmarried = " and Married = 0";
    // Without at least one person of each kind the comparison at the end would prove little.
    ASSERT_GT(db.Int(holders + widowed), 0);
    ASSERT_GT(db.Int(holders + unmarried), 0);
    Trying([&] {
        const auto count = [&](const char* type) {
            db.Run("update Letter set ApplicableTo = 'C', LetterType = :type where LetterInternalNo = 4", {{"type", type}});
            EntityModule settings(db, Letters());
            settings.FormRefresh();
            settings.Set().Current()["record"] = 4;
            settings.Set().Current()["agencies"] = db.Column<QStringList>("select AgencyInternalNo from Agency").join(',');
            return int(settings.entity.report(settings.Set().Current()).body.size());
        };
        // Type N goes to all holders that the form can reach, type A to the married. The
        // difference is the widowed and the unmarried; somebody who was both would be counted
        // twice in this sum.
        EXPECT_EQ(count("N") - count("A"), db.Int(holders + widowed) + db.Int(holders + unmarried));
    });
}

// Opened or not, the node "Prospective Clients" stands for all of them, also for those who are of a client's family.
TEST_P(Merging, EachNodeOfTheTreeShowsThoseForWhomItStands)
{
    const Fields fields = Letters().pages[0].fields;
    // The tree has a query for each level: levels[0] lists the families and levels[1] the people
    // below a node, which is passed as parent.
    const QString below = std::ranges::find(fields, "members", &Field::column)->tree->levels[1];
    const int family = db.Int("select min(FamilyInternalNo) from Member join ProspectiveClient on ProspectiveClientInternalNo = MemberInternalNo");
    std::set<int> seen;
    // Node 0 is "Prospective Clients", the other a family that has one of them. The insert fails
    // if the same person appears under both.
    for (const int node : {0, family})
        for (QSqlQuery person = db.Run(below, {{"parent", QVariantList{node}}}); person.next();) {
            EXPECT_EQ(person.value(2), node) << qPrintable(person.value(1).toString());
            EXPECT_TRUE(seen.insert(person.value(0).toInt()).second) << qPrintable(person.value(1).toString());
        }
    // The number has to exceed that of the prospects, so the family's node must show its other
    // members, too.
    EXPECT_GT(int(seen.size()), db.Int("select count(*) from ProspectiveClient"));
}

// Older books have clients without a family.
TEST_P(Merging, AClientWithoutAFamilyCanBeChosen)
{
    Trying([&] {
        const Fields fields = Letters().pages[0].fields;
        const std::vector<QString> levels = std::ranges::find(fields, "members", &Field::column)->tree->levels;
        const int client = db.Int("select min(MemberInternalNo) from Client");
        // With the other prospects gone, node 0 can be there only for the sake of the client who
        // has no family.
        db.Run("delete from ProspectiveClient where ProspectiveClientInternalNo <> 0");
        db.Run("update Member set FamilyInternalNo = null where MemberInternalNo = :client", {{"client", client}});
        QVariantList nodes, people;
        for (QSqlQuery node = db.Run(levels[0], {{"agencies", QVariantList{1}}}); node.next();) nodes << node.value(0).toInt();
        EXPECT_TRUE(nodes.contains(0));
        for (QSqlQuery person = db.Run(levels[1], {{"parent", QVariantList{0}}}); person.next();) people << person.value(0).toInt();
        EXPECT_TRUE(people.contains(client));
    });
}

// Nor has he to have a policy, unless his family has some of another agency.
TEST_P(Merging, AClientWithoutAPolicyCanBeChosen)
{
    Trying([&] {
        const Fields fields = Letters().pages[0].fields;
        const QString families = std::ranges::find(fields, "members", &Field::column)->tree->levels[0];
        const int family = 9'001, agency = db.Int("select min(AgencyInternalNo) from PolicyProposal"),
                  client = db.Int("select min(HolderInternalNo) from PolicyProposal where AgencyInternalNo = " + QString::number(agency));
        // Asks whether the new family is listed while one agency is ticked. No policy belongs to
        // the agency -1, so it tests what is shown regardless of the agency.
        const auto isShown = [&](int ticked) { return db.Column<QSet<int>>(families, {{"agencies", QVariantList{ticked}}}).contains(family); };
        Put(db, "Family", {{"FamilyInternalNo", family}, {"Name", "New"}});
        EXPECT_FALSE(isShown(agency)) << "Nobody lives there.";
        // The client moves in with his policies, so the family is listed under his agency and not
        // under another.
        db.Run(QString("update Member set FamilyInternalNo = %1 where MemberInternalNo = %2").arg(family).arg(client));
        EXPECT_TRUE(isShown(agency));
        EXPECT_FALSE(isShown(-1));
        // His policies go to the member with the next key. The family then has none, and it has to
        // be listed whatever agency is ticked.
        db.Run(QString("update PolicyProposal set HolderInternalNo = %1 where HolderInternalNo = %2").arg(client + 1).arg(client));
        EXPECT_TRUE(isShown(-1));
    });
}

// They also keep the record that a client had as a prospect.
TEST_P(Merging, AClientWhoWasAProspectStandsUnderHisFamily)
{
    Trying([&] {
        const Fields fields = Letters().pages[0].fields;
        const std::vector<QString> levels = std::ranges::find(fields, "members", &Field::column)->tree->levels;
        const int client = db.Int("select min(MemberInternalNo) from Client where MemberInternalNo in (select HolderInternalNo from PolicyProposal "
                                  "where PolicyStatus = 'I')");
        const QVariant family = db.Value("select FamilyInternalNo from Member where MemberInternalNo = :client", {{"client", client}});
        db.Run("delete from ProspectiveClient where ProspectiveClientInternalNo <> 0");
        // The client is now in both tables. The loop below expects him under his family and not
        // under node 0, as he would otherwise appear twice.
        Put(db, "ProspectiveClient", {{"ProspectiveClientInternalNo", client}});
        for (const QVariant& node : {family, QVariant(0)}) {
            EXPECT_EQ(db.Column(levels[1], {{"parent", QVariantList{node}}}).contains(client), node == family);
        }
    });
}

TEST_P(Merging, BlanksAreTypedForEachPersonAndStayPlainText)
{
    Trying([&] {
        // Two letters with the same text. Id and ID differ only in case and share one blank, while
        // CurrentDate is filled by the program.
        for (const int letter : {90, 91})
            Put(db, "Letter",
                {{"LetterInternalNo", letter},
                 {"ApplicableTo", "A"},
                 {"LetterBody", (Item("Id") + '-' + Item("ID") + '-' + Item("CurrentDate")).toUtf8()}});
        const Entity report = Letters();
        EntityModule settings(db, report);
        settings.FormRefresh();
        const Row chosen = settings.Set().Current();
        chosen["record"] = 90;
        chosen["members"] = "1,2";
        FormFiller screens;
        screens.fill = [](EntityModule& form) { form.Set("lines").At(1)["blank0"] = "<b>Pen"; };
        report.pages[0].fields[1].press->run(chosen, screens);
        // The other letter has blanks of the same names and must not take over what was typed.
        // Back at letter 90 the text has to be there again.
        chosen["record"] = 91;
        EXPECT_EQ(TextOf(report.report(chosen).body.at(1)).toPlainText(), "--26/12/2026") << "what was typed for another letter";
        chosen["record"] = 90;
        const print::Report made = report.report(chosen);
        ASSERT_EQ(made.body.size(), 2u);
        EXPECT_EQ(TextOf(made.body[0]).toPlainText(), "--26/12/2026");
        // The "<b>" has to appear as it was typed, in both places of the blank. Taken as HTML it
        // would be missing from the plain text.
        EXPECT_EQ(TextOf(made.body[1]).toPlainText(), "<b>Pen-<b>Pen-26/12/2026");
    });
}
