#pragma once
#include <QString>

// Adds the doctors of a text file and tells how many they were. It is all or nothing: a refusal names the line.
//
// The file has tabs between the values. Its first line names the columns, in any order: Name, and any of Sex, SpecialistOf,
// Qualification, Limit, Mobile, Pager, EMail, DOA, DOR, OfficeTiming and ResidenceTiming. An address has Add1 to Add3, City, District, State,
// Zip, Phone1, Phone2 and Fax, with an O before them for the clinic and an R for the residence.
int ImportDoctors(const QString& file);
