#include "communication/ClientText.h"
#include "platform/data/NamedValues.h"
#include "platform/data/Show.h"
#include "platform/system/CleanText.h"

QString ClientText(const QString& field, const QVariant& value)
{
    const QString text = PlainText(value);
    if (field.endsWith("Name", Qt::CaseInsensitive)) return WithoutNumber(text);
    const bool isAmount = value.typeId() == qMetaTypeId<Money>() || value.typeId() == QMetaType::Double;
    return isAmount && text.contains('.') ? FormatAmount("0.00", value.typeId() == QMetaType::Double ? Money(value.toDouble()) : value.value<Money>())
                                          : text;
}
