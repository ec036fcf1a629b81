#pragma once
#include <QString>

// Nominees and appointees are kept by name. Whom such a name means in a document on this life: somebody of his own family before a namesake
// elsewhere, and a client before others. Without a key there is nobody of that name.
struct MemberFound {
    int key = 0;
    bool isCertain = false;    // He is the only one of that name in the family.
};
MemberFound MemberNamed(const QString& name, int life);
// One name was typed over the other and means somebody else. False if it was only spelt anew, such as "Asha Moree", or lacked a word.
bool IsAnotherPerson(const QString& before, const QString& now);

// For a query that finds many at once: the order of the members m who bear the name, in a document on the life l.
inline const QString isOfFamily = "case when m.FamilyInternalNo = l.FamilyInternalNo then 1 else 0 end",
                     namesakesInOrder =
                         isOfFamily +
                         " desc, case when m.MemberInternalNo in (select MemberInternalNo from Client) then 0 else 1 end, m.MemberInternalNo";
