#pragma once
#include "reports/common/Criteria.h"
#include "reports/common/Frame.h"
#include "reports/common/PolicyRows.h"
#include "reports/common/Query.h"

// The columns and groups that reports on policies share. They read rows with PolicyColumns, and lines derived from such rows.
namespace reports {

inline constexpr auto rupees = "#,0", paise = "#,0.00", rupeesOrBlank = "#,0;-#,0;", paiseOrBlank = "#,0.00;-#,0.00;";

namespace column {
extern const Column<Row> holder, policyNo, commencement, plan, planNo, terms, mode, sumAssured, premium, agency, branchAgency, branch, status;
extern const Column<Row> yearlyPremium;                                // It shows the instalment; its totals are those of a year.
extern const Column<Row> fup, dueDate;                                 // These need the columns FUP and DueDate.
extern const Column<Row> area, mobile;                                 // These need PolicyAddresses.
extern const Column<Row> termRider, criticalIllness, accidentCover;    // These need RiderSums.

// A column of amounts with its totals.
Column<Row> Amount(const QString& caption, const char* name, const QString& format = paise);
// The same column, struck out and in no total on the rows that have this field.
Column<Row> StruckOut(Column<Row> amount, const char* by);
// A column that is filled in by hand: room for so many blanks.
Column<Row> Blank(const QString& caption, int blanks = 8);
// The holder's name, once; below it the address where he gets letters, if the settings ask for addresses.
Column<Row> AddressedHolder(Row settings);
// The same in a list by areas, where an address that several holders share stands below the first of them.
Column<Row> HolderInArea(Row settings);
}

// Groups show addresses and begin new pages as the fields `address` and `newPage` of the settings say, where there are such.
namespace group {
Begin StartOf(Row settings);
// The family under its name and address, and its holders within it.
Group<Row> Family(Row settings, const QString& total = " Family Total");
Group<Row> HolderInFamily();
// Only tells two holders of one name apart: each is named, and so is what else stands once beside his name.
Group<Row> Namesakes();
// A holder under his name and address; without a headline, AddressedHolder names him.
Group<Row> Holder(Row settings, bool headline = true);
Group<Row> Area(Row settings, bool headline = true);
Group<Row> Plan(Row settings);
Group<Row> Agency(Begin start = Begin::Flow);
Group<Row> Policy();
// The year of a date column, and the month.
Group<Row> Year(const char* date, Foot foot, Begin start = Begin::Flow);
Group<Row> Month(const char* date, const QString& total);
Group<Row> Day(const char* date);
}

// A short list under its heading, kept on one page.
Block Listed(const QString& heading, const std::vector<Row>& rows, const std::vector<Column<Row>>& columns);

// What Add::OncePerKey counts once.
inline const auto policyKey = Of("PolicyPropInternalNo");

}
