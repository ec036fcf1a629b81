#pragma once
#include "import/WorkBook.h"
#include "import/ui/Panel.h"
#include "platform/forms/look/Controls.h"

namespace importing {

// The fields of the family, member or policy that is selected in the tree. What the user enters goes into the book at once. A record that
// the database has already is not changed here, but for a member's family.
class Details : public TabPages {
public:
    // `moved` is called when the tree must be built anew, and told whether the user goes on there.
    using Moved = std::function<void(bool goesOnThere)>;
    Details(Screens& screens, WorkBook& book, const Moved& moved);
    void Show(WorkBook::Level level, int row);
    void TakeOver() { panels[currentIndex()]->TakeOver(); }

private:
    void ShowFamily(Row fields) const;
    void ShowMember(Row fields) const;
    void ShowPolicy(Row fields) const;
    void ChangeFamily(Row fields);
    void ChangeMember(Row fields, const QString& field);
    void ChangePolicy(Row fields, const QString& field);
    void Move(Row fields, const QString& field);

    WorkBook& book;
    Moved moved;
    Panel* panels[3];
    int row = none;
};

}
