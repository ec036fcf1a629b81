#pragma once
#include "clients/policies/Policy.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/Tariff.h"
#include "ledger/Ledger.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "platform/data/NewDatabase.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include "upgrade/TariffFiles.h"

constexpr int wife = 12, proposer = 13;    // of everyone who needs one
inline const QDate bornOfWife{1993, 11, 1};
// When all plans are on sale. All other days of these tests follow from it; it can move on by whole years.
inline const QDate firstDay{2026, 12, 26}, sixthPremium = firstDay.addYears(5), seventhPremium = firstDay.addYears(6);

// One plan as one client bought it. What every place is asked about.
struct Sale {
    const plans::TDMPlan* plan;
    plans::BenefitArgs wish;          // what the client asks for: life, terms, mode, sum and options
    int quotation = 0, policy = 0;    // their keys, once they are saved
};

// A new book whose agent has loaded the insurer's tables as files. On its first day he sells each plan on sale to a client of his own,
// and each pays six premiums.
class SoldPlans : public testing::Test {
protected:
    static constexpr int firstClient = 100;

    explicit SoldPlans(Engine engine = Engine::BuiltIn) : db(engine)
    {
        ledger::Attach(*db);
        Put(*db, "Address", {{"AddressInternalNo", 1}});
        Put(*db, "Branch", {{"BranchInternalNo", 1}, {"BranchNo", "962"}, {"AddressInternalNo", 1}});
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123A"}, {"BranchInternalNo", 1}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
        AddMember(wife, bornOfWife, "F");
        AddMember(proposer, {1991, 10, 10}, "M");
        db->Run("update IdGenerator set Id = 1000 where Id < 1000");    // past the keys of these rows
        LoadInsurersTables();
        for (const auto& [name, plan] : lines::PlansOnSale(firstDay)) Sell(*plans::FindPlan(plan.toInt()));
    }
    ~SoldPlans() override { plans::ForgetTariff(); }

    void AddMember(int key, QDate born, const QString& sex)
    {
        const QString name = "Life " + QString::number(key);
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 1}, {"BirthDate", born}, {"Sex", sex}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}, {"AgeProof", "PANCA"}});
    }

    // The rates that are the insurer's own. What a new book has beside them stays as it is.
    void LoadInsurersTables()
    {
        const ClockAt lastDay{sixthPremium};    // bonus is declared up to then
        for (const QString table : {"BasicPremium", "BasicPremium905", "BasicPremiumAnnuity", "AnnuityCashOption", "RiderPremium", "Bonus",
                                    "FinalAdditionalBonus", "Loyalty", "Surrender", "SurrenderGsv", "SurrenderGsvBonus", "Mortality"})
            ReplaceFile(upgrade::TariffFolder() + '/' + table + ".tsv", sample::TariffLines(table).join('\n').toUtf8());
        ReplaceFile(upgrade::TariffFolder() + "/Company.tsv",
                    "CompanyShortName\tBonusVestedUpto\nLIC\t" + QByteArray::number(sixthPremium.year()) + "-03-31");
        upgrade::LoadTariffFiles(*db, {}, [] {});
        // Fund values are no part of the tariff: an agent downloads them.
        db->Transaction([&] { LoadRows(*db, "InsurancePlanNAV", sample::TariffLines("InsurancePlanNAV"), 1'000'000); });
        plans::ForgetTariff();
    }

    // A client of 35, or of the nearest age that the plan takes, chooses the middle one of its terms, and pays as long as he can and by the year.
    void Sell(const plans::TDMPlan& plan)
    {
        ASSERT_TRUE(plan.Row().StartDate <= firstDay)
            << "plan " << plan.traits.planNo << " is sold only from " << qPrintable(plan.Row().StartDate.toString(Qt::ISODate))
            << ": move firstDay in tests/figures/SoldPlans.h on by whole years";
        std::vector<plans::BenefitArgs> proposals;
        for (int i = 0; i < 90 && proposals.empty(); ++i) {
            const int age = 35 + (i % 2 ? -1 : 1) * (i + 1) / 2;
            const std::vector<int> terms = age < 0 ? std::vector<int>() : sample::TermsFor(plan, firstDay, age);
            if (!terms.empty()) proposals = sample::ProposalsFor(plan, firstDay, age, terms[terms.size() / 2]);
        }
        ASSERT_FALSE(proposals.empty()) << "nobody can buy plan " << plan.traits.planNo << ": has it a row in tests/fixtures/Products.cpp?";
        plans::BenefitArgs wish = std::ranges::max(proposals, {}, [](const auto& p) { return std::pair(p.Mode == "Y", p.PremiumPayingTerm); });
        wish.HolderInternalNo = firstClient + int(sales.size());
        if (plan.Row().MaxSA == 0 || plan.Row().MaxSA >= 3'00'000) wish.SumAssured = std::max(plan.Row().MinSA, Money(3'00'000));
        AddMember(wish.HolderInternalNo, wish.HolderBirthDate, plan.Row().ApplicableMale ? "M" : "F");
        sales.push_back({&plan, wish});
    }

    // The policy gets the first term rider that its plan takes, for 2,000 more a year. False: it takes none.
    bool AddTermRider(const Sale& sale)
    {
        const std::vector<int> riders = lines::RidersOfPlan(sale.plan->traits.planNo);
        const auto term = std::ranges::find_if(riders, [](int no) { return no == plans::termRider || no == plans::newTermRider; });
        if (term == riders.end()) return false;
        Put(*db, "PolicyProposalRider",
            {{"PolicyPropInternalNo", sale.policy},
             {"PolicyProposalRiderInternalNo", sale.policy},
             {"RiderInternalNo", *term},
             {"HolderInternalNo", sale.wish.HolderInternalNo},
             {"SumAssured", 1'00'000},
             {"Term", sale.wish.Term},
             {"PremiumPayingTerm", sale.wish.PremiumPayingTerm},
             {"Premium", 2'000}});
        db->Run("update PolicyProposal set Premium = Premium + 2000 where PolicyPropInternalNo = :key", {{"key", sale.policy}});
        return true;
    }

    TestDatabase db;
    ClockAt today{firstDay};
    Answers answers;
    std::vector<Sale> sales;
};
