/*
 * Shows the version history and, once it is closed, stores the program's version, against which
 * IsDue compares the next time.
 */
#include "shell/TfrmLicenseAgreement.h"
#include "platform/data/Database.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Resource.h"
#include "platform/system/Settings.h"
#include <QTextBrowser>

namespace {
constexpr auto seen = "LastVersionUsed";
}

TfrmLicenseAgreement::TfrmLicenseAgreement(QWidget* parent) : Dialog("Version History", parent)
{
    setObjectName("frmLicenseAgreement");
    auto* text = new QTextBrowser;
    text->setObjectName("rftMainFeature");
    text->setFrameShape(QFrame::NoFrame);
    text->document()->setDefaultStyleSheet("li { margin-bottom: 6px }");
    text->setHtml(QString::fromUtf8(Resource("version-history.html")));
    content->addWidget(text);
    AddButton("&OK", Accepted, true);
    resize(640, 480);
    // The signal comes after OK and after Escape alike, so either counts as having seen it.
    connect(this, &QDialog::finished, this, [] { WriteRegValue(seen, Database::Version); });
}

// With nothing stored, 0 is compared, so the history is due for a version above 0.
bool TfrmLicenseAgreement::IsDue() { return Money::FromText(ReadRegValue(seen, "0").toString()) < Money::FromText(Database::Version); }
