#pragma once
#include "platform/print/Report.h"

namespace presentations {

// What stands on a cover. A style leaves out what it has no place for.
struct CoverTexts {
    QString title{}, client{}, address{}, number{};
    QDate date{};
    QString introductionName{};
    QByteArray introduction{}, highlights{};    // Stored texts, plain or rich.
};

// Gives a presentation its first page, in a style of ThemeOf, with the agent's letterhead. A text that is too long for the cover begins
// the body instead. The report already has its scheme.
void AddCover(print::Report& report, const QString& style, const CoverTexts& texts);
// That of a family's presentation, on a landscape page.
void AddFamilyCover(print::Report& report, const CoverTexts& texts);
// The cover's painting in small, as a PNG file.
QByteArray CoverPreview(const QString& style);
// The style's cover has the agent's name in a band at its foot. The others bear the letterhead, the client's address and highlights.
bool HasBandCover(const QString& style);

}
