#pragma once
#include <QString>

// The same text is typed differently from file to file. Soundex finds the candidates, and their similarity decides.
namespace importing {

// "R163". Unlike the published code, the first letter's own digit doesn't count and a vowel doesn't separate two equal digits.
QString Soundex(const QString& text);
// The share of characters that the longest common pieces cover, in percent (Ratcliff and Obershelp). Case counts.
int Similarity(const QString& first, const QString& second);
inline constexpr int similarEnough = 65;
// How many letters and digits stand in one text where the other has different ones. What only one of them has, such as a city, doesn't count.
int Replaced(const QString& first, const QString& second);

// Without blanks and signs, but with the digits and the vowel signs of Indian scripts.
QString OnlyLetters(QString text);
// "1ST FLOOR" gives "1St Floor".
QString CapitaliseWords(QString text);

}
