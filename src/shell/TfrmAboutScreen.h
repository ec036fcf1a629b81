/*
 * Declares the dialog, which takes the user's name from its caller and paints its own decoration.
 */
#pragma once
#include "platform/forms/dialogs/Dialog.h"

class TfrmAboutScreen : public Dialog {
    Q_OBJECT
public:
    explicit TfrmAboutScreen(const QString& user, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};
