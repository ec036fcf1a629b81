/*
 * Runs a randomised check of the pending commission query against a plain reckoning of the same
 * policies. Round 0 draws the policies, and the eight later rounds change them, move them between
 * agencies, delete bills and enter new ones through the receipt form. In every round the query's
 * result for each agency is compared with the premiums that are paid but on no bill. What has been
 * billed is remembered in a map beside the database, so each entry, deletion or shift of dates
 * must reach both, or the comparison fails.
 */
#include "ledger/RandomBook.h"
#include "platform/entity/Screens.h"
#include "support/Answers.h"
#include "transactions/commission/CommissionReceipt.h"

// Bills of two agencies between which policies move, while premiums are paid, returned, converted and corrected at random. POLICIES=3000 tries more
// of them, and SEED others.
class RandomBills : public RandomBook {
protected:
    using Dues = std::set<std::pair<int, QDate>>;    // each with its policy

    // Lets the receipt form run without a screen: nothing is shown, and Edit returns false.
    struct Windows : Screens {
        void Show(const QString&) override {}
        void Open(const QString&, const QVariant&) override {}
        bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    };

    RandomBills()
    {
        Put(*db, "Member", {{"MemberInternalNo", proposer}, {"Name", "Namdev"}, {"PrintName", "Namdev"}});
        // The test draws agencies as 1 + Below(2), so these keys must be 1 and 2. That leaves 0
        // for a policy not yet given to either.
        for (const int agency : {1, 2})
            Put(*db, "Agency", {{"AgencyInternalNo", agency}, {"AgencyCode", "0123" + QString::number(agency)}, {"AgencyName", "Sunil"}});
    }

    // All that is pending but for some lines, which the insurer hasn't paid.
    void EnterBill(int agency, QDate day)
    {
        EntityModule bill(*db, CommissionReceipt(windows));
        bill.FormRefresh();
        const Row receipt = bill.Set().Current();
        receipt["AgencyInternalNo"] = agency;
        receipt["Month"] = QLocale::c().toString(day, "MMM").toUpper();
        receipt["Year"] = day.year();
        receipt["ReceivedOn"] = day;
        FillPendingCommission(receipt);
        RecordSet& lines = bill.Set("CommissionDetail");
        for (const Row& line : lines.Rows())
            if (!Below(5)) lines.Remove(line);
        bill.FormSave();
        // The key is read after the save and files the bill under the number by which it can later
        // be deleted.
        Dues& billed = bills[bill.Key().toInt()];
        for (const Row& line : lines.Rows()) billed.emplace(line.Int("PolicyPropInternalNo"), line.Date("DueDate"));
    }

    // The policy has begun on another day. A short month cuts the day of all premiums after it.
    void MoveLines(const Policy& policy)
    {
        const std::vector<plain::Premium> premiums = Reckon(policy).premiums;
        const auto movedTo = [&](QDate due) {
            const QDate nearest = plain::Nearest(due, policy.begun, policy.terms.Months());
            const auto premium = std::ranges::find_if(premiums, [&](const plain::Premium& p) { return plain::IsOneMonth(p.due, nearest); });
            // The reckoned premium wins over the computed date. If nearest were 31 March but
            // February had cut the premiums to the 28th, the bill would be remembered under 28
            // March, the date Unbilled looks for.
            return premium == premiums.end() ? nearest : premium->due;
        };
        for (auto& [key, billed] : bills) {
            Dues moved;
            for (const auto& [of, due] : billed) moved.emplace(of, of == policy.key ? movedTo(due) : due);
            billed = moved;
        }
    }

    QStringList Unbilled(const Policy& policy, QDate upTo) const
    {
        QStringList dues;
        for (const plain::Premium& premium : Reckon(policy).premiums) {
            // The deposit is dereferenced only when paidBy is above 0, and must then be among the
            // policy's papers.
            const auto deposit = std::ranges::find(policy.papers, premium.paidBy, &Paper::key);
            // Bills of both agencies are searched, so a premium billed to the old agency isn't
            // expected again from the new one.
            const auto hasIt = [&](const auto& bill) { return bill.second.contains({policy.key, premium.due}); };
            if (premium.paidBy > 0 && deposit->date <= upTo && std::ranges::none_of(bills, hasIt)) dues << ::Shown(premium.due);
        }
        return dues;
    }

    std::map<int, QStringList> Pending(int agency, QDate upTo)
    {
        RecordSet dues(*db, pendingCommissionSql);
        dues.Open({{"agency", agency}, {"upTo", upTo}, {"bill", 0}});
        std::map<int, QStringList> pending;
        // The lists are compared as they stand, so a policy's rows must come in the order of its
        // reckoned premiums.
        for (const Row& due : dues.Rows()) pending[due.Int("PolicyPropInternalNo")] << ::Shown(due.Date("DueDate"));
        return pending;
    }

    Windows windows;
    Answers answers;
    std::map<int, Dues> bills;
};
BOTH_ENGINES(RandomBills);

TEST_P(RandomBills, HaveEachPaidPremiumOnce)
{
    const int count = qEnvironmentVariable("POLICIES", "300").toInt();
    std::vector<Policy> policies;
    std::map<int, int> agencyOf;
    int wrong = 0;
    for (int number = 0; number <= 8; ++number) {
        Round round{QDate(2024, 3, 1).addDays(10 * number), db->GetNextId("InsuranceTransaction", count)};
        for (int i = 0; !number && i < count; ++i) policies.push_back(Draw(round));
        for (Policy& policy : policies) {
            if (!number) continue;
            // Kept from before Live, which can change it; remembered bills must follow before
            // anything is compared.
            const QDate begun = policy.begun;
            Live(round, policy);
            if (policy.begun != begun) MoveLines(policy);
            // Round 1 gives every policy an agency, later rounds redraw about one in ten, perhaps
            // to the same one. In round 0 agencyOf yields 0, so nothing is expected for either
            // agency.
            if (number == 1 || !Below(10)) round.changed["PolicyProposal"][policy.key] = {{"AgencyInternalNo", agencyOf[policy.key] = 1 + Below(2)}};
        }
        Save(round);
        if (!bills.empty() && !Below(2)) {
            const auto mistake = std::next(bills.begin(), Below(int(bills.size())));
            // Deleted from both the database and the map, so the bill's premiums count as unbilled
            // again.
            ledger::spdcommissionreceipt(*db, mistake->first);
            bills.erase(mistake);
        }
        // The month's last day: round 4 falls on 10 April and asks up to 30 April.
        const QDate upTo(round.day.year(), round.day.month(), round.day.daysInMonth());
        for (const int agency : {1, 2}) {
            std::map<int, QStringList> pending = Pending(agency, upTo);
            for (const Policy& policy : policies) {
                if (policy.firstUnpaid.isValid() && policy.firstUnpaid < policy.begun) continue;    // The dialog refuses that.
                // Every mismatch is counted, but only the first three are printed. A policy absent
                // from the result compares as an empty list.
                if (const QStringList expected = agencyOf[policy.key] == agency ? Unbilled(policy, upTo) : QStringList();
                    pending[policy.key] != expected && ++wrong <= 3)
                    ADD_FAILURE() << "round " << number << ", policy " << policy.key << ' ' << qPrintable(Described(policy)) << "\npending  "
                                  << qPrintable(pending[policy.key].join(' ')) << "\nexpected " << qPrintable(expected.join(' '));
            }
            // Entered after this agency's comparison, so the next agency and later rounds see the
            // bill.
            if (number && Below(3)) EnterBill(agency, round.day);
        }
    }
    EXPECT_EQ(wrong, 0) << "policies of " << count;
}
