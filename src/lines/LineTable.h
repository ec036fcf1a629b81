#pragma once
#include "lines/PlanLine.h"
#include <map>

namespace lines {

// A table that stores plan lines. The usual names of the columns are those of QuotationDetail, with HolderInternalNo, ProposerInternalNo,
// JointHolderInternalNo, and QuotedOn for the document's date. A column that the table lacks reads as empty and is not written.
//
//     const LineTable plannerLines{.name = "PlannerPolicy", .columns = {{"PremiumPayiTerm", "PremiumPayingTerm"}},
//                                  .key = "PlannerPolicyInternalNo", .riders = "PlannerPolicyRider", .quoted = true};
//
// Rules keep a reference to their table, so declare it as a constant of the file.
struct LineTable {
    QString name;
    // The usual name and the table's own, where they differ. "Quotation.HolderInternalNo" stands in another table of the document, and is
    // never written.
    std::map<QString, QString> columns{};
    QString key{};                          // The column that ties riders, lives and top-ups to their line. Empty: the document is one line.
    QString riders{}, lives{}, topUps{};    // The tables of these; empty where the document keeps none.
    bool quoted = false;                    // Its lines are offers, not policies or proposals.
    // For the grid of offered lines. A quotation goes further than other documents: a typed premium or maturity amount finds the sum, sums that
    // the plan doesn't sell are refused at once, and riders are kept at their most.
    bool isQuotation = false;
    // Among its offers stand policies that the holder has already. They have a PlanLine::StoredKey, and count once in what he has in all.
    bool listsPolicies = false;
    std::function<Codes(Row line)> people{};    // Name and key of those who can be a line's holder, proposer or joint holder.

    // These take a row of an entity module, in which the other tables are sets.
    PlanLine Read(Row row) const;
    PlanLine ReadStored(Row row) const;    // As it was before the user changed it, without the riders that he has added.
    // Sets what differs from the row. The rules wake as if it had been typed; wrap it in RecordSet::Quietly to store the line as it is.
    void Write(Row row, const PlanLine& line) const;
    std::vector<Row> RidersOf(Row row) const;               // In the order of PlanLine::Riders.
    Row Add(RecordSet& set, const PlanLine& line) const;    // Appends the line as it is, without waking a rule.
    void Describe(Row row, const PlanLine& line) const;     // Sets OptionDetail to as much of the OptionText as fits.
    void Remove(Row row) const;                             // With its riders, lives and top-ups.
    void RemoveParts(Row row) const;                        // Only those: for Table::checkRemove.

    // The lines of a stored document, in the order of their keys.
    std::vector<PlanLine> Load(int document) const;
    std::vector<PlanLine> Load(Database& db, int document) const;
    // For rows that belong to no module. `other` gives the set of another table by its name.
    PlanLine Read(Row row, const std::function<RecordSet&(const QString&)>& other) const;

    QString Column(const QString& usual) const;          // As a row of the table knows it: for Row::Woke and Row::Offer.
    QStringList When(const QStringList& usual) const;    // As a rule names them; columns that the table lacks are left out.
    bool Has(const QString& usual) const;                // The dictionary knows this column.
    bool NamesLives() const { return !Column("HolderInternalNo").contains('.'); }    // Each line has its own holder.
    bool Woke(Row row, const QStringList& usual) const;                              // Any of them has changed in the running wave.

    using Cell = const QVariant& (Row::*)(Name) const;    // Row::Value or Row::Before
    PlanLine Read(Row row, const std::function<RecordSet&(const QString&)>& other, Cell cell) const;
};

// The stored policies. The date of their header is the commencement.
extern const LineTable policyLine;

// Sets what differs in the rows of the riders, which come in the same order.
void SetRiders(const std::vector<Row>& rows, const std::vector<plans::TRider>& riders);

// All that tables keep of the two lines, with their riders, lives and top-ups, is the same.
bool HaveSameFigures(const PlanLine& one, const PlanLine& other);

bool WokeAny(Row row, const QStringList& fields);

}
