#pragma once
#include <QStringList>
#include <vector>

namespace importing {

// What any source gives: rows of texts under the names of their fields.
struct SourceRows {
    QStringList fields;
    std::vector<QStringList> rows{};
    std::vector<int> lines{};    // Where each row stands in a text file; empty for other sources.

    // A field that the source lacks is empty.
    QString Text(const QStringList& row, QAnyStringView field) const
    {
        for (qsizetype i = 0; i < fields.size(); ++i)
            if (QAnyStringView::compare(fields[i], field, Qt::CaseInsensitive) == 0) return row.value(i);
        return {};
    }
};

}
