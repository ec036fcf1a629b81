#pragma once
#include "import/analysis/PolicyRecord.h"

namespace importing {

// Cleans the texts of the insurer's files by the rules of the table CheckImportData.
class Keywords {
public:
    // The types: S a salutation, which stands for a sex; U an unwanted character; L what separates two names; P what marks the proposer;
    // C a city, and R a word that follows one; D a district, and I a word that goes with one; T a state.
    struct Rule {
        char type;
        QString keyword, value{};
    };
    explicit Keywords(std::vector<Rule> rules);
    static Keywords Load();

    struct Salutation {
        QString written{}, sex{};    // The sex is empty where nothing tells it.
    };
    // Strips a name of unwanted characters and of its salutation. DR. (MRS.) MEENA JOSHI is a doctor and a woman.
    Salutation CleanName(QString& name) const;
    QString SexOf(const QString& salutation) const;    // Empty if it tells none.
    QString TrimUnwantedCharacters(QString text) const;
    QString RemoveUnwantedCharacters(QString text) const;
    // Moves city, district and state out of the lines.
    void ExtractCityDistrictState(Address& address) const;
    // The name field of a minor's or a joint-life policy may hold two names, and the second may stand in the first line of the address. Each
    // keeps its salutation.
    void SplitHolderAndProposer(TPolicyRecord& record) const;

private:
    const std::vector<Rule>& Of(char type) const;
    const Rule* FirstIn(const QString& text, char type) const;
    bool IsDistrict(const QString& line, qsizetype at, qsizetype size) const;
    bool IsInStreet(const QString& rest) const;
    const Rule* SideIn(const QString& rest) const;
    enum Place { AtTheEnd, Anywhere };
    QString ExtractAddressKeyword(QString& line, char type, Place place, bool hasPin = false) const;
    bool SplitCouple(TPolicyRecord& record) const;
    bool TakeMarkerFromHolder(QString& holder, QString& proposer, const TPolicyRecord& record) const;
    bool TakeMarker(QString& name) const;
    void TurnAtSeparator(QString& holder, QString& proposer) const;

    std::map<char, std::vector<Rule>> byType;    // The longest keyword comes first.
};

}
