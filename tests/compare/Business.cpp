#include "Business.h"
#include "fixtures/Dice.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleBook.h"
#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "platform/system/Try.h"
#include "support/Answers.h"

// Dialogs and their fields are named by texts, as in the registry. So this is also understood by a program in which the functions behind them are
// others.
namespace {

int Enter(const Screens& screens, const QString& dialog, const Values& values, const QVariant& stored = {})
{
    const auto record = MakeModule(Db(), *screens.Find(dialog));
    stored.isNull() ? record->FormRefresh() : record->FormShowRecord(stored);
    for (const auto& [field, value] : values) record->SetOf(field).Current()[EntityModule::ColumnOf(field)] = value;
    record->FormSave();
    return record->Key().toInt();
}

Values Joined(Values values, const Values& more)
{
    values.insert(values.end(), more.begin(), more.end());
    return values;
}

const QString date = "InsuranceTransaction.Date";

// Clients with policies such as most books lack. Each is called after what is special about him, so that a difference tells it.
class Clients {
public:
    explicit Clients(const Screens& screens) : screens(screens) {}

    void EnterAll() const
    {
        Pay(Sell("Late Payer", "Y", QDate(2019, 9, 12), 6), QDate(2026, 3, 20), 1);

        const int deposit = Pay(Sell("Returned Cheque", "H", QDate(2018, 10, 28), 16), QDate(2026, 11, 3), 1, {{"ChequeNo", "448812"}});
        Enter("PremiumDeposit", {{"IsReturned", true}, {"BounceDate", QDate(2026, 11, 20)}}, deposit);

        const int converted = Sell("Converted Mode", "Y", QDate(2020, 1, 10), 5);
        Convert(converted, QDate(2025, 1, 10), {{"Mode", "Q"}});
        Pay(converted, QDate(2026, 10, 12), 8);
        Convert(Sell("Converted Ahead", "Q", QDate(2021, 1, 15), 24), QDate(2027, 1, 15), {{"Mode", "Y"}});

        const int reduced = Sell("Reduced Sum", "Y", QDate(2017, 2, 5), 8);
        Convert(reduced, QDate(2025, 2, 5), {{"SumAssured", 2'00'000}, {"AccidentAmount", 2'00'000}});
        Pay(reduced, QDate(2026, 2, 6), 2);
        const int single = Sell("Single For The Rest", "Y", QDate(2018, 11, 1), 8);
        Convert(single, QDate(2026, 11, 1), {{"Mode", "P"}, {"Premium", 90'000}});
        Pay(single, QDate(2026, 11, 5), 1);

        const int borrower = Sell("Loan Out Of Order", "Y", QDate(2012, 5, 25), 15);
        Enter("Loan", {{date, QDate(2024, 6, 10)}, {"PolicyPropInternalNo", borrower}, {"Amount", 40'000}});
        for (const QDate paidOn : {QDate(2026, 1, 8), QDate(2025, 2, 14)})
            Enter("InterestPayment", {{date, paidOn}, {"PolicyPropInternalNo", borrower}, {"NoOfInstallment", 1}});

        Sell("Unit Linked", "Y", QDate(2012, 8, 17), 15,
             {{"PlanInternalNo", 802}, {"Premium", 20'000}, {"FundInternalNo", 2}, {"PolicyProposalUnit.Purchase", 6'000}});

        const Values wedding{{"Client.Married", true}, {"Client.WeddingAnniversary", QDate(2001, 1, 6)}};
        const int husband = Add("Late Husband", wedding);
        const int widow = Add("Widow", Joined(wedding, {{"FamilyInternalNo", FamilyOf(husband)}, {"Sex", "F"}}));
        SellTo(widow, "Widow", "Q", QDate(2020, 1, 20), 28);
        Enter("Claim", {{"PolicyPropInternalNo", SellTo(husband, "Late Husband", "Y", QDate(2015, 3, 3), 12)},
                        {"MaturityType", "DT"},
                        {date, QDate(2026, 8, 2)},
                        {"Amount", 5'00'000}});

        // He has not renewed the first.
        const int owner = Add("Two Vehicles");
        for (const QDate begun : {QDate(2025, 1, 20), QDate(2026, 1, 10)})
            Enter("OtherPolicy", {{"CompanyShortName", "GIC"},
                                  {"PolicyNo", "Vehicle of " + begun.toString("yyyy")},
                                  {date, begun},
                                  {"HolderInternalNo", owner},
                                  {"PlanName", "Motor"},
                                  {"SumAssured", 3'00'000},
                                  {"Mode", "Y"},
                                  {"Premium", 9'000},
                                  {"AgencyInternalNo", agency}});

        const int ofAge = Add("Age Alone");
        SellTo(ofAge, "Age Alone", "Y", QDate(2020, 2, 11), 6);
        ForgetBirthDate(ofAge);

        // Each list of the companion with the text that is meant for it.
        for (const auto& [list, text, day] :
             {std::tuple(1, 225, "DueDate"), {2, 2, "Date"}, {3, 3, "Date"}, {4, 5, "MaturityDate"}, {5, 17, "DueDate"}})
            Enter("SMSSchedule", {{"Title", list}, {"Type", "P"}, {"SQLStatementID", list}, {"SMSInternalNo", text}, {"DeliveryField", day}});
    }

private:
    // A refusal is told on the terminal: then a client of the business is no longer what he is called.
    int Enter(const QString& dialog, const Values& values, const QVariant& stored = {}) const
    {
        Answers agrees;
        int key = 0;
        if (!Try([&] { key = ::Enter(screens, dialog, values, stored); }))
            qWarning() << dialog << values[0].second << "was refused:" << agrees.said.value(agrees.said.size() - 1);
        return key;
    }

    int Add(const QString& name, const Values& more = {}) const
    {
        return Enter("Member", Joined({{"Name", name},
                                       {"FamilyInternalNo", Enter("Family", {{"Name", name}, {"Address.City", "Nashik"}})},
                                       {"BirthDate", QDate(1979, 4, 9)},
                                       {"Sex", "M"},
                                       {"Client.Married", false},
                                       {"Office.Cellular", "9822012345"}},
                                      more));
    }
    static int FamilyOf(int member) { return Db().Int("select FamilyInternalNo from Member where MemberInternalNo = :member", {{"member", member}}); }
    // So many premiums were paid when the policy came into the book.
    int SellTo(int client, const QString& number, const QString& mode, QDate begun, int paid, const Values& more = {}) const
    {
        const int months = mode == "Y" ? 12 : mode == "H" ? 6 : 3;
        return Enter("Policy", Joined(Joined({{"PolicyNo", number},
                                              {date, begun},
                                              {"HolderInternalNo", client},
                                              {"PlanInternalNo", 14},
                                              {"Term", 20},
                                              {"SumAssured", 5'00'000},
                                              {"Mode", mode},
                                              {"AgencyInternalNo", agency},
                                              {"SendPremiumDueReminderSMS", true}},
                                             more),
                                      {{"LastUnPaidPremium", begun.addMonths(months * paid)}}));
    }
    int Sell(const QString& name, const QString& mode, QDate begun, int paid, const Values& more = {}) const
    {
        return SellTo(Add(name), name, mode, begun, paid, more);
    }
    int Pay(int policy, QDate day, int premiums, const Values& more = {}) const
    {
        return Enter("PremiumDeposit", Joined({{date, day}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", premiums}}, more));
    }
    void Convert(int policy, QDate from, const Values& changes) const
    {
        Enter("Conversion", Joined({{"PolicyPropInternalNo", policy}, {date, from}}, changes));
    }
    // As an import leaves it that has found only an age.
    static void ForgetBirthDate(int member)
    {
        RecordSet people(Db(), "select MemberInternalNo, BirthDate, ActualBirthDate, AssumedBirthDate from Member where MemberInternalNo = :member",
                         "Member");
        people.Open({{"member", member}});
        const Row person = people.Current();
        if (!person) return;
        person["AssumedBirthDate"] = person.Value("BirthDate");
        person["BirthDate"] = person["ActualBirthDate"] = QVariant();
        Db().ApplyUpdatesInTransaction({&people});
    }

    const Screens& screens;
    const int agency = Db().Int("select min(AgencyInternalNo) from Agency where AgencyName <> 'Others'");
};

// Of any kind, for policies of the sample book. Some are refused, as for the agent.
void EnterAnyDocuments(const Screens& screens, sample::Dice& dice)
{
    const int policies = Db().Int("select max(PolicyPropInternalNo) from PolicyProposal");
    for (int i = 0; i < 400; ++i) {
        const QVariant policy =
            Db().Value("select min(PolicyPropInternalNo) from PolicyProposal where PolicyPropInternalNo >= :any", {{"any", dice.Roll(1, policies)}});
        const QDate recently = Today().addDays(-dice.Roll(0, 60)), day = Today().addDays(-dice.Roll(0, 600));
        const int count = dice.Roll(1, 4);
        const std::vector<std::pair<QString, Values>> documents{
            {"PremiumDeposit", {{date, recently}, {"PolicyPropInternalNo", policy}}},
            {"PremiumDeposit", {{date, day}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", count}}},
            {"Loan", {{date, day}, {"PolicyPropInternalNo", policy}, {"Amount", 5'000}}},
            {"InterestPayment", {{date, recently}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", 1}}},
            {"Claim",
             {{date, recently}, {"PolicyPropInternalNo", policy}, {"MaturityType", dice.Pick(QStringList{"DT", "SU", "SB"})}, {"Amount", 1'000}}},
            {"Conversion",
             {{"PolicyPropInternalNo", policy}, dice.Pick(Values{{"Mode", "H"}, {"Mode", "P"}, {"SumAssured", 2'00'000}, {"Term", 18}})}}};
        const auto& [document, values] = dice.Pick(documents);
        Try([&, &document = document, &values = values] { Enter(screens, document, values); });
    }
}
}

void compare::EnterBusiness(const Screens& screens, unsigned seed)
{
    Answers agrees;
    sample::Dice dice(seed);
    sample::FillSampleBook(Db(), 100, seed);
    sample::LoadTariffOfEveryPlan(Db());
    plans::ForgetTariff();
    EnterAnyDocuments(screens, dice);
    Clients(screens).EnterAll();
}
