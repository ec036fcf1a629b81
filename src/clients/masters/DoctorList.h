#pragma once
#include <QStringList>

// What has become of the lines of a list of doctors.
struct ImportedDoctors {
    int count = 0;
    QStringList refused{};    // Each names its line and says why.

    QString ToText() const;    // For the user.
};

// Adds the doctors of a text file, each by itself: a line that is refused leaves nothing behind, and the others go on.
//
// The file has tabs between the values. Its first line names the columns, in any order: Name, and any of Sex, SpecialistOf,
// Qualification, Limit, Mobile, Pager, EMail, DOA, DOR, OfficeTiming and ResidenceTiming. An address has Add1 to Add3, City, District, State,
// Zip, Phone1, Phone2 and Fax, with an O before them for the clinic and an R for the residence.
ImportedDoctors ImportDoctors(const QString& file);
