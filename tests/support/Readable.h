/*
 * Compares where the ink of each text falls with the room on its page and with the texts before it
 * on that page. The first failed check ends the function, so later items and pages go unchecked.
 */
#pragma once
#include "platform/print/Pages.h"
#include "platform/print/Report.h"
#include "support/Print.h"
#include <gtest/gtest.h>

// Every text on paper stands within the margins, covers no other one and is large enough to read. A cover has no margins.
inline void ExpectReadable(const print::Report& report, const print::Pages& pages, double smallestPrint = 6.5)
{
    const auto room = [&](const QRectF& points) {
        // Points become print units, with 20 units of tolerance on each side.
        return QRectF(points.topLeft() * print::unitsPerPoint, points.size() * print::unitsPerPoint).adjusted(-20, -20, 20, 20);
    };
    const QRectF paper = room(report.page.fullRect(QPageLayout::Point)), inner = room(report.page.paintRect(QPageLayout::Point));
    for (size_t number = 0; number < pages.pages.size(); ++number) {
        SCOPED_TRACE(testing::Message() << "page " << number + 1);
        std::vector<std::pair<QRectF, QString>> texts;
        for (const print::Item& item : pages.pages[number].items) {
            if (item.kind != print::Item::Text) continue;
            const QRectF ink = pages.InkOf(item);
            // Only the first page of a report with a cover may use the whole paper.
            ASSERT_TRUE(ink.isEmpty() || (number == 0 && !report.cover.empty() ? paper : inner).contains(ink)) << qPrintable(item.text);
            ASSERT_GE(pages.styles[item.style].font.pixelSize(), smallestPrint * print::unitsPerPoint)
                << "too small to read: " << qPrintable(item.text);
            // Each pair is compared once; texts that merely touch don't intersect.
            for (const auto& [other, text] : texts) ASSERT_FALSE(ink.intersects(other)) << qPrintable(item.text + " covers " + text);
            texts.push_back({ink, item.text});
        }
    }
}
