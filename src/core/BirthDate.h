#pragma once
#include <QDate>

class QVariant;

// The birth date by which a plan values a life. Of some people only the age is known, and they are taken to have it since today.
QDate GetBirthDateFor(QDate known, const QVariant& age);
