#pragma once
#include <QWidget>
class QTextEdit;

// A scale in centimetres that stands above an editor of the same width. Its three markers show the indents of the paragraph at the caret:
// first line, left and right. Dragging a marker changes the selected paragraphs.
class IndentRuler : public QWidget {
public:
    explicit IndentRuler(QTextEdit* edit);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    enum Marker { FirstLine, Left, Right };
    int TextLeft() const;
    int TextRight() const;
    QPoint PlaceOf(Marker marker) const;
    void Indent(Marker marker, int x);

    QTextEdit* edit;
    std::optional<Marker> dragged;
    int draggedTo = 0;
};
