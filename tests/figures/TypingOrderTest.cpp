/*
 * Types the same facts in different orders, or after other facts, and expects the same figures.
 * Each test first makes a row in the usual way, reads what it shows as text, and then compares
 * that with rows that were filled in differently. The rows come from the quotation, the policy
 * form and pages of the calculator. One random generator per test decides the orders and one of
 * the amounts, so a run can be repeated with its SEED.
 */
#include "figures/Places.h"
#include <random>

// Users don't always fill in a line from its first field to its last. What it costs and promises doesn't depend on that. Another SEED tries other
// orders.
class TypingOrder : public SoldPlans {
protected:
    using Begin = std::function<Row()>;

    // All that the line says in the end. What another field has changed is typed again, as the user sees it.
    static QStringList Enter(Row line, const Values& fields)
    {
        // The first round types all fields. The two others type again only what no longer shows
        // the wished value, since a later field may have changed an earlier one. After three
        // rounds the line is taken as it stands, settled or not.
        for (int round = 0; round < 3; ++round)
            for (const auto& [column, value] : fields)
                if (!round || Shown(line.Value(column)) != Shown(value)) line[column] = value;
        QStringList told;
        // Keys are left out, as they tell nothing of cost or benefits and two new lines may differ
        // in them.
        for (int i = 0; i < line.In().columnCount(); ++i)
            if (const QString& name = line.In().ColumnName(i); !name.endsWith("InternalNo")) told << name + ' ' + Shown(line.Value(name));
        return told;
    }
    // Comparing texts lets a typed int equal the same number stored in another type.
    static QString Shown(const QVariant& value) { return value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText() : value.toString(); }
    // The fields come by value because they are shuffled here; the caller's own list must keep its
    // order. A new row is begun for each order, so nothing is left over from the last one.
    void ExpectTheSame(const Begin& begin, Values fields)
    {
        const QStringList usual = Enter(begin(), fields);
        for (int i = 0; i < 2; ++i) {
            std::ranges::shuffle(fields, random);
            QStringList order;
            for (const auto& [column, value] : fields) order << column;
            EXPECT_EQ(Enter(begin(), fields), usual) << qPrintable(order.join(", "));
        }
    }

    // Without SEED this starts from 0, so the orders are the same in each run. A test draws from
    // it in sequence: one more plan or one more draw changes all orders that follow.
    std::mt19937 random{uint(qEnvironmentVariableIntValue("SEED"))};
};

TEST_F(TypingOrder, ChangesNothing)
{
    EntityModule quotation(Db(), Quotation());
    const auto policy = MakeModule(Db(), Policy());
    calculator::Calculator pages(Db());
    for (const Sale& sale : sales) {
        if (lines::IsPension(*sale.plan)) continue;    // Its last figure leads.
        SCOPED_TRACE(sale.plan->traits.planNo);
        const plans::BenefitArgs& wish = sale.wish;
        // A linked plan is bought by its premium, the others by their sum assured. Typing both
        // would give a result where one of them leads.
        const bool isLinked = sale.plan->traits.unitLinked;
        Values fields{{"PlanInternalNo", wish.PlanInternalNo},
                      {"Term", wish.Term},
                      {"PremiumPayiTerm", wish.PremiumPayingTerm},
                      {"Mode", wish.Mode},
                      {isLinked ? "Premium" : "SumAssured", QVariant::fromValue(isLinked ? wish.Premium : wish.SumAssured)}};
        const auto line = [&] {
            quotation.FormRefresh();
            places::TypeLives(quotation.Set().Current(), sale);
            return quotation.Set("QuotationDetail").Add();
        };
        ExpectTheSame(line, fields);
        // The page of the calculator has no lives typed before it, so the birth date is one of the
        // fields here.
        fields.push_back({"BirthDate", wish.HolderBirthDate});
        const auto page = [&] {
            pages.Refresh();
            return pages.Module(pages.IndexOf("tsPremium")).Set().Current();
        };
        ExpectTheSame(page, fields);
        // The birth date is still the last field, since ExpectTheSame shuffled a copy. On the
        // policy form the holder takes its place.
        fields.back() = {"HolderInternalNo", wish.HolderInternalNo};
        const auto record = [&] {
            policy->FormRefresh();
            return policy->Set().Current();
        };
        ExpectTheSame(record, fields);
    }
}

// Plans are tried one after the other on a page of the calculator. Each costs what it costs on an empty one, also after a single premium.
TEST_F(TypingOrder, NorDoesThePlanThatWasTriedBefore)
{
    for (const char* name : {"tsPremium", "tsBackDate"}) {
        // Types onto the page as it stands, without a refresh. So on a calculator that is used
        // again, the fields of the plan before are still there when the new ones come.
        const auto enter = [&](calculator::Calculator& pages, const Sale& sale) {
            const plans::BenefitArgs& wish = sale.wish;
            const QStringList told = Enter(pages.Module(pages.IndexOf(name)).Set().Current(), {{"CommencementDate", firstDay},
                                                                                               {"BirthDate", wish.HolderBirthDate},
                                                                                               {"PlanInternalNo", wish.PlanInternalNo},
                                                                                               {"Term", wish.Term},
                                                                                               {"PremiumPayiTerm", wish.PremiumPayingTerm},
                                                                                               {"Mode", wish.Mode},
                                                                                               {"SumAssured", QVariant::fromValue(wish.SumAssured)}});
            // The space after "Premium" is needed: the texts are a column's name, a space and its
            // value, and without it PremiumPayiTerm would be kept as well.
            return told.filter(QRegularExpression("^(Accident|Premium |Result|Maturity)"));
        };
        // Lives through all sales on this page, while the empty one is made anew for each sale.
        calculator::Calculator used(Db());
        for (const Sale& sale : sales) {
            if (sale.plan->traits.unitLinked || sale.plan->Row().JointLife) continue;
            calculator::Calculator empty(Db());
            const QStringList right = enter(empty, sale);
            for (const Sale& before : sales) {
                // Only plans with a single premium are tried before, as their mode is the one that
                // could stay behind.
                if (before.wish.Mode != "P") continue;
                enter(used, before);
                EXPECT_EQ(enter(used, sale), right) << name << ": plan " << before.plan->traits.planNo << ", then " << sale.plan->traits.planNo;
            }
        }
    }
}

// An agent tries a sum first, and then types what his client can pay or wants to have. That buys what it does on an empty line.
TEST_F(TypingOrder, NorDoesTheSumThatWasTriedBefore)
{
    int compared = 0;
    const auto expectTheSame = [&](const Sale& sale, const Begin& begin, const QString& typed, int amount, const QStringList& figures) {
        QStringList results;
        // First without a sum, then after 300,000 and after 5,000,000.
        for (const int before : {0, 3'00'000, 50'00'000}) {
            const Row line = begin();
            const QString refusal = RefusalOf([&] {
                if (before) line["SumAssured"] = before;
                line[typed] = amount;
            });
            if (!refusal.isEmpty() || line.Amount(typed) == 0) continue;    // The plan doesn't sell it, or pays nothing at maturity.
            QStringList told;
            for (const QString& figure : figures) told << Shown(line.Value(figure));
            results << told.join(' ');
        }
        // Counted before the duplicates go, since equal results shrink to one. A case counts if at
        // least two of the three tries led to a figure.
        compared += results.size() > 1;
        results.removeDuplicates();
        // None at all is allowed too, when the plan refused all three tries.
        EXPECT_LE(results.size(), 1) << sale.plan->traits.planNo << ", " << qPrintable(typed) << ' ' << amount << ": "
                                     << qPrintable(results.join(", "));
    };
    EntityModule quotation(Db(), Quotation());
    calculator::Calculator pages(Db());
    for (const Sale& sale : sales) {
        const plans::BenefitArgs& wish = sale.wish;
        const auto& traits = sale.plan->traits;
        if (traits.unitLinked || traits.switches.FMultiMember || lines::IsCancerCover(*sale.plan)) continue;    // The client chooses the cover.
        const Values terms{{"PlanInternalNo", traits.planNo}, {"Term", wish.Term}, {"PremiumPayiTerm", wish.PremiumPayingTerm}, {"Mode", wish.Mode}};
        const auto line = [&] {
            quotation.FormRefresh();
            places::TypeLives(quotation.Set().Current(), sale);
            const Row added = quotation.Set("QuotationDetail").Add();
            places::Type(added, terms);
            return added;
        };
        const auto page = [&] {
            pages.Refresh();
            const Row shown = pages.Module(pages.IndexOf("tsPremium")).Set().Current();
            shown["BirthDate"] = wish.HolderBirthDate;
            places::Type(shown, terms);
            return shown;
        };
        // A round amount from 2,000 to 101,000.
        const int any = 1'000 * int(2 + random() % 100);
        for (const int amount : {10, 5'000, any})    // The least one buys no pension at all.
            for (const char* typed : {"Premium", "MaturityAmount"})
                expectTheSame(sale, line, typed, amount, {"SumAssured", "AccidentAmount", "Premium", "MaturityAmount"});
        // An annuity is typed on the calculator's page, and only for pensions; the quotation above
        // takes a maturity amount instead.
        for (const int amount : {5'000, any})
            for (const char* typed : {"Premium", "Annuity"})
                if (lines::IsPension(*sale.plan)) expectTheSame(sale, page, typed, amount, {"SumAssured", "AccidentAmount", "Premium", "Annuity"});
    }
    // If most sales were refused, the test would pass without having compared much.
    EXPECT_GT(compared, 60);
}
