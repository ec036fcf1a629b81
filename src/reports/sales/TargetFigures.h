#pragma once
#include "reports/common/Commission.h"
#include "reports/common/Instalments.h"
#include "reports/common/Query.h"
#include <set>

namespace reports {

// One period of a target: its dates, the plans that it leaves out, and the shares in which it counts plans and modes.
struct TargetPeriod {
    QDate start, end;
    std::set<int> plansLeftOut{};
    std::vector<Row> weightings{};    // Rows of TargetOtherCriteria. The first one that fits holds.
};

// Works out what one agency has achieved by the criteria of targets. It reads the agency's policies once, and their premiums and
// commission once for each pair of dates.
class TargetFigures {
public:
    explicit TargetFigures(int agency);
    // Counts come as amounts. An unknown criterion has achieved 0.
    Money GetAchievement(const QString& code, const TargetPeriod& period);

    std::set<QString> unrated;    // The numbers of plans whose commission is not counted, for lack of rates.

private:
    // An amount that a policy brings towards a criterion, by the plan and mode that it had then.
    struct Share {
        Money amount;
        int plan;
        QString mode;
    };
    using Shares = std::map<QString, std::vector<Share>>;    // By criterion.

    int CountLives(const TargetPeriod& period, const std::function<bool(Row)>& counts) const;
    std::set<int> LapsedHolders(const TargetPeriod& period) const;
    const Shares& SharesOf(const TargetPeriod& period);
    void AddPremium(Shares& shares, Row policy, QDate due, Money premium, const ledger::Terms& terms);
    void AddReceived(Shares& shares, const TargetPeriod& period) const;
    static Money PercentageOf(const TargetPeriod& period, const QString& code, const Share& share);

    const int agency;
    Query query;
    std::vector<Row> policies;
    QHash<int, std::vector<Row>> byKey, insured;    // By policy: its row, and its rows of PolicyProposalHolder.
    const FirstPremiums premiums;
    std::map<std::pair<QDate, QDate>, Shares> known;
};

}
