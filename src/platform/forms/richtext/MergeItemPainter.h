#pragma once
#include <QTextObjectInterface>

// Paints a merge item in the editor: its caption in braces, on a pale ground.
class MergeItemPainter : public QObject, public QTextObjectInterface {
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)
public:
    using QObject::QObject;
    QSizeF intrinsicSize(QTextDocument* document, int position, const QTextFormat& format) override;
    void drawObject(QPainter* painter, const QRectF& box, QTextDocument* document, int position, const QTextFormat& format) override;
};
