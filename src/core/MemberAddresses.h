#pragma once
#include <QString>

// How lists find a member's addresses and numbers. JoinAddresses("m") belongs behind the joins of a query that knows the table Member as m. It adds
// his client record c, his family f, and four addresses: Home, which is the family's, Office, Permanent, and Letter, the one that he chose for his
// letters, or his family's where nobody has entered that. Of a prospective client it adds the record Prospect, whose only address is Letter. Older
// books have people who are neither; their letters go to their family.
QString JoinAddresses(const QString& member = "m");

// What such a query can select. A client's own number and e-mail stand in his office address; where they lack, those of his home serve, and at
// last those of his permanent address.
QString MobileOfMember();
QString EmailOfMember();
// Phone1 and Phone2 of the address that he chose, also where his letters go home since it is no more than a number.
QString ChosenPhones(const QString& prefix = {});
QString GetMemberMobileNo(int member);    // The same number of one member.
