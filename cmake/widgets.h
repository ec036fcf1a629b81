#pragma once
#include "plain.h"
#include <QBoxLayout>
#include <QDialog>
#include <QKeyEvent>
#include <QPainter>
#include <QWidget>
