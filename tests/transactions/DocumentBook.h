#pragma once
#include "clients/policies/PolicyBook.h"
#include "platform/data/Show.h"
#include "platform/entity/Screens.h"
#include "transactions/deposits/PremiumDeposit.h"

// The book of one client, with short ways to enter the documents of his policies. Today is 26 December 2026.
class DocumentBook : public PolicyBook {
protected:
    // A policy of plan 814 over 20 years with premiums of 10,000.
    int AddPolicy(QDate doc = {2016, 3, 15}, QDate fup = {2027, 3, 15}, const QString& mode = "Y")
    {
        EntityModule module(*db, Policy());
        Enter(module, QString::number(958'999'000 + ++policies), doc);
        Fill(module, {{"Mode", mode}, {"LastUnPaidPremium", fup}, {"Premium", 10'000}});
        module.FormSave();
        answers.said.clear();
        return module.Key().toInt();
    }

    // Types the values in their order. "Date" is the document's date.
    static Row Fill(EntityModule& module, const Values& values)
    {
        for (const auto& [column, value] : values) module.Set(column == "Date" ? "InsuranceTransaction" : "").Current()[column] = value;
        return module.Set().Current();
    }
    static Row Begin(EntityModule& module, const Values& values)
    {
        module.FormRefresh();
        return Fill(module, values);
    }
    // Enters and saves a document and gives its key.
    int Add(const Entity& entity, const Values& values)
    {
        const auto module = MakeModule(*db, entity);
        Begin(*module, values);
        module->FormSave();
        return module->Key().toInt();
    }
    QString Refused(const Entity& entity, const Values& values)
    {
        return RefusalOf([&] { Add(entity, values); });
    }
    QString Delete(const Entity& entity, int key)
    {
        const auto module = MakeModule(*db, entity);
        module->FormShowRecord(key);
        return RefusalOf([&] { module->FormDelete(); });
    }
    static QString Save(EntityModule& module)
    {
        return RefusalOf([&] { module.FormSave(); });
    }

    // The values of some columns, with a blank between them.
    static QString Texts(Row row, const QStringList& columns)
    {
        QStringList texts;
        for (const QString& column : columns) {
            const QVariant value = row.Value(column);
            texts << (value.typeId() == QMetaType::QDate       ? FormatDate(value.toDate())
                      : value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText()
                                                               : value.toString());
        }
        return texts.join(' ');
    }
    static QStringList Texts(RecordSet& set, const QStringList& columns)
    {
        QStringList rows;
        for (const Row& row : set.Rows()) rows << Texts(row, columns);
        return rows;
    }
    QStringList Stored(const QString& sql)
    {
        RecordSet set(*db, sql);
        set.Open();
        QStringList columns;
        for (int i = 0; i < set.columnCount(); ++i) columns << set.ColumnName(i);
        return Texts(set, columns);
    }
    static QStringList Choices(EntityModule& module, Row row, const QString& column)
    {
        QStringList texts;
        if (const Codes* offered = module.Offered(row, column))
            for (const auto& [text, code] : *offered) texts << text;
        return texts;
    }

    // Opens no windows: a dialog that a rule asks for is filled by `inDialog`, and saved if that says so.
    struct Dialogs : Screens {
        void Show(const QString&) override {}
        void Open(const QString&, const QVariant&) override {}
        bool Edit(const QString& entity, const QVariant& key, const QString&, const Screens::Begin& begin) override
        {
            const auto module = MakeModule(Db(), *Find(entity));
            key.isNull() ? module->FormRefresh() : module->FormShowRecord(key);
            if (begin) begin(*module);
            if (!inDialog(*module)) return false;
            module->FormSave();
            saved = module->Key();
            return true;
        }
        std::function<bool(EntityModule&)> inDialog;
    };

    static inline const QString policyKey = "PolicyPropInternalNo";
    int policies = 0;
};
