#pragma once
#include "platform/entity/Screens.h"
struct Chart;

// The lists of the home page as data: what can be chosen on each, what it reads, how its rows look and what can be done with them.
// HomePage shows them all in the same way.

// What is chosen, by the names it is kept under.
using HomeChosen = QVariantHash;

// Something to choose above a list, kept for the user under a name that lists may share. Up to five offers are joined buttons, more of
// them or those with a caption a drop-down, which only shows when there is a choice; without offers it is a tick box.
struct HomeChoice {
    QString kept, caption{};
    QVariant start = false;
    std::function<Codes(Database&)> offers{};       // Their texts show as they are.
    std::function<bool(const HomeChosen&)> on{};    // else it has no effect now
    bool leavesOut = false;                         // It leaves rows out, of which the title says nothing. So a printed list tells it.
};

// A view whose columns depend on what is chosen, with a line of text below it.
struct HomeTable {
    std::unique_ptr<RecordSet> set;
    Fields columns;
    QString footer;
};

// What can be done with the current row, or in place of `run` with all that are chosen: a flat button below the list and an entry of the
// row's menu. One without a caption is a line between the others.
struct HomeAction {
    QString caption{}, icon{};
    std::function<void(Row, Screens&, const QVariant& offer)> run{};
    // It opens a menu of these texts, and runs with what the chosen one stands for. An empty text is a line between the others.
    std::function<Codes(Row)> offers{};    // For several rows, the first one decides.
    bool onEnter = false;                  // It runs on Enter and on a double click, too.
    std::function<void(const ChosenRows&, Screens&, const QVariant& offer)> runAll{};
};
std::vector<HomeAction> HomeActions(const QString& list);
std::vector<HomeAction> CompanionActions(const QString& list);
bool IsOfOtherInsurer(Row row);    // Its policy lies in OtherPolicy.
// Those that reach the client.
HomeAction DialAction(const std::function<Codes(Row)>& numbers);    // Without a number, the user types one.
HomeAction MailAction(const QString& dateColumn);                   // Mails the reminder of the premiums due on that day.
HomeAction FaxReminderAction(const QString& dateColumn);            // Prints that of all that is unpaid up to that day.
HomeAction FaxLetterAction();
HomeAction SmsAction(const QString& list);
HomeAction ReminderAction();

struct HomeList {
    QString name, caption, icon, hint{};    // the hint is for the status bar
    std::vector<HomeChoice> choices{};      // first the time window or view, kept under the list's name
    std::function<QString(const HomeChosen&)> title{};

    QString sql{};
    std::function<void(RecordSet&, const HomeChosen&)> read{};
    // Columns that `complete` works out for each row as it is read.
    std::vector<std::pair<QString, Type>> extra{};
    std::function<void(Row)> complete{};
    QString restsOn{};    // The columns of other tables from which it works them out.
    std::unique_ptr<RecordSet> MakeSet(Database& db) const;
    std::function<QString(RecordSet&)> note{};                                    // what stands below the rows, if anything
    std::function<std::optional<Chart>(Database&, const HomeChosen&)> chart{};    // a view that is no list
    std::function<std::optional<HomeTable>(Database&, const HomeChosen&)> table{};

    Fields columns{};
    std::vector<std::pair<QString, QString>> hidden{};    // a choice and the column that it hides
    std::function<std::vector<HomeAction>(const QString& list)> actions = HomeActions;
    QString key{};    // finds a row again when the list was read anew
};

// In the order of their tabs.
std::vector<HomeList> HomeLists();
std::vector<HomeList> CompanionHomeLists();    // Those whose rows can be sent an SMS.

HomeList PremiumDueList();
HomeList LoanInterestList();
HomeList WishingList();
HomeList AppointmentList();
HomeList ClaimList();
HomeList AgencyStatusList();

// What they share. A time window or view, kept under the list's name:
HomeChoice HomeWindow(const QString& list, const Codes& windows);
// All of some names or one of them, by its key; `sql` gives both.
HomeChoice HomeNames(const QString& kept, const QString& caption, const QVariant& all, const QString& sql);
// Adds the names and how to reach the holder to `rows` of policies, called `d`, with their member, agency and branch.
QString WithHolders(const QString& rows, const QString& rest, const QString& columns = {});
