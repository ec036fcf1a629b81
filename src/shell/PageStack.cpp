/*
 * Keeps the open pages in a list whose first entry is home and whose last is the one in sight.
 * Show adds or moves a page, Drop closes pages from the end, and both finish in Turn, which makes
 * the widget follow the list and emits Turned.
 */
#include "shell/PageStack.h"
#include "platform/forms/TfrmBase.h"

void PageStack::Show(const QString& name, const std::function<TfrmBase*()>& make)
{
    auto at = std::find_if(pages.begin(), pages.end(), [&](const TfrmBase* page) { return page->objectName() == name; });
    if (at == pages.end()) {
        TfrmBase* page = make();
        page->setObjectName(name);
        addWidget(page);
        pages.push_back(page);
    } else if (at != pages.begin()) {
        // Moves the page to the end and keeps the order of the others: home, A, B, C becomes home,
        // B, C, A when A is asked for.
        std::rotate(at, at + 1, pages.end());
    } else {
        return Home();
    }
    Turn();
}

void PageStack::Turn()
{
    setCurrentWidget(pages.back());
    pages.back()->setFocus();
    emit Turned();
}

TfrmBase* PageStack::Active() const { return pages.empty() ? nullptr : pages.back(); }

void PageStack::Back()
{
    if (pages.size() > 1) Drop(1);
}

void PageStack::Home()
{
    // Home is reloaded only when it is already the sole page; otherwise the pages before it are
    // closed.
    if (pages.size() > 1) return Drop(pages.size() - 1);
    if (!pages.empty()) pages.back()->Reload();
}

bool PageStack::CloseAll()
{
    if (pages.size() > 1) Drop(pages.size() - 1);
    return pages.size() <= 1;
}

void PageStack::Clear()
{
    // The list is emptied before the first page is deleted, so Active() returns null meanwhile and
    // not a dying page.
    for (const TfrmBase* page : std::exchange(pages, {})) delete page;
    emit Turned();
}

void PageStack::Drop(size_t count)
{
    for (; count; --count) {
        // The page comes into sight before it is closed, so the user sees what a question about
        // unsaved changes refers to.
        setCurrentWidget(pages.back());
        if (!pages.back()->close()) break;    // It has unsaved changes, and the user stays.
        removeWidget(pages.back());
        pages.back()->deleteLater();    // the key or click that closed it may be its own
        pages.pop_back();
    }
    Turn();
}
