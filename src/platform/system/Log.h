#pragma once

// Keeps warnings and errors in Trivenska.log in the data folder, for those who help. Which messages are written Qt's own rules say
// (QtProject/qtlogging.ini).
void KeepLog();
