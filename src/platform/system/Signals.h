#pragma once
#include <QObject>
#include <functional>

// A message between windows and services that don't know each other. Senders and receivers use the names below; what belongs to one
// part of the program only has its name there.
struct Signal {
    static constexpr auto
        // clang-format off
        DisplayHint = "DisplayHint",            // text: for the status bar
        ShowProgress = "ShowProgress",          // Only Progress sends it. number: percent, 100 when done; text: what is being done
        Login = "Login", AfterLogin = "AfterLogin",
        ShowRegister = "ShowRegister",          // text: which one
        ShowReport = "ShowReport",              // text: which one; number: the record to report on
        SystemMenuClick = "SystemMenuClick",    // text: the menu entry; number: the record to open
        Home = "Home", Back = "Back", Print = "Print", Search = "Search",
        ExportTo = "ExportTo",
        OpenExe = "OpenExe",                    // text: the program
        UseLicPortalIndy = "UseLicPortalIndy",  // The import wizard offers the newer portal dialog.
        ImmediateSMS = "ImmediateSMS",
        DisplayFavoriteScreen = "DisplayFavoriteScreen";
    // clang-format on

    QString name, text{};
    int number = 0;
    QObject* object = nullptr;    // most often the sending window
};

// Listens and sends for its owner until it is destroyed. Names are the same in any case.
class TSignalClient : public QObject {
public:
    using Handler = std::function<void(const Signal&)>;

    explicit TSignalClient(QObject* owner = nullptr) : QObject(owner) {}
    ~TSignalClient() override;

    void Subscribe(const QString& name, const Handler& handler);
    // Returns when all other clients have handled it, the newest subscriber first.
    void Send(const QString& name, const QString& text = {}, int number = 0, QObject* object = nullptr);
};
