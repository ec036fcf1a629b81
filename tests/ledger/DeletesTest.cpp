/*
 * Tests the deletes on a database in which the tables of the schema are linked to each other by
 * one row apiece. SetUp stores these rows under numbers that Key works out from the schema, so a
 * test can name a row without having kept its number. After a delete, Gone tells which of the rows
 * have vanished and Dangling which columns still point to something that has. Where several cases
 * need the full database, each runs in a transaction that is left by throwing Abort, and the next
 * one starts afresh.
 */
#include "ledger/Deletes.h"
#include "ledger/Book.h"
#include "plans/RiderNo.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"

// One row in every table, each naming the one row of every table that its columns point to: what a delete forgets is left behind.
class Deletes : public LedgerTest {
protected:
    void SetUp() override
    {
        // Counted up before each use, so every column for an address gets one of its own, the
        // first being 1'000'001. The number of addresses that vanish then tells how many such
        // columns a delete has looked after.
        int address = First;
        for (const TableInfo& table : Schema::Get().Tables()) {
            if (none.contains(table.name)) continue;
            // A document shares its number with a row in InsuranceTransaction.
            // TransactionAttachment only hangs on somebody else's transaction, so it must not get
            // one.
            const bool document = table.Keys()[0]->refTable == "InsuranceTransaction" && table.name != "TransactionAttachment";
            Values row;
            for (const ColumnInfo& c : table.columns) {
                if (c.refTable == "Address")
                    Put(*db, "Address", {{"AddressInternalNo", ++address}}), row.emplace_back(c.name, address);
                else if (c.key || c.name.endsWith("InternalNo") || !c.refTable.isEmpty())
                    row.emplace_back(c.name, Key(table, c));
            }
            // Written first, so that the document's row finds its transaction. Key gives both the
            // same number, and another one for every table, so no two documents share a
            // transaction.
            if (document)
                Put(*db, "InsuranceTransaction",
                    {{"TransactionInternalNo", Key(table, *table.Keys()[0])}, {"Date", D("1.1.2020")}, {"Type", table.name == "Loan" ? "PLN" : "-"}});
            Put(*db, table.name, row);
        }
        for (const QString table : {"PolicyProposal", "PolicyPeriod"}) db->Run("update " + table + " set Mode = 'Y', PremiumPayiTerm = 20");
        db->Run("update PolicyProposal set FromPolicy = 0");    // made from its proposal
        db->Run("update Conversion set SumAssured = 1000");     // else the policy would need no periods
        db->Run("update PremiumDue set DueDate = :date", {{"date", D("1.1.2020")}});
    }
    // Follows a reference to the column it points to, and on from there, until a column refers to
    // nothing; that one gets a number from its table's place in the schema. So both ends of a
    // reference come out equal without looking into the database. References that ran in a circle
    // would never come to an end.
    static QVariant Key(const TableInfo& table, const ColumnInfo& column)
    {
        const auto& tables = Schema::Get().Tables();
        // Whatever merely mentions a transaction gets that of the policy, as does the attachment,
        // though there the column is a key. A document's own key passes on to the number below.
        if (column.refTable == "InsuranceTransaction" && (!column.key || table.name == "TransactionAttachment")) return Key("PolicyProposal");
        if (!column.refTable.isEmpty() && column.refTable != "InsuranceTransaction") {
            const TableInfo& other = *Schema::Get().Find(column.refTable);
            return Key(other, *other.Find(column.refColumn));
        }
        // The place is the distance from the first table, so the argument must be the schema's own
        // object and not a copy. The table at place 12 gets 1'000'012, or plain 12 in a smallint,
        // which ends at 32'767 and couldn't hold the larger number.
        const int number = int(&table - tables.data());
        return column.type == Type::Date   ? QVariant(D("1.1.2020"))
               : column.type == Type::Text ? QVariant(QString::number(number))
                                           : QVariant(column.kind == "smallint" || column.kind == "years" ? number : First + number);
    }
    static QVariant Key(const QString& table)
    {
        // For a document the first key is its own number, which is what the deletes are called
        // with. The name has to be one that the schema knows.
        const TableInfo& info = *Schema::Get().Find(table);
        return Key(info, *info.Keys()[0]);
    }
    // Somebody else, who has a part in that document.
    void AddOther(const QString& table, const char* column)
    {
        const TableInfo& info = *Schema::Get().Find(table);
        // Shares the first key with the row from SetUp, so it belongs to the same document, and
        // has 7 as its second. The table therefore needs two keys. Member 1 goes into the given
        // column, and all others stay unset.
        Put(*db, table, {{info.Keys()[0]->name, Key(info, *info.Keys()[0])}, {info.Keys()[1]->name, 7}, {column, 1}});
    }
    // The tables whose row is gone.
    QString Gone()
    {
        QStringList gone;
        for (const TableInfo& table : Schema::Get().Tables()) {
            // The last key belongs to the row itself, while the first may be that of its document.
            // Rows from AddOther, which differ in the second key, aren't taken for the one from
            // SetUp.
            const ColumnInfo* key = table.Keys().back();
            if (none.contains(table.name)) continue;
            if (!db->Int("select count(*) from " + table.name + " where " + key->name + " = :key", {{"key", Key(table, *key)}})) gone << table.name;
        }
        return gone.join(' ');
    }
    // Columns that name a row which isn't there.
    QString Dangling()
    {
        QStringList dangling;
        // Looks at all rows, also those of the tables that Gone passes over. A null refers to
        // nothing and is allowed, which is how a delete may let go of a row that stays. A column
        // is listed once, however many of its rows are wrong.
        for (const TableInfo& table : Schema::Get().Tables())
            for (const ColumnInfo& c : table.columns)
                if (!c.refTable.isEmpty() && db->Int("select count(*) from " + table.name + " where " + c.name + " is not null and " + c.name +
                                                     " not in (select " + c.refColumn + " from " + c.refTable + ")"))
                    dangling << table.name + '.' + c.name;
        return dangling.join(' ');
    }
    const QStringList none{"InsuranceTransaction", "Address", "IdGenerator", "LastTranNo", "Setting"};    // no row of their own
    static constexpr int First = 1'000'000;                                                               // beyond the reference rows
};
BOTH_ENGINES(Deletes);

TEST_P(Deletes, LeaveNothingBehind)
{
    // Everything below is measured against a full database, so the test stops here if a row is
    // missing or a reference leads nowhere.
    ASSERT_EQ(Gone() + Dangling(), "");
    // Counts the addresses from SetUp that are still stored, whether or not anything uses them.
    const auto unused = [&] { return db->Int("select count(*) from Address where AddressInternalNo > :first", {{"first", First}}); };
    const QString documents = "Conversion ConversionHistory DocumentStatus InterestPayment Loan LoanInterestDue Maturity ";
    const QString policy = "PolicyPeriod PolicyProposal PolicyProposalHolder PolicyProposalRider PolicyProposalUnit PremiumDeposit PremiumDue ";
    // The names in gone must stand in the order of the schema's tables, since Gone lists them so
    // and the texts are compared whole. Tables that are missing from a list have to keep their
    // row, and addresses says how many of those must go, by default none. The delete of
    // InsurancePlanNAV goes by date and ignores the key it is passed.
    const struct {
        const char* table;
        std::function<void(Database&, const QVariant&)> run;
        QString gone;
        int addresses = 0;
    } cases[]{
        {"PolicyProposal", ledger::spdPolicyProposal, "CommissionDetail CommissionRecovery " + documents + policy + "TransactionAttachment"},
        {"PremiumDeposit", ledger::spdpremiumdeposit, "PolicyProposalUnit PremiumDeposit"},
        {"Loan", ledger::spdLoan, "Loan LoanInterestDue"},
        {"Maturity", ledger::spdMaturity, "Maturity"},
        {"OtherPolicy", ledger::spdOtherPolicy, "OtherPolicy OtherPolicyPremium OtherPremiumDeposit"},
        {"OtherPremiumDeposit", ledger::spdOtherPremiumDeposit, "OtherPremiumDeposit"},
        {"Proposal", ledger::spdProposal,
         "CommissionDetail CommissionRecovery " + documents + "OtherProposalRevivalDetail " + policy +
             "Proposal ProposalExtra ProposalFamilyHistory ProposalFemale ProposalHolder ProposalMinor ProposalMinorRelationship "
             "ProposalPersonalHistory ProposalRider TransactionAttachment"},
        {"Commission", ledger::spdcommissionreceipt, "Commission CommissionDeduction CommissionDetail CommissionRecovery"},
        {"Quotation", ledger::spdQuotation, "Quotation QuotationDetail QuotationDetailHolder QuotationDetailRider QuotationTopup"},
        {"KeymanQuotation", ledger::spdKeymanQuotation, "KeymanQuotation", 1},
        {"BestCombination", ledger::spdBestCombination,
         "BestCombination BestCombinationMember BestCombinationNeed BestCombinationPlan BestCombinationRider BestCombinationWithdrawal"},
        {"Combination", ledger::spdCombination, "Children ChildrenDetail Combination CombinationDetail CombinationRider Retirement"},
        {"PlanMix", ledger::spdPlanMix, "PlanMix PlanMixDetail PlanMixNeed PlanMixNeedDetail"},
        {"InsurancePlanNAV", [](Database& db, const QVariant&) { ledger::spdInsurancePlanNAV(db, D("1.1.2020")); }, "InsurancePlanNAV"},
        {"EmailSMSQuery", ledger::spdEmailSMSMember, "EmailSMSExcludeFamily EmailSMSExcludeMember EmailSMSQuery"},
        {"ProspectiveClient", ledger::spdProspectiveClient, "ProspectiveClient", 1},
        {"Family", ledger::spdFamily,
         "Appointment Attachment BestCombination BestCombinationMember BestCombinationNeed BestCombinationPlan BestCombinationRider "
         "BestCombinationWithdrawal Children ChildrenDetail Client ClientBankDetail Combination CombinationDetail CombinationRider "
         "EmailSMSExcludeFamily EmailSMSExcludeMember Family FamilyHistory GroupPresentation GroupPresentationDetail GroupPresentationMember "
         "GroupPresentationRider "
         "KeymanQuotation Member MemberAttachment Planner PlannerAsset PlannerIncome PlannerLiability PlannerMember PlannerNeed PlannerPolicy "
         "PlannerPolicyRider ProspectiveClient Quotation QuotationDetail QuotationDetailHolder QuotationDetailRider QuotationTopup Retirement "
         "SMSQueue",
         5},
        {"Agency", ledger::spdAgency, "Agency DailyTaskCompleted DailyTaskCompletedDetail SubAgency TargetDetail", 1},
        {"Branch", ledger::spdBranch, "Branch BranchDetail", 1},
        {"TargetCriteria", ledger::spdTarget, "TargetCriteria TargetCriteriaDetail TargetCriteriaPlan TargetOtherCriteria"},
    };
    for (const auto& c : cases) {
        try {
            db->Transaction([&] {
                // These three are refused while policies, proposals or receipts need them, so
                // those go first. The proposal takes its policy along.
                if (QStringList{"Family", "Agency", "Branch"}.contains(c.table)) {
                    ledger::spdProposal(*db, Key("Proposal"));
                    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
                    // Has to come before the agency's loan, which can't be deleted while a receipt
                    // exists for it.
                    ledger::spdcommissionreceipt(*db, Key("Commission"));
                    ledger::spdAgencyLoan(*db, Key("AgencyAdvance"));
                    if (QString(c.table) == "Branch") ledger::spdAgency(*db, Key("Agency"));
                }
                // A PlanMix is refused as long as a BestCombination was made from it.
                if (QString(c.table) == "PlanMix") ledger::spdBestCombination(*db, Key("BestCombination"));
                // Taken after the preparations, so that what they deleted isn't credited to the
                // delete under test.
                const QStringList before = Gone().split(' ');
                const int addresses = unused();
                c.run(*db, Key(c.table));
                QStringList gone = Gone().split(' ');
                for (const QString& table : before) gone.removeAll(table);
                EXPECT_EQ(gone.join(' '), c.gone);
                EXPECT_EQ(Dangling(), "") << c.table;
                EXPECT_EQ(addresses - unused(), c.addresses) << c.table;
                // Undoes the deletes of this case, including the preparations, so that the next
                // finds every row again.
                throw Abort{};
            });
        } catch (Abort) {
        }
    }
}

TEST_P(Deletes, AreRefusedWhileOthersNeedTheRecord)
{
    const struct {
        const char* table;
        std::function<void(Database&, const QVariant&)> run;
        const char* message;
    } cases[]{
        {"Member", ledger::spdMember, "Policy, Other Policy, Proposal Details exists for this Member. Can't delete"},
        {"Family", ledger::spdFamily, "Policy, Other Policy, Proposal Details exists for this Member. Can't delete"},
        {"Agency", ledger::spdAgency, "Policy, Other Policy, Proposal, Commission Receipt, Agency Loan Details exists for this Agency. Can't delete"},
        {"Branch", ledger::spdBranch, "Agency, Policy, Other Policy, Proposal Details exists for this Branch. Can't delete"},
        {"Company", ledger::spdCompany, "Plan, Agency, Other Policy Details exists for this Company. Can't delete"},
        {"AgencyAdvance", ledger::spdAgencyLoan, "Commission Receipt Details exists for this Agency Loan. Can't delete"},
        {"PlanMix", ledger::spdPlanMix, "Optara Details exists for this Combination Master. Can't delete"},
        {"TargetGroup", ledger::spdTargetGroup, "Target Name  is being used in criteria date range 01/01/2020-01/01/2020"},
    };
    for (const auto& c : cases) {
        // No transaction is needed around these, because a refused delete must leave everything in
        // place. The last line of the test checks that with Gone.
        EXPECT_EQ(Refused([&] { c.run(*db, Key(c.table)); }), c.message);
        EXPECT_EQ(Refused([&] { c.run(*db, 5); }), "done");    // there is none
    }
    // The marks are set one after another and stay, so each new message shows which check comes
    // first. The group was refused for its criteria above; a system target in it now goes before
    // that, and a group that is itself a system one goes before both.
    db->Run("update Target set IsSystem = 1");
    EXPECT_EQ(Refused([&] { ledger::spdTargetGroup(*db, Key("TargetGroup")); }), "This Group contains a system target. Can not delete");
    db->Run("update TargetGroup set IsSystem = 1");
    EXPECT_EQ(Refused([&] { ledger::spdTargetGroup(*db, Key("TargetGroup")); }), "Target Group can not be deleted as it is a system level group");
    db->Run("update TargetCriteria set IsSystem = 1");
    EXPECT_EQ(Refused([&] { ledger::spdTarget(*db, Key("TargetCriteria")); }), "Target Can not be deleted as it is system Target");
    EXPECT_EQ(Gone(), "");
}

// Deletes of documents that several need.
TEST_P(Deletes, KeepWhatOthersUse)
{
    const QVariant member = Key("Member");
    for (const char* table : {"PlannerMember", "GroupPresentationMember"}) AddOther(table, "MemberInternalNo");
    AddOther("GroupPresentationDetail", "HolderInternalNo");
    // The line just added has only its keys and a holder. It needs a plan too, as a presentation
    // without any is deleted.
    db->Run("update GroupPresentationDetail set PlanInternalNo = 14");
    // This message has been sent, and the next has a MessageID. Both must outlive the member and
    // only lose the reference to him, whereas the family's delete above takes a message that has
    // neither.
    db->Run("update SMSQueue set SentOn = :now", {{"now", Now()}});
    Put(*db, "SMSQueue", {{"SMSID", 1}, {"MemberInternalNo", member}, {"MessageID", "1"}});    // The gateway has given it back.
    // Turns the quotation into one of member 1, so it must not go with the member who is deleted.
    db->Run("update Quotation set HolderInternalNo = 1, ProposerInternalNo = 1");
    db->Run("update QuotationDetailHolder set HolderInternalNo = 1");
    // A member can't be deleted while a policy, another policy or a proposal exists for him, so
    // these two calls come before spdMember here and in the tests below.
    ledger::spdProposal(*db, Key("Proposal"));
    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
    ledger::spdMember(*db, member);
    // SetUp stores one of each, so 3 means that all the documents are still there.
    EXPECT_EQ(db->Int("select count(*) from Planner") + db->Int("select count(*) from GroupPresentation") + db->Int("select count(*) from Quotation"),
              3);
    // The planner itself stays for the other member, but the plan in it was for the one deleted.
    // Nobody else had a part in the BestCombination, so that goes whole.
    EXPECT_EQ(db->Int("select count(*) from PlannerPolicy") + db->Int("select count(*) from BestCombination"), 0);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where MemberInternalNo is null"), 2);
    EXPECT_EQ(Dangling(), "");
}

// An Optara is a list of plans, each for somebody. A goal is worked out for all of its people together.
TEST_P(Deletes, TakeAGoalWholeAndFromAnOptaraOnlyTheirPlans)
{
    const QVariant member = Key("Member"), combination = Key("BestCombination");
    ledger::spdProposal(*db, Key("Proposal"));
    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
    AddOther("BestCombinationMember", "MemberInternalNo");
    Put(*db, "BestCombinationPlan",
        {{"BestCombinationInternalNo", combination},
         {"BestCombinationPlanInternalNo", 7},
         {"HolderInternalNo", 1},
         {"ProposerInternalNo", 1},
         {"PlanInternalNo", 14},
         {"SumAssured", 5'00'000},
         {"Premium", 23'549}});
    // Totals that don't fit the plan of member 1, so that the test notices if they are left as
    // they were.
    db->Run("update BestCombination set Premium = 94556, SA = 2000000");
    for (const bool isGoal : {false, true})
        for (const bool hasPlans : {true, false}) {
            SCOPED_TRACE(QString("goal %1, plans %2").arg(isGoal).arg(hasPlans).toStdString());
            try {
                db->Transaction([&] {
                    // What makes it a goal is that it has no PlanMix.
                    if (isGoal) db->Run("update BestCombination set PlanMixInternalNo = null");
                    // The member then has a part in the document but no plan in it. A goal must go
                    // all the same, and an Optara must stay.
                    if (!hasPlans) db->Run("delete from BestCombinationPlan where HolderInternalNo = :member", {{"member", member}});
                    ledger::spdMember(*db, member);
                    EXPECT_EQ(db->Int("select count(*) from BestCombination"), isGoal ? 0 : 1);
                    EXPECT_EQ(db->Int("select count(*) from BestCombinationPlan"), isGoal ? 0 : 1);
                    // Only the plan of member 1 is left, so the totals have to be worked out anew:
                    // the premium falls from 94'556 to 23'549 and the sum from 20'00'000 to
                    // 5'00'000.
                    if (!isGoal && hasPlans) {
                        EXPECT_EQ(db->Amount("select Premium from BestCombination"), 23'549);
                        EXPECT_EQ(db->Amount("select SA from BestCombination"), 5'00'000);
                    }
                    throw Abort{};
                });
            } catch (Abort) {
            }
        }
}

TEST_P(Deletes, TakeAnOlderCombinationWithItsChild)
{
    ledger::spdProposal(*db, Key("Proposal"));
    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
    // The combination now belongs to member 1, so it has to go for another tie to the deleted
    // member than this column.
    db->Run("update Combination set MemberInternalNo = 1");
    ledger::spdMember(*db, Key("Member"));
    EXPECT_EQ(db->Int("select count(*) from Combination"), 0);
    EXPECT_EQ(Dangling(), "");
}

// As when the proposer leaves the document in its dialog.
TEST_P(Deletes, LeaveOthersThePlansThatWereProposedForThem)
{
    const QVariant proposer = Key("Member");
    constexpr int adult = 1, child = 2;
    // Nine years old when the plans below begin on 1.6.2024, so he can't take over as proposer, as
    // the adult does.
    Put(*db, "Member", {{"MemberInternalNo", child}, {"Name", "Anil"}, {"PrintName", "Anil"}, {"BirthDate", D("1.1.2015")}});
    ledger::spdProposal(*db, Key("Proposal"));
    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
    const struct {
        const char *document, *lines, *riders;
        bool keepsChilds;    // No plan is stored in an Optara without a proposer.
    } cases[]{{"Planner", "PlannerPolicy", "PlannerPolicyRider", true},
              {"GroupPresentation", "GroupPresentationDetail", "GroupPresentationRider", true},
              {"BestCombination", "BestCombinationPlan", "BestCombinationRider", false}};
    for (const auto& c : cases) {
        AddOther(QString(c.document) + "Member", "MemberInternalNo");
        // The three documents name their keys differently, so the names are taken from the schema:
        // the first key for the document, the last for a line or a rider.
        const QString document = Schema::Get().Find(c.document)->Keys()[0]->name, line = Schema::Get().Find(c.lines)->Keys().back()->name,
                      rider = Schema::Get().Find(c.riders)->Keys().back()->name;
        for (const int holder : {adult, child}) {
            Put(*db, c.lines,
                {{document, Key(c.document)},
                 {line, holder},
                 {"HolderInternalNo", holder},
                 {"ProposerInternalNo", proposer},
                 {"CommencementDate", D("1.6.2024")},
                 {"PlanInternalNo", 14},
                 {"Premium", 12'420}});
            for (const int no : {plans::premiumWaiver, plans::accidentRider}) {
                Values values{{document, Key(c.document)}, {line, holder}, {rider, 10 * holder + no}, {"RiderInternalNo", no}, {"Premium", 462}};
                // Not all of the rider tables have a column for the holder.
                if (Schema::Get().Find(c.riders)->Find("HolderInternalNo")) values.emplace_back("HolderInternalNo", holder);
                Put(*db, c.riders, values);
            }
        }
    }
    ledger::spdMember(*db, proposer);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.document);
        const auto count = [&](const QString& table, const QString& condition) {
            return db->Int("select count(*) from " + table + " where " + condition);
        };
        // The adult becomes the proposer of his own plan.
        EXPECT_EQ(count(c.lines, "HolderInternalNo = 1 and ProposerInternalNo = 1"), 1);
        // The bool counts as a number here: one line without a proposer where the child's plan is
        // kept, none in an Optara.
        EXPECT_EQ(count(c.lines, "HolderInternalNo = 2 and ProposerInternalNo is null"), c.keepsChilds);
        // The premium of the waiver that is dropped must come off its line: 12'420 - 462 = 11'958.
        // The accident rider covers the holder, so it stays and so does its 462.
        EXPECT_EQ(count(c.lines, "Premium = 11958"), c.keepsChilds ? 2 : 1);
        EXPECT_EQ(count(c.riders, "RiderInternalNo = " + QString::number(plans::premiumWaiver)), 0) << "it insured the proposer";
        EXPECT_EQ(count(c.riders, "RiderInternalNo = " + QString::number(plans::accidentRider)), c.keepsChilds ? 2 : 1);
    }
    EXPECT_EQ(Dangling(), "");
}

// The register lists plans, so nobody would find it any more.
TEST_P(Deletes, TakeAPresentationThatHasNoPlanLeft)
{
    // Member 1 belongs to the presentation but has no plan in it. With a plan of his own, as in
    // KeepWhatOthersUse, it would stay.
    AddOther("GroupPresentationMember", "MemberInternalNo");
    ledger::spdProposal(*db, Key("Proposal"));
    ledger::spdOtherPolicy(*db, Key("OtherPolicy"));
    ledger::spdMember(*db, Key("Member"));
    EXPECT_EQ(db->Int("select count(*) from GroupPresentation"), 0);
}

TEST_P(Deletes, TakeAttachedFilesAlongOnceTheyAreSure)
{
    const QString file = GetDocumentsFolder() + "/ledger-57.pdf";
    ReplaceFile(file, QByteArray("scan"));
    // Otherwise the attachment would still belong to a member and outlive the policy, as it does
    // in LeaveNothingBehind.
    db->Run("delete from MemberAttachment");
    db->Run("update Attachment set SavedAs = 'ledger-57.pdf'");
    try {
        // The rows come back when the transaction is given up, but a deleted file wouldn't. So the
        // file may only go once the delete is final.
        db->Transaction([&] {
            ledger::spdPolicyProposal(*db, Key("PolicyProposal"));
            throw Abort{};
        });
    } catch (Abort) {
    }
    EXPECT_TRUE(QFile::exists(file));
    // The same delete again, this time for good. It can find the policy because the first was
    // undone.
    ledger::spdPolicyProposal(*db, Key("PolicyProposal"));
    EXPECT_FALSE(QFile::exists(file));
}
