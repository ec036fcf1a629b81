/*
 * Prints the chosen proposals as filled-in proposal forms, one for each. The constructor of Forms
 * first loads the proposals, then uses their keys to fetch applications, answers, policies,
 * relatives and addresses for all of them together, grouped by proposal or by person. Form joins
 * the blocks of five methods, which pick their rows out of those groups; Cover alone also works
 * out the plan's terms for each proposal. Most fields pass through OrNa, so that gaps show as
 * "NA". ProposalForm ties this to an entry page with a tree of proposals.
 */
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/Namesakes.h"
#include "core/Noted.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/RiderNo.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"
#include "reports/sales/Reports.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"

using namespace entity;

namespace reports {
namespace {
using Rows = std::vector<Row>;

// What is empty is printed as "NA", also an amount of 0: nobody has entered it.
Cell OrNa(const QVariant& value) { return print::ShownText(value, paiseOrBlank).trimmed().isEmpty() ? Cell("NA") : Cell(value); }
// Makes a column that reads the named field of each row. The lambda keeps only the pointer to the
// name, so pass a literal or something else that outlives the column.
Column<Row> Filled(const QString& caption, const char* name)
{
    return {caption, [name](Row row) { return OrNa(row.Has(name) ? row.Value(name) : QVariant()); }};
}
QString YesOrNo(bool yes) { return yes ? "Yes" : "No"; }
// By the benefit of the plan or, in its place, by a rider.
bool CoversAccidents(Row p) { return p.Amount("AccidentAmount") > 0 || p.Amount("AccidentRiderSum") > 0; }

// A client's record tells it. What that leaves out may have been entered in the proposal.
QVariant OfClient(Row p, const QString& column)
{
    // "AgeProof" is looked up as "ClientAgeProof", so a column asked for here needs such an alias
    // in the query of the constructor, next to the proposal's own column.
    const QString recorded = "Client" + column;
    // The proposal's column is read only when a client's record exists but lacks the value. A
    // holder without a client's record gets the empty recorded value, which OrNa turns into "NA".
    return p.Has(recorded) || !p.Has("Client") ? p.Value(recorded) : p.Value(column);
}

// "Anil Ramesh Shah" gives "A R Shah". In an Indian script the first letter takes its vowel along, and letters joined to it: "विजय श्रीराम शाह" gives
// "वि श्री शाह".
QString ShortName(const QString& name)
{
    // Takes one character, then any combining marks, and any character that follows a virama, the
    // sign that joins consonants in Devanagari (94D) or Gujarati (ACD). In "श्रीराम" this takes श,
    // the virama, र because it follows the virama, and the vowel sign, then stops at the next र.
    static const QRegularExpression first("^.(?:\\p{M}|(?<=[\\x{94D}\\x{ACD}]).)*");
    QStringList words = name.split(' ', Qt::SkipEmptyParts);
    // The last word stays whole, so a name of a single word is returned as it is. The signed index
    // keeps the condition false for an empty name.
    for (qsizetype i = 0; i + 1 < words.size(); ++i) words[i] = first.match(words[i]).captured();
    return words.join(' ');
}

// The chosen proposals, and the rows that belong to them, their holders and the holders' husbands.
class Forms {
public:
    explicit Forms(Row settings);
    Block Form(Row proposal) const;
    // In the order of the proposal numbers. Form expects a row from here, as its parts rely on the
    // columns of that query and on the keys taken from these rows.
    Rows proposals;

private:
    Blocks Person(Row p) const;
    Blocks Cover(Row p) const;
    Blocks Work(Row p) const;
    Blocks EarlierInsurance(Row p) const;
    Blocks Health(Row p) const;
    // The key, proposal number and name in lower case, must be built just as the constructor
    // builds it, or no address is found. A name that isn't there yields an empty row.
    QString HomeOf(Row p, const char* name) const
    {
        return FormatDataSetAddress(homes.value({p.Int("ProposalInternalNo"), p.Text(name).toLower()})).join(", ");
    }

    Stationery stationery;
    // The first is tied to the settings and picks the proposals; the second runs the later
    // queries, which get their keys as explicit values.
    Query query, details;
    // The first two are keyed by proposal, the last two by person. Policies and relatives are
    // therefore shared by all proposals of the same holder, and a husband's policies are found
    // under his own number.
    QHash<int, Rows> applications, answers, policies, relatives;
    // Of the nominees and appointees, by proposal and name. Who is no client or gets his letters elsewhere has no address.
    QHash<std::pair<int, QString>, Row> homes;
};

// Everything is fetched here in a fixed number of queries, however many proposals are chosen. The
// order matters: the first query supplies the keys for all the others.
Forms::Forms(Row settings) : query(settings)
{
    // Transaction, agency, plan and holder are inner joins, so a proposal lacking one of them gets
    // no form. Branch, paying authority, the woman's details and the husband are left joins: where
    // they are missing, their fields are just empty. The rider's sum is empty too if the proposal
    // has no accident rider.
    proposals = query.Only("p.ProposalInternalNo", "proposals")
                    .Rows(R"(select p.*, t.Date, g.AgencyCode, g.DOCode, b.BranchNo, i.PlanNo, h.Name, h.Sex, h.BirthDate, )" +
                          BirthDateForAges("h") + R"( as HolderBorn,
            (select max(SumAssured) from ProposalRider as r where r.ProposalInternalNo = p.ProposalInternalNo and r.RiderInternalNo = )" +
                          QString::number(plans::accidentRider) + R"() as AccidentRiderSum,
            c.MemberInternalNo as Client, c.CommunicateAt, c.AgeProof as ClientAgeProof, c.NameOfEmployer as ClientNameOfEmployer,
            c.NatureOfDuty as ClientNatureOfDuty, c.IncomeTaxNo, c.RelativeAgeAsOnDate, pa.PACode, w.LastDelivery, w.LastMenstruation,
            w.WeekPregnant, w.AbortionMiscarriage, w.FemaleDiseaseRemark, w.HusbandInternalNo, w.HusbandAnnualIncome, w.HusbandNatureOfDuty, husband.Name as HusbandName, )" +
                          AddressColumns("Home", "Family") + R"(
        from Proposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.ProposalInternalNo
        join Agency as g on g.AgencyInternalNo = p.AgencyInternalNo left join Branch as b on b.BranchInternalNo = g.BranchInternalNo
        join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo join Member as h on h.MemberInternalNo = p.HolderInternalNo)" +
                          JoinAddresses("h") + R"(left join CompanyPACode as pa on pa.CompanyPACodeInternalNo = p.CompanyPACodeInternalNo
        left join ProposalFemale as w on w.ProposalInternalNo = p.ProposalInternalNo
        left join Member as husband on husband.MemberInternalNo = w.HusbandInternalNo {where} order by p.ProposalNo)");
    // The husbands' numbers go in with the holders', so that one query of policies serves both
    // section 9 and section 13C.
    const Values chosen{{"proposals", KeysOf(proposals, "ProposalInternalNo")}},
        lives{{"lives", KeysOf(proposals, "HolderInternalNo") + KeysOf(proposals, "HusbandInternalNo")}};
    applications = RowsBy(
        details.Rows(
            R"(select x.*, b.BranchNo, i.PlanNo from OtherProposalRevivalDetail as x left join Branch as b on b.BranchInternalNo = x.BranchInternalNo
        left join InsurancePlan as i on i.PlanInternalNo = x.PlanInternalNo where x.ProposalInternalNo in (:proposals) order by x.Year)",
            chosen),
        "ProposalInternalNo");
    // A child's proposal has the questions about a child.
    answers = RowsBy(details.Rows(R"(select p.ProposalInternalNo, q.Description, x.Remark, x.PersonalHistoryInternalNo as Answered from Proposal as p
        join PersonalHistory as q on q.Type = case when p.RelationWithHolder = 'C' then 'O' else 'S' end
        left join ProposalPersonalHistory as x on x.ProposalInternalNo = p.ProposalInternalNo and x.PersonalHistoryInternalNo = q.PersonalHistoryInternalNo
        where p.ProposalInternalNo in (:proposals) order by q.PersonalHistoryInternalNo)",
                                  chosen),
                     "ProposalInternalNo");
    // For a policy of the agency named 'Others', the development officer's code and the branch
    // come from the policy itself, otherwise from its agency. SurrenderedOn is the latest maturity
    // of type 'SU' and stays empty if there is none; section 9 relies on that.
    policies = RowsBy(OnTermsInForce(details.Rows("select " + PolicyColumns() + ", " + FirstUnpaid() + " as FUP, " + RiderSums() +
                                                      R"(, i.NonMedicalGeneral, i.NonMedicalSpecial,
        (select max(s.Date) from Maturity as c join InsuranceTransaction as s on s.TransactionInternalNo = c.MaturityInternalNo
            where c.PolicyPropInternalNo = p.PolicyPropInternalNo and c.MaturityType = 'SU') as SurrenderedOn,
        case when g.AgencyName = 'Others' then p.DOCode else g.DOCode end as DOCode,
        case when g.AgencyName = 'Others' then b.BranchNo else (select BranchNo from Branch where BranchInternalNo = g.BranchInternalNo) end as OfficeNo)" +
                                                      FromPolicy() + "where p.HolderInternalNo in (:lives)" + OrderOf({}, "t.Date"),
                                                  lives)),
                      "HolderInternalNo");
    // Sorted by key, so that relatives come in the order of their numbers.
    relatives = RowsBy(details.Rows("select * from FamilyHistory where MemberInternalNo in (:lives) order by FamilyHistoryInternalNo", lives),
                       "MemberInternalNo");
    // Nominees and appointees are stored as plain names, so the members are found by name and
    // there may be several. The condition on CommunicateAt sits in the join, not in the where
    // clause: a namesake who gets his letters elsewhere still yields a row, without an address,
    // and so still counts as a second candidate below.
    for (const Row& named : details.Rows("select p.ProposalInternalNo, m.Name, " + isOfFamily + R"( as IsOfFamily, a.*
        from Proposal as p join Member as l on l.MemberInternalNo = p.HolderInternalNo join Member as m on m.Name in (p.Nominee, p.Appointee)
        left join Client as c on c.MemberInternalNo = m.MemberInternalNo and c.CommunicateAt = 'R'
        left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo and c.MemberInternalNo is not null
        left join Address as a on a.AddressInternalNo = f.AddressInternalNo
        where p.ProposalInternalNo in (:proposals) order by p.ProposalInternalNo, )" +
                                             namesakesInOrder,
                                         chosen)) {
        const std::pair who{named.Int("ProposalInternalNo"), named.Text("Name").toLower()};
        // The first row for a name is kept. A further one blanks the entry unless the first is of
        // the family, so the sort order must bring a member of the family ahead of strangers: if a
        // stranger came first, the relative's row would wipe the entry instead of filling it.
        if (!homes.contains(who))
            homes[who] = named;
        else if (!homes[who].Bit("IsOfFamily"))
            homes[who] = Row();    // Nobody knows which of several strangers it is.
    }
}

// Builds the form of one proposal. All it needs beyond the row was loaded by the constructor,
// except for the plan's terms, which Cover works out.
Block Forms::Form(Row p) const
{
    Blocks form{stationery.letterhead, Boxed("Proposal"), Dated()};
    // The order of this list is the order of the sections on paper. A new part needs the same
    // signature as these and an entry here. The blocks are moved, since each part returns its own
    // temporary list.
    for (const auto part : {&Forms::Person, &Forms::Cover, &Forms::Work, &Forms::EarlierInsurance, &Forms::Health})
        for (Block& block : (this->*part)(p)) form.push_back(std::move(block));
    const QString number = p.Text("ProposalNo"), name = WithoutNumber(p.Text("Name"));
    return {.blocks = std::move(form),
            .header = Continued({"Proposal No. : " + number, name}),
            .start = Begin::NewRun,
            .about = {{"Proposal No.", number}, {"Name", name}}};
}

// Sections 1 to 2A: the holder, the nominee and the appointee. Texts given here as "NA" or left
// empty, such as the place of birth or the inward number, aren't read from the data at all.
Blocks Forms::Person(Row p) const
{
    const auto of = [&](const char* name) { return OrNa(p.Value(name)); };
    const auto nameOf = [&](const char* column) { return OrNa(WithoutNumber(p.Text(column))); };
    const QString name = WithoutNumber(p.Text("Name"));
    // The age is that on the day of the proposal, not today's, so a form printed again later shows
    // the same. It is counted from HolderBorn, while the form prints BirthDate as the date of
    // birth; the two columns can differ.
    const Cell age = p.Has("HolderBorn") ? Cell(GetAgeOnDate(true, p.Date("HolderBorn"), p.Date("Date"))) : Cell("NA");
    // A code that isn't among the known sexes leaves this text empty, and section 1 then prints
    // the code as it was stored.
    const QString home = FormatDataSetAddress(p, "Family").join(", "), sex = codes::Text(codes::sexes, p.Value("Sex"));
    // Section 1 gives the home address only if letters go there, that is if CommunicateAt is "R";
    // for other holders it says "NA", though section 2 still shows the home. An entry without a
    // caption carries on the one above: the address under the name of the nominee or appointee.
    // The appointee's address stays blank instead of "NA" when there is none.
    return {{.fields = {{"Proposal No. :", of("ProposalNo")},
                        {"Branch", of("BranchNo")},
                        {"Agents Code Number", of("AgencyCode")},
                        {"D. O. Code", of("DOCode")},
                        {"Inward Number", ""},
                        {"Date", of("Date")}},
             .across = 2},
            Section("1.", {{"Full Name (Surname first) and Address to which communications are to be sent.",
                            name + '\n' + (p.Text("CommunicateAt") == "R" && !home.isEmpty() ? home : "NA")},
                           {"Object of Insurance", of("InsuranceObjective")},
                           {"Place of Birth", "NA"},
                           {"Nationality", "NA"},
                           {"Sex", sex.isEmpty() ? p.Text("Sex") : sex}}),
            Section("2.", {{"Residential Address.", OrNa(home)},
                           {"Nature of Age-proof submitted", OrNa(GetAgeProofText(OfClient(p, "AgeProof").toString()))},
                           {"Age (nearer birthday)", age},
                           {"Date of Birth", of("BirthDate")},
                           {"Short Name", OrNa(ShortName(name))},
                           {"Father's Full Name (Surname first)", nameOf("FatherName")}}),
            Section("2A", {{"Nominee's Full Name (Surname first) and Address", nameOf("Nominee")},
                           {"", OrNa(HomeOf(p, "Nominee"))},
                           {"Age", of("NomineeAge")},
                           {"Relationship to yourself", of("NomineeRelationWithHolder")},
                           {"If Nominee is a Minor, Appointee's Full Name and Address", nameOf("Appointee")},
                           {"", HomeOf(p, "Appointee")},
                           {"Age", of("ApointeeAge")},
                           {"Relationship to Nominee", of("AppointeeRelationWithNominee")}})};
}

// Section 3. Accident benefit counts as required whether it comes from the plan or from a rider,
// by the test that section 9 also uses for earlier policies.
Blocks Forms::Cover(Row p) const
{
    const auto of = [&](const char* name) { return OrNa(p.Value(name)); };
    // Worked out anew for each proposal, unlike the rest of the form. Taking the first line
    // presumes that the proposal gives one.
    const lines::PlanLine line = LinesAsShown(Proposal(), proposal::planLine, p.Int("ProposalInternalNo")).at(0);    // Some terms go by the age.
    // A term of 0 means that none is known and prints "NA" rather than "0 / 0".
    return {Section("3.", {{"Plan", of("PlanNo")},
                           {"Term/PPT", line.Term ? QString("%1 / %2").arg(line.Term).arg(line.PremiumPayingTerm) : "NA"},
                           {"Sum Proposed", of("SumAssured")},
                           {"Is Accident Benefit required?", YesOrNo(CoversAccidents(p))},
                           {"If Policy is to be dated back, indicate the date", of("BackDating")},
                           {"Amount deposited", of("AmountDeposited")},
                           {"BOC No.", of("BOCNo")},
                           {"Mode (Yearly, Half-yearly, Quaterly, Monthly or under SSS)", GetModeName(p.Text("Mode"))},
                           {"Paying Authority Code", of("PACode")},
                           {"Deptt. No.", of("Department")},
                           {"Badge or S.R. No.", of("SRNo")}})};
}

// Sections 4A to 6. The nature of duties and the employer come from the client's record first, by
// way of OfClient; the occupation and the income are read from the proposal. A holder counts as an
// income tax assessee if either an income tax number or a paying authority is on record.
Blocks Forms::Work(Row p) const
{
    const auto of = [&](const char* name) { return OrNa(p.Value(name)); };
    return {
        Section("4A", {{"Present Occupation", of("Designation")}, {"Extact Nature of Duties", OrNa(OfClient(p, "NatureOfDuty"))}}, 2),
        Section("4B", {{"Name of present employer", OrNa(OfClient(p, "NameOfEmployer"))}, {"Length of Service with Him.", of("ServiceLength")}}, 2),
        Section("5",
                {{"Educational Qualification", "NA"},
                 {"Annual Income Rs.", of("AnnualIncome")},
                 {"Sources of Income", ""},
                 {"Are you an Income Tax Assessee?", YesOrNo(p.Has("IncomeTaxNo") || p.Has("PACode"))}},
                2),
        Section("6  Details of Armed Forces employee", {{"Wing to which you belong.", of("Wing")},
                                                        {"Rank therein", of("Rank")},
                                                        {"Date of last Medical Examination", of("LastMedical")},
                                                        {"Medical category after Medical examination", ""},
                                                        {"Were you ever below A-1 Category? If so, when?", of("BelowA1Date")}})};
}

// Gives the words for the code of an application's outcome. A code that isn't listed is printed as
// it stands, so that it doesn't vanish from the form.
QString OutcomeText(Row application)
{
    const Codes outcomes{{"Withdrawn", "W"},
                         {"Dropped", "D"},
                         {"Declined", "L"},
                         {"Deferred", "F"},
                         {"Accepted With Status", "S"},
                         {"Accepted with Extra", "E"},
                         {"Accepted with Lien", "I"},
                         {"Accepted On Other Terms", "T"}};
    const QString text = codes::Text(outcomes, application.Value("TypeOfApplication"));
    return text.isEmpty() ? application.Text("TypeOfApplication") : text;
}

// Sections 7 to 9: applications still open, applications decided on, and policies held. The
// lambdas below refer to one another and to local variables, so the columns made from them must
// not outlive this call.
Blocks Forms::EarlierInsurance(Row p) const
{
    // This copies the holder's policies. The removal below must not touch the shared list, which
    // other proposals of the same holder, or a section 13C, may still read.
    Rows open, decided, held = policies.value(p.Int("HolderInternalNo"));
    // An application without an outcome is still under consideration and goes to section 7; one
    // with an outcome goes to section 8.
    for (const Row& application : applications.value(p.Int("ProposalInternalNo")))
        (application.Has("TypeOfApplication") ? decided : open).push_back(application);
    // The policy that came of this very proposal is no earlier one.
    const int own = p.Int("PolicyPropInternalNo");
    // Policies with the status "M" are left out as well.
    std::erase_if(held, [&](Row policy) { return policy.Text("PolicyStatus") == "M" || policy.Int("PolicyPropInternalNo") == own; });

    const std::vector<Column<Row>> columns{{"Branch No", Of("BranchNo")},
                                           {"Type", [](Row other) { return codes::Text(codes::earlierApplications, other.Value("PolicyProposal")); }},
                                           Filled("Number", "No"),
                                           Filled("Year", "Year"),
                                           Filled("Sum Assured", "SumAssured"),
                                           Filled("Plan No", "PlanNo"),
                                           Filled("Term", "Term")};
    std::vector<Column<Row>> withOutcome = columns;
    // The outcome becomes the third column, after "Branch No" and "Type". Anyone who puts a column
    // in front of these has to adjust the 2.
    withOutcome.insert(withOutcome.begin() + 2, {"Type Of Application", OutcomeText});
    // Only the statuses "I" and "F" count as in force. Two columns of section 9 depend on this
    // test, so they can't contradict each other.
    const auto inForce = [](Row policy) { return policy.Text("PolicyStatus") == "I" || policy.Text("PolicyStatus") == "F"; };
    // For a policy no longer in force, the first date found is taken: that of the surrender, then
    // the first unpaid premium, and last the end of the premium paying term. A policy of 15 May
    // 2001 with 15 years to pay and neither of the other dates gives 15 May 2016.
    const auto ended = [&](Row policy) -> QString {    // The long caption of a column of texts may take many lines.
        if (inForce(policy)) return "NA";
        return print::ShownText(policy.Has("SurrenderedOn") ? policy.Date("SurrenderedOn")
                                : policy.Has("FUP")         ? policy.Date("FUP")
                                                            : policy.Date("DOC").addYears(policy.Int("PremiumPayiTerm")),
                                {});
    };
    // In the medical column the general non-medical scheme is tested first, so a policy marked
    // with both prints "NMG"; one marked with neither prints "MEDICAL".
    return {
        Listed(
            "7  If your life now being proposed for another assurance or an application for revival of a policy on your life under consideration in "
            "any office of the corporation? If yes, give details.",
            open, columns),
        Listed("8  Proposals and Policies Accepted on terms otherwise than those proposed, with Extra Premium or Lien, Withdrawn, Deferred, Dropped "
               "or Declined.",
               decided, withOutcome),
        Listed("9", held,
               {column::policyNo.As("Policy Number"),
                Filled("Office of the Corporation|D. O.", "DOCode"),
                {"Office of the Corporation|Branch", TextOf("OfficeNo")},
                column::planNo.As("Table"),
                Filled("Term", "Term"),
                Filled("Sum Assured", "SumAssured"),
                {"Year of Issue", [](Row policy) { return policy.Date("DOC").toString("yyyy"); }},
                column::Blank("Whether accepted as proposed at ordinary rates"),
                {"With or without Accident Benefit", [](Row policy) { return YesOrNo(CoversAccidents(policy)); }},
                {"Medical or Non-medical",
                 [](Row policy) { return policy.Bit("NonMedicalGeneral")   ? "NMG"
                                         : policy.Bit("NonMedicalSpecial") ? "NMS"
                                                                           : "MEDICAL"; }},
                {"Whether in Force for full Sum Assured", [&](Row policy) { return YesOrNo(inForce(policy)); }},
                {"If not give due date of last premium paid or date of surrender", ended}})};
}

// Sections 10 to 13C. Only the holder's relatives are looked up for section 10, although the
// constructor loads the husband's as well.
Blocks Forms::Health(Row p) const
{
    const auto of = [&](const char* name) { return OrNa(p.Value(name)); };
    const Rows family = relatives.value(p.Int("HolderInternalNo")), questions = answers.value(p.Int("ProposalInternalNo"));
    const auto age = [&](Row relative) { return OrNa(AgeOfRelative(relative, p.Date("RelativeAgeAsOnDate"), p.Date("Date"))); };
    // The query gives every question a row, answered or not. A remark is printed as it is; a
    // question that was answered without a remark gives "Yes"; one without an answer gives "NA".
    const auto answer = [](Row question) {
        return question.Has("Remark") || !question.Has("Answered") ? OrNa(question.Value("Remark")) : Cell("Yes");
    };
    Block history = Listed("10.", family,
                           {Filled("Family History :", "Relationship"),
                            {"Living|Age", age},
                            Filled("Living|State of health", "HealthStage"),
                            Filled("Dead|Age at death", "DeathAge"),
                            Filled("Dead|Cause of Death", "DeathCause")});
    Block personal = Listed("11.", questions, {Filled("Personal History", "Description"), {"If 'Yes', Please give full details.", answer}});
    // Without rows the family history and the questions are hidden altogether, instead of showing
    // an empty table.
    history.hidden = family.empty();
    personal.hidden = questions.empty();
    // Sections 13A to 13C are built whatever the holder's sex. Without a record of the woman's
    // details the first question reads "No", the one about abortion stays blank and the other
    // fields show "NA". Section 13C lists all policies found for the husband, whatever their
    // status, as nothing is removed here.
    return {history,
            personal,
            Section("12  In Non-medical cases, please state exact Height in Cms, and Weight in Kgs. (without shoes)",
                    {{"Height", of("Height")}, {"Weight", of("Weight")}}, 2),
            Section("13A", {{"Are you pregnant now?", YesOrNo(p.Has("WeekPregnant"))},
                            {"Date of last delivery", of("LastDelivery")},
                            {"Have you had any abortion or miscarriage or Ceasarian Section? If so, give details", p.Value("AbortionMiscarriage")},
                            {"Suffered or Suffering from any disease of breast, ovaries or uterus? Give Details", of("FemaleDiseaseRemark")},
                            {"Date of last Menstruation", of("LastMenstruation")}}),
            Section("13B", {{"Husband's Full Name", OrNa(WithoutNumber(p.Text("HusbandName")))},
                            {"His Occupation", of("HusbandNatureOfDuty")},
                            {"His annual income", of("HusbandAnnualIncome")}}),
            Listed("13C  Details of Husband's insurance :", policies.value(p.Int("HusbandInternalNo")),
                   {column::policyNo.As("Policy Number"),
                    column::Blank("Office of Corporation"),
                    Filled("Sum Assured", "SumAssured"),
                    column::planNo.As("Table"),
                    Filled("Term", "Term"),
                    {"Present status of the Policy", [](Row policy) { return OrNa(GetPolicyStatusText(policy.Text("PolicyStatus"))); }}})};
}

Report Make(Row settings)
{
    // Created once, before any page is made, so that all forms share the loaded rows.
    const Forms forms(settings);
    Report report = LetterReport("Proposal Form", Worked(forms.proposals, [&](Row proposal) { return forms.Form(proposal); }));
    report.scheme = print::Sized({Role::Note, Role::Data, Role::Strong}, 8.5);
    return report;
}

}

Entity ProposalForm()
{
    // The number is wrapped in coalesce because joining a null to a text gives null in SQL: a
    // proposal without a number would otherwise appear without its name.
    const Tree all{{"select ProposalInternalNo, coalesce(cast(ProposalNo as varchar(12)), '') || '   ' || Name as Name from Proposal join Member on "
                    "MemberInternalNo = "
                    "HolderInternalNo order by ProposalNo"}};
    // The hidden field "record" carries a single proposal. When it is set, the rule copies it into
    // "proposals", the one field by which Forms selects, so the report needs no second way of
    // choosing.
    return {.name = "Proposal Form",
            .rules = {{{"record"},
                       [](Row settings) {
                           if (settings.Has("record")) settings["proposals"] = settings.Text("record");
                       }}},
            .pages = {{"Main", {{"Select All", "proposals", all, Start{""}}, {"", "record", Hidden, noKey}}}},
            .report = Make};
}

}
