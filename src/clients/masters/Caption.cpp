/*
 * Describes a record of a single table, a short caption with two longer lines, and a register that
 * is searched by the short caption.
 */
#include "clients/Masters.h"

using namespace entity;

Entity Caption()
{
    // The query matches with like, so :sprmName must be bound to a pattern.
    return {
        .name = "Caption",
        .tables = {{"Caption"}},
        .pages = {{"Main", {{"Short Caption:", "ShortCaption", OwnName}, {"Line1:", "Caption1", Words, Wide}, {"Line2:", "Caption2", Words, Wide}}}},
        .list = {
            .caption = "Caption Register",
            .title = "Short Caption",
            .all = "Short Captions",
            .sql = "select CaptionInternalNo, ShortCaption, Caption1, Caption2 from Caption where ShortCaption like :sprmName order by ShortCaption",
            .columns = {{"Short Caption", "ShortCaption"}, {"Caption1", "Caption1"}, {"Caption2", "Caption2"}}}};
}
