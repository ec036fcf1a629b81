#include "clients/people/Lives.h"
#include "clients/people/Person.h"
#include "clients/policies/PolicyParties.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/Noted.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/FillInFrom.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using namespace entity;
using document::date;
using document::DateOf;

namespace proposal {
namespace {
const QString holderKey = "HolderInternalNo", proposerKey = "ProposerInternalNo", relation = "RelationWithHolder";

// The first row of a query. Without one, every column reads as null.
struct First : RecordSet {
    First(const QString& query, const Values& values) : RecordSet(Db(), query + " limit 1") { Open(values); }
    QVariant operator[](Name column) { return Current().Value(column); }
    // Copies these columns. Where the source has no value, the dictionary's default takes its place.
    void CopyTo(Row row, std::initializer_list<const char*> names)
    {
        for (const char* name : names) row[name] = (*this)[name].isNull() ? row.In().Stored(row.In().ColumnIndex(name))->start : (*this)[name];
    }
};

// What an earlier proposal says. Without one, what another had said goes, and what was typed stays.
void TakeKnown(Row p, First& earlier, std::initializer_list<const char*> names)
{
    if (earlier.Count()) return earlier.CopyTo(p, names);
    for (const char* name : names) FillIn(p, name, {});
}

// The latest other proposal that meets a condition.
First Earlier(Row p, const QString& condition, Values values)
{
    values.push_back({"own", p.Value("ProposalInternalNo")});
    return {"select Proposal.*, Date from Proposal join InsuranceTransaction on TransactionInternalNo = ProposalInternalNo "
            "where ProposalInternalNo <> :own and " +
                condition + " order by Date desc, ProposalInternalNo desc",
            values};
}

Money IncomeOf(const QVariant& member)
{
    return Db().Amount("select round(AnnualIncome) from Member where MemberInternalNo = :member", {{"member", member.toInt()}});
}

// The number is given by the save. Its box only opens other proposals.
void KeepNumber(Row p) { p["ProposalNo"] = p.In("InsuranceTransaction").Text("No").toInt(); }

void FollowDate(Row p)
{
    if (p.Woke(date)) p["BackDating"] = DateOf(p);
}

// In a new proposal, the name or the relation that the user has typed comes back if this follows from a slip.
void SetFor(Row p, const QString& column, const QVariant& value) { p.IsNew() ? SetOver(p, column, value) : void(p[column] = value); }

// Who proposes himself is proposer and holder in one.
void ApplyProposalFor(Row p)
{
    const auto typed = [&](const QString& column) { return p.IsNew() ? p.In().host->TypedValue(p, column) : QVariant(); };
    const auto isHisOwn = [&] { return p.Has(holderKey) && p.Int(holderKey) == p.Int(proposerKey); };
    if ((p.Woke(holderKey) || p.Woke(proposerKey)) && p.Text(relation) != "J") {
        if (isHisOwn())
            SetFor(p, relation, "S");
        else if (const QVariant told = typed(relation); p.Text(relation) == "S" && !told.isNull() && told != "S")
            SetFor(p, relation, told);
    }
    if (p.Woke(relation) && p.Text(relation) != "J") p["JointHolderInternalNo"] = QVariant();
    if (p.Woke(relation) && p.Has(relation) && !QStringList{"S", "J"}.contains(p.Text(relation)) && isHisOwn()) {
        const QVariant holder = typed(holderKey), proposer = typed(proposerKey);
        if (holder.isNull() || proposer.isNull() || holder == proposer) {
            p[holderKey] = QVariant();
        } else {
            SetFor(p, holderKey, holder);
            SetFor(p, proposerKey, proposer);
        }
    }
    if (p.Text(relation) != "S") return;
    if (p.Woke(proposerKey) || !p.Has(holderKey))
        SetFor(p, holderKey, p.Value(proposerKey));
    else
        SetFor(p, proposerKey, p.Value(holderKey));
}

void ShareEmployment(Row p)
{
    if (p.Text(relation) != "S") {    // Each has his own.
        FillIn(p, "HolderEmploymentType", {});
        FillIn(p, "ProposerEmploymentType", {});
        return;
    }
    const bool ofProposer = p.Woke("ProposerEmploymentType") || !(p.Has("HolderEmploymentType") || p.Woke("HolderEmploymentType"));
    p[ofProposer ? "HolderEmploymentType" : "ProposerEmploymentType"] = p.Value(ofProposer ? "ProposerEmploymentType" : "HolderEmploymentType");
}

// What the client's record tells of his body.
constexpr std::initializer_list<const char*> measures{"IdMark",  "Height",       "Weight",       "Abdomen",    "Chest", "Teeth",
                                                      "Denture", "SpectacleNoL", "SpectacleNoR", "BloodGroup", "BP"};
First ClientOf(Row p) { return {"select * from Client where MemberInternalNo = :holder", {{"holder", p.Int(holderKey)}}}; }

// A record was put right while the proposal is open. What the user has entered here himself stays, and so does what the record doesn't tell.
void TakeCorrected(Row row, const QString& column, const QVariant& known)
{
    const bool isHis = (row.IsNew() || row.Changed(column)) && IsTyped(row, column);
    if (isHis || known.isNull()) return;
    row[column] = known;
    row.In().host->NoteTyped(row, column, {});
}

// What was true on the day of an earlier proposal has gone on until this day. A last menstruation is one for a month.
struct Answer {
    Row row;
    const char* column;
    QVariant value;
};
std::vector<Answer> AnswersOn(QDate day, Row p, First& earlier, First& told)
{
    const Row female = p.In("ProposalFemale");
    const QDate then = earlier["Date"].toDate();
    const Money service = earlier.Current().Amount("ServiceLength");
    const int before = told["WeekPregnant"].toInt(), weeks = WeeksPregnant(before, then, day);
    // An older proposal may be entered after a newer one.
    const auto past = [&](Row row, First& source, const char* column, bool isOver = false) {
        const QDate date = source[column].toDate();
        return Answer{row, column, isOver || date > day ? QVariant() : QVariant(date)};
    };
    return {{p, "ServiceLength",
             QVariant::fromValue(service > 0 ? std::max(service + CompletedYears(then, day) - CompletedYears(day, then), Money()) : service)},
            {female, "IsPregnant", weeks > 0},
            {female, "WeekPregnant", weeks},
            past(female, told, "LastDelivery", before && !weeks),    // There has been another one.
            past(female, told, "LastMenstruation", !weeks && then.daysTo(day) > 31),
            past(p, earlier, "LastMedical"),
            past(p, earlier, "BelowA1Date")};
}

// A widow has none, and his income isn't hers to name any more.
void DropLateHusband(Row female)
{
    if (!female.Has("HusbandInternalNo") || !KeysIn(Db(), peopleWhoDied).contains(female.Value("HusbandInternalNo"))) return;
    for (const char* column : {"HusbandInternalNo", "HusbandEmploymentType", "HusbandNatureOfDuty"}) female[column] = QVariant();
}

// The answers that don't change from one proposal to the next come from the holder's latest one.
void FollowHolder(Row p)
{
    p["HolderSex"] = GetMemberSex(p.Int(holderKey));
    const bool isOther = p.Woke(holderKey);
    if (!isOther && !(p.IsNew() && p.Woke(date))) return;
    First earlier = Earlier(p, "HolderInternalNo = :holder", {{"holder", p.Value(holderKey)}});
    const Values itsKey{{"proposal", earlier["ProposalInternalNo"].toInt()}};
    First told("select * from ProposalFemale where ProposalInternalNo = :proposal", itsKey);
    if (isOther) {
        p["AnnualIncome"] = IncomeOf(p.Value(holderKey));
        ClientOf(p).CopyTo(p, measures);
        earlier.CopyTo(p, {"AgeProof", "FatherName", "NatureOfDuty", "NameOfEmployer", "ServiceLength", "Department", "Designation", "SRNo", "Wing",
                           "Rank", "CompanyPACodeInternalNo"});
        TakeKnown(p, earlier, {"EmployeeCode", "PaysheetCode"});
        First("select * from ProposalMinor where ProposalInternalNo = :proposal", itsKey)
            .CopyTo(p.In("ProposalMinor"), {"Student", "Standard", "AutomaticVesting"});
        told.CopyTo(p.In("ProposalFemale"), {"ObservePurdah", "WeekPregnant", "AbortionMiscarriage", "RegularMenstruation", "HusbandInternalNo",
                                             "HusbandEmploymentType", "HusbandNatureOfDuty", "FemaleDiseaseRemark", "Education"});
        DropLateHusband(p.In("ProposalFemale"));
    }
    // With another date only those change that stand as they were filled in.
    const std::vector<Answer> before = AnswersOn(p.Date("AnswersOn"), p, earlier, told);
    p["AnswersOn"] = DateOf(p);
    for (size_t i = 0; const auto& [row, column, value] : AnswersOn(DateOf(p), p, earlier, told))
        if (const QVariant& filled = before[i++].value;
            isOther || row.Value(column) == Normal(row.In().ColumnType(row.In().ColumnIndex(column)), filled))
            row[column] = value;
}

void FollowProposer(Row p)
{
    if (!p.Woke(proposerKey)) return;
    p["ProposerAnnualIncome"] = IncomeOf(p.Value(proposerKey));
    if (p.Has(proposerKey)) Earlier(p, "ProposerInternalNo = :proposer", {{"proposer", p.Value(proposerKey)}}).CopyTo(p, {"ProposerNatureOfDuty"});
}

void FollowHusband(Row female)
{
    const bool isShown = female.In().onlyExtra && female.Has("HusbandInternalNo");
    if (!female.Woke("HusbandInternalNo") && !isShown) return;
    FillInFrom("HusbandInternalNo", female, "HusbandAnnualIncome", QVariant::fromValue(IncomeOf(female.Value("HusbandInternalNo"))));
    if (isShown || female.In("Proposal").Woke(holderKey)) return;    // What comes from her earlier proposal is said of this husband.
    FillIn(female, "HusbandNatureOfDuty", {});
}

void FollowPACode(Row p)
{
    const bool isShown = p.In().onlyExtra;
    if ((!p.Woke("CompanyPACodeInternalNo") && !isShown) || p.Woke(holderKey)) return;
    if (p.Has("CompanyPACodeInternalNo"))
        FillInFrom(
            "CompanyPACodeInternalNo", p, "NameOfEmployer",
            Db().Value("select CompanyName from CompanyPACode where CompanyPACodeInternalNo = :key", {{"key", p.Value("CompanyPACodeInternalNo")}}));
    else if (!isShown)
        FillIn(p, "NameOfEmployer", {});
}

MemberFound NamedIn(Row p, const QString& column) { return MemberNamed(p.Text(column), p.Int(holderKey)); }

// A nominee's age is today's, an appointee's that of the proposal.
int AgeOf(Row p, const QString& column, int member) { return GetMemberAge(false, member, column == "Nominee" ? Today() : DateOf(p)); }

// A relation is that to the holder, so only his own proposals tell it.
QVariant KnownRelation(Row p)
{
    if (!p.Has(holderKey) || !p.Has("Nominee")) return {};
    return Earlier(p, "HolderInternalNo = :holder and Nominee = :nominee and NomineeRelationWithHolder <> ''",
                   {{"holder", p.Value(holderKey)}, {"nominee", p.Text("Nominee")}})["NomineeRelationWithHolder"];
}

void FollowNominee(Row p)
{
    const MemberFound nominee = NamedIn(p, "Nominee");
    const bool isAnother = p.Bit("IsNomineeMember") || IsAnotherPerson(p.Text("FormerNominee"), p.Text("Nominee")),
               isMember = GetBirthDateForAges(nominee.key).isValid();
    p["IsNomineeMember"] = isMember;
    p["FormerNominee"] = p.Value("Nominee");
    p["IsNomineeAgeKnown"] = isMember && nominee.isCertain;    // A namesake in another family may be another person, so his age can be typed over.
    if (p.Woke(holderKey) && isMember) FillIn(p, "NomineeAge", AgeOf(p, "Nominee", nominee.key));
    if (p.Woke("Nominee")) {
        p["NomineeAge"] = p.Has("Nominee") ? QVariant(AgeOf(p, "Nominee", nominee.key)) : QVariant();
        if (isAnother || !p.Has("Nominee"))    // Those were another person's.
            p["NomineeRelationWithHolder"] = p["AppointeeRelationWithNominee"] = QVariant();
    }
    if (p.Woke("Nominee") || p.Woke(holderKey)) FillIn(p, "NomineeRelationWithHolder", KnownRelation(p));
}

void FollowAppointee(Row p)
{
    // He goes once the nominee is grown up, and who was typed comes back once the nominee is a minor after all.
    const bool isMinor = HasMinorNominee(p);
    if (p.Woke("NomineeAge") && (!isMinor || !p.Has("Appointee")))
        for (const char* column : {"Appointee", "AppointeeRelationWithNominee", "ApointeeAge"}) FillInWhile(p, column, isMinor, {});
    const int appointee = NamedIn(p, "Appointee").key;
    const bool isAnother = p.Bit("IsAppointeeMember") || IsAnotherPerson(p.Text("FormerAppointee"), p.Text("Appointee"));
    p["IsAppointeeMember"] = appointee != 0;
    p["FormerAppointee"] = p.Value("Appointee");
    if (p.Woke(date) && appointee) FillIn(p, "ApointeeAge", AgeOf(p, "Appointee", appointee));
    if (!p.Has("Appointee") || !(p.Woke("Appointee") || p.Woke("Nominee"))) return;
    if (p.Woke("Appointee")) {
        const int age = AgeOf(p, "Appointee", appointee);
        p.Woke("NomineeAge") ? FillIn(p, "ApointeeAge", age) : void(p["ApointeeAge"] = age);    // One who comes back has the age typed for him.
        if (isAnother) p["AppointeeRelationWithNominee"] = QVariant();
    }
    First earlier = Earlier(p, "Nominee = :nominee and Appointee = :appointee and AppointeeRelationWithNominee <> ''",
                            {{"nominee", p.Text("Nominee")}, {"appointee", p.Text("Appointee")}});
    if (p.Has(holderKey)) FillIn(p, "AppointeeRelationWithNominee", earlier["AppointeeRelationWithNominee"]);
}
}

bool HasMinorNominee(Row p) { return p.Has("Nominee") && !p.Value("NomineeAge").isNull() && p.Int("NomineeAge") < fullAge; }

void Start(Row p)
{
    KeepNumber(p);
    p["BackDating"] = DateOf(p);
    p["ProposerAnnualIncome"] = Money();
    p["AgencyInternalNo"] = OnlyAgency();
}

Rules PartyRules()
{
    return {{{"ProposalNo"}, KeepNumber},
            {{"BackDating", date}, FollowDate},
            {{relation, holderKey, proposerKey}, ApplyProposalFor},
            {{relation, "ProposerEmploymentType", "HolderEmploymentType"}, ShareEmployment},
            {{holderKey, date}, FollowHolder},
            {{"AgeProof"}, OfferAgeProofs},
            {{proposerKey}, FollowProposer},
            {{"Lives", holderKey, proposerKey, "JointHolderInternalNo", planLine.lives}, [](Row p) { p["Lives"] = LivesOf(p, planLine.lives); }},
            {{"ProposalFemale.HusbandInternalNo"}, FollowHusband},
            {{"CompanyPACodeInternalNo"}, FollowPACode},
            {{holderKey}, DropOwnNominee},
            {{"Nominee", "NomineeAge", holderKey}, FollowNominee},
            {{"Nominee", "NomineeAge", "Appointee", date}, FollowAppointee}};
}

Press OpenParty(const QString& column)
{
    return {[column](Row p, Screens& screens) {
        if (p.Has(column))
            screens.Edit("Member", p.Value(column));
        else
            screens.Open("Member");
    }};
}

void FollowPeople(Row p, const SavedPeople& people, const Changes& changes)
{
    if (p.Has("PolicyPropInternalNo")) return;                                   // Its policy is issued.
    p["Lives"] = people.arePutRight ? QString() : LivesOf(p, planLine.lives);    // Another age is another price. Its rule fills it in.
    const Row female = p.In("ProposalFemale");
    const auto takeIncome = [&](Row row, const QString& column, const QVariant& person) {
        if (!people.contains(person) || !changes.Touch("Member.AnnualIncome")) return;
        if (const Money income = IncomeOf(person); income != 0) TakeCorrected(row, column, QVariant::fromValue(income));
    };
    p.In().Quietly([&] {
        takeIncome(p, "ProposerAnnualIncome", p.Value(proposerKey));
        takeIncome(p, "AnnualIncome", p.Value(holderKey));
        takeIncome(female, "HusbandAnnualIncome", female.Value("HusbandInternalNo"));
        if (!people.contains(p.Value(holderKey))) return;
        First client = ClientOf(p);
        for (const QString column : measures)    // The others are as they were told in a stored proposal.
            if (changes.Touch("Client." + column)) TakeCorrected(p, column, client[column]);
        p["HolderSex"] = GetMemberSex(p.Int(holderKey));
    });
    if (!changes.Touch("select Name, " + BirthDateForAges("m") + " from Member as m")) return;
    for (const auto& [name, age] : {std::pair("Nominee", "NomineeAge"), {"Appointee", "ApointeeAge"}})
        if (const MemberFound named = NamedIn(p, name);
            (named.isCertain || p.IsNew()) && people.contains(named.key) && GetBirthDateForAges(named.key).isValid())
            TakeCorrected(p, age, AgeOf(p, name, named.key));
}

Then OfferNewMember(const QString& column, const QString& ageColumn)
{
    return {[=](Row p, Screens& screens) {
        const QString name = p.Text(column);
        if (name.isEmpty() || NamedIn(p, column).key || Earlier(p, column + " = :name", {{"name", name}}).Count()) return;
        if (!ask->Yes("The " + column + " Recored of " + name + " does not exist. Do You want to create ?")) return;
        const bool created = screens.Edit("Member", {}, name);
        p[column] = created ? GetMemberName(screens.Saved().toInt()) : QString();
        if (created) p[ageColumn] = AgeOf(p, column, screens.Saved().toInt());
    }};
}

}
