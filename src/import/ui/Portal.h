#pragma once
#include <QString>

// The program fetches nothing from the insurer's portal. These small windows say so, and open the portal in the user's browser.
namespace importing {

// Gives the export file that the user has saved from there; empty if he cancels.
QString DownloadFromPortal(const QString& title);
// Copies a policy's number for him to paste there.
void LookUpAtPortal(const QString& title);

}
