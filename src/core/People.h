#pragma once
#include <QDate>
#include <QString>

class QVariant;

// Whom a box offers that chooses a person. The birth date tells namesakes apart.
inline const QString peopleInUse = "select MemberInternalNo, Name, BirthDate from Member where InUse = 1 order by Name";

// The birth date by which a plan values a life. Of some people only the age is known, and they are taken to have it since today.
QDate GetBirthDateFor(QDate known, const QVariant& age);
