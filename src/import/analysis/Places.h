#pragma once
#include "import/analysis/Keywords.h"
#include <deque>

namespace importing {

// Lines that are longer than their columns are broken anew, if there is room.
Address Tidy(Address address);

// What is compared of an address.
struct Place {
    Place(const Address& address, const Keywords& keywords);

    Address address;
    QString lines;    // in capitals, without the relative whom they name
    QString key;      // The same without signs. Empty where no line is known.
    QString pin, town;
    bool hasHouseNumber;
    bool isOneHouse;    // Else it may be that of a whole village, or of all who work for an employer.
    // Its numbers and single letters, which tell flats, wings and buildings apart.
    struct Sign {
        QString text{}, cutOff{};    // cutOff: the line that ends with it, whose last word may be longer
    };
    std::vector<Sign> signs{};
};
bool AreInOneTown(const Place& a, const Place& b);
bool MayBeOneHouse(const Place& a, const Place& b);

// All addresses of the book and of a source. Thousands may live at one of them, so each is compared only once.
class Places {
public:
    explicit Places(const Keywords& keywords) : keywords(keywords) {}
    int Add(const Address& address);    // Its number, which is the same each time.
    const Place& operator[](int place) const { return places[place]; }
    struct Neighbour {
        int place, likeness;    // in percent
    };
    // Those that may be this place in other words, and itself. None where no line is known.
    const std::vector<Neighbour>& Near(int place) const { return near[place]; }

private:
    const Keywords& keywords;
    std::deque<Place> places;
    std::vector<std::vector<Neighbour>> near;
    QHash<QString, int> numbers;    // by their texts
    QHash<QString, std::vector<int>> byKeys;
};

}
