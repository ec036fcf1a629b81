/*
 * Registers the entities of the client side and sets how a related record is opened.
 */
#include "clients/screens.h"
#include "clients/Masters.h"
#include "clients/Related.h"
#include "clients/others/OtherPolicy.h"
#include "clients/policies/Policy.h"

void AddClientScreens(Screens& screens)
{
    for (const auto entity :
         {Agency, Branch, Caption, Company, CompanyPACode, Doctor, Family, Member, OtherPolicy, Policy, ProspectiveClient, Target, TargetGroup})
        screens.Add(entity());
    // The lambda holds screens by reference, so that object must outlive it and stay in place.
    screens.openRelated = [&screens](const QString& entity, Row shown) { screens.Open(entity, RelatedRecord(screens, entity, shown)); };
}
