/*
 * Prints a data sheet for each chosen member, with personal details, bank accounts, medical facts,
 * family history and running policies. Make reads the members first and uses their keys to read
 * accounts, relatives and policies for all of them at once, grouped by member. For each member it
 * then puts together the blocks made by Particulars, Accounts, Medical and HeldPolicies. Those
 * functions read columns by name, so a column they print must be in the SQL of this file or in the
 * helpers it calls. Ages, service and weeks of pregnancy are brought forward to today.
 */
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/Noted.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "core/SumsAssured.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/clients/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;
using Rows = std::vector<Row>;

// The proposal p is the member's latest one. A prospective client has a few of these particulars in his own record.
QString MembersSql()
{
    // The latest proposal is the one with the highest number. It and its companions are joined
    // from the left, so a member without a proposal still gets a sheet, with those particulars
    // empty. The second argument of AddressColumns must match the prefix that Particulars gives to
    // FormatAddressLines; the home address, for one, goes by "Family". The order keeps families
    // together, and the family number parts those of the same name.
    return R"(select m.MemberInternalNo, m.PrintName, m.BirthDate, m.Sex, m.Remark, c.AgeProof, c.EmploymentType, c.NatureOfDuty, c.Father,
        c.IncomeTaxNo, c.AadharNo, c.Married, c.NameOfEmployer, c.RelativeAgeAsOnDate, c.BirthPlace, c.Education, c.IdMark, c.Height, c.Weight, c.Abdomen, c.Chest,
        c.Teeth, c.Denture, c.SpectacleNoL, c.SpectacleNoR, c.BloodGroup, c.BP, p.Department, p.Wing, p.Rank, p.SRNo, p.LastMedical, p.ServiceLength,
        p.Designation, p.AnnualIncome, t.Date, pa.PACode, w.LastDelivery, w.LastMenstruation, w.WeekPregnant,
        Prospect.ProspectiveClientInternalNo, coalesce(c.WeddingAnniversary, Prospect.WeddingAnniversary) as WeddingAnniversary,
        coalesce(Office.Pager, Prospect.Pager) as Pager, )" +
           MobileOfMember() + " as Cellular, " + EmailOfMember() + " as Email, " + AddressColumns("Home", "Family") + ", " +
           AddressColumns("Office", "Office") + ", " + AddressColumns("Permanent", "Permanent") + ", " + AddressColumns("Letter", "Letter") +
           R"( from Member as m)" + JoinAddresses() +
           R"(left join Proposal as p on p.ProposalInternalNo = (select max(ProposalInternalNo) from Proposal where HolderInternalNo = m.MemberInternalNo)
        left join InsuranceTransaction as t on t.TransactionInternalNo = p.ProposalInternalNo
        left join CompanyPACode as pa on pa.CompanyPACodeInternalNo = p.CompanyPACodeInternalNo left join ProposalFemale as w on w.ProposalInternalNo = p.ProposalInternalNo
        {where} order by f.Name, f.FamilyInternalNo, m.Name, m.MemberInternalNo)";
}

// The policies that still run. One for life has no term to run out.
QString PoliciesSql()
{
    // Where both end dates are null the comparison is null too, and the outer coalesce turns it
    // into true. A policy that ends today still counts. An empty branch number of the agency is
    // made null, so that the number from b takes its place. Policies closed by a row in Maturity
    // are left out even if their date lies ahead.
    return "select " + PolicyColumns() + ", " + PayableFrom() + " as FUP, " + RiderSums(riderRuns) + R"(,
        p.MedicalConducted, coalesce((select nullif(BranchNo, '') from Branch where BranchInternalNo = g.BranchInternalNo), b.BranchNo) as OfficeNo)" +
           FromPolicy() + R"(where p.HolderInternalNo in (:members) and coalesce(coalesce(p.MaturesOn, p.FundEndsOn) >= :today, true)
        and p.PolicyPropInternalNo not in (select PolicyPropInternalNo from Maturity where )" +
           ClosesPolicy("Maturity") + ')' + OrderOf({}, "t.Date");
}

// Gives an empty block when there are no rows, so that no heading stands over an empty table.
Block IfAny(const QString& heading, const Rows& rows, const std::vector<Column<Row>>& columns)
{
    return rows.empty() ? Block() : Listed(heading, rows, columns);
}

// Makes the sections from the member's row and his accounts. Most cells come straight from the
// row; the values worked out first are those that depend on today or need a rule for what is
// missing.
Blocks Particulars(Row m, const Rows& accounts)
{
    const auto of = [&](const char* name) { return Cell(m.Value(name)); };
    const auto address = [&](const char* prefix) { return FormatAddressLines(m, prefix).join('\n'); };
    // A prospect's record has only the day of his wedding, which may lie ahead.
    const bool isProspect = m.Has("ProspectiveClientInternalNo"), isWed = m.Has("WeddingAnniversary") && m.Date("WeddingAnniversary") <= Today();
    // An age of 0 can mean a child in the first year or an unknown date of birth. The cell below
    // therefore shows 0 only if there is a valid birth date, and otherwise stays empty.
    const int member = m.Int("MemberInternalNo"), age = GetMemberAge(false, member, Today());
    // The latest proposal tells what was so on its day.
    const int weeks = WeeksPregnant(m.Int("WeekPregnant"), m.Date("Date"), Today());
    // Tests the amount as it was entered, not the one shown. With no service entered, the years
    // since the proposal alone would otherwise appear as service.
    const auto entered = [](Money amount, Money shown) { return amount > 0 ? Cell(QVariant::fromValue(shown)) : Cell(); };
    // Service grows with the full years since the proposal: 5 entered 3 years ago shows 8. Income
    // is shown as it was entered.
    const Money service = m.Amount("ServiceLength"), income = m.Amount("AnnualIncome");
    // The first account marked as default is taken, and accounts come in the order of their keys.
    // There may be none, so the cell for the account number tests for the end before it reads.
    const auto usual = std::ranges::find_if(accounts, [](Row account) { return account.Bit("IsDefault"); });
    return {Section("Personal Details",
                    {{"Birth Date :", of("BirthDate")},
                     {"Gender :", m.Text("Sex").toUpper() == "M" ? "Male" : "Female"},
                     {"Age Proof :", GetAgeProofText(m.Text("AgeProof"))},
                     {"Age :", age || GetBirthDateForAges(member).isValid() ? Cell(age) : Cell()},
                     {"Married :", (isProspect ? isWed : m.Bit("Married")) ? "Yes" : "No"},
                     {"Birth Place :", of("BirthPlace")},
                     {"Wedding Date :", of("WeddingAnniversary")},
                     {"ID Mark :", of("IdMark")},
                     {"Education :", of("Education")},
                     {"Father Name :", of("Father")},
                     {"PAN No :", of("IncomeTaxNo")},
                     {"Aadhar No :", of("AadharNo")}},
                    2),
            Section("Female Related",
                    {{"Last Delivery Date :", of("LastDelivery")},
                     {"Last Menstruation Date :", of("LastMenstruation")},
                     {"Pregnancy Week :", m.Value("WeekPregnant").isNull() ? Cell() : Cell(weeks)},
                     {"Pregnant :", m.Value("WeekPregnant").isNull() ? ""
                                    : weeks > 0                      ? "Yes"
                                                                     : "No"}},
                    2),
            Section("Personal Communication", {{"Cellular :", of("Cellular")}, {"Pager :", of("Pager")}, {"E-Mail :", of("Email")}}, 2),
            Section("Addresses", {{"Residential Address", address(isProspect ? "Letter" : "Family")},
                                  {"Office Address", address("Office")},
                                  {"Permanent Address", address("Permanent")}}),
            Section("Employment Details",
                    {{"Type :", GetOccupationText(m.Text("EmploymentType"))},
                     {"Organisation :", of("NameOfEmployer")},
                     {"NatureOfDuty", of("NatureOfDuty")},
                     {"Department :", of("Department")},
                     {"P.A. Code", of("PACode")},
                     {"Designation :", of("Designation")},
                     {"Service Year :", entered(service, service + CompletedYears(m.Date("Date"), Today()))},
                     {"Annual Income :", entered(income, income)}},
                    2),
            Section("Information Related to Defence Personanel",
                    {{"S R No :", of("SRNo")},
                     {"Wing :", of("Wing")},
                     {"Rank :", of("Rank")},
                     {"Medical Report Date :", of("LastMedical")},
                     {"A/c No. :", usual == accounts.end() ? QString() : usual->Text("AccountNo")}},
                    3)};
}

// Lists the member's bank accounts, one line for each, or gives an empty block if he has none.
Block Accounts(const Rows& accounts)
{
    // A code that the list of account types does not know is shown as it is stored, so the entry
    // is not lost.
    const auto type = [](Row account) {
        const QString text = codes::Text(codes::bankAccounts, account.Value("AccountType"));
        return text.isEmpty() ? account.Text("AccountType") : text;
    };
    return IfAny("Bank Information", accounts,
                 {{"Bank Name", Of("BankName")},
                  {"Address", Of("BranchAddress")},
                  {"Account No", Of("AccountNo")},
                  {"Account Type", type},
                  {"IFSC Code", Of("IFSCCode")},
                  {"Default", [](Row account) { return account.Bit("IsDefault") ? "Yes" : "No"; }}});
}

// Gives the body measures as one section and the relatives as a table below it. The relatives come
// from rows of their own, while the measures are in the member's row.
Blocks Medical(Row m, const Rows& relatives)
{
    // The day on which the relatives' ages were noted stands in the member's row, not in theirs,
    // so the function keeps it for use with each relative.
    const auto age = [notedOn = m.Date("RelativeAgeAsOnDate")](Row relative) { return AgeOfRelative(relative, notedOn, Today()); };
    std::vector<std::pair<QString, Cell>> measures;
    // Height and weight are read as amounts. They are tested first, so a missing one gives an
    // empty cell and not a zero.
    for (const char* name : {"Height", "Weight"}) measures.push_back({name, m.Has(name) ? m.Amount(name).ToText() : QString()});
    // These are shown just as stored. The order in which the measures are added is the order in
    // which they are handed to the section.
    for (const char* name : {"Abdomen", "Chest", "Denture", "Teeth"}) measures.push_back({name, m.Value(name)});
    measures.insert(measures.end(), {{"Blood Group", m.Value("BloodGroup")},
                                     {"Spec. No (L)", m.Value("SpectacleNoL")},
                                     {"Spec. No (R)", m.Value("SpectacleNoR")},
                                     {"B P", m.Value("BP")}});
    return {Section("Medical Information", measures, 5), IfAny("Family History", relatives,
                                                               {{"Relation", Of("Relationship")},
                                                                {"Age", age},
                                                                {"Health St", Of("HealthStage")},
                                                                {"Death Yr", Of("DeathYear"), "0;0;"},
                                                                {"Death Age", Of("DeathAge"), "0;0;"},
                                                                {"Illness Dur.", Of("IllnessDuration")},
                                                                {"Death Cause", Of("DeathCause")}})};
}

Block HeldPolicies(const Rows& policies)
{
    // OfficeNo and MedicalConducted are read by PoliciesSql for this table. An empty
    // MedicalConducted means "Non Medical", written with a no-break space so that the words stay
    // on one line. The Blank columns have a heading but take nothing from the policy.
    return IfAny(
        "Previous Policy Information", policies,
        {policyNo,
         {"Br No", TextOf("OfficeNo")},
         plan,
         sumAssured,
         termRider,
         criticalIllness,
         accidentCover,
         commencement.As("D.O.C."),
         Blank("Accepted At Ordinary Rates"),
         {"Medical / Non Medical", [](Row policy) { return policy.Text("MedicalConducted").trimmed().isEmpty() ? "Non\u00a0Medical" : "Medical"; }},
         Blank("Inforce For Full S.A."),
         fup.As("FUP")});
}

Report Make(Row settings)
{
    // Only the first query is bound to the settings. The other one gets its values as arguments
    // with each call.
    Query query(settings), details;
    // The members must be read first, as their keys limit the other queries. Their order is also
    // the order of the sheets.
    const Rows members = query.Only("m.MemberInternalNo", "members").Rows(MembersSql());
    const std::pair<QString, QVariant> keys{"members", KeysOf(members, "MemberInternalNo")};
    // Reads a table once for all members and groups the rows by member, which saves a query for
    // each sheet. The table's key must be named after it, as ClientBankDetailInternalNo is for
    // ClientBankDetail. The name goes straight into the SQL, so pass a literal, as below.
    const auto ofMembers = [&](const QString& table) {
        return RowsBy(details.Rows("select * from " + table + " where MemberInternalNo in (:members) order by " + table + "InternalNo", {keys}),
                      "MemberInternalNo");
    };
    const auto accounts = ofMembers("ClientBankDetail"), relatives = ofMembers("FamilyHistory");
    // Policies belong to the holder here, not to the proposer, so they are grouped by
    // HolderInternalNo. The terms are worked out on the flat list before the grouping.
    const auto policies = RowsBy(OnTermsInForce(details.Rows(PoliciesSql(), {keys, {"today", Today()}})), "HolderInternalNo");

    // Builds one member's sheet from the groups read above. A member without rows in a group gets
    // an empty list from value(), and the table for it is then left out.
    const auto sheet = [&](Row member) {
        const int key = member.Int("MemberInternalNo");
        Block held = HeldPolicies(policies.value(key));
        // Asks for policies first, so that a member without any does not get a new page for
        // nothing.
        if (settings.Bit("newPage") && policies.contains(key)) held.start = Begin::NewPage;
        // Used twice, as the first block of the sheet and as its header.
        const Block title{.text = "Data sheet Of      " + member.Text("PrintName"), .role = Role::Title};
        // The blocks print in this order. The remark is hidden when it has nothing but spaces, and
        // each sheet begins a new run of its own.
        return Block{.blocks = {title,
                                {.blocks = Particulars(member, accounts.value(key))},
                                Accounts(accounts.value(key)),
                                {.blocks = Medical(member, relatives.value(key))},
                                held,
                                {.fields = {{"Remark :", member.Text("Remark")}}, .space = 4, .hidden = member.Text("Remark").trimmed().isEmpty()}},
                     .header = {title},
                     .start = Begin::NewRun,
                     .about = {{"Name", member.Text("PrintName")}}};
    };
    // The size of the strong text is set on the finished report, so it applies to all the sheets
    // alike.
    Report report = LetterReport("Client Datasheet", Worked(members, sheet));
    report.scheme = print::Sized({Role::Strong}, 8.5);
    return report;
}

}

// Offers the people by family with everyone ticked at the start. The choice arrives in Make as
// "members", and the switch for policies on a new page as "newPage".
Entity ClientDataSheet()
{
    return {.name = "Client Datasheet",
            .pages = {{"Main", {NewPage("Print Policy Details On New Page"), {"Select All", "members", Tree{PeopleByFamily()}, Start{everything}}}}},
            .report = Make};
}

}
