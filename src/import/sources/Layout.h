#pragma once
#include "import/sources/SourceRows.h"

// The insurer's data files hold one policy a line, in columns of fixed widths. A layout says which; the table DataFormat keeps the layouts.
namespace importing {

struct LayoutColumn {
    QString ColumnName, FieldName, Type;
    int Size = 0;
    int Precision = 0;    // So many of the last digits are decimals.
    bool Required = false;
    bool operator==(const LayoutColumn&) const = default;
};

struct Layout {
    std::vector<LayoutColumn> columns;

    static Layout BuiltIn();
    // The text is an INI file with one section for each attribute and the keys Column1, Column2 and so on.
    static Layout FromText(const QString& text);
    QString ToText() const;

    int Width() const;
    // A column whose characters are passed over. It has no width yet.
    void InsertSkipField(size_t at);
    // Empty lines give no row.
    SourceRows Cut(const QStringList& lines) const;
};

// The user's own layouts, the default one, and those that his branches name for this kind of file.
QStringList GetDataFormatNames(bool salarySavings, bool developmentOfficer);
Layout LoadDataFormat(const QString& name);    // Without a name it is the built-in one.
QString GetDefaultLayoutName();
// Both refuse the default layout. Saving asks before it overwrites.
void SaveDataFormat(const QString& name, const Layout& layout);
void DeleteDataFormat(const QString& name);

// The portal's export has a name of its own and follows the default layout.
bool IsPortalFile(const QString& file);

}
