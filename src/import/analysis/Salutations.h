#pragma once
#include <QString>

// What stands before names. The list is that of the import's rules: the rows of the type S in resources/data/CheckImportData.tsv.
namespace importing {

// "ANIL RAO" of "DR. (MR.) ANIL RAO". The name is in capitals.
QString WithoutSalutations(QString name);
// A record has room for five letters: "Kum." for "KUMARI". Empty if the list has no such short form.
QString ShortSalutation(const QString& written);

}
