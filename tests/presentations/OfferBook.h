#pragma once
#include "lines/Price.h"
#include "platform/print/Pages.h"
#include "platform/print/Table.h"
#include "platform/print/writers/Write.h"
#include "quotations/QuotationBook.h"
#include "support/Readable.h"
#include <QFile>
#include <QStandardPaths>

// The settings of a report, as they stand beside its preview.
class OpenReport {
public:
    explicit OpenReport(const Entity& report, const Values& chosen = {}) : module(MakeModule(Db(), report))
    {
        module->FormRefresh();
        Set(chosen);
    }
    Row Settings() const { return module->Set().Current(); }
    OpenReport& Set(const Values& chosen)
    {
        for (const auto& [field, value] : chosen) Settings()[field] = value;
        return *this;
    }
    void Press(const QString& caption, Screens& screens) const
    {
        for (const entity::Page& page : module->entity.pages)
            if (const auto field = std::ranges::find(page.fields, caption, &Field::caption); field != page.fields.end())
                return field->press->run(Settings(), screens);
        ADD_FAILURE() << "There is no " << caption.toStdString();
    }
    print::Report Make() const { return module->entity.report(Settings()); }

    std::unique_ptr<EntityModule> module;
};

inline std::vector<const print::Sheet*> TablesIn(const print::Blocks& blocks)
{
    std::vector<const print::Sheet*> tables;
    for (const print::Block& block : blocks) {
        if (block.table) tables.push_back(block.table.get());
        std::ranges::copy(TablesIn(block.blocks), std::back_inserter(tables));
    }
    return tables;
}

// The first column of this caption in these blocks, as it is printed. A struck-out figure begins with "x".
inline QStringList PrintedColumn(const print::Blocks& blocks, const QString& caption)
{
    for (const print::Sheet* table : TablesIn(blocks))
        for (size_t c = 0; c < table->columns.size(); ++c) {
            if (table->columns[c].caption != caption) continue;
            QStringList texts;
            for (const auto& row : table->rows) texts << (row[c].strike ? "x" : "") + print::ShownText(row[c].value, table->columns[c].format);
            return texts;
        }
    return {};
}

// The client may add up any column that has a total. Those with a unit add up whole years instead.
inline void ExpectTotalsAddUp(const print::Blocks& body)
{
    const auto read = [](const QVariant& value, const QString& format) { return Money::FromText(print::ShownText(value, format).remove(',')); };
    for (const print::Sheet* table : TablesIn(body))
        for (size_t c = 0; c < table->columns.size() && !table->totals.empty(); ++c) {
            const print::Sheet::Column& column = table->columns[c];
            if (column.sum == print::Add::No || !column.unit.isEmpty()) continue;
            Money sum;
            for (const auto& row : table->rows) sum += read(row[c].value, column.format);
            EXPECT_EQ(read(table->totals[qsizetype(c)], column.format), sum) << column.caption.toStdString();
        }
}

inline QStringList SectionsOf(const print::Report& report)
{
    QStringList names;
    for (const print::Block& block : report.body) names << block.name;
    return names;
}

// Lays the report out, looks that it can be read, and leaves it as a PDF file in the folder PICTURES for people to look at.
inline print::Pages KeepPages(const print::Report& report, const QString& name)
{
    print::Pages pages = print::LayOut(std::make_shared<const print::Report>(report));
    SCOPED_TRACE(qPrintable(name));
    ExpectReadable(report, pages);
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) print::Write(pages, folder + '/' + name + ".pdf");
    return pages;
}

// The family of QuotationBook with the sample tariff, and quotations for them.
class OfferBook : public QuotationBook {
protected:
    OfferBook()
    {
        QFile::remove(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                      "/Korvell/Trivenska.conf");    // What a test has ticked is kept there.
        LoadRates();
        db->Run("update LetterHead set Name = 'S. V. Kulkarni', SubHeading = 'Insurance Advisor', Address1 = '14, Sharanpur Road, Nashik 422002'");
        db->Run("update Address set Add1 = '7, Gangapur Road', City = 'Nashik', Zip = '422013' where AddressInternalNo = 9001");
    }

    static lines::PlanLine Priced(int plan, int term, int ppt, Money sum, int holder = client, Money premium = 0, const QString& mode = "Y")
    {
        lines::PlanLine line{
            {{.HolderInternalNo = holder, .ProposerInternalNo = client, .DOC = Today(), .Term = term, .PremiumPayingTerm = ppt, .Mode = mode}}};
        plans::LoadLives(line);
        lines::ChoosePlan(line, plan);
        lines::SetSum(line, sum);
        line.Premium = premium;
        return lines::Priced(line, premium > 0 ? lines::Given::Premium : lines::Given::Sum);
    }
    static lines::PlanLine Endowment() { return Priced(814, 20, 20, 10'00'000); }
    static lines::PlanLine MoneyBack() { return Priced(820, 20, 15, 5'00'000); }
    static lines::PlanLine UnitLinked() { return Priced(835, 15, 15, 5'00'000, client, 50'000); }

    // Stores a quotation with a tax slab of 30 %, and gives its key.
    int Quote(const std::vector<lines::PlanLine>& lines)
    {
        EntityModule module(*db, Quotation());
        module.FormRefresh();
        module.Set().Current()["HolderInternalNo"] = lines.front().HolderInternalNo;
        module.Set().Current()["ProposerInternalNo"] = client;
        module.Set().Current()["HolderIncomeTaxSlab"] = 30;
        for (const lines::PlanLine& line : lines) quotationLines.Add(module.Set("QuotationDetail"), line);
        module.FormSave();
        return module.Key().toInt();
    }
    static int KeyOf(int quotation, size_t line = 0) { return quotationLines.Load(quotation).at(line).Key; }
};
