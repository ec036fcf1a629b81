/*
 * Looks up the words for each message number of a plan, adds the caller's objections and puts them
 * all to the user together; a refusal throws Abort.
 */
#include "clients/policies/UnderwritingWarning.h"
#include "platform/data/Database.h"

void WarnOfUnderwriting(const plans::Messages& messages, const std::vector<Ask::Objection>& more)
{
    std::vector<Ask::Objection> objections;
    for (const int number : messages) {
        // A number without a record still becomes an objection, worded by the number itself, so it
        // doesn't go unnoticed.
        QSqlQuery remark = Db().Run("select ShortRemark, LongRemark from Underwritting where IndexNo = :number", {{"number", number}});
        const QString unknown = "The plan objects with message " + QString::number(number);
        const Ask::Objection objection =
            remark.next() ? Ask::Objection{remark.value(0).toString(), remark.value(1).toString()} : Ask::Objection{unknown, unknown};
        // Several numbers share their words.
        if (!std::ranges::count(objections, objection.full, &Ask::Objection::full)) objections.push_back(objection);
    }
    // These come after the loop and so aren't compared with the plan's own words for repeats.
    objections.insert(objections.end(), more.begin(), more.end());
    if (!objections.empty() && !ask->PassesOver(objections)) throw Abort{};
}
