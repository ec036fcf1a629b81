#pragma once
#include "platform/system/Errors.h"

// The server can't be reached, or the user waits for it no longer. Who passes over refusals lets this one through: the next question would only
// make the user wait again, and what it was about would be missing without a word.
struct ConnectionLost : DatabaseError {
    ConnectionLost() : DatabaseError("The connection to the database was lost. Please try again.") {}
    using DatabaseError::DatabaseError;
};

// The server is back, but has another book by now. The same key may be another client there, so this program must open it anew.
struct AnotherBook : ConnectionLost {
    AnotherBook() : ConnectionLost("Another desk has restored a backup or upgraded the database. Please close this program and open it again.") {}
};
