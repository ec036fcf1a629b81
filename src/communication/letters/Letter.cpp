/*
 * Describes the dialog in which letter templates are kept: its fields, its register and the check
 * before saving. MergeFields gives the editor's menu its captions and the columns behind them, and
 * ConfirmTypedFields catches names that were typed in braces instead of being taken from that
 * menu.
 */
#include "communication/letters/Letter.h"
#include "core/Codes.h"
#include "core/People.h"
#include "platform/system/Ask.h"

using namespace entity;

namespace letters {

std::vector<print::MergeItem> MergeFields()
{
    // The caption is on the left and the column that fills it on the right. They can differ, as
    // with "FUP", which is filled from DueDate, so a caption can't be used to look up the data.
    // The three empty entries part the list into groups.
    return {{"Policy No", "PolicyNo"},
            {"Commencement Date", "DOC"},
            {"Plan No", "PlanNo"},
            {"Plan Name", "PlanName"},
            {"Term", "Term"},
            {"Premium Paying Term", "PremiumPayiTerm"},
            {"Mode", "Mode"},
            {"Sum Assured", "SumAssured"},
            {"Accident Amount", "AccidentAmount"},
            {"Premium", "Premium"},
            {"FUP", "DueDate"},
            {},
            {"Holder Name", "HolderName"},
            {"Holder Print Name", "PrintName"},
            {"Proposer Name", "ProposerName"},
            {"Joint Holder Name", "JointHolderName"},
            {"Nominee", "Nominee"},
            {"Age of Nominee", "AgeOfNominee"},
            {"Relation With Nominee", "RelationWithNominee"},
            {"Policy Status", "PolicyStatus"},
            {"Annuity Option", "AnnuityOptionName"},
            {"Annuity Mode", "AnnuityMode"},
            {"Annuity", "Annuity"},
            {"Completion Date", "CompletionDate"},
            {"Employee Code", "EmployeeCode"},
            {"Paysheet Code", "PaysheetCode"},
            {"Aadhar Card No", "AadharNo"},
            {"Pan Card No", "IncomeTaxNo"},
            {},
            {"Agency Code", "AgencyCode"},
            {"DO Code", "DOCode"},
            {"Branch No", "BranchNo"},
            {"Address/Address1", "Add1"},
            {"Address/Address2", "Add2"},
            {"Address/Address3", "Add3"},
            {"Address/City", "City"},
            {"Address/District", "District"},
            {"Address/State", "State"},
            {"Address/Pin", "Zip"},
            {"Address/Cellular", "Cellular"},
            {"Address/Email", "Email"},
            {},
            {"Current Date", "CurrentDate"}};
}

// Typed in braces, a name looks like a merge item, but all clients would read it as it stands.
static void ConfirmTypedFields(Row letter)
{
    // A new letter is always checked, a stored one only if its body has changed. Otherwise a user
    // who has agreed to the braces would be asked again whenever he edits another field.
    if (!letter.IsNew() && !letter.Changed("LetterBody")) return;
    // At least one character has to stand between the braces, on the same line and without further
    // braces: "{Name}" matches, "{}" does not.
    static const QRegularExpression field("\\{[^{}\\n]+\\}");
    // The search runs on the plain text, as formatting inside the braces could split the name in
    // the stored body. Only the first match is taken, so with "{Name}" and "{City}" the question
    // mentions just "{Name}".
    const QString typed = field.match(print::LoadRichText(letter.Value("LetterBody").toByteArray())->toPlainText()).captured();
    const QString question = "%1 was typed and would be printed as it stands. Fields are inserted from the menu. Do you want to save?";
    // Without a match the captured text is empty and the save goes on unasked. A No stops the
    // save, and the letter stays open to be corrected.
    if (!typed.isEmpty() && !ask->Yes(question.arg(typed))) throw Abort{};
}

// The dialog adds the button that edits the body, and the preview for the client chosen.
Entity Letter()
{
    // Every value but "A" counts as a policy letter, an empty one too.
    const auto isPolicyLetter = [](Row letter) { return letter.Text("ApplicableTo") != "A"; };
    // Holder and Person are declared as extra fields because they only choose the client for the
    // preview. Their conditions are opposites, so one of the two applies at a time: a policy
    // letter offers members who hold a policy, any other letter offers every member, since "1 = 1"
    // filters nobody out.
    return {.name = "Letter",
            .caption = "Letters",
            .tables = {{.name = "Letter", .extra = {{"Holder", Type::Int}, {"Person", Type::Int}}}},
            .check = ConfirmTypedFields,
            .pages = {{"Main",
                       {{"Name :", "LetterName", OwnName},
                        {"Type :", "LetterType", codes::letterTypes},
                        {"Applicable To :", "ApplicableTo", Wide, codes::letterReaders},
                        {"Letter Head :", "LetterHeadType", codes::letterHeads},
                        {"Preview For :", "Holder", Start{0}, If{isPolicyLetter, true},
                         Pick{.entity = "Member", .sql = PeopleWho("m.MemberInternalNo in (select HolderInternalNo from PolicyProposal)")}},
                        {"Preview For :", "Person", Start{0}, If{std::not_fn(isPolicyLetter), true},
                         Pick{.entity = "Member", .sql = PeopleWho("1 = 1")}}}}},
            .list = {.caption = "Letter Creation Register",
                     .sql = "select LetterInternalNo, LetterType, LetterName from Letter order by LetterName",
                     .columns = {{"Letter Type", "LetterType", codes::letterTypes}, {"Letter Name", "LetterName"}},
                     .question = "Do you Really want to delete this record"}};
}

}
