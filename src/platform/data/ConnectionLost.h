#pragma once
#include "platform/system/Errors.h"

// The server can't be reached, or the user waits for it no longer. Who passes over refusals lets this one through: the next question would only
// make the user wait again, and what it was about would be missing without a word.
struct ConnectionLost : DatabaseError {
    ConnectionLost() : DatabaseError("The connection to the database was lost. Please try again.") {}
};
