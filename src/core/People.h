#pragma once
#include "core/PolicyStatus.h"
#include <QVariant>

class Database;

// For a query on the family f: where it lives, to tell it from others of its name. Of two in one town, the first line of the address helps.
inline const QString familyPlace =
    "(select case when exists (select 1 from Family as other join Address as town on town.AddressInternalNo = other.AddressInternalNo "
    "where other.Name = f.Name and other.FamilyInternalNo <> f.FamilyInternalNo and coalesce(town.City, '') = coalesce(place.City, '')) "
    "then trim(coalesce(place.City, '') || '  ' || coalesce(place.Add1, '')) else place.City end "
    "from Address as place where place.AddressInternalNo = f.AddressInternalNo)";
// Its name where there is no room for a second column, such as in a tree. Most names need nothing more.
inline const QString familyInTree = "f.Name || case when exists (select 1 from Family as same where same.Name = f.Name and same.FamilyInternalNo <> "
                                    "f.FamilyInternalNo) then '   ' || coalesce(" +
                                    familyPlace + ", '') else '' end";

// What a box offers that chooses a person: all members m who meet a condition. The birth date and the family tell namesakes apart.
inline QString PeopleWho(const QString& condition)
{
    return "select m.MemberInternalNo, m.Name, m.BirthDate, " + familyInTree +
           " as FamilyName from Member as m left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo where " + condition +
           " order by m.Name, m.MemberInternalNo";
}
inline const QString peopleInUse = PeopleWho("m.InUse = 1");

// The keys of all prospective clients. In older books those who have become clients since still have the record that they had as prospects.
inline const QString currentProspects = "(select ProspectiveClientInternalNo from ProspectiveClient where ProspectiveClientInternalNo not in "
                                        "(select MemberInternalNo from Client))";

// The birth date from which ages are reckoned, for a query that names this `member`. Of some people only an age is known: they have an assumed birth
// date, which never moves. It isn't theirs, so nothing shows it, wishes on it or advises by it. Member.BirthDate alone is for that.
inline QString BirthDateForAges(const QString& member) { return "coalesce(" + member + ".BirthDate, " + member + ".AssumedBirthDate)"; }

// Who has died: the keys of all for whom a death was claimed. On a joint life policy the claim names whom it was.
inline const QString peopleWhoDied = "(select coalesce(x.DiedInternalNo, p.HolderInternalNo) from PolicyProposal as p join Maturity as x "
                                     "on x.PolicyPropInternalNo = p.PolicyPropInternalNo where x.MaturityType in " +
                                     deathClaims + ')';
// Each of them once, as Died, with the DiedOn of the earliest claim.
inline const QString deaths = "(select coalesce(x.DiedInternalNo, own.HolderInternalNo) as Died, min(header.Date) as DiedOn "
                              "from Maturity as x join PolicyProposal as own on own.PolicyPropInternalNo = x.PolicyPropInternalNo "
                              "join InsuranceTransaction as header on header.TransactionInternalNo = x.MaturityInternalNo where x.MaturityType in " +
                              deathClaims + " group by coalesce(x.DiedInternalNo, own.HolderInternalNo))";
// For a query on the policy p: its second life. An older record may name one beside a plan for one life, whose policy goes on after that death.
inline const QString secondLife =
    "(case when p.PlanInternalNo in (select PlanInternalNo from InsurancePlan where JointLife = 1) then p.JointHolderInternalNo end)";
// For a query on the policy p: a death has ended it. That is the holder's, but a family's health policy goes on for those who live, and the policy of
// a couple ends with the first death, whosever it is. Plan 197 is for a couple, too, though it keeps its lives as a health policy does: after the
// holder's death the insurer pays the premiums to come.
inline const QString deathHasEnded =
    "((coalesce(" + secondLife + ", 0) > 0 and " + secondLife + " in " + peopleWhoDied + ") or (p.HolderInternalNo in " + peopleWhoDied +
    " and not exists (select 1 from PolicyProposalHolder as other where p.PlanInternalNo <> " + QString::number(planOfOwnSums) +
    " and other.PolicyPropInternalNo = "
    "p.PolicyPropInternalNo and other.HolderInternalNo not in " +
    peopleWhoDied + ")))";
// The day on which it ended so; null while nobody has died.
inline const QString deathEndedOn = "(case when " + deathHasEnded + " then (select min(death.DiedOn) from " + deaths +
                                    " as death where death.Died in (p.HolderInternalNo, " + secondLife + ")) end)";
// The heirs claim the policy. Until they do, nobody is asked for premiums or interest on it, and it stands as it did on that day.
inline const QString isLeftToClaim = "(coalesce(p.PolicyStatus, '') <> 'C' and " + deathHasEnded + ')';
// Of a couple the other one still gets the maturity. Plan 197 keeps that one beside the holder.
inline const QString leavesSpouse = "(p.HolderInternalNo not in " + peopleWhoDied + " or coalesce(" + secondLife + ", p.HolderInternalNo) not in " +
                                    peopleWhoDied +
                                    " or exists (select 1 from PolicyProposalHolder as other where "
                                    "other.PolicyPropInternalNo = p.PolicyPropInternalNo and other.HolderInternalNo not in " +
                                    peopleWhoDied + "))";
// Nor does it pay what falls due later than the last death: the condition that this day isn't later. Once claimed, it pays what its own claim has
// left.
inline QString FallsDueInLife(const QString& day)
{
    return "(not " + isLeftToClaim + " or " + leavesSpouse + " or not coalesce((select max(death.DiedOn) from " + deaths +
           " as death where death.Died in (p.HolderInternalNo, " + secondLife + ")) < " + day + ", false))";
}
// The wives and husbands of these people. A couple is of one family, and has the same wedding date or is its head and his wife. A widow who has moved
// to her children is known by that date and as her husband's nominee. Two couples who married on one day are told apart by their nominees, too. A
// head of whom no date is known may have been followed by his son: the wife who shares hers with somebody else isn't his.
inline QString SpousesOf(const QString& people, const QString& which = {})
{
    // Each of them may be a prospective client.
    const auto ownRecord = [](const QString& member) {
        return "left join Client as a on a.MemberInternalNo = " + member +
               " left join ProspectiveClient as o on o.ProspectiveClientInternalNo = " + member + " and a.MemberInternalNo is null ";
    };
    const QString records = "left join Client as b on b.MemberInternalNo = spouse.MemberInternalNo "
                            "left join ProspectiveClient as q on q.ProspectiveClientInternalNo = spouse.MemberInternalNo ",
                  wedding = "coalesce(a.WeddingAnniversary, o.WeddingAnniversary)",
                  sameWedding = wedding + " = coalesce(b.WeddingAnniversary, q.WeddingAnniversary) ",
                  noThird = "not exists (select 1 from Member as third join Client as c on c.MemberInternalNo = third.MemberInternalNo ",
                  marriedOn = "where third.FamilyInternalNo = one.FamilyInternalNo "
                              "and third.MemberInternalNo not in (one.MemberInternalNo, spouse.MemberInternalNo) and c.WeddingAnniversary = ";
    return "(select spouse.MemberInternalNo from Member as one join Member as spouse on spouse.FamilyInternalNo = one.FamilyInternalNo "
           "and spouse.MemberInternalNo <> one.MemberInternalNo " +
           ownRecord("one.MemberInternalNo") + records + "where ((" + sameWedding + "and " + noThird +
           "join PolicyProposal as p on p.HolderInternalNo in (third.MemberInternalNo, spouse.MemberInternalNo) "
           "and p.Nominee = case p.HolderInternalNo when spouse.MemberInternalNo then third.Name else spouse.Name end " +
           marriedOn + wedding + ")) " +
           "or (((a.Relation in ('Self', 'Head') and b.Relation in ('Wife', 'Husband', 'Spouse')) "
           "or (b.Relation in ('Self', 'Head') and a.Relation in ('Wife', 'Husband', 'Spouse'))) "
           "and (a.WeddingAnniversary is not null or " +
           noThird + marriedOn + "b.WeddingAnniversary)))) and one.MemberInternalNo in " + people + which +
           " union select spouse.MemberInternalNo from PolicyProposal as own "
           "join Member as spouse on spouse.Name = own.Nominee and spouse.MemberInternalNo <> own.HolderInternalNo " +
           ownRecord("own.HolderInternalNo") + records + "where " + sameWedding + "and own.HolderInternalNo in " + people + ')';
}
// Those who have no wedding to celebrate any more. A widow may have married again, and the head's wife may be that of the son who followed him: their
// weddings were others. A slip in one of a couple's dates makes no other wedding.
inline const QString widowedPeople =
    SpousesOf(peopleWhoDied, " and coalesce(DaysBetween(a.WeddingAnniversary, b.WeddingAnniversary), 0) between -366 and 366");
// For a query on the family f: to whom its letters go, by the Name or the PrintName. If the one has died after whom it is called, that is the eldest
// who lives; null: nobody. The deaths are looked up once, not for each family.
inline QString FamilyAddressee(const QString& name)
{
    return "case when f.FamilyInternalNo in (select own.FamilyInternalNo from Family as own join Member as named "
           "on named.FamilyInternalNo = own.FamilyInternalNo and (named.Name = own.Name or named.PrintName = own.PrintName) "
           "where named.MemberInternalNo in " +
           peopleWhoDied + ") then (select eldest." + name +
           " from Member as eldest where eldest.FamilyInternalNo = f.FamilyInternalNo and eldest.MemberInternalNo not in " + peopleWhoDied +
           " order by " + BirthDateForAges("eldest") + " nulls last, eldest.MemberInternalNo limit 1) else f." + name + " end";
}
inline const QString familyAddressee = FamilyAddressee("PrintName");
// The keys in such a list, for a query that is given them as a value.
QVariantList KeysIn(Database& db, const QString& people);

inline constexpr int fullAge = 18;
// Who pays the premiums of the policy p on a day, for a query that knows its holder as h: he himself. Those of a child the proposer pays as long as
// he lives.
inline QString PayerOn(const QString& day)
{
    return QString("case when p.ProposerInternalNo is not null and AddMonths(%1, %2) > %3 and not exists (select 1 from %4 as death "
                   "where death.Died = p.ProposerInternalNo and death.DiedOn < %3) then p.ProposerInternalNo else p.HolderInternalNo end")
        .arg(BirthDateForAges("h"), QString::number(12 * fullAge), day, deaths);
}
QDate GetBirthDateForAges(int member);
// Who proposes a policy on this life unless somebody else is named: an adult himself. Null for a child.
QVariant OwnProposer(int member, QDate commencement);
