/*
 * Gathers the reports into one list, in the order written here.
 */
#include "reports/Reports.h"

namespace reports {

std::vector<Entity> All() { return {PremiumDue(), PremiumReminder(), PremiumCertificate()}; }

}
