/*
 * Holds the wording of the blank forms that go with a keyman proposal, and lays out one of them as
 * a page. KeymanAnnexures gives the list, from which the caller takes both the options to tick and
 * the pages to print. PageOf treats the forms alike: it stretches the blanks in the text, numbers
 * the questions, and ends with place, date and two signatures. A new form therefore needs only a
 * new entry in the list.
 */
#include "presentations/reckoners/KeymanAnnexures.h"
#include "presentations/common/Theme.h"

namespace presentations {

// The list is built at the first call and lives until the program ends, so references to its
// entries stay valid. Its order is that of the ticks on the screen and of the pages on paper.
const std::vector<Annexure>& KeymanAnnexures()
{
    // The entries are filled by position: option, caption, title, subject, text, questions,
    // signatures. A form without text or questions needs `{}` in that place, or the next list
    // would land in the wrong member. The option is the key by which the tick is looked up, so it
    // must be unique and differ from the other options of the presentation.
    static const std::vector<Annexure> all{
        {"DraftResolution",
         "Draft Of Resolution",
         "ANNEXURE 'A'",
         "Draft of the resolution of the Board of Directors",
         "Copy of the resolution passed at the meeting of the Board of Directors of __ Ltd., held on __ at __.\n\n"
         "RESOLVED that the Company take keyman insurance on the life of Shri / Smt. __, who is its __, for a sum assured of Rs. __ under plan __ "
         "of the Life Insurance Corporation of India, to cover the loss that the Company would suffer by his / her death.\n\n"
         "RESOLVED FURTHER that the premiums be paid by the Company, and that all benefits of the policy belong to the Company.\n\n"
         "RESOLVED FURTHER that Shri / Smt. __, whose signature stands below, be authorised to sign the proposal and all other papers for the "
         "Company, and to do all that is needed to give effect to this resolution.\n\nCertified to be a true copy.",
         {},
         {"Signature of the person authorised", "Chairman / Company Secretary, with the Company's seal"}},
        {"CopyofParticular",
         "Copy of Particulars to be filled by keyman",
         "ANNEXURE 'B'",
         "Particulars of the keyman",
         {},
         {"Name of the keyman", "Date of birth and age", "Name of the company", "Designation", "Date of joining", "Qualifications",
          "Earlier employment and experience", "Nature of the present duties", "Shares held by the keyman (number and %)",
          "Shares held by the spouse and minor children (number and %)", "Yearly salary and allowances", "Commission and other benefits",
          "Expected date of retirement"},
         {"Signature of the keyman", "For the Company, with its seal"}},
        {"KeymanQuestionare",
         "Copy of Keyman Questionare",
         "Annuexure - C.",
         "Keyman Questionnaire (REVISED: 1999)",
         {},
         {"Name of the company", "Nature of its business", "Name and designation of the keyman", "Why is he / she regarded as a keyman?",
          "Is there a service agreement, and until when?", "Is a successor being trained? How long will that take?",
          "How was the sum assured arrived at?", "Turnover in each of the last three years", "Gross profit in each of the last three years",
          "Net profit in each of the last three years", "Number of employees", "Other key persons, and the insurance on their lives",
          "Keyman policies in force or proposed on this life", "Has the Board authorised this insurance? Date of the resolution"},
         {"Signature of the keyman", "For the Company, with its seal"}},
        {"AnnexureD",
         "Annexure - D",
         "ANNEXURE 'D'",
         "To be filled in by the keyman: income and insurance",
         {},
         {"Name of the keyman", "Permanent account number (PAN)", "Income from employment in each of the last three years",
          "Income from business or profession in these years", "Income from other sources in these years", "Income tax paid in these years",
          "Own policies in force: numbers and sums assured", "Yearly premium on these policies", "Policies that others hold on this life",
          "Proposals that are pending, or were declined or postponed"},
         {"Signature of witness", "Signature of the keyman"}},
        {"SpecialAnnexure",
         "Special Annexure",
         "Special Annexure",
         "Particulars of the company",
         {},
         {"Name of the company", "Date and place of incorporation", "Public or private limited", "Registered office", "Other offices and works",
          "Products and services", "Authorised and paid-up capital", "Names of the directors, and their shares", "Bankers",
          "The last three financial years", "Sales in these years", "Gross profit in these years", "Depreciation in these years",
          "Net profit before and after tax in these years", "Reserves at the end of these years"},
         {"Chartered Accountant", "For the Company, with its seal"}}};
    return all;
}

// Expects at least two signatures, since it takes the first two without testing for them. Text and
// questions may be empty.
print::Block PageOf(const Annexure& annexure)
{
    const auto blank = [](int length) { return QString(length, '_'); };
    // The text is copied first because `replace` works in place and the entry is shared. Each "__"
    // becomes a line of 22 underscores, so a text can't contain two underscores for another
    // purpose.
    print::Blocks blocks{{.text = annexure.subject, .role = print::Role::Strong, .space = 2},
                         {.text = QString(annexure.text).replace("__", blank(22)), .space = 4}};
    // Numbers from 1 and puts a line of 62 underscores beside the question: the fifth one of
    // Annexure B reads "5.  Date of joining". Without questions, as in the resolution, nothing is
    // added.
    for (int number = 1; const QString& question : annexure.questions)
        blocks.push_back({.blocks = {Beside({.text = QString::number(number++) + ".  " + question}, {.text = blank(62)})}, .space = 6});
    blocks.push_back({.text = "Place : " + blank(24) + "        Date : " + blank(18), .space = 10});
    // The first signature stands on the left and the second on the right. The line break puts each
    // caption under its line.
    blocks.push_back({.blocks = {Beside({.text = blank(44) + '\n' + annexure.signatures[0]},
                                        {.text = blank(44) + '\n' + annexure.signatures[1], .align = Qt::AlignRight})},
                      .space = 16});
    print::Block page = Section(annexure.title, blocks);
    // Each form begins on a page of its own, so it can be filled in and handed over separately.
    page.start = print::Begin::NewPage;
    return page;
}

}
