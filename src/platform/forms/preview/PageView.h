#pragma once
#include "platform/print/Pages.h"
#include <QAbstractScrollArea>

// The pages of a report below each other, as they come out of the printer.
class PageView : public QAbstractScrollArea {
    Q_OBJECT
public:
    enum Zoom { WholePage, ActualSize, PageWidth };
    explicit PageView(QWidget* parent = nullptr);

    void Show(print::Pages shown);    // at the page that was in sight
    const print::Pages& Pages() const { return pages; }
    int Count() const { return int(pages.pages.size()); }

    int Current() const;    // the page in sight, from 0
    void GoTo(int page);
    Zoom Zoomed() const { return zoom; }
    void SetZoom(Zoom wanted);
    void Frame(int page, const QRectF& box);    // draws the eye to a place

signals:
    void Turned();
    void ZoomChanged();
    void Clicked(const print::Item& item, const QPoint& at);

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void scrollContentsBy(int, int) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    qreal Scale() const;              // of the units of the pages
    QRect PlaceOf(int page) const;    // in the view
    int TopOf(int page) const;        // as the scroll bar counts
    void Fit();
    const print::Item* ItemAt(const QPoint& at) const;

    print::Pages pages;
    Zoom zoom = PageWidth;
    int step = 1;    // from one page to the next
    int framedPage = -1;
    QRectF frame;
};
