/*
 * Builds a page whose heading repeats its window title, so both are translated once, and whose
 * alignment keeps that heading at the top.
 */
#include "shell/HomePage.h"
#include "platform/forms/Look.h"
#include "platform/system/Tr.h"
#include <QLabel>

HomePage::HomePage(Database&, Screens&, QWidget* parent) : TfrmBase(parent)
{
    setWindowTitle(Tr("Home Page"));
    auto* title = new QLabel(windowTitle());
    title->setFont(look::Font(18, true));
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(look::margin, 14, look::margin, 10);
    all->addWidget(title, 0, Qt::AlignTop);
}
