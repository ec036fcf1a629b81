/*
 * Keeps the people, dates and agency of a policy row in step with each other. The checks hand a
 * condition, a message and mostly a column to Refuse, while the functions that follow a column
 * first ask whether it woke and then rewrite what depends on it. FollowNominee remembers the last
 * nominee in the row itself, in IsNomineeClient and FormerNominee, so its next run can compare.
 * FollowAgency passes a known agency of one's own on to TakeAgency, which copies its codes and
 * branch.
 */
#include "clients/policies/PolicyParties.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "lines/LineTable.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using entity::FillIn;
using lines::WokeAny;

namespace {
// Of the client who bears this name in a policy.
QDate BirthDateOf(Row p, const QVariant& name)
{
    // The name is looked up with the holder's key. A name without a member, a member who is no
    // client and a client without a birth date all give an invalid date, which the callers read as
    // "age unknown".
    const int member = MemberNamed(name.toString(), p.Int("HolderInternalNo")).key;
    return member && IsClient(member) ? GetBirthDateForAges(member) : QDate();
}

// Other insurers' policies have no development officer.
void SetOfficer(Row p, const QVariant& code)
{
    if (p.In().ColumnIndex("DOCode") >= 0) p["DOCode"] = code;
}
}

void OfferTaxBenefit(Row p)
{
    // The name is selected twice because it is both the code and the text of the choice:
    // TaxBenefitTo holds a name, not a key. The join brings in the holder as well.
    const Codes family = codes::Of(Db().Run("select o.Name, o.Name from Member m join Member o on o.FamilyInternalNo = m.FamilyInternalNo "
                                            "where m.MemberInternalNo = :holder order by o.Name",
                                            {{"holder", p.Int("HolderInternalNo")}}));
    const bool isOfFamily = std::ranges::count(family, p.Value("TaxBenefitTo"), &Codes::value_type::second) > 0;
    // Only another holder clears the field. A stored name from outside the family stays while
    // other things are edited.
    if (p.Woke("HolderInternalNo") && !isOfFamily) p["TaxBenefitTo"] = QVariant();
    p.Suggest("TaxBenefitTo", family);
}

void CheckJointLife(Row p)
{
    if (!WokeAny(p, {"JointHolderInternalNo", "HolderInternalNo"})) return;
    // Has comes first, so an empty joint holder is never compared with the holder.
    Refuse(p.Has("JointHolderInternalNo") && p.Int("JointHolderInternalNo") == p.Int("HolderInternalNo"),
           "Joint Live must be another person than the Life Assured");
}

void CheckLifeAssured(Row p)
{
    const int holder = p.Int("HolderInternalNo");
    Refuse(!holder, "Life Assured must be entered", "HolderInternalNo");
    QSqlQuery member = Db().Run("select " + BirthDateForAges("m") + " from Member as m where MemberInternalNo = :holder", {{"holder", holder}});
    // next() also moves the query to its first row, so it has to run before value(0) is read.
    Refuse(!member.next(), "Invalid Life Assured Name ", "HolderInternalNo");
    Refuse(member.value(0).isNull(), "Life Assured Birth date not entered. Please make sure Birth date of Life Assured is entered in Family member",
           "HolderInternalNo");
    // Who has grown up since owns the policy that was proposed for him as a child.
    Refuse(p.Changed("ProposerInternalNo") && p.Int("ProposerInternalNo") == holder && GetMemberAge(false, holder, Today()) < fullAge,
           "Proposer can't be a minor", "ProposerInternalNo");
}

void CheckFirstUnpaid(Row p, QDate commencement)
{
    // Equal dates pass: with a first unpaid premium of 1 April, commencement on 1 April is
    // accepted and on 2 April refused. Mode "P" and an empty mode aren't checked.
    Refuse(p.Has("Mode") && p.Text("Mode") != "P" && commencement > p.Date("LastUnPaidPremium"),
           "Policy commencement date must be greater than or equal to First Unpaid Premium date. "
           "Please enter an F. U. P. that is not before the Comm. Date",
           "LastUnPaidPremium");
}

void RefusePaidBefore(Row p, QDate commencement, const std::function<bool()>& hasDeposits)
{
    const QDate unpaid = p.Date("LastUnPaidPremium");
    // An invalid QDate sorts before any valid one, hence the test for validity. hasDeposits comes
    // last, so it is only called when the dates conflict.
    Refuse(unpaid.isValid() && commencement > unpaid && hasDeposits(),
           "Premiums from before this Comm. Date were paid. Please delete their Premium Deposit first", "InsuranceTransaction.Date");
}

const Ask::Objection bornLater{"Born after the Comm. Date", "A life of this policy was born after its Comm. Date. Please check name and dates."};

const Ask::Objection documentsBefore{"Documents before the Comm. Date",
                                     "A deposit, loan, claim or conversion of this policy has an earlier date. Please check the Comm. Date."};

std::vector<Ask::Objection> ObjectionsToBackdating(QDate commencement, QDate proposed)
{
    // An empty list means no objection. The earliest permitted day itself still passes.
    if (!proposed.isValid() || commencement >= plans::TDMPlan::EarliestBackdate(proposed)) return {};
    return {{"Dated back to " + FormatDate(commencement), "Insurers date a policy back within the financial year only. Please check the year."}};
}

bool HasDocumentsBefore(Row p, QDate commencement)
{
    // Deposits, loans, maturities and conversions share their keys with InsuranceTransaction,
    // which holds their dates. Bounced deposits don't count, nor does a document of the
    // commencement day itself.
    return Db().Int("select count(*) from InsuranceTransaction where Date < :day and TransactionInternalNo in "
                    "(select PremiumDepositInternalNo from PremiumDeposit where PolicyPropInternalNo = :policy and BounceDate is null "
                    "union all select LoanInternalNo from Loan where PolicyPropInternalNo = :policy "
                    "union all select MaturityInternalNo from Maturity where PolicyPropInternalNo = :policy "
                    "union all select ConversionInternalNo from Conversion where PolicyPropInternalNo = :policy)",
                    {{"day", commencement}, {"policy", p.Value("PolicyPropInternalNo")}});
}

bool IsDateChanged(Row document) { return document.In("InsuranceTransaction").Changed("Date"); }

void AskOfDayAhead(QDate day)
{
    // The day isn't compared with today here; the caller must have found that it lies ahead. A
    // refusal leaves by exception, so nothing after the call runs.
    if (!ask->MayLose("The date " + FormatDate(day) + " lies ahead. Do you want to save the record all the same?")) throw Abort{};
}

void DropOwnNominee(Row p)
{
    if (p.Woke("HolderInternalNo") && p.Has("Nominee") && p.Text("Nominee") == GetMemberName(p.Int("HolderInternalNo"))) p["Nominee"] = QVariant();
}

// What was said of one nominee isn't true of the next. A name that is no client's may only have been spelt anew, so what was typed for it stays.
// With another life assured the name may mean a namesake in another family.
void FollowNominee(Row p)
{
    bool mayBeMinor = false;    // Nobody knows the new nominee's age yet.
    if (WokeAny(p, {"Nominee", "HolderInternalNo"})) {
        const QVariant known = p.Value("IsNomineeClient");    // of the former nominee; null while that is the stored one
        // On the first run the stored name is the former one, later the name that the last run
        // left in FormerNominee.
        const QVariant former = known.isNull() ? p.Before("Nominee") : p.Value("FormerNominee");
        // A stored policy has no note yet of whether its nominee was a client, so the first run
        // looks him up. For a new policy the null counts as false.
        const bool wasClient = known.isNull() && !p.IsNew() ? BirthDateOf(p, former).isValid() : known.toBool();
        const QDate birthDate = BirthDateOf(p, p.Value("Nominee"));
        const QVariant age = birthDate.isValid() ? GetAgeOnDate(false, birthDate, Today()) : QVariant();
        // These two notes are overwritten only now, after the former nominee has been read from
        // them.
        p["IsNomineeClient"] = birthDate.isValid();
        p["FormerNominee"] = p.Value("Nominee");
        if (!p.Woke("Nominee")) {
            // The age of a stored policy is that of the day on which it was entered. It stays unless the name means somebody else now.
            const auto named = [&](const QVariant& holder) { return MemberNamed(p.Text("Nominee"), holder.toInt()).key; };
            // The same name is resolved under the old and the new holder; different keys mean a
            // different person. An age that was changed by hand rules this out.
            const bool isAnother =
                !p.IsNew() && !p.Changed("AgeOfNominee") && named(p.Before("HolderInternalNo")) != named(p.Value("HolderInternalNo"));
            isAnother ? p.Set("AgeOfNominee", age) : FillIn(p, "AgeOfNominee", age);
        } else {
            const bool isAnother = IsAnotherPerson(former.toString(), p.Text("Nominee"));
            // If one person who is no client gives way to another, age and relation are cleared
            // below and this is true, so the appointee's condition holds until an age is entered.
            mayBeMinor = isAnother && !wasClient;
            if (wasClient || !p.Has("Nominee") || isAnother) p["AgeOfNominee"] = p["RelationWithNominee"] = QVariant();
            // Has to come after the clearing, or a client's age would be lost again.
            if (birthDate.isValid()) p["AgeOfNominee"] = age;
        }
    }
    if (WokeAny(p, {"Nominee", "AgeOfNominee"})) entity::FillInWhile(p, "Appointee", NeedsAppointee(p) || (mayBeMinor && !p.Has("AgeOfNominee")), {});
}

void FollowNomineeRecord(Row p, const SavedPeople& people)
{
    const int nominee = MemberNamed(p.Text("Nominee"), p.Int("HolderInternalNo")).key;
    const QDate birthDate = BirthDateOf(p, p.Value("Nominee"));
    // Saving other people's records, or a record without a birth date, leaves the age alone.
    if (people.contains(nominee) && birthDate.isValid()) FillIn(p, "AgeOfNominee", GetAgeOnDate(false, birthDate, Today()));
}

QVariant OnlyAgency()
{
    // Without a "group by" the whole result is one group, so "having" yields a row for exactly one
    // agency and none for zero or two. An agency without a company name is counted too.
    return Db().Value("select min(AgencyInternalNo) from Agency where InUse = 1 and AgencyName <> 'Others' "
                      "and coalesce(CompanyShortName, 'LIC') = 'LIC' having count(*) = 1");
}

void TakeAgency(Row p, const QVariant& key)
{
    QSqlQuery agency = Db().Run("select AgencyCode, DOCode, BranchInternalNo from Agency where AgencyInternalNo = :agency", {{"agency", key}});
    // An unknown key leaves the policy as it was.
    if (!agency.next()) return;
    p["AgencyInternalNo"] = key;
    p["AgencyCode"] = agency.value(0);
    SetOfficer(p, agency.value(1));
    // Only a stored policy whose new agency has a branch gets that branch written outright.
    if (p.IsNew() || agency.value(2).isNull())
        FillIn(p, "BranchInternalNo", agency.value(2));
    else
        p["BranchInternalNo"] = agency.value(2);
}

void FollowAgency(Row p)
{
    const QVariant key = p.Value("AgencyInternalNo");
    p.Suggest("SubAgencyInternalNo",
              codes::Of(Db().Run("select Name, SubAgencyInternalNo from SubAgency where AgencyInternalNo = :agency and IsAgency = 0 order by Name",
                                 {{"agency", key}})));
    const QVariant name = Db().Value("select AgencyName from Agency where AgencyInternalNo = :agency", {{"agency", key}});
    // No key or an unknown one gives a null name, which is neither known nor outside. Case and
    // outer blanks don't matter: " others " is outside.
    const bool known = !name.isNull(), outside = name.toString().trimmed().compare("Others", Qt::CaseInsensitive) == 0;
    p["IsOutsideAgent"] = outside;
    // The list and the figure above are renewed on each call. What follows changes the policy's
    // own fields and must wait for another agency, or the sub-agent would be lost each time.
    if (!p.Woke("AgencyInternalNo")) return;
    p["SubAgencyInternalNo"] = QVariant();
    if (known && !outside)
        TakeAgency(p, key);
    else
        FillIn(p, "BranchInternalNo", {});
    // The codes of an own agency can't be his.
    if (outside && Db().Int("select count(*) from Agency where AgencyCode = :code", {{"code", p.Text("AgencyCode")}})) {
        p["AgencyCode"] = QVariant();
        SetOfficer(p, {});
    }
}
