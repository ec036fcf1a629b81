#pragma once
#include "platform/forms/dialogs/Dialog.h"

// The Version History: what this version brings. Everybody sees it once, after the first login with it.
class TfrmLicenseAgreement : public Dialog {
    Q_OBJECT
public:
    explicit TfrmLicenseAgreement(QWidget* parent = nullptr);
    static bool IsDue();
};
