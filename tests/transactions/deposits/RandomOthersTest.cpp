/*
 * Plays random histories of policies with other insurers and keeps a small model beside the
 * database: the price, the deposits and the dates due. Each step is done through the program's
 * modules and repeated in the model, and then the next unpaid date and the receipts stored are
 * compared with it. RandomOthers holds the steps that both kinds share. RandomRenewals follows
 * yearly renewals, RandomOtherPremiums a fixed list of premiums that deposits use up from the
 * front.
 */
#include "clients/others/OtherPolicy.h"
#include "ledger/Deletes.h"
#include "transactions/deposits/OtherPremiumDeposit.h"
#include "transactions/deposits/RandomHistories.h"

// Policies of other insurers over the years.
class RandomOthers : public RandomHistories {
protected:
    struct Deposit {
        int key, count, price;
        QDate day, due;    // of payment, and of the renewal
    };

    void Sell(const char* company, QDate day, const Values& more)
    {
        begun = day;
        price = 1'000;
        deposits.clear();
        EntityModule module(*db, OtherPolicy());
        Begin(module, {{"CompanyShortName", company},
                       {"PolicyNo", "M" + QString::number(++policies)},
                       {"HolderInternalNo", client},
                       {"Date", begun},
                       {"PlanName", "Motor"},
                       {"SumAssured", 10'000},
                       {"Premium", price},
                       {"AgencyInternalNo", agency}});
        // Filled in last, so that the values of the caller replace those above.
        Fill(module, more);
        Do("begun " + FormatDate(begun), [&] { module.FormSave(); });
        key = module.Key().toInt();
    }
    void RaisePrice()
    {
        // Adds 50, 100, 150 or 200. Deposits in the model keep their price, so a receipt that
        // changed along with the policy would be noticed.
        price += 50 * (1 + Below(4));
        Do(QString("price %1").arg(price), Putting(OtherPolicy(), key, {{"Premium", price}}));
    }
    // `asked` is what the dialog is to name: first unpaid premium, number and sum.
    Deposit& Pay(QDate day, int count, const QString& asked)
    {
        EntityModule module(*db, OtherPremiumDeposit());
        Do(QString("pays %1 on %2").arg(count).arg(FormatDate(day)), [&] {
            // Compared before the number is typed, as it is the dialog's own proposal that is
            // checked.
            Expect("asked for", Texts(Begin(module, {{"Date", day}, {otherKey, key}}), {"FUP", "NoOfInstallment", "PremiumAmount"}), asked);
            Fill(module, {{"NoOfInstallment", count}});
            module.FormSave();
        });
        // The reference holds only until deposits next grows or shrinks. The day due stays null
        // unless the caller sets it, as Renew does.
        return deposits.emplace_back(module.Key().toInt(), count, price, day);
    }
    QString NextUnpaid()
    {
        return FormatDate(db->Date("select LastUnPaidPremium from OtherPolicy where OtherPolicyInternalNo = :key", {{"key", key}}));
    }
    void CheckReceipts()
    {
        // Receipts are read in order of their numbers, so deposits must stay in the order entered;
        // one entered again goes to the end under its new number.
        QStringList receipts;
        for (const Deposit& deposit : deposits) receipts << QString("%1 %2").arg(deposit.key).arg(deposit.price);
        Expect("receipts", Receipts("OtherPremiumDeposit", QString("OtherPolicyInternalNo = %1").arg(key)), receipts.join(", "));
    }

    const QString otherKey = "OtherPolicyInternalNo";
    int key = 0, price = 0;
    QDate begun;
    std::vector<Deposit> deposits;
};

// A general insurance is renewed each year. Some agents enter a deposit, some move the Comm. Date on, and some do both.
class RandomRenewals : public RandomOthers {
protected:
    // Plays one year. The latest entry is 24 + 79 = 103 days after the due date and the next
    // year's earliest is 30 days before its own, so the clock never runs backwards.
    void Live()
    {
        due = due.addYears(1);
        // Here renewed stays behind while due moves on, so the next renewal entered is for a later
        // year and the one left out is not asked for.
        if (!Below(5)) return;    // The client has left a year out.
        const QDate paidOn = due.addDays(Below(55) - 30);
        SetDay(paidOn.addDays(Below(3) ? 0 : Below(80)));
        if (!Below(3)) RaisePrice();
        // 0 moves the date and then enters the deposit, 1 only moves the date, 2 enters the
        // deposit first, 3 enters only the deposit. All four must lead to the same next reminder.
        const int how = Below(4);
        if (how == 0) MoveOn();
        if (how != 1) Renew(paidOn);
        if (how == 1 || how == 2) MoveOn();
        renewed = due;
        Check();
        if (Below(2)) return;
        Correct();
        Check();
    }
    void MoveOn()
    {
        begun = due;
        EnterBegun(begun);
    }
    // Leaves begun alone, so that Correct can enter a wrong day and still find the right one
    // there.
    void EnterBegun(QDate day) { Do("Comm. Date " + FormatDate(day), Putting(OtherPolicy(), key, {{"Date", day}})); }
    void Renew(QDate paidOn)
    {
        // Paid before the due date, nothing is owed yet and the dialog proposes 0 premiums and a
        // sum of 0, though one is then paid.
        const int owed = due <= paidOn;
        Pay(paidOn, 1, QString("%1 %2 %3").arg(FormatDate(due)).arg(owed).arg(owed * price)).due = due;
    }

    // A slip is saved and put right, or the deposit is deleted and entered again.
    void Correct()
    {
        const int what = Below(3);
        if (what == 0)
            for (const QDate day : {begun.addDays(Below(80) - 40), begun}) EnterBegun(day);
        if (what == 0 || deposits.empty()) return;
        // A copy, because pop_back destroys the original before its day is used again.
        const Deposit last = deposits.back();
        if (what == 1) {
            for (const QDate day : {std::min(Today(), last.day.addDays(Below(60) - 30)), last.day})
                Do("paid on " + FormatDate(day), Putting(OtherPremiumDeposit(), last.key, {{"Date", day}}));
        } else if (last.due == renewed) {    // Once the Comm. Date has moved on, an older one is refused.
            Do("deletes the deposit", Deleting(OtherPremiumDeposit(), last.key));
            deposits.pop_back();
            Renew(last.day);
        }
    }
    void Check()
    {
        Expect("next reminder", NextUnpaid(), FormatDate(renewed.addYears(1)));
        CheckReceipts();
    }

    QDate due, renewed;
};
INSTANTIATE_TEST_SUITE_P(BuiltIn, RandomRenewals, testing::Values(Engine::BuiltIn));

TEST_P(RandomRenewals, AreAskedForAYearAfterTheLastOne)
{
    Put(*db, "Company", {{"CompanyShortName", "SHLD"}, {"CompanyName", "Sahyadri Health Insurance"}, {"CompanyType", "G"}});
    Play(
        40,
        [&] {
            SetDay(QDate(2016, 1, 1).addDays(Below(365)));
            const QDate day = Today().addDays(-Below(20));
            // Days 29 to 31 go back by four, 31 to 27, so that adding years one by one never meets
            // 29 February.
            const QDate first = day.addDays(day.day() > 28 ? -4 : 0);
            const Values forAYear{{"Term", 1}, {"PremiumPayiTerm", 1}, {"Mode", "Y"}, {"LastUnPaidPremium", first.addYears(1)}};
            Below(2) ? Sell("GIC", first, {}) : Sell("SHLD", first, forAYear);
            // After Sell, which sets begun. The first Live adds the year, so a policy of March
            // 2016 is first renewed in March 2017.
            due = renewed = begun;
        },
        [&] { Live(); });
}

// Of a life policy, each deposit pays the next premiums.
class RandomOtherPremiums : public RandomOthers {
protected:
    void Sell()
    {
        SetDay({2024, 1, 1});
        const int months = std::array{12, 6, 3, 1}[size_t(Below(4))], years = 3 + Below(5);
        const QDate day(2021, 1 + Below(12), 1 + Below(28)), unpaid = day.addMonths(months * (1 + Below(24 / months + 1)));
        RandomOthers::Sell("PST", day,
                           {{"Term", years},
                            {"PremiumPayiTerm", years},
                            {"Mode", months == 12  ? "Y"
                                     : months == 6 ? "H"
                                     : months == 3 ? "Q"
                                                   : "M"},
                            {"LastUnPaidPremium", unpaid}});
        dues.clear();
        // Needs begun and price from the call above. Yearly from 10 May 2021 for 3 years, with May
        // 2022 unpaid, gives May 2022 and May 2023. The list is empty if the first unpaid date is
        // already the end of the term.
        for (QDate due = unpaid; due < begun.addYears(years); due = due.addMonths(months)) dues.push_back({due, price});
    }

    // Also the index of the first unpaid entry in dues, since deposits pay from the front without
    // gaps.
    size_t Paid() const
    {
        size_t paid = 0;
        for (const Deposit& deposit : deposits) paid += size_t(deposit.count);
        return paid;
    }
    int Cost(size_t first, int count) const
    {
        int cost = 0;
        for (size_t i = first; i < first + size_t(count); ++i) cost += dues[i].second;
        return cost;
    }

    void Live()
    {
        SetDay(Today().addDays(1 + Below(200)));
        // With nothing left to pay, 0 to 4 fall through to deleting a deposit; without deposits, 5
        // to 7 do nothing.
        const int what = Below(8), left = int(dues.size() - Paid());
        if (what < 4 && left) {
            const int owed = int(std::count_if(dues.begin() + long(Paid()), dues.end(), [](const auto& due) { return due.first <= Today(); }));
            const QString asked = QString("%1 %2 %3").arg(FormatDate(dues[Paid()].first)).arg(owed).arg(Cost(Paid(), owed));
            // Pays from one premium up to one more than is owed, but no more than are left: with 2
            // owed, 1 to 3.
            Pay(Today(), std::min(left, 1 + Below(owed + 1)), asked);
        } else if (what == 4 && left) {
            RaisePrice();
            for (size_t i = Paid(); i < dues.size(); ++i) dues[i].second = price;
        } else if (what < 7 && !deposits.empty()) {
            // With an earlier one gone, later ones would pay premiums of another price.
            const size_t which = price == 1'000 ? size_t(Below(int(deposits.size()))) : deposits.size() - 1;
            Do(QString("deletes %1").arg(deposits[which].key), Deleting(OtherPremiumDeposit(), deposits[which].key));
            deposits.erase(deposits.begin() + long(which));
        } else if (!deposits.empty()) {
            Deposit& last = deposits.back();
            // The deposit's own premiums are free again for the correction, so they are added to
            // those left.
            last.count = std::min(1 + Below(3), left + last.count);
            Do(QString("corrects %1 to %2 premiums").arg(last.key).arg(last.count),
               Putting(OtherPremiumDeposit(), last.key, {{"NoOfInstallment", last.count}}));
        }
        size_t first = 0;
        // Deals the dues out anew from the front: counts 2 and 1 cost entries 0 and 1, then entry
        // 2. After a deletion the later deposits thus move up to earlier premiums.
        for (Deposit& deposit : deposits) deposit.price = Cost(std::exchange(first, first + size_t(deposit.count)), deposit.count);
        // Once all are paid, there is no next date to compare.
        if (first < dues.size()) Expect("next premium", NextUnpaid(), FormatDate(dues[first].first));
        CheckReceipts();
    }

    std::vector<std::pair<QDate, int>> dues;    // with the price of each
};
INSTANTIATE_TEST_SUITE_P(BuiltIn, RandomOtherPremiums, testing::Values(Engine::BuiltIn));

TEST_P(RandomOtherPremiums, ArePaidOneAfterTheOther)
{
    Play(
        40, [&] { Sell(); }, [&] { Live(); });
}
