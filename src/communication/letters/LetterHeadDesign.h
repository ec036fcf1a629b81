#pragma once
#include "platform/entity/Entity.h"
#include "reports/common/LetterHead.h"

// A letterhead's record keeps its design: the objects of a style, with the record's texts and whatever the user has changed.
namespace letters {

// The entity with its pages and register. Its dialog adds the preview, in which the objects are changed by clicks.
Entity LetterHeadCustomisation();

reports::LetterHeadObjects DesignOf(Row letterHead);
void ChangeObject(Row letterHead, const QString& object, const std::function<void(reports::LetterHeadObject&)>& change);
inline constexpr auto logoObject = "rpImgLogo";

// The dialog that moves, sizes and aligns an object, and offers the style's sample pictures for it. Each change shows at once.
Entity ObjectProperties(Row letterHead, const QString& object);

}
