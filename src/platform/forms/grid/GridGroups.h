#pragma once
#include "platform/forms/grid/GridHeader.h"

// The band above the captions: the columns the list is grouped by, and the place to drag another one to.
class GridGroups : public QWidget {
    Q_OBJECT
public:
    GridGroups(const Lines& lines, QWidget* parent);
    int LevelAt(const QPoint& at) const;    // where a caption dropped here belongs
    QSize sizeHint() const override;

signals:
    void Turn(int column);    // the order of its groups
    void Dropped(int column, const QPoint& at);
    void Menu(int column, const QPoint& at);

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    std::vector<QRect> Chips() const;
    int ChipAt(const QPoint& at) const;
    QString Caption(size_t level) const;

    const Lines& lines;
    CaptionDrag drag;
};
