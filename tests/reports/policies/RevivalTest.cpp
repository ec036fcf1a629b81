#include "reports/policies/Revival.h"
#include "reports/ReportBook.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

class RevivalForm : public ReportBook {
protected:
    RevivalForm()
    {
        module.FormRefresh();
        form = module.Set().Current();
    }
    QString Possible() const
    {
        QStringList schemes;
        for (const char* scheme : {"ordinary", "special", "loan", "survival", "instalment"})
            if (form.Bit(scheme)) schemes << scheme;
        return schemes.join(' ');
    }
    print::Report Letter() { return module.entity.report(form); }

    EntityModule module{*db, PolicyRevival()};
    Row form;
};
BOTH_ENGINES(RevivalForm);

TEST(SpecialRevival, MovesTheCommencementByLessThanTwoYears)
{
    EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 12, D("10.2.2023")), D("10.2.2022"));
    EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 12, D("20.1.2023")), D("14.1.2022"));
    EXPECT_EQ(GetNewCommencementDate(D("15.1.2020"), 0, D("1.3.2022")), D("14.1.2022"));
}

TEST_P(RevivalForm, AsksWhatTheReminderAsks)
{
    form["record"] = Add("1", "Q", "5.3.2021", 20, 1'000, "5.3.2023");
    EXPECT_EQ(form.Text("unpaid") + ", " + form.Text("paid") + ", " + form.Text("lapsed"), "6, 8, 15 Month(s)");
    EXPECT_EQ(form.Date("valid"), D("19.6.2024"));
    const Money owed = Total(Print(PremiumReminder(), "1.1.2023", "10.6.2024", {{"order", "H"}}), "Due Amount");
    const QString amount = print::ShownText(QVariant::fromValue(owed), {});
    EXPECT_GT(owed, 6'000);
    EXPECT_THAT(After(Letter().body, "Total Amount For Revival:"), ElementsAre(amount));

    form["ordinary"] = false;
    EXPECT_FALSE(Says(Letter().body, "Ordinary Revival"));
    EXPECT_THAT(After(Letter().body, "Revival Amount To Pay :"), testing::AllOf(testing::Contains(amount), testing::Each(amount)));
    EXPECT_THAT(After(Letter().body, "Lumpsum Amount :"), ElementsAre("2,000.00"));

    form["date"] = QDate();
    EXPECT_EQ(Refused([&] { Letter(); }), "Enter the Revival Date");
}

TEST_P(RevivalForm, SchemesGoByTheTimeSinceTheLapse)
{
    for (int age = 38; age < 44; ++age)
        Put(*db, "BasicPremium",
            {{"BasicPremiumInternalNo", 900'000 + age},
             {"PlanInternalNo", 14},
             {"Age", age},
             {"Term", 20},
             {"PremiumPayingTerm", 20},
             {"Amount", age + 10},
             {"StartDate", D("1.1.2000")},
             {"FromSumAssured", 0},
             {"ToSumAssured", 9'999'999},
             {"ApplicableFromYear", 0}});
    plans::ForgetTariff();
    form["record"] = Add("1", "Y", "20.1.2019", 20, 4'000, "20.1.2020");
    const std::pair<const char*, const char*> cases[] = {{"1.7.2020", "ordinary"},
                                                         {"10.7.2020", "ordinary special"},
                                                         {"20.1.2021", "ordinary special instalment"},
                                                         {"10.1.2023", "ordinary instalment"},
                                                         {"25.1.2023", "ordinary special instalment"}};
    for (const auto& [date, schemes] : cases) {
        form["date"] = D(date);
        EXPECT_EQ(Possible().remove(" loan"), schemes) << date;
    }
    EXPECT_THAT(form.Text("reasons").toStdString(), testing::HasSubstr("No Survival Amount Pending"));
    EXPECT_THAT(After(Letter().body, "New Age :"), ElementsAre("41"));
    EXPECT_THAT(After(Letter().body, "New First Unpaid Premium :"), ElementsAre("19/01/2022"));
}

TEST_P(RevivalForm, APolicyTypedInByHand)
{
    EXPECT_EQ(Refused([&] { Letter(); }), "Please select a policy, or enter its plan, date of commencement, terms and mode");
    for (const auto& [field, value] : Values{{"HolderInternalNo", 2},
                                             {"PlanInternalNo", 14},
                                             {"DOC", D("1.3.2022")},
                                             {"Term", 17},
                                             {"Mode", "Y"},
                                             {"SumAssured", 100'000},
                                             {"FUP", D("1.3.2024")}})
        form[field] = value;
    EXPECT_EQ(form.Date("BirthDate"), D("1.1.1985"));
    EXPECT_EQ(form.Int("PremiumPayiTerm"), 17);
    EXPECT_EQ(Refused([&] { Letter(); }), "Please enter the premium") << "the tariff has no rate";
    form["Premium"] = 12'000;
    EXPECT_THAT(After(Letter().body, "Interest Payable :"), ElementsAre("285.00")) << "three months at 9.5 %";
    EXPECT_TRUE(Says(Letter().body, "House 1"));
}
