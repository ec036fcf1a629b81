#pragma once
#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <gtest/gtest.h>

// The cells of an .xls file as xlrd reads them, a reader that is not ours. Numbers and dates come as they are stored, a struck-out value begins with
// "x", and empty cells at the end of a row are left out.
class XlsReader {
public:
    struct Sheet {
        QString name;
        std::vector<std::vector<QString>> cells;
    };
    explicit XlsReader(const QByteArray& file)
    {
        constexpr auto script = R"(
import json, sys, xlrd
book = xlrd.open_workbook(file_contents=sys.stdin.buffer.read(), ragged_rows=True, formatting_info=True, logfile=sys.stderr)
struck = [book.font_list[look.font_index].struck_out for look in book.xf_list]
text = lambda cell: "x" * struck[cell.xf_index or 0] + (cell.value if isinstance(cell.value, str) else "%.15g" % cell.value)
json.dump([[sheet.name, [list(map(text, sheet.row(row))) for row in range(sheet.nrows)]] for sheet in book.sheets()], sys.stdout))";
        QProcess python;
        python.start("/usr/bin/python3", {"-c", script});
        python.write(file);
        python.closeWriteChannel();
        python.waitForFinished(-1);
        EXPECT_EQ(python.readAllStandardError().toStdString(), "") << "xlrd objects to the file";
        for (const QJsonValue& sheet : QJsonDocument::fromJson(python.readAllStandardOutput()).array()) {
            auto& cells = sheets.emplace_back(Sheet{sheet[0].toString()}).cells;
            for (const QJsonValue& row : sheet[1].toArray()) {
                const QStringList texts = row.toVariant().toStringList();
                cells.emplace_back(texts.begin(), texts.end());
            }
        }
    }

    std::vector<Sheet> sheets;
};
