/*
 * Fills a small database with members, policies, claims and addresses, makes the client reports
 * from it and compares what they print, offer or refuse with literal texts. Asha (member 1) and
 * Bela (member 2) of the Shah family are there before a case begins, so people added by a case get
 * keys from 3 up. Many cases go on changing the same database between two reports, so the order of
 * their statements matters: a claim or an address entered early holds for the expectations after
 * it.
 */
#include "reports/ReportBook.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/premiums/Reports.h"
#include "support/Claims.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

// Adds to ReportBook the entry of a prospect and two readers that turn nested blocks or a
// selection tree into one text, so that an expectation compares order and content at once.
class ClientReports : public ReportBook {
protected:
    // A prospect is two rows under one key. The extra values go into the Member row alone; columns
    // of the ProspectiveClient row have to be set with Change afterwards. Without a
    // FamilyInternalNo among the values he has no family, which several cases rely on.
    void AddProspect(int key, const QString& name, const Values& more = {})
    {
        Put(*db, "Member", Or(more, {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}}));
        Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", key}});
    }
    // The first line of each block within this one.
    static QString Names(const print::Block& block)
    {
        QStringList names;
        for (const print::Block& entry : block.blocks)
            if (!entry.blocks.empty()) names << entry.blocks[0].text;
        return names.join(' ');
    }
    // The people in a tree, below their families.
    QString Offered(const Field& tree)
    {
        QStringList names;
        // The first level yields a key and a title, and the key is bound as parent, in a list of
        // one, to the query of the second level. A family without people adds nothing.
        for (QSqlQuery top = db->Run(tree.tree->levels[0]); top.next();)
            for (QSqlQuery m = db->Run(tree.tree->levels[1], {{"parent", QVariantList{top.value(0)}}}); m.next();)
                names << top.value(1).toString() + ": " + m.value(1).toString();
        return names.join(", ");
    }
};
BOTH_ENGINES(ClientReports);

TEST_P(ClientReports, BirthdaysReachOverTheNewYear)
{
    // The year 2025 has no 29 February, so this birthday is expected on 28/02/2025, which is also
    // the last day of the period and must still be in it.
    Change("Member", 1, {{"ActualBirthDate", D("29.2.1980")}});
    Change("Member", 2, {{"ActualBirthDate", D("25.12.1985")}});
    AddProspect(3, "Chitra", {{"ActualBirthDate", D("1.1.1990")}});
    const int policy = Add("1", "Y", "1.1.2020", 10, 1'000, "1.1.2025");
    // The period crosses the new year, so December has to come before January; sorted by day and
    // month alone, Bela would come last.
    const auto list = [](Values chosen) { return Make(BirthdayList(), Or(chosen, {{"from", D("20.12.2024")}, {"to", D("28.2.2025")}})); };
    EXPECT_EQ(Column(list({}), "Name"), "Asha") << "by agencies, only those on their policies";

    const print::Report all = list({{"order", "D"}, {"types", "C,P"}});
    EXPECT_EQ(Column(all, "Birth Date"), "25/12/2024 01/01/2025 28/02/2025");
    // Each age is the one reached on the birthday listed: 2024 - 1985 = 39, 2025 - 1990 = 35 and
    // 2025 - 1980 = 45.
    EXPECT_EQ(Column(all, "Age"), "39 35 45");
    Put(*db, "Address", {{"AddressInternalNo", 77}, {"Email", "bela@example.com"}, {"Phone1", "777"}, {"Cellular", "98220"}});
    Change("Client", 2, {{"OfficeAddressInternalNo", 77}, {"CommunicateAt", "O"}});
    EXPECT_EQ(Printed(list({{"order", "D"}}).body[0], "E mail").first(), "bela@example.com") << "her own, not that of her family";
    EXPECT_EQ(Printed(list({{"order", "D"}}).body[0], "Telephone").first(), "777") << "where she wants to be reached";
    EXPECT_TRUE(Says(list({{"kind", "BL"}, {"order", "D"}, {"across", 2}}).body[0], "Mob : 98220")) << "a label has the list's numbers";
    EXPECT_THAT(Printed(Make(AddressBookReport(), {{"kind", "D"}, {"types", "C"}}).list[0], "E-mail"), testing::Contains("bela@example.com"));
    // An AD claim on Asha's policy and a DT claim on Chitra's both count as the holder's death.
    // Chitra is given a policy first, because a claim hangs on a policy and not on a person.
    Claim(policy, "AD", "1.5.2024");
    Claim(Add("2", "Y", "1.1.2020", 10, 1'000, "1.1.2025", {{"HolderInternalNo", 3}}), "DT", "1.5.2024");
    EXPECT_EQ(Column(list({{"order", "D"}, {"types", "C,P"}}), "Name"), "Bela") << "the others have died";
    EXPECT_EQ(Refused([] { Make(BirthdayList(), {{"to", D("11.6.2025")}}); }), "Difference Must Be Less Than One Year");
}

TEST_P(ClientReports, WhoIsLeftOfACoupleHasNoAnniversaryThoughOneIsNoClient)
{
    // Chitra joins family 1 as a prospect. She and Asha share a wedding day and so pass for a
    // couple, while Bela's is a day later and matches nobody's.
    AddProspect(3, "Chitra", {{"FamilyInternalNo", 1}});
    for (const int client : {1, 2}) Change("Client", client, {{"WeddingAnniversary", D(client == 1 ? "20.6.2001" : "21.6.2001")}});
    db->Run("update ProspectiveClient set WeddingAnniversary = '2001-06-20'");
    const auto weddings = [] { return Column(Make(BirthdayList(), {{"kind", "W"}, {"order", "D"}, {"types", "C,P"}}), "Name"); };
    EXPECT_EQ(weddings(), "Asha Chitra Bela");
    for (const int dead : {1, 3}) {
        Claim(Add("1", "Y", "1.1.2020", 10, 1'000, "1.1.2025", {{"HolderInternalNo", dead}}), "DT", "1.5.2024");
        EXPECT_EQ(weddings(), "Bela") << dead;
        // Takes the claim away again. Otherwise Asha would still be dead in the second pass, and
        // the list would look right whatever Chitra's claim did.
        db->Run("delete from Maturity");
    }
}

TEST_P(ClientReports, AnniversariesAndTheirLabels)
{
    Change("Client", 2, {{"WeddingAnniversary", D("15.6.2012")}});
    // Years are counted up to 2024, so 2001 gives 23, and the three weddings cover the endings rd,
    // nd and st. Bela's 12 th comes first, as 15 June is before 20 June, and shows that a number
    // ending in 2 need not take nd.
    for (const auto& [wedding, anniversary] : {std::pair{"20.6.2001", "23 rd"}, {"20.6.2002", "22 nd"}, {"20.6.2003", "21 st"}}) {
        Change("Client", 1, {{"WeddingAnniversary", D(wedding)}});
        EXPECT_EQ(Column(Make(BirthdayList(), {{"kind", "W"}, {"order", "D"}}), "Anniversary"), QString("12 th ") + anniversary);
    }

    // The loop has left Asha with a wedding day in 2003, so both clients get a label. The block is
    // copied, since a reference into the temporary report would dangle after this statement.
    const print::Block sheet = Make(BirthdayList(), {{"kind", "WL"}, {"order", "D"}, {"across", 2}}).body.at(0);
    EXPECT_EQ(Names(sheet), "Asha Bela");
    EXPECT_TRUE(Says(sheet, "House 1"));
    const print::Block list = Make(BirthdayList(), {{"kind", "WL"}, {"order", "D"}, {"across", 2}}).list.at(0);
    EXPECT_EQ(Line(list, "Name") + ' ' + Line(list, "Address 1"), "Asha Bela House 1 House 1") << "for Excel";
    EXPECT_THAT(sheet.tracks, ElementsAre(testing::DoubleNear(6.35, 0.01), testing::DoubleNear(105, 0.01)));
    EXPECT_EQ(Refused([] { Make(BirthdayList(), {{"kind", "WL"}, {"across", 1}}); }), "Please enter no of labels in a row");
    // Too low and too high get the same message, while leaving the height out, as above, is
    // accepted.
    for (const int height : {0, 12}) {
        const Values labels{{"kind", "WL"}, {"across", 2}, {"height", height}};
        EXPECT_EQ(Refused([&] { Make(BirthdayList(), labels); }), "Please enter Height of each Label") << height << " inches";
    }
}

TEST_P(ClientReports, WhomTheMailListHas)
{
    Add("1", "Y", "1.1.2020", 10, 1'000, "");
    Add("2", "Y", "1.1.2021", 10, 1'000, "");
    AddProspect(3, "Chitra");
    // An empty choice of agencies removes the clients but leaves Chitra, who is a prospect. The
    // fourth case names member 1 and gets her whole family, while Chitra is not chosen and drops
    // out. With familyOnly off people stand under their own names, and Bela is missing because she
    // holds no policy.
    const std::pair<Values, const char*> cases[] = {{{}, "Chitra Shah Family"},
                                                    {{{"familyOnly", false}}, "Asha Chitra"},
                                                    {{{"agencies", ""}}, "Chitra"},
                                                    {{{"agencies", "1"}, {"members", "1"}}, "Shah Family"},
                                                    {{{"types", "P"}}, "Chitra"}};
    for (const auto& [chosen, names] : cases) EXPECT_EQ(Names(Make(AddressBookReport(), chosen).body.at(0)), names);
    EXPECT_TRUE(Make(AddressBookReport(), {{"members", ""}}).body.empty());
    EXPECT_EQ(Refused([] { Make(AddressBookReport(), {{"types", ""}}); }), "No Record to display");

    // A prospect may hold a policy, and older books have people who are neither prospects nor clients.
    Add("3", "Y", "1.1.2021", 10, 1'000, "", {{"HolderInternalNo", 3}});
    // Dina has neither a Client nor a ProspectiveClient row. By families she is covered by the
    // Shah Family; by persons she is listed for the policy entered next.
    Put(*db, "Member", {{"MemberInternalNo", 4}, {"Name", "Dina"}, {"PrintName", "Dina"}, {"FamilyInternalNo", 1}});
    Add("4", "Y", "1.1.2021", 10, 1'000, "", {{"HolderInternalNo", 4}});
    EXPECT_EQ(Names(Make(AddressBookReport()).body.at(0)), "Chitra Shah Family");
    const print::Report people = Make(AddressBookReport(), {{"familyOnly", false}});
    EXPECT_EQ(Names(people.body.at(0)), "Asha Chitra Dina");
    // Chitra has neither an address nor a family, hence the gap in the middle. Dina takes the
    // address of her family.
    EXPECT_EQ(Line(people.list.at(0), "Address 1"), "House 1  House 1");
}

TEST_P(ClientReports, NoAddressIsThatOfAFamilyHeadWhoHasDied)
{
    // Here the family bears the name of its head, unlike the Shah Family of other cases, so her
    // death has to change whom the label names. The label prints PrintName and the list for Excel
    // prints Name, which is why the two differ here.
    Change("Family", 1, {{"Name", "Asha"}, {"PrintName", "Smt. Asha"}});
    Change("Member", 2, {{"PrintName", "Kum. Bela"}});
    AddProspect(3, "Ajay");
    Add("2", "Y", "1.1.2020", 10, 1'000, "", {{"HolderInternalNo", 2}});
    const auto told = [] {
        const print::Report book = Make(AddressBookReport());
        return Names(book.body.at(0)) + ", for Excel " + Line(book.list.at(0), "Name");
    };
    EXPECT_EQ(told(), "Ajay Smt. Asha, for Excel Ajay Asha");
    Claim(Add("1", "Y", "1.1.2020", 10, 1'000, "1.1.2025"), "DT", "1.5.2024");
    EXPECT_EQ(told(), "Ajay Kum. Bela, for Excel Ajay Bela");
}

TEST_P(ClientReports, TheMailListHasAFamilyAsLongAsOneOfItLives)
{
    const auto listed = [](bool familyOnly) {
        const print::Report book = Make(AddressBookReport(), {{"types", "C"}, {"familyOnly", familyOnly}});
        // With nobody to print the body is empty, so body[0] may be read only after this check.
        return book.body.empty() ? QString("nobody") : Names(book.body[0]);
    };
    // By families the Shahs stay, because Bela is alive. By persons nobody is left: Asha is dead,
    // and Bela has no policy to be listed for.
    Claim(Add("1", "Y", "1.1.2020", 10, 1'000, "1.1.2025"), "DT", "1.5.2024");
    EXPECT_EQ(listed(true), "Shah Family") << "Bela lives, though she holds no policy";
    EXPECT_EQ(listed(false), "nobody");
    Claim(Add("2", "Y", "1.1.2020", 10, 1'000, "1.1.2025", {{"HolderInternalNo", 2}}), "DT", "1.5.2024");
    EXPECT_EQ(listed(true), "nobody");
}

TEST_P(ClientReports, TheAddressBookOffersWhomItCanPrint)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Rao"}});
    Add("1", "Y", "1.1.2020", 10, 1'000, "");
    AddProspect(3, "Chitra");
    // An empty list of agencies means no restriction in this query, whereas the report takes an
    // empty text as none chosen. Agencies do not narrow prospects, and for kind D they do not
    // narrow clients either: Bela is offered without a policy. Without types nobody is offered.
    const struct {
        QVariantList types;
        const char* kind;
        QVariantList agencies;
        const char* names;
    } cases[] = {{{"C", "P"}, "M", {}, "Asha Chitra"}, {{"C", "P"}, "M", {2}, "Chitra"}, {{"C"}, "M", {1, 2}, "Asha"},
                 {{"P"}, "M", {}, "Chitra"},           {{"C"}, "D", {2}, "Asha Bela"},   {{}, "M", {}, ""}};
    const QString sql = AddressBookReport().pages[1].fields[0].tree->levels[0];
    for (const auto& c : cases) {
        QStringList names;
        for (QSqlQuery m = db->Run(sql, {{"types", c.types}, {"kind", QVariantList{c.kind}}, {"agencies", c.agencies}}); m.next();)
            names << m.value(1).toString();
        EXPECT_EQ(names.join(' '), c.names) << "case " << &c - cases;
    }

    // This second Asha is a prospect without a family. The client is now offered with her family's
    // name behind her own, which was left out while her name was unique.
    AddProspect(5, "Asha");
    QSqlQuery namesakes = db->Run(sql, {{"types", QVariantList{"C", "P"}}, {"kind", QVariantList{"M"}}, {"agencies", QVariantList()}});
    for (const char* name : {"Asha   Shah", "Asha", "Chitra"}) {
        ASSERT_TRUE(namesakes.next());
        EXPECT_EQ(namesakes.value(1).toString(), name);
    }
}

// Older books keep the record that a client had as a prospect, with his former address.
TEST_P(ClientReports, TheAddressBookHasAClientWhoWasAProspectOnce)
{
    Add("1", "Y", "1.1.2020", 10, 1'000, "");
    AddProspect(3, "Chitra");
    // Asha now has records as a client and as a prospect under the same key. The client must win:
    // type P finds Chitra alone, both in the printed book and among the people offered.
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 1}});
    const QString sql = AddressBookReport().pages[1].fields[0].tree->levels[0];
    for (const auto& [type, name] : {std::pair("C", "Asha"), {"P", "Chitra"}}) {
        EXPECT_EQ(Names(Make(AddressBookReport(), {{"types", type}, {"familyOnly", false}}).body.at(0)), name);
        QStringList offered;
        for (QSqlQuery m = db->Run(sql, {{"types", QVariantList{type}}, {"kind", QVariantList{"M"}}, {"agencies", QVariantList()}}); m.next();)
            offered << m.value(1).toString();
        EXPECT_EQ(offered, QStringList(name));
    }
}

TEST_P(ClientReports, TheBacksOfTheDiaryAreMirrored)
{
    // The 37 names run from 10 to 46, all of two digits, so sorting them as text gives the order
    // of the numbers.
    for (int i = 10; i < 47; ++i) AddProspect(i, QString::number(i));
    const print::Report diary = Make(AddressBookReport(), {{"kind", "D"}, {"types", "P"}});
    ASSERT_EQ(diary.body.size(), 2u);
    // The leaves of a page, row by row.
    const auto leaves = [&](size_t page) {
        QStringList names;
        for (const print::Block& leaf : diary.body[page].blocks) names << Names(leaf).section(' ', 0, 0);
        return names;
    };
    // A leaf takes six names, and a page has three rows of two leaves. The back of a left leaf
    // lies on the right of the next page: 16 is behind 10, 28 behind 22 and 40 behind 34. Number
    // 46 begins the seventh leaf at the top right, so its back, at the top left, stays blank.
    EXPECT_THAT(leaves(0), ElementsAre("10", "46", "22", "", "34", ""));
    EXPECT_THAT(leaves(1), ElementsAre("", "16", "", "28", "", "40"));
    EXPECT_EQ(ListIn(diary.list.at(0)).rows.size(), 37u) << "for Excel, in the order of names";

    db->Run("update Address set Cellular = '5822000001'");
    EXPECT_EQ(Line(Make(AddressBookReport(), {{"kind", "D"}, {"types", "C"}}).list.at(0), "Mobile"), "5822000001 5822000001") << "that of their home";
    Claim(Add("1", "Y", "1.1.2020", 10, 1'000, "1.1.2025"), "DT", "1.5.2024");
    EXPECT_EQ(Line(Make(AddressBookReport(), {{"kind", "D"}, {"types", "C"}}).list.at(0), "Name"), "Bela") << "Asha has died";
    QSqlQuery offered = db->Run(AddressBookReport().pages[1].fields[0].tree->levels[0],
                                {{"types", QVariantList{"C"}}, {"kind", QVariantList{"D"}}, {"agencies", QVariantList()}});
    ASSERT_TRUE(offered.next());
    EXPECT_EQ(offered.value(1).toString(), "Bela") << "nor is she offered";
}

TEST_P(ClientReports, PremiumsOfAllModesCountByTheYear)
{
    // M and S count twelve times, Q four times, H twice and Y once: 12 + 120 + 4,000 + 20,000 +
    // 1,00,000 = 1,24,132. The policies share one row, as they have one holder.
    Add("1", "M", "1.1.2020", 10, 1, "");
    Add("2", "S", "1.1.2020", 10, 10, "");
    Add("3", "Q", "1.1.2020", 10, 1'000, "");
    Add("4", "H", "1.1.2020", 10, 10'000, "");
    Add("5", "Y", "1.1.2020", 10, 1'00'000, "");
    EXPECT_EQ(Column(Make(ProspectiveClientList()), "Premium p.a."), "1,24,132.00");
    // The sum grows by exactly 10,00,000, so the first premium of 500 must not be in it.
    Add("6", "Y", "1.1.2020", 10, 500, "1.1.2025", {{"Premium2", 10'00'000}, {"Premium2DOC", D("1.1.2024")}});
    EXPECT_EQ(Column(Make(ProspectiveClientList()), "Premium p.a."), "11,24,132.00") << "the second premium has replaced the first one";
}

TEST_P(ClientReports, ProspectsAreFilteredByTheFigureThatSortsThem)
{
    Add("1", "M", "1.1.2020", 10, 1'000, "");
    Add("2", "P", "1.1.2021", 1, 5'000, "", {{"HolderInternalNo", 2}});
    Change("Member", 2, {{"BirthDate", D("10.6.1984")}});
    // A bound counts only when the list is sorted by its figure, so the first case removes nobody.
    // Bounds are inclusive: Asha's 12 x 1,000 pass a start of 12,000 but not an end of 11,999, and
    // Bela, aged 40, is both in the list from 40 up and in the one up to 40.
    const std::pair<Values, const char*> cases[] = {
        {{{"PremiumStart", 99'999}}, "Asha Bela"},
        {{{"order", "Premium"}}, "Bela Asha"},
        {{{"order", "Premium"}, {"PremiumStart", 12'000}}, "Asha"},
        {{{"order", "Premium"}, {"condition", "B"}, {"PremiumStart", 5'000}, {"PremiumEnd", 11'999}}, "Bela"},
        {{{"order", "Age"}, {"AgeStart", 40}}, "Asha Bela"},
        {{{"order", "Age"}, {"condition", "L"}, {"AgeStart", 40}}, "Bela"},
        {{{"order", "Commencement Date"}, {"condition", "L"}, {"CommencementDateStart", D("1.1.2020")}}, "Asha"}};
    for (const auto& c : cases) EXPECT_EQ(Column(Make(ProspectiveClientList(), c.first), "Holder Name"), c.second) << "case " << &c - cases;
    EXPECT_EQ(Refused([] { Make(ProspectiveClientList(), {{"order", "Age"}, {"condition", "B"}, {"AgeStart", 3}}); }), "End Age not entered");

    // The report is kept and not made again, because recipients() has to look up the numbers when
    // it is called and not when the list is made.
    const print::Report list = Make(ProspectiveClientList());
    EXPECT_EQ(list.recipients().size(), 0);
    db->Run("update Address set Cellular = '5822000001'");
    EXPECT_EQ(list.recipients().size(), 2) << "entered while the list stands there";
    PutClaim(*db, 77, Add("3", "Y", "1.1.2022", 10, 1'000, ""), "DT", D("1.1.2024"));
    EXPECT_EQ(Column(Make(ProspectiveClientList()), "Holder Name"), "Bela") << "the other one has died";
}

TEST_P(ClientReports, TheDataSheetHasRunningPoliciesAndTodaysAges)
{
    const int running = Add("1", "Y", "1.1.2020", 10, 1'000, "");
    Claim(running, "SB", "1.1.2023");
    Claim(Add("2", "Y", "1.1.2020", 10, 1'000, ""), "SU", "1.1.2024");
    Add("3", "Y", "9.6.2004", 10, 1'000, "");
    Add("4", "Y", "1.6.2014", 20, 30'000, "1.6.2020", {{"PlanInternalNo", 802}});      // Its fund was paid out.
    // The sum assured is a thousand times the rider's number, so the figures expected below name
    // the rider: 11,000 is rider 11 and 6,000 is rider 6. A term of 0 years does not count as
    // ended, but the 4 years of rider 3, begun in 2020, do.
    for (const auto& [rider, years] : {std::pair(1, 10), {6, 0}, {11, 10}, {3, 4}})    // The last one has ended.
        Put(*db, "PolicyProposalRider",
            {{"PolicyPropInternalNo", running},
             {"PolicyProposalRiderInternalNo", rider},
             {"RiderInternalNo", rider},
             {"Term", years},
             {"SumAssured", rider * 1'000}});
    // Ages of relatives are as on this day and grow from there: by 2024 the father's 40 becomes 43
    // and the child's 0 becomes 3. A mother's 0 means that no age was entered, and prints nothing.
    Change("Client", 1, {{"RelativeAgeAsOnDate", D("1.1.2021")}});
    for (const auto& [key, relative, age] : {std::tuple{1, "Father", 40}, {2, "Mother", 0}, {3, "Child 1", 0}})
        Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", key}, {"MemberInternalNo", 1}, {"Relationship", relative}, {"Age", age}});
    for (const int key : {1, 2})
        Put(*db, "ClientBankDetail",
            {{"MemberInternalNo", 1}, {"ClientBankDetailInternalNo", key}, {"AccountNo", QString::number(key * 111)}, {"IsDefault", key == 2}});

    // What the proposal says is brought up to date after two years: 7 years of service become
    // 9.00, and the pregnancy entered below is over.
    const int proposal = Enter("Proposal", "PRO", D("1.6.2022"),
                               {{"HolderInternalNo", 1},
                                {"ProposerInternalNo", 1},
                                {"PlanInternalNo", 14},
                                {"AgencyInternalNo", 1},
                                {"Mode", "Y"},
                                {"Term", 20},
                                {"PremiumPayingTerm", 15},
                                {"SumAssured", 50'000},
                                {"FatherName", "S"},
                                {"ServiceLength", 7}});
    Put(*db, "ProposalFemale", {{"ProposalInternalNo", proposal}, {"WeekPregnant", 12}});

    const print::Report sheets = Make(ClientDataSheet());
    ASSERT_EQ(sheets.body.size(), 2u);
    EXPECT_EQ(After(sheets.body, "Pregnant :").value(0) + ' ' + After(sheets.body, "Service Year :").value(0), "No 9.00")
        << "two years after her proposal";
    EXPECT_EQ(After(sheets.body, "Annual Income :").value(0), "") << "nobody has entered it";
    // Sections are found by position, so a new one above the family or the policies shifts the
    // indexes used below.
    const print::Blocks& sheet = sheets.body[0].blocks;
    EXPECT_EQ(Line(sheet[4], "Policy No") + ' ' + Line(sheet[4], "Term Rider S.A.") + ' ' + Line(sheet[4], "Accident S.A."), "1 11,000 6,000");
    EXPECT_EQ(Line(sheet[4], "Critical Illness S.A."), "");
    EXPECT_EQ(Line(sheet[3].blocks[1], "Age"), "43  3") << "nobody has entered the mother's";
    EXPECT_THAT(After(sheets.body, "A/c No. :"), ElementsAre("222", ""));
}

TEST_P(ClientReports, TheDataSheetOfAProspectTellsHowToReachHim)
{
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"Add1", "House 2"}});
    AddProspect(3, "Chitra", {{"Age", 48}});
    Change("ProspectiveClient", 3, {{"AddressInternalNo", 2}, {"Cellular", "5822000001"}, {"WeddingAnniversary", D("1.5.2003")}});
    const print::Blocks sheets = Make(ClientDataSheet(), {{"members", "3"}}).body;
    // The four results are joined into one list, so a caption that is missing or printed twice
    // fails just as a wrong value does.
    EXPECT_THAT(After(sheets, "Residential Address") + After(sheets, "Cellular :") + After(sheets, "Age :") + After(sheets, "Married :"),
                ElementsAre("House 2", "5822000001", "48", "Yes"));
    db->Run("update Address set Cellular = '5822000002' where AddressInternalNo = 1");
    EXPECT_EQ(After(Make(ClientDataSheet(), {{"members", "2"}}).body, "Cellular :").join(' '), "5822000002") << "of her home, as SMS have it";

    EXPECT_EQ(Offered(ClientDataSheet().pages[0].fields[1]), "Prospective Clients: Chitra, Shah: Asha, Shah: Bela");
    db->Run("update Member set Age = null, AssumedBirthDate = null where MemberInternalNo = 3");
    EXPECT_THAT(After(Make(ClientDataSheet(), {{"members", "3"}}).body, "Age :"), ElementsAre("")) << "nobody knows it";
}

TEST_P(ClientReports, WhoHasNoFamilyStandsForHisOwn)
{
    AddProspect(3, "Chitra");
    AddProspect(4, "Dina");
    AddProspect(5, "Esha");
    // Neither holder has a family. That must not act as a family they share, or both premiums
    // would end up in one letter.
    for (const int holder : {3, 4}) Add(holder == 3 ? "3" : "4", "Y", "1.5.2020", 10, 1'000, "1.5.2024", {{"HolderInternalNo", holder}});
    EXPECT_EQ(Offered(PremiumReminder().pages[1].fields[0]), "Prospective Clients: Chitra, Prospective Clients: Dina, Shah: Asha, Shah: Bela");
    const print::Report letters = Print(PremiumReminder(), "1.5.2024", "31.5.2024", {{"order", "F"}});
    ASSERT_EQ(letters.body.size(), 2u) << "neither reads what the other owes";
    EXPECT_TRUE(Says(letters.body[0], "Chitra"));

    // The opposite check: two policies of one holder without a family still make one group, not
    // two.
    Add("5", "Y", "1.5.2020", 10, 1'000, "1.5.2024", {{"HolderInternalNo", 3}});
    const print::Report gaps = Print(GapCommission(), "1.1.2020", "31.12.2020", {{"order", "F"}});
    QStringList families;
    for (const auto& group : ListIn(gaps.body[0]).groups)
        if (group.level == 1) families << group.name;
    EXPECT_THAT(families, testing::ElementsAre("Chitra", "Dina"));

    // Older books have clients without one.
    for (const auto& [key, name] : {std::pair(6, "Falguni"), {7, "Gita"}}) {
        // These two are clients without a family, and each is listed under her own name. The Shahs
        // are absent, as neither of them holds a policy in this case.
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"CommunicateAt", "O"}});
        Add(name, "Y", "1.5.2020", 10, 1'000, "1.5.2024", {{"HolderInternalNo", key}});
    }
    EXPECT_EQ(Names(Make(AddressBookReport(), {{"types", "C"}}).body.at(0)), "Falguni Gita");
}

TEST_P(ClientReports, EachPhoneOfADoctorStaysInItsColumn)
{
    // The clinic has just a second number. It must print without a comma in front and must not
    // slip into the column of the residence.
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"Phone1", "111"}, {"Phone2", "222"}});
    Put(*db, "Address", {{"AddressInternalNo", 3}, {"Phone2", "333"}});
    Put(*db, "Doctor", {{"DoctorInternalNo", 1}, {"Name", "Joshi"}, {"ResidenceAddressInternalNo", 2}, {"OfficeAddressInternalNo", 3}});
    const print::Report report = Make(DoctorAndBranchList(), {{"list", "D"}});
    EXPECT_EQ(Column(report, "Phone (Clinic)") + " / " + Column(report, "Phone (Resi)"), "333 / 111, 222");
}

TEST_P(ClientReports, ADoctorsAddressEndsWithHisDistrictOrPinAndABranchNeedsItsFirstPhone)
{
    // Both addresses have a pin code, but where there is a district, it is printed in place of the
    // pin.
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"City", "Sinnar"}, {"Zip", "422103"}, {"Phone1", "111"}, {"Phone2", "222"}});
    Put(*db, "Address", {{"AddressInternalNo", 3}, {"City", "Sinnar"}, {"District", "Nashik"}, {"Zip", "422103"}, {"Phone2", "333"}});
    for (const int key : {2, 3}) {
        Put(*db, "Doctor", {{"DoctorInternalNo", key}, {"Name", QString::number(key)}, {"OfficeAddressInternalNo", key}});
        Put(*db, "Branch", {{"BranchInternalNo", key}, {"BranchNo", QString::number(key)}, {"AddressInternalNo", key}});
    }
    const print::Report doctors = Make(DoctorAndBranchList(), {{"list", "D"}});
    QStringList addresses;
    for (const auto& row : ListIn(doctors.body[0]).rows) addresses << row[0].under;
    EXPECT_THAT(addresses, testing::ElementsAre("Sinnar 422103", "Sinnar Nashik"));
    // Branch 3 has only Phone2 and prints no number, unlike the doctor's clinic in the case
    // before. Its empty cell still leaves a space in the joined column, which trimmed() removes.
    EXPECT_EQ(Column(Make(DoctorAndBranchList(), {{"list", "B"}}), "Phone").trimmed(), "111, 222");
}
