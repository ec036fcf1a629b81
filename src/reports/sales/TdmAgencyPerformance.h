#pragma once
#include "platform/data/RecordSet.h"
#include <map>

namespace reports {

// How agencies stand against the targets of one group, such as the insurer's clubs.
class TdmAgencyPerformance {
public:
    // Works it out for one agency, or with 0 for all that are in use. "Others" is never among them.
    TdmAgencyPerformance(int group, int agency);

    struct Target {
        int key;
        QString title;
    };
    // One criterion of one period for one agency. Targets that have the same dates, serial number and criterion share the line; the first
    // of them decides which plans count. Lines of one serial number are alternatives.
    struct Line {
        int agency;
        QDate start, end;
        int sno;
        QString code;
        QString agencyName{}, duration{};    // Only the first line of an agency and period has them.
        Money complete{};                    // In whole rupees.
        std::map<int, Money> wanted{};       // By the key of the target.

        Money Wanted(int target) const { return wanted.contains(target) ? wanted.at(target) : Money(); }
        Money Pending(int target) const { return std::max(Wanted(target) - complete, Money()); }
    };
    std::vector<Target> targets;    // Those in use, in the order in which they are shown.
    std::vector<Line> lines;
    QString PendingHint;     // What one agency still needs for the easiest target that it has not met.
    QString MissingRates;    // Names the plans whose commission the lines lack.

    // Adds the columns and rows to an empty set: AgencyName, Duration, Sno, CriteriaFullName and Complete, and for each target Target,
    // Pending and Status with its key after the name.
    void FillTargetAchievement(RecordSet& set) const;

    static Codes GetTargetGroupNames();    // With their keys, by name.
    static QString GetCriteriaCaption(const QString& code);

private:
    void Measure(int group, int agency);
    std::vector<Target> OrderTargetsByEase(const std::vector<Line>& current) const;
    QString BuildPendingHint() const;
};

}
