#pragma once
#include "platform/forms/TfrmBase.h"
class Database;
class Screens;

// What the agent sees first.
class HomePage : public TfrmBase {
    Q_OBJECT
public:
    HomePage(Database& db, Screens& screens, QWidget* parent = nullptr);
};
