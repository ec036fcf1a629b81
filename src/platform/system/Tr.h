#pragma once
#include <QLocale>
#include <QString>

// The texts of the program in English, Marathi, Gujarati and Hindi: resources/translations/texts.tsv.
//
// Tr takes a caption or a message in English, or the key of a text that has one:
//   IDS_n                 modes and notes on plans
//   Mail.IDS_n            words that mean something else in an e-mail: "To"
//   Illustration.IDS_n    the illustration engine
// The table holds captions bare: mnemonic, colon, dots, blanks and a last number are kept ("Sa&ve" finds "Save", "Child 2" "Child"). What has no
// translation comes back as it is.
//
// A row with %1 and %2 answers for every message built that way. What stands in these places is kept as it is, since it may be a name that
// the user gave. The last column of the table lists the places that hold words of the program, such as a caption: these are translated too.
QString Tr(const QString& text);

// "ENG", "MAR", "GUJ" or "HIN", as the columns named Language hold it.
QString LanguageCode();
// Names months and days in the language. Its numbers may have other digits than the program's.
QLocale LanguageLocale();
// For all windows made from now on; Qt's own texts follow. An unknown code changes nothing.
void SetLanguage(const QString& code);

// Speaks another language while it lives and leaves the screens as they are: for a letter or a presentation printed in it.
class InLanguage {
public:
    explicit InLanguage(const QString& code);
    ~InLanguage();
    InLanguage(const InLanguage&) = delete;
    InLanguage& operator=(const InLanguage&) = delete;

private:
    int before;
};

// How dates are shown, the same in all languages.
inline constexpr auto DisplayDateFormat = "dd/MM/yyyy";
