/*
 * Stores two families with heads of the same name and checks that the texts offered for them
 * differ. The tests gather texts from the look-ups and trees of the screens, from the recipients
 * of an SMS and from the form behind a button of the family list, and hand them to Expect. It
 * notes in asked where the name came up, and the tests check the size of asked at the end, so a
 * run that never met the name fails.
 */
#include "communication/sms/SmsScreens.h"
#include "platform/entity/EntityModule.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/editors/NameLists.h"
#include "programs/MainScreens.h"
#include "support/TestDatabase.h"

using namespace entity;

// Two families have one name and live in one town; so do their heads, of whom no birth date is known. Every box, tree and list that offers them
// must show which is which.
class NamesakeFamilies : public DatabaseTest {
protected:
    NamesakeFamilies()
    {
        AddMainScreens(screens);
        // One key serves in five tables: family 1 lives at address 1, and its head, member 1,
        // holds policy 1. The roads and the numbers are what can tell the two apart.
        for (const auto& [key, road] : {std::pair{1, "12 Fergusson Road"}, {2, "7 Karve Road"}}) {
            Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", road}, {"City", "Pune"}});
            Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name}, {"AddressInternalNo", key}, {"InUse", true}});
            Put(*db, "Member",
                {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"Sex", "M"}, {"FamilyInternalNo", key}, {"InUse", true}});
            Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", key}, {"PermanentAddressInternalNo", key}});
            Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", key}, {"PolicyNo", QString::number(key)}, {"HolderInternalNo", key}});
        }
    }

    // What the user sees of the two.
    void Expect(const QStringList& shown, const QString& where)
    {
        // Texts without the shared name do not matter, and a place that shows none is not counted
        // in asked.
        QStringList both = shown.filter(name);
        if (both.isEmpty()) return;
        asked << where;
        // removeDuplicates returns how many it took out: the bare name twice gives 1 and fails,
        // the name with two different roads gives 0.
        EXPECT_EQ(both.removeDuplicates(), 0) << qPrintable(where + ": " + shown.join('|'));
    }
    void Ask(const Fields& fields, const QString& screen)
    {
        for (const Field& field : fields) {
            Ask(field.fields, screen);
            const QString where = screen + ' ' + field.caption + ' ' + field.column;
            // A query with a parameter is passed over, as there is no value here to bind. A colon
            // straight after a word does not count as one.
            if (field.tree && !field.tree->levels[0].contains(" :") && !field.tree->levels[0].contains("(:")) {
                QStringList texts;
                for (QSqlQuery row = db->Run(field.tree->levels[0]); row.next();) texts << row.value(1).toString();
                Expect(texts, where);
            }
            if (!field.pick) continue;
            const Entity* offered = screens.Find(field.pick->entity);
            const Field* own = offered ? NameLists::OwnName(*offered) : nullptr;
            // The look-up's own SQL goes first, then the one built from the name field of the
            // offered entity. With neither, the SQL stays empty and the field is passed over.
            const QString sql = !field.pick->sql.isEmpty() ? field.pick->sql : own ? NameLists::SqlOfNames(*offered, *own) : QString();
            if (sql.isEmpty() || sql.contains(':')) continue;
            const NameLists::List& list = NameLists::Of(*db).Get(sql);
            QStringList texts;
            for (int i = 0; i < list.texts.size(); ++i) texts << list.texts[i] + ' ' + list.beside.value(i);
            Expect(texts, where);
        }
    }

    const QString name = "Zarina Irani";
    ScreenWindows screens;
    QStringList asked;
};
BOTH_ENGINES(NamesakeFamilies);

TEST_P(NamesakeFamilies, AreToldApartInEveryBoxAndTree)
{
    for (const Entity* entity : screens.Entities())
        for (const Page& page : entity->pages) Ask(page.fields, entity->name);
    EXPECT_GT(asked.filter("Family").size(), 5) << qPrintable(asked.join('\n'));
    EXPECT_GT(asked.size(), 40) << qPrintable(asked.join('\n'));
}

TEST_P(NamesakeFamilies, AreToldApartAmongTheRecipientsOfAnSms)
{
    for (const int list : {1, 2, 4}) {
        EntityModule form(*db, sms::Compose());
        form.FormRefresh();
        form.Set().Current()["list"] = list;
        QStringList recipients;
        for (const Row& line : form.Set("Recipients").Rows()) recipients << line.Text("Name") + ' ' + line.Text("Family");
        Expect(recipients, "list " + QString::number(list));
    }
    // Expect adds at most one entry per call, so 3 means that the name came up in each of the
    // three lists.
    EXPECT_EQ(asked.size(), 3);
}

TEST_P(NamesakeFamilies, AreToldApartWhereOneGoesIntoTheOther)
{
    const Entity* family = screens.Find("Family");
    struct Filler : ScreenWindows {
        // Keeps a copy of the entity, because the form is made from it after press has returned.
        void Fill(const Entity& entity, bool, const Screens::Begin&) override { opened = entity; }
        std::optional<Entity> opened;
    } filler;
    // Counts on the first button calling Fill; opened is dereferenced right after.
    family->list.buttons[0].press({}, filler);
    EntityModule transfer(*db, *filler.opened);
    transfer.FormRefresh();
    const Row form = transfer.Set().Current();
    // 3 is the key of neither family put in above, so neither is the one that is left.
    form["from"] = 3;
    QStringList texts;
    for (const auto& [text, key] : *transfer.Offered(form, "to")) texts << text;
    Expect(texts, "transfer");
    EXPECT_EQ(asked.size(), 1);
}
