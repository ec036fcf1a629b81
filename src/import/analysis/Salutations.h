#pragma once
#include <QString>

// What stands before names, by the import's rules in the book: the rows of CheckImportData with the type S.
namespace importing {

// "ANIL RAO" of "DR. (MR.) ANIL RAO". The name is in capitals.
QString WithoutSalutations(QString name);
// A record has room for five letters: "Kum." for "KUMARI". Empty if the list has no such short form.
QString ShortSalutation(const QString& written);

}
