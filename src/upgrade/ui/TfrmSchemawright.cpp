/*
 * Puts one upgrade run behind a button. RunSchemawright logs in and opens the dialog on that
 * database; the button's handler calls Run, which builds an Upgrade and starts it. What the run
 * tells comes back on two paths: log lines through run.log.show into lblMsg2 and memStatus, and
 * progress as a ShowProgress signal through bus into bar and lblMsg1. The database is held by
 * reference throughout, so it has to outlive the window.
 */
#include "upgrade/ui/TfrmSchemawright.h"
#include "core/LookUps.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include "session/TfrmPassword.h"
#include "session/Users.h"
#include "upgrade/TariffFiles.h"
#include "upgrade/Upgrade.h"
#include "upgrade/steps/Steps.h"
#include "upgrade/steps/Toolkit.h"
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

namespace upgrade {
namespace {
QLabel* Line(const QString& name, const QString& text = {})
{
    // Plain text, since labels hold paths and names: a "<" in one is shown as it stands and not
    // read as markup.
    auto* line = new QLabel(text);
    line->setObjectName(name);
    line->setTextFormat(Qt::PlainText);
    line->setWordWrap(true);
    line->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return line;
}

// Two pictures take turns, which shows that the tool is alive.
QLabel* Picture()
{
    auto* picture = new QLabel;
    look::SetGround(picture, look::bar);
    picture->setAlignment(Qt::AlignCenter);
    picture->setFixedHeight(112);
    // The flag is flipped before it is used, so "mark" comes first and "update" ten seconds later.
    auto turn = [picture, second = true]() mutable {
        second = !second;
        picture->setPixmap(Icon(second ? "update" : "mark", look::marigold).pixmap(QSize(64, 64), picture->devicePixelRatio()));
    };
    turn();
    // The timer is a child of the label and dies with it, so the captured pointer isn't used after
    // the label is gone.
    auto* timer = new QTimer(picture);
    QObject::connect(timer, &QTimer::timeout, turn);
    timer->start(10'000);
    return picture;
}
}

TfrmSchemawright::TfrmSchemawright(Database& db, Money target, const QString& toolFolder)
    : Dialog("Upgrade From Version " + ThreeDecimals(GetDatabaseVersion()) + " To " + ThreeDecimals(target)), lblMsg1(Line("lblMsg1")),
      lblMsg2(Line("lblMsg2")), bar(new QProgressBar), memStatus(new QPlainTextEdit)
{
    memStatus->setObjectName("memStatus");
    memStatus->setReadOnly(true);
    memStatus->setFrameShape(QFrame::NoFrame);
    auto* tabs = new TabPages;
    // MakeMainPage puts lblMsg1, lblMsg2 and bar into its layout, so the initializer list has to
    // have created them by now.
    tabs->addTab(MakeMainPage(target), Tr("Main"));
    tabs->addTab(memStatus, Tr("Details"));
    content->setContentsMargins(0, 0, 0, 0);
    content->addWidget(tabs);
    // The handler runs long after the constructor has returned, so target and toolFolder are
    // copied.
    QPushButton* start = AddAction("&Start Upgrade", [this, &db, target, toolFolder] { Run(db, target, toolFolder); });
    start->setObjectName("btnProcess");
    start->setFocus();
    AddButton("&Close", Rejected)->setObjectName("btnClose");
    setFixedSize(640, 500);

    // A number below 100 shows the bar, so 40 brings it up and 100 hides it again. The text is set
    // either way and stays readable after the end.
    bus.Subscribe(Signal::ShowProgress, [this](const Signal& signal) {
        bar->setVisible(signal.number < 100);
        bar->setValue(signal.number);
        lblMsg1->setText(signal.text);
    });
}

QWidget* TfrmSchemawright::MakeMainPage(Money target)
{
    // A database that is current already still keeps its start button, as a run can load rates.
    // The versions are compared as numbers, not as text.
    const bool isCurrent = GetDatabaseVersion() == target, loadsTariff = target == Money::FromText(Database::Version);
    auto* page = new QWidget;
    auto* lines = new QVBoxLayout(page);
    lines->setContentsMargins(24, 16, 24, 16);
    lines->setSpacing(10);
    lines->addWidget(Picture());
    QLabel* title = Line("lblTitle", isCurrent ? Tr("The database has version %1 already").arg(ThreeDecimals(target)) : windowTitle());
    title->setFont(look::Font(18, true));
    lines->addWidget(title);
    if (const QString user = GetLetterHeadName(); !user.isEmpty()) lines->addWidget(Line("lblUser", Tr("User :") + ' ' + user));
    if (loadsTariff)
        lines->addWidget(Line("lblTariff", Tr(isCurrent ? "Start Upgrade loads the insurer's rates from the files in this folder:"
                                                        : "Start Upgrade also loads the insurer's rates from the files in this folder:") +
                                               '\n' + TariffFolder()));
    lines->addStretch();
    bar->setTextVisible(false);
    bar->hide();
    lblMsg2->setForegroundRole(QPalette::PlaceholderText);
    // The height is fixed at two lines, so a log line that wraps doesn't push the bar about.
    lblMsg2->setFixedHeight(2 * look::LineHeight());
    for (QWidget* status : std::initializer_list<QWidget*>{lblMsg1, bar, lblMsg2}) lines->addWidget(status);
    return page;
}

void TfrmSchemawright::Run(Database& db, Money target, const QString& toolFolder)
{
    // Checked before the Upgrade exists, so a refused user has started nothing.
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can upgrade the database"};
    Upgrade run{db, target, toolFolder};
    run.log.show = [this](const QString& line) {
        lblMsg2->setText(Tr(line));
        memStatus->appendPlainText(Tr(line));
    };
    // A failure that is thrown here skips the message of success below.
    run.StartUpgrade();
    ask->Say("Successfully upgraded to version - " + target.ToText());
}

int RunSchemawright(const QString& target)
{
    // The result of exec() is dropped: exit code 0 tells that login and window went well, not that
    // an upgrade was run.
    const bool opened = Try([&] {
        const DatabasePlace login = StoredLogin("Upgrade/");
        const auto db = LoginToAnyVersion(nullptr, login.user, login.password);
        TfrmSchemawright(*db, Money::FromText(target), QCoreApplication::applicationDirPath()).exec();
    });
    return opened ? 0 : 1;
}

}
