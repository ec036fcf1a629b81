/*
 * Holds the fixed lists that pair a shown text with its stored code, and two helpers: one finds
 * the text for a code, the other builds a list of the same shape from a query. A code has meaning
 * only within its own list, since one letter can stand for different things in two of them. The
 * lists are filled during program start-up, so the initialiser of a global in another source file
 * can't count on them.
 */
#include "core/Codes.h"

namespace codes {
// Goes through the list in order and returns the first match. The empty result also serves as a
// test: GetAgeProofText takes it as the sign to try its second list.
QString Text(const Codes& list, const QVariant& code)
{
    for (const auto& [text, value] : list)
        if (value == code) return text;
    return {};
}

// The query must give the text in column 0 and the code in column 1. Only the text is trimmed; the
// code is passed on as the query delivers it. No rows give an empty list.
Codes Of(QSqlQuery rows)
{
    Codes list;
    while (rows.next()) list.push_back({rows.value(0).toString().trimmed(), rows.value(1)});
    return list;
}

// The extern declarations in Codes.h give these constants external linkage; without that include
// each would be private to this file and its users elsewhere would fail to link.
const Codes modes{{"Yly", "Y"}, {"Hly", "H"}, {"Qly", "Q"}, {"Mly", "M"}, {"SSS", "S"}, {"Mly (ECS)", "E"}, {"Single", "P"}};
// The same codes as modes, in another order and with longer texts except for S and E.
const Codes longModes{{"Yearly", "Y"}, {"Half Yearly", "H"},    {"Quarterly", "Q"}, {"Monthly", "M"},
                      {"SSS", "S"},    {"Single Premium", "P"}, {"Mly (ECS)", "E"}};
// Only four of the modes: Text gives nothing here for S, E or P.
const Codes annuityModes{{"Monthly", "M"}, {"Quarterly", "Q"}, {"Half Yearly", "H"}, {"Yearly", "Y"}};
// Differs from modes in one text alone, that of E.
const Codes targetModes{{"Yly", "Y"}, {"Hly", "H"}, {"Qly", "Q"}, {"Mly", "M"}, {"SSS", "S"}, {"ECS (Mly)", "E"}, {"Single", "P"}};
// R and E share a text, so the code can't be told from what is shown. In registerStatuses E has a
// text of its own, so the two lists show a record with E differently.
const Codes statuses{{"Inforce", "I"},      {"Lapsed", "L"},  {"Reduced Paidup", "R"}, {"Reduced Paidup", "E"},
                     {"Fully paidup", "F"}, {"Matured", "M"}, {"Claim", "C"},          {"Surrendered", "S"}};
const Codes registerStatuses{{"Inforce", "I"},    {"Extended Claim", "E"}, {"Lapsed", "L"}, {"Reduced Paidup", "R"},
                             {"Fully Paid", "F"}, {"Surrendered", "S"},    {"Claim", "C"},  {"Matured", "M"}};
// S is Self here but Spouse in insuredLives, and P is a parent here but the principal holder
// there.
const Codes relations{{"Brother", "B"}, {"Children", "C"}, {"Dependend Parent", "P"}, {"Joint", "J"},
                      {"Other", "O"},   {"Self", "S"},     {"Sister", "I"},           {"Spouse", "W"}};
const Codes insuredLives{{"Principal Holder", "P"}, {"Spouse", "S"}, {"Child", "C"}, {"Parent/In-laws", "L"}};
const Codes loyaltyBases{{"S.A.(One Time)", "S"}, {"S.A.(Yly)", "Y"}, {"% of Premium", "P"}, {"M.S.A. (One Time)", "M"}, {"M.S.A. (Yly)", "N"}};
// The codes are numbers, not letters: 2 is the option with 5% a year for 5 years, 25% in all.
const Codes survivalBenefitOptions{{"Option 1 - No Survival Benefit", 1},
                                   {"Option 2 - 5% of SA every year for 5 years", 2},
                                   {"Option 3 - 10% of SA every year for 5 years", 3},
                                   {"Option 4 - 15% of SA every year for 5 years", 4}};
const Codes cancerCoverOptions{{"Option 1 - Level Sum Insured", 1}, {"Option II - Increasing Sum Insured", 2}};
// M belongs to the money back plans; medical insurance goes by D.
const Codes planCategories{{"Annuity Plans", "A"},    {"Children Policies", "C"},      {"Medical Insurance", "D"},
                           {"Endowment Plans", "E"},  {"Policy For Handicapped", "H"}, {"Investment Plan", "I"},
                           {"Money Back Plans", "M"}, {"Term Insurance", "T"},         {"Whole Life Policies", "W"}};
const Codes planMixBases{{"Need Based", "N"}, {"Premium Based", "P"}};
const Codes planMixHolders{{"To person whose need is being met  then to Family Head", "P"},
                           {"Family Head Only", "H"},
                           {"Only To Person Whose Need is being Met", "O"},
                           {"Lowest Age Person In Family", "L"}};
const Codes sexes{{"Male", "M"}, {"Female", "F"}};
// C, O and W occur in relations too, but H is known only here.
const Codes familyRelations{{"Head", "H"}, {"Wife", "W"}, {"Child", "C"}, {"Others", "O"}};
const Codes occupations{
    {"Government", "EMG"}, {"Others", "OTH"}, {"Professional", "PRO"}, {"Reputed Private Company", "EMP"}, {"Self Employed", "SEL"}};
// The same codes as occupations, with a shorter text for SEL; GetOccupationText reads this list.
const Codes printedOccupations{
    {"Government", "EMG"}, {"Others", "OTH"}, {"Professional", "PRO"}, {"Self", "SEL"}, {"Reputed Private Company", "EMP"}};
// GetAgeProofText turns to this list second, so it gives a text from here only for a code that
// olderAgeProofs lacks, such as PANCA.
const Codes ageProofs{{"Aadhaar Card", "AADHR"},
                      {"Certificate By Panchayat", "PANCH"},
                      {"Certificate of Baptism", "BAPBC"},
                      {"Defence Id Card", "DEFID"},
                      {"Domicile Certificate", "DOMBC"},
                      {"Driving Licence", "DRVLI"},
                      {"E S I Card", "ESICA"},
                      {"Elder's Decl.(FNo.3261)", "ELDER"},
                      {"Election Identity Card", "ELECT"},
                      {"Horoscope", "HOROS"},
                      {"Marriage Cert.( R C Church)", "MCRCC"},
                      {"Marriage Cert.(Muslim)", "MSMUS"},
                      {"Municipal Birth Certificate", "MUNBC"},
                      {"PAN Card", "PANCA"},
                      {"Passport", "PASSP"},
                      {"Previous Policy", "PRVPO"},
                      {"School College Certificate", "SCHBC"},
                      {"Self Decl.(FNo.5220)", "F5220"},
                      {"Self Decl.(FNo.5296)", "F5296"},
                      {"Service Reg. (Non Standard)", "SRNST"},
                      {"Service Reg. (Standard)", "SREGS"}};
// Some proofs have another code than in ageProofs, such as PASS for PASSP or SRS for SREGS.
// OfferAgeProofs matches the two lists by text, so rewording a proof in one list alone makes it
// add a second choice instead of putting the old code into the present one.
const Codes olderAgeProofs{{"Municipal Birth Certificate", "MUNBC"},
                           {"School College Certificate", "SCHBC"},
                           {"Service Reg. (Standard)", "SRS"},
                           {"Service Reg. (Non Standard)", "SRNS"},
                           {"Certificate of Baptism", "BAPBC"},
                           {"Defence Id Card", "DEFID"},
                           {"Marriage Cert.( R C Church)", "MCRCC"},
                           {"Passport", "PASS"},
                           {"Domicile Certificate", "DOMBC"},
                           {"Horoscope", "HOROS"},
                           {"S I Card ESI", "E"},
                           {"Marriage Cert.(Muslim)", "MCM"},
                           {"Elders Decl.(FNo.3261)", "ELDER"},
                           {"Self Decl.(FNo.5220)", "5220"},
                           {"Self Decl.(FNo.5296)", "5296"},
                           {"Certificate By Panchayat", "PANCH"}};
const Codes letterAddresses{{"Residential Address", "R"}, {"Office Address", "O"}, {"Permanent Address", "P"}};
const Codes bankAccounts{{"Saving", "S"}, {"Current", "C"}, {"Cash Credit", "R"}, {"NRI", "N"}};
// The codes here are numbers, those of olderTaxSlabs texts, so moving a field from one list to the
// other changes the kind of value it stores.
const Codes taxSlabs{{"0 %", 0}, {"5.15 %", 5.15}, {"10.3 %", 10.3}, {"20.6 %", 20.6}, {"30.9 %", 30.9}, {"33.99 %", 33.99}};
const Codes olderTaxSlabs{{"0", "0"}, {"10.2", "10.2"}, {"20.4", "20.4"}, {"30.6", "30.6"}, {"33.66", "33.66"}};
const Codes needs{{"Annual", "A"}, {"Lump sum", "L"}};
const Codes assets{{"Cash", "CAS"},
                   {"Company Fixed Deposit", "CFD"},
                   {"Fixed Deposits", "FID"},
                   {"GOI Relief Bonds", "GRB"},
                   {"Mutual Funds (Debt)", "MFD"},
                   {"Mutual Funds (Equity)", "MFE"},
                   {"Mutual Funds (Liquid)", "MFL"},
                   {"National Saving Certificate", "NSC"},
                   {"Other Debentures & Bonds", "ODB"},
                   {"Others (Cash)", "OTC"},
                   {"Others(Debt)", "OTD"},
                   {"Others(Equity)", "OTE"},
                   {"Public Provident Fund", "PPF"},
                   {"Savings In Bank", "SAV"},
                   {"Shares & Equities", "SHA"}};
const Codes clubs{{"Branch Manager", "B"}, {"Chairman", "C"}, {"Distinguished Agents", "A"}, {"Divisional Manager", "D"}, {"Zonal Manager", "Z"}};
const Codes companyTypes{{"GIC", "G"}, {"Others", "O"}, {"Post", "P"}};
// In the commission codes the last letter tells earned from received: FYE and FYR, FBE and FBR,
// RCE and RCR.
const Codes targetCriteria{{"First Premium", "FPI"},
                           {"First Year Commission Earned", "FYE"},
                           {"First Year Commission Received", "FYR"},
                           {"First Year Commission with Bonus Earned", "FBE"},
                           {"First Year Commssion With Bonus Received", "FBR"},
                           {"First Year Premium", "FYP"},
                           {"Life In Force", "LIF"},
                           {"No of Lives", "LIV"},
                           {"No of Policies", "POL"},
                           {"Renewal Commission Earned", "RCE"},
                           {"Renewal Commission Received", "RCR"},
                           {"Sum Assured", "SAS"},
                           {"Total Premium", "TPR"}};
const Codes claimTypes{{"Maturity", "MA"},     {"Survival Benefit", "SB"}, {"Permanent Disability", "PD"},
                       {"Normal Death", "DT"}, {"Accident Death", "AD"},   {"Surrender", "SU"},
                       {"Not In Use", "NI"}};
// Stored as numbers, whereas loanPayments has letters for the same words: Both is 3 here and B
// there.
const Codes depositPayments{{"Cash", 1}, {"Cheque", 2}, {"Both", 3}, {"Portal", 4}};
const Codes loanPayments{{"Both", "B"}, {"Cash", "C"}, {"Cheque", "Q"}};
const Codes earlierApplications{{"Policy", "P"}, {"Proposal", "O"}};
// D is Dropped; Declined goes by L and Deferred by F.
const Codes applicationOutcomes{{"Withdrawn", "W"},
                                {"Dropped", "D"},
                                {"Declined", "L"},
                                {"Deferred", "F"},
                                {"Accepted With Extra", "E"},
                                {"Accepted With Lien", "I"},
                                {"Accepted On Other Terms", "T"}};
const Codes commissionRecoveries{{"Cancelled Proposal", "CAN"},
                                 {"Introduction Under Med Scheme Wrongly", "WRN"},
                                 {"Age Admission", "AGE"},
                                 {"Policy Alteration", "ALT"},
                                 {"Against Licence Fee Advance", "LAD"},
                                 {"Groups INS Debit", "GRP"},
                                 {"Cheque Dishonoured", "DIS"},
                                 {"Credit of Policy Withdrawn", "CPW"},
                                 {"Miscellaneous", "MSC"},
                                 {"Wrong Adjustment Reversed ", "ADR"}};
// In calendar order. MAR is March here and Marathi in languages.
const Codes billMonths{{"January", "JAN"}, {"February", "FEB"}, {"March", "MAR"},     {"April", "APR"},   {"May", "MAY"},      {"June", "JUN"},
                       {"July", "JUL"},    {"August", "AUG"},   {"September", "SEP"}, {"October", "OCT"}, {"November", "NOV"}, {"December", "DEC"}};
const Codes languages{{"English", "ENG"}, {"Marathi", "MAR"}, {"Gujrati", "GUJ"}, {"Hindi", "HIN"}};
const Codes letterTypes{{"Birthday", "B"}, {"Greetings", "G"}, {"Anniversary", "A"}, {"Others", "N"}};
const Codes letterReaders{{"Only Client (With Policy Details)", "C"}, {"All Client + Prospective Clients", "A"}};
const Codes letterHeads{{"Client Letterhead", "C"}, {"My Letterhead", "M"}, {"No Letterhead", "N"}};
// M counts minutes and D days here, while in smsRepeats they mean monthly and daily. F is no
// distance but a moment of its own.
const Codes alarms{{"Minutes before", "M"}, {"Hours before", "H"}, {"Days before", "D"}, {"Fixed moment", "F"}};
const Codes smsSchedules{{"Premium Due", "P"}, {"Claim", "C"}, {"Wishing List", "W"}, {"Loan", "L"}};
const Codes smsRepeats{{"Daily", "D"}, {"Weekly", "W"}, {"Monthly", "M"}};
const Codes smsEnds{{"Never", "N"}, {"On", "O"}};
}
