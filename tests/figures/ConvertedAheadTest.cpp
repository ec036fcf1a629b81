/*
 * Converts a policy to new terms from a future date and checks that it is told on its old terms
 * until then and on the new ones afterwards. The helpers reduce forms, lists, reports, plan limits
 * and an export to one amount each. The test keeps them as functions in a table and calls the
 * whole table twice, first on the fixture's day and then with the clock moved past the conversion
 * date. Between the two rounds one premium is deposited.
 */
#include "clients/policies/Policy.h"
#include "communication/contact/Contact.h"
#include "plans/RiderNo.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Files.h"
#include "quotations/calculator/Calculator.h"
#include "reports/ReportBook.h"
#include "reports/clients/Reports.h"
#include "transactions/claims/Claims.h"
#include <QTemporaryDir>

namespace {

// What Asha has already, as a limit counts it: how much less she may have than Bela, who has no policy.
Money Counted(const std::function<Money(int life)>& most) { return most(2) - most(1); }

plans::TPolicyDetail Offered(int plan, int life)
{
    // Digits are grouped the Indian way, so 1'00'00'000 is 10,000,000. Apart from HolderInternalNo
    // the offer is the same for both clients, which leaves Counted only the difference between the
    // two holders.
    return {.PlanInternalNo = plan,
            .HolderInternalNo = life,
            .HolderBirthDate = D("1.1.1985"),
            .HolderSex = "F",
            .DOC = Today(),
            .AsOnDate = Today(),
            .Term = 20,
            .PremiumPayingTerm = 20,
            .Mode = "Y",
            .SumAssured = 1'00'00'000};
}

Money CountedForRider(int plan, int rider)
{
    // If the limit is 10'00'000 for client 2 and 7'00'000 for client 1, 3'00'000 is counted.
    return Counted([&](int life) {
        return plans::FindPlan(plan)->GetRiderMaxSA(Offered(plan, life),
                                                    {.HolderInternalNo = life, .RiderInternalNo = rider, .HolderBirthDate = D("1.1.1985")});
    });
}

Money ProspectsHave(const QString& caption) { return Money::FromText(Line(Make(reports::ProspectiveClientList()).body.at(0), caption).remove(',')); }

QString Exported(const QString& column)
{
    // QTemporaryDir deletes the folder when it goes out of scope, so the file has to be read
    // before the function returns.
    const QTemporaryDir folder;
    const QString file = folder.filePath("mobile.txt");
    contact::ExportPolicies({1}, file);
    const QStringList lines = QString::fromLatin1(FileContent(file)).split("\r\n");
    // The first line holds the column names and the second the first exported policy; the position
    // of a name in one picks the value in the other. The column must exist, since indexOf gives -1
    // for an unknown one.
    return lines.at(1).split('\t').at(lines.at(0).split('\t').indexOf(column));
}

class ConvertedAhead : public ReportBook {};
BOTH_ENGINES(ConvertedAhead);
}

// Wherever an agent reads what a client has, until the first premium on the new terms falls due.
TEST_P(ConvertedAhead, APolicyIsToldAsItStandsToday)
{
    const int policy =
        Add("1", "Y", "5.1.2023", 20, 12'000, "5.1.2025", {{"PlanInternalNo", 814}, {"SumAssured", 3'00'000}, {"AccidentAmount", 3'00'000}});
    // The rider's number also serves as the key of its row, which keeps the two rows apart.
    for (const int rider : {int(plans::newTermRider), int(plans::accidentRider)})
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", rider},
             {"PolicyPropInternalNo", policy},
             {"RiderInternalNo", rider},
             {"HolderInternalNo", 1},
             {"SumAssured", 3'00'000}});
    // From 5.1.2025 the policy costs 4'100 each half-year instead of 12'000 a year.
    Convert(policy, D("5.1.2025"), {{"SumAssured", 2'00'000}, {"AccidentAmount", 2'00'000}, {"Mode", "H"}, {"Premium", 4'100}});

    // Each call makes a new form, so the second round does not see figures kept from the first.
    const auto previous = [&](const char* column) {
        const auto page = MakeModule(*db, calculator::MedicalPage().entity);
        page->FormRefresh();
        page->Set().Current()["MemberInternalNo"] = 1;
        return page->Set().Current().Lines("Previous").At(0).Amount(column);
    };
    const Entity entity = ::Policy();
    const auto listed = [&](const char* column) {
        RecordSet list(*db, entity.list.sql);
        list.readRows = entity.list.complete;
        list.Open(RegisterFilter(entity.list).WideOpen());
        return list.At(0).Amount(column);
    };
    const auto claimed = [&] {
        const auto claim = MakeModule(*db, ::Claim());
        claim->FormRefresh();
        claim->Set().Current()["PolicyPropInternalNo"] = policy;
        claim->Set("InsuranceTransaction").Current()["Date"] = Today();
        return Money::FromText(claim->Set().Current().Text("PolicySum").remove(','));
    };
    // A premium per year becomes 2 x 4'100 = 8'200 after the conversion. A premium shown beside
    // its due date is 4'100 in both rounds, because the next one due already falls under the new
    // terms.
    const struct {
        const char* place;
        std::function<Money()> tells;
        Money today, later;
    } places[] = {
        {"sum for medical tests", [&] { return previous("SumAssured"); }, 3'00'000, 2'00'000},
        {"rider for medical tests", [&] { return previous("RiderSumAssured"); }, 3'00'000, 2'00'000},
        {"premium for medical tests", [&] { return previous("Premium"); }, 12'000, 4'100},
        {"limit of term riders", [] { return CountedForRider(814, plans::newTermRider); }, 3'00'000, 2'00'000},
        {"limit of accident riders", [] { return CountedForRider(814, plans::accidentRider); }, 6'00'000, 4'00'000},
        {"the same of plan 848", [] { return CountedForRider(848, plans::accidentRider); }, 6'00'000, 4'00'000},
        {"limit of accident cover", [] { return Counted([](int life) { return plans::FindPlan(814)->GetMaxAccidentSA(Offered(814, life)); }); },
         3'00'000, 2'00'000},
        {"prospective client's sum", [] { return ProspectsHave("Sum Assured"); }, 3'00'000, 2'00'000},
        {"prospective client's premium", [] { return ProspectsHave("Premium p.a."); }, 12'000, 8'200},
        {"sum beside a claim", claimed, 3'00'000, 2'00'000},
        {"policy register", [&] { return listed("SumAssured"); }, 3'00'000, 2'00'000},
        {"policy register: premium beside its date", [&] { return listed("Premium"); }, 4'100, 4'100},
        {"mobile", [] { return Money::FromText(Exported("SumAssured")); }, 3'00'000, 2'00'000},
        {"mobile: premium beside its date", [] { return Money::FromText(Exported("Premium")); }, 4'100, 4'100},
    };
    for (const auto& place : places) EXPECT_EQ(place.tells(), place.today) << place.place;
    Deposit(policy, D("9.6.2024"), 1, {{"PremiumAmount", 4'100}});
    // This is the day after the new terms begin. The table holds functions and not amounts, so the
    // same calls now read the later state.
    const ClockAt later{D("6.1.2025")};
    for (const auto& place : places) EXPECT_EQ(place.tells(), place.later) << place.place << " half a year later";
}
