#pragma once
#include "platform/entity/Field.h"
#include "presentations/family/PolicyDetail.h"

namespace family {

// One selection of the window "Family at a glance". Its policies are read and valued once, when the first page asks for them.
class TDmFamilyGlance {
public:
    explicit TDmFamilyGlance(const Selection& selection) : selection(selection) {}
    const std::vector<StoredPolicy>& Policies();
    const std::vector<PolicyDetail>& Details();

    const Selection selection;

private:
    std::optional<std::vector<StoredPolicy>> policies;
    std::optional<std::vector<PolicyDetail>> details;
};

// A page of that window. Its columns HolderName and PolicyNo are left out where the selection has only one holder or policy.
struct GlancePage {
    QString caption;
    std::function<QString()> heading;    // %1 stands for the selection.
    Fields columns;
    // Fills a set that MakeSet has made.
    std::function<void(RecordSet&, TDmFamilyGlance&)> fill;
    bool computed = false;                            // It has no query, but shows the values of the policies.
    std::vector<std::pair<QString, Type>> extra{};    // The types of such a page's columns.

    std::unique_ptr<RecordSet> MakeSet(Database& db) const;
};
enum PageNo { SummaryPage, DetailsPage, PremiumPage, ProposalPage, ClaimPage, ConversionPage, LoanPage, CommunicationPage, AttachmentPage };
const std::vector<GlancePage>& GlancePages();

}
