#pragma once
#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <gtest/gtest.h>

// The cells of an .xls file as xlrd reads them, a reader that is not ours. Numbers and dates come as they are stored, and empty cells at the
// end of a row are left out.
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
book = xlrd.open_workbook(file_contents=sys.stdin.buffer.read(), ragged_rows=True, logfile=sys.stderr)
text = lambda value: value if isinstance(value, str) else "%.15g" % value
json.dump([[sheet.name, [list(map(text, sheet.row_values(row))) for row in range(sheet.nrows)]] for sheet in book.sheets()], sys.stdout))";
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
