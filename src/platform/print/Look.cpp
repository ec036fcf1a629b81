/*
 * Works out the style, text and picture that a block gets. A Look copies a Scheme, adds the usual
 * style for the roles it lacks, and then answers by place: what a click changed there comes first,
 * then a style of the block's own, then that of the role. The Apply functions and Sized prepare a
 * Scheme; a Look made from it earlier keeps its copy and doesn't notice the change.
 */
#include "platform/print/Look.h"

namespace print {
namespace {
const QColor soft(0x55, 0x55, 0x55), pale(0xEC, 0xEC, 0xEC), paler(0xF5, 0xF5, 0xF5);

// A role that has a ground of its own keeps that.
void Fill(Scheme& scheme, Role role, bool filled, const QColor& ground = {})
{
    // Built as a Look so that a role the scheme leaves out has its usual style here. Without
    // filling, only the font is kept.
    Style style = Look(scheme).roles.at(role);
    if (!style.ground.isValid()) style.ground = ground;
    scheme.roles[role] = filled ? style : Style{style.font};
}
}

QFont PaperFont(double points, bool bold)
{
    QFont font;
    font.setFamilies({"Open Sans", "Noto Sans Devanagari", "Noto Sans Gujarati", "Noto Sans"});
    // Fonts are sized in layout units, not points: 7.5 points are 150 units.
    font.setPixelSize(qRound(points * unitsPerPoint));
    font.setWeight(bold ? QFont::DemiBold : QFont::Normal);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setLetterSpacing(QFont::AbsoluteSpacing, 1 / 64.);    // The least there is: "fi" stays two letters, which a search in a PDF finds.
    return font;
}

Look::Look(const Scheme& scheme) : Scheme(scheme)
{
    roles.insert({{Role::Title, {PaperFont(11, true)}},
                  {Role::Heading, {PaperFont(7.5, true), Qt::black, pale}},
                  {Role::Group, {PaperFont(9, true)}},
                  {Role::Data, {PaperFont(7.5)}},
                  {Role::Total, {PaperFont(7.5, true)}},
                  {Role::Text, {PaperFont(10)}},
                  {Role::Note, {PaperFont(7), soft}},
                  {Role::Ornament, {}},
                  {Role::LetterHeadObjects, {PaperFont(8), soft}},
                  {Role::LetterHeadName, {PaperFont(15, true)}},
                  {Role::Caption, {PaperFont(7.5, true), Qt::blue}},
                  {Role::Strong, {PaperFont(10, true)}},
                  {Role::Footer, {PaperFont(7.5), soft}}});
}

Style Look::Of(Role role, Place place) const
{
    const auto own = changed.find({place, role});
    return own != changed.end() ? own->second : roles.at(role);
}

Style Look::Of(const Block& block, Role role, Place place) const
{
    // The block's own style stands for its main role only, and a click at this place overrides it.
    // A font chosen for all data replaces that of the style, but its colours stay.
    if (!block.style || role != block.role || changed.contains({place, role})) return Of(role, place);
    Style own = *block.style;
    if (role == Role::Data && dataFont) own.font = *dataFont;
    return own;
}

void Look::SetDataFont(const QFont& font)
{
    // A style changed by a click hides that of the role, so it needs the font too; dataFont
    // reaches the blocks with a style of their own.
    for (auto& [where, style] : changed)
        if (where.second == Role::Data) style.font = font;
    roles[Role::Data].font = font;
    dataFont = font;
}

const QString& Look::TextOf(const QString& wording, Place place) const
{
    // The result refers to the given wording or to an entry of texts, so it must not outlive
    // either.
    const auto own = texts.empty() ? texts.end() : texts.find({place, wording});
    return own != texts.end() ? own->second : wording;
}

const QImage& Look::PictureOf(const Block& block, Place place) const
{
    const auto own = pictures.find(place);
    return own != pictures.end() ? own->second : block.picture;
}

void ApplyTitleTransparency(bool filled, Scheme& scheme)
{
    for (const Role role : {Role::Title, Role::Group}) Fill(scheme, role, filled);
    for (const Role role : {Role::Heading, Role::Total}) Fill(scheme, role, filled, pale);
}

void ApplyDataTransparency(bool filled, Scheme& scheme) { Fill(scheme, Role::Data, filled, paler); }

void ApplyShowImages(bool shown, Scheme& scheme) { scheme.showsOrnaments = shown; }

void ApplyChartPatterns(bool filled, Scheme& scheme) { scheme.hasPatterns = !filled; }

Scheme Sized(std::initializer_list<Role> roles, double points)
{
    const Look usual;
    Scheme scheme;
    // Only the given roles are set; a Look adds the others.
    for (const Role role : roles) (scheme.roles[role] = usual.roles.at(role)).font.setPixelSize(qRound(points * unitsPerPoint));
    return scheme;
}

QPageLayout A4(QPageLayout::Orientation orientation, double margin)
{
    return {QPageSize(QPageSize::A4), orientation, QMarginsF(margin, margin, margin, margin), QPageLayout::Millimeter};
}

}
