/*
 * Lets tests store policies, pensions and claims in a few words and read back what the family is
 * told of them. The constructor fills gaps in the tariff with zero rates. Add writes a policy from
 * a Held, whose defaults describe an ordinary running one, AddClaim puts a claim on it, and
 * Details or DetailOf work the figures out from the tables at each call. All records draw their
 * keys from lastKey.
 */
#pragma once
#include "clients/policies/PolicyBook.h"
#include "fixtures/Tariff.h"
#include "presentations/family/CashFlow.h"
#include "support/Claims.h"

// The family Patil, whose policies the tests write straight into the tables.
class FamilyBook : public PolicyBook {
protected:
    // The rates of bonus, surrender and mortality that a new book lacks are 0, so that all plans have a value.
    FamilyBook()
    {
        QStringList bonuses{"BonusType\tDocFrom\tDocTo\tFromTerm\tToTerm\tSumAssuredFrom\tSumAssuredTo\tValuationOn\tRevision\tRate"},
            guaranteed{"PlanInternalNo\tTerm\tYear\tRate"};
        for (const int plan : {272, 812, 818, 834, 836, 838, 845})
            bonuses << QString::number(plan) + "\t1900-01-01\t9999-12-31\t0\t99\t0\t999999999\t2026-03-31\t0\t0";
        // One row for each term, as these rates are stored by the exact term and not by a range as
        // the bonuses above.
        for (const int plan : {845, 848})
            for (int term = 1; term <= 100; ++term) guaranteed << QString("%1\t%2\t1\t0").arg(plan).arg(term);
        db->Transaction([&] {
            sample::LoadZeroDeaths(*db, {172, 173, 180, 194, 801, 811, 835});
            sample::LoadZeroFactors(*db);
            sample::LoadZeroValues(*db, {845, 848});
            LoadRows(*db, "Bonus", bonuses, 1'000'000);
            LoadRows(*db, "SurrenderGsvBonus", guaranteed, 1'000'000);
        });
        // Has to come after the rows are stored, so that plans take their rates from the new ones.
        plans::ForgetTariff();
    }

    // Yearly premiums since 15 June 2021, the next one due on 15 June 2027: six are paid. An empty
    // fup means that nothing is due any more.
    struct Held {
        int plan = 814;
        QDate doc{2021, 6, 15};
        int term = 20, ppt = 20;
        QString mode = "Y", status = "I";
        QDate fup{2027, 6, 15};
        int holder = client;
        Values more{};
    };
    // The sum assured is 1,00,000 and the premium 5,000. The policy's number is its key.
    int Add(const Held& held)
    {
        const int key = AddHeader("POL", held.doc);
        Values values{{"PolicyPropInternalNo", key}, {"PolicyNo", QString::number(key)},
                      {"AgencyInternalNo", agency},  {"HolderInternalNo", held.holder},
                      {"PlanInternalNo", held.plan}, {"Term", held.term},
                      {"PremiumPayiTerm", held.ppt}, {"Mode", held.mode},
                      {"PolicyStatus", held.status}, {"LastUnPaidPremium", held.fup},
                      {"SumAssured", 1'00'000},      {"Premium", 5'000}};
        // Added to the values above, not put in their place. Sum and premium are fixed there, so
        // tests that need others update the table afterwards.
        values.insert(values.end(), held.more.begin(), held.more.end());
        Put(*db, "PolicyProposal", values);
        // Without a next due date no open premium is stored.
        if (held.fup.isValid())
            Put(*db, "PremiumDue", {{"PolicyPropInternalNo", key}, {"PremiumDueInternalNo", key}, {"DueDate", held.fup}, {"PremiumAmount", 5'000}});
        FollowDates(*db);
        return key;
    }
    // A pension that was bought at once with plan 189.
    int AddPension(QDate bought, int option, const QString& mode, int annuity, const QString& status = "F")
    {
        return Add({.plan = 189,
                    .doc = bought,
                    .term = 0,
                    .ppt = 1,
                    .mode = "P",
                    .status = status,
                    .fup = {},
                    .more = {{"Annuity", annuity}, {"AnnuityMode", mode}, {"AnnuityOptionInternalNo", option}}});
    }
    int AddHeader(const QString& type, QDate date)
    {
        // The values in braces are evaluated from left to right, so the number already gets the
        // raised key.
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", ++lastKey}, {"Type", type}, {"No", QString::number(lastKey)}, {"Date", date}});
        return lastKey;
    }
    void AddClaim(int policy, const QString& type, QDate date, int amount)
    {
        Put(*db, "Maturity",
            {{"MaturityInternalNo", AddHeader("MAT", date)}, {"PolicyPropInternalNo", policy}, {"MaturityType", type}, {"Amount", amount}});
        // Brings what depends on claims up to date. A test that changes claims by SQL may have to
        // call it itself.
        FollowClaims(*db);
    }
    static std::vector<family::PolicyDetail> Details(const family::Selection& selection = {family::Selection::Family, 1})
    {
        return family::BuildPolicyDetail(family::ReadPolicies(selection));
    }
    // Throws if the policy isn't listed, as one that has ended.
    static family::PolicyDetail DetailOf(int policy) { return Details({family::Selection::Policy, policy}).at(0); }

    // The first record gets the key 501. Some tests name keys by number, so the order in which
    // they add records matters.
    int lastKey = 500;
};
