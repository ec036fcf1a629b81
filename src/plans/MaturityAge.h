#pragma once

namespace plans {
struct TPolicyDetail;

// Sets MaturityAge: the age at entry, by the plan's rule, and the term. Without a plan or a birth date nobody can tell it, and it stays.
void FindMaturityAge(TPolicyDetail& policy);

}
