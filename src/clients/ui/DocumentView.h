#pragma once
#include "clients/Attachment.h"
#include <QScrollArea>
#include <memory>
class QLabel;
class QPdfDocument;
class QPrinter;
class QPushButton;

// Shows a scan or the pages of a PDF file, as wide as the room there is or in their own size.
class DocumentView : public QScrollArea {
    Q_OBJECT
public:
    explicit DocumentView(QWidget* parent = nullptr);
    ~DocumentView() override;

    void Show(const Document* document);
    void SetFit(bool on);
    bool IsEmpty() const { return !PageCount(); }
    void Print(QWidget* parent) const;    // asks for the printer
    void Print(QPrinter& printer) const;

signals:
    void Unlocked();    // by its password

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    class Pages;
    bool IsLocked() const;
    void Unlock();
    void Arrange();
    int PageCount() const;
    QSizeF PageSize(int page) const;    // in points
    QImage Page(int page, QSize size) const;

    std::unique_ptr<QPdfDocument> pdf;
    QImage picture;
    bool Fits() const { return fit || pdf; }    // Only a picture shows in its own size.
    bool fit = true;
    Pages* pages;
    QLabel* note;    // why there are none
    QPushButton* unlock;
};
