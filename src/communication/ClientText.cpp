#include "communication/ClientText.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "platform/data/NamedValues.h"
#include "platform/data/Show.h"
#include "platform/system/CleanText.h"
#include "platform/system/InScreenLanguage.h"

namespace {
// What a code in a field of this name stands for; empty where it is none. Kinds are named in the language of the program.
QString InWords(const QString& field, const QVariant& value)
{
    const QString code = value.toString();
    const auto is = [&](const char* name) { return field.compare(name, Qt::CaseInsensitive) == 0; };
    if (is("PolicyStatus")) return Tr(GetPolicyStatusText(code));
    if (is("AnnuityMode")) return Tr(codes::Text(codes::annuityModes, code));
    if (is("ChequeNo")) return Tr(codes::Text(codes::depositPayments, value));    // Deposits keep there how they were paid.
    if (is("LetterType")) return Tr(codes::Text(codes::letterTypes, code));
    static const QStringList words{"ClaimType", "PaymentType", "Description", "NextDue", "RelationWithNominee", "AnnuityOptionName"};
    if (words.contains(field, Qt::CaseInsensitive)) return Tr(code);
    if (!is("Mode") && !is("ShortMode") && !is("ShownMode")) return {};
    if (code == "P") return Tr("Single");                         // "Rs.300000 One" says nothing to a client.
    const bool byEcs = code.size() == 2 && code.endsWith('E');    // as the register of policies has it: "HE"
    const QString mode = GetModeName(byEcs ? code.left(1) : code, byEcs);
    if (!mode.isEmpty()) return mode;
    // Some lists have the words already, that of the presentations in a spelling of its own. Some mean by it how a deposit was paid.
    return Tr(code == "Quaterly" ? "Quarterly" : code == "Halfly" ? "Half Yearly" : code);
}
}

QString ClientText(const QString& field, const QVariant& value)
{
    if (value.typeId() == QMetaType::Bool) return Tr(value.toBool() ? "Yes" : "No");
    if (const QString words = InWords(field, value); !words.isEmpty()) return words;
    const QString text = field.compare("PlanName", Qt::CaseInsensitive) == 0 ? Tr(value.toString()) : PlainText(value);
    static const QStringList names{"Nominee", "Appointee", "TaxBenefitTo"};    // They are chosen among the members.
    if (field.endsWith("Name", Qt::CaseInsensitive) || names.contains(field, Qt::CaseInsensitive)) return WithoutNumber(text);
    const bool isAmount = value.typeId() == qMetaTypeId<Money>() || value.typeId() == QMetaType::Double;
    return isAmount && text.contains('.') ? FormatAmount("0.00", value.typeId() == QMetaType::Double ? Money(value.toDouble()) : value.value<Money>())
                                          : text;
}

QString LanguageFor(const QString& text)
{
    static const QRegularExpression field("\\{[^{}]*\\}");
    const QString words = QString(text).remove(field);
    const auto letters = [&](char16_t first, char16_t last) {
        return std::ranges::count_if(words, [=](QChar c) { return (c.isLetter() || c.isMark()) && c >= first && c <= last; });
    };
    const auto latin = letters('A', 'z'), devanagari = letters(0x900, 0x97F), gujarati = letters(0xA80, 0xAFF);
    if (latin >= devanagari + gujarati) return "ENG";    // An English letter may begin with a blessing in another script.
    if (gujarati > devanagari) return "GUJ";
    // Each has words that the other lacks, and hardly a sentence is without them.
    static const QString word = "(?<![\\p{L}\\p{M}])(%1)(?![\\p{L}\\p{M}])";
    static const QRegularExpression hindi(word.arg("है|हैं|के|में|को|से|और|आपका|आपकी|आपके|आपको|शुभकामनाएँ|शुभकामनाएं|बधाई")),
        marathi(word.arg("आहे|आहेत|आणि|आपला|आपली|आपले|आपल्या|शुभेच्छा"));
    if (words.contains(hindi)) return "HIN";
    if (words.contains(marathi)) return "MAR";
    // Hindi ends a sentence with a stroke. Two stand around a blessing in both.
    static const QRegularExpression stroke("(?<!।)।(?!।)");
    const InScreenLanguage program;
    return words.contains(stroke) || LanguageCode() == "HIN" ? "HIN" : "MAR";
}
