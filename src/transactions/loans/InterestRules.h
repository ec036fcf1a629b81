#pragma once
#include "platform/entity/Entity.h"

// What follows from the fields of a loan deposit, and what it must pass. Its set LoanInterestDue shows the dues that it may pay.
namespace interest {

std::vector<entity::Rule> Rules();
void ValidatePayment(Row payment);
void Recheck(Row payment);
// The deposit repays a part of the loan, so that a balance loan runs on.
bool IsPartRepayment(Row payment);

}
