#pragma once

namespace plans {

// Rider.RiderInternalNo. A plan offers the older riders or the new ones. The two of health plans only stand for what they charge.
inline constexpr int termRider = 1, premiumWaiver = 2, criticalIllness = 3, femaleIllness = 4, congenitalDisability = 5, accidentRider = 6,
                     illnessWaiver = 7, hospitalCashRider = 9, surgeryRider = 10, newTermRider = 11, newCriticalIllness = 12;

}
