#include "communication/ui/PreviewDialogs.h"
#include "communication/letters/Letter.h"
#include "communication/letters/LetterHeadDesign.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageView.h"
#include "platform/forms/preview/Printing.h"
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/system/Tr.h"
#include <QMenu>
#include <QPushButton>

using reports::LetterHeadObject;

PreviewDialog::PreviewDialog(Screens& screens, const Entity& entity, const MakeReport& make, int previewHeight)
    : EntityDialog(screens, entity, QApplication::activeWindow()), screens(screens), view(new PageView), buttons(new QHBoxLayout)
{
    auto* all = static_cast<QVBoxLayout*>(layout());
    buttons->setContentsMargins(24, 0, 24, 8);
    buttons->setSpacing(8);
    buttons->addStretch();
    view->setMinimumHeight(previewHeight);
    view->setFocusPolicy(Qt::NoFocus);
    all->setStretch(0, 0);
    all->insertLayout(1, buttons);
    all->insertWidget(2, view, 1);
    const auto follow = [this, make] { Try([&] { view->Show(print::LayOut(std::make_shared<const print::Report>(make(Record())))); }); };
    connect(&Module(), &EntityModule::Waved, this, follow);
    connect(&Module(), &EntityModule::Shown, this, follow);
}

void PreviewDialog::Run(const QVariant& key)
{
    key.isNull() ? FormRefresh() : FormShowRecord(key);
    exec();
}

void PreviewDialog::AddButton(const QString& text, const QString& icon, const std::function<void()>& press)
{
    QPushButton* button = look::Button(Tr(text), icon);
    buttons->insertWidget(buttons->count() - 1, button);
    connect(button, &QPushButton::clicked, this, [press] { Try(press); });
}

// ---- Letters

namespace {
print::Report PreviewOfLetter(Row row)
{
    const letters::Template letter = letters::Template::Of(row);
    const int member = row.Int(letter.isPolicyLetter ? "Holder" : "Person");
    return member ? letters::LetterTo(letter, member) : letters::UnmergedLetter(letter);
}

// A strip of paper as wide as a letter, and as high as the letterhead needs.
print::Report PreviewOfLetterHead(Row row)
{
    print::Report strip{.name = row.Text("LetterHeadName"), .body = {reports::DesignedLetterHead(letters::DesignOf(row))}};
    for (print::Block& object : strip.body[0].blocks) object.role = print::Role::Text;    // A letterhead's own roles take no clicks.
    constexpr int usual = 39, most = 297, step = 10;
    for (int height = usual; height <= most; height += step) {
        strip.page = QPageLayout(QPageSize(QSizeF(210, height), QPageSize::Millimeter, {}, QPageSize::ExactMatch), QPageLayout::Portrait,
                                 {12, 6, 12, 2}, QPageLayout::Millimeter);
        if (print::LayOut(std::make_shared<const print::Report>(strip)).pages.size() < 2) break;
    }
    return strip;
}
}

TfrmLetterCreateDlg::TfrmLetterCreateDlg(Screens& all) : PreviewDialog(all, *all.Find("Letter"), PreviewOfLetter, 360)
{
    AddButton("&Edit Letter...", "edit", [this] {
        const QByteArray body = TfrmRichViewEditor("Editor", Record().Value("LetterBody").toByteArray(), letters::MergeFields(), this).Edit();
        Record()["LetterBody"] = body.isEmpty() ? QVariant() : QVariant(body);
    });
}

// ---- Letterheads

TfrmLetterHead::TfrmLetterHead(Screens& all) : PreviewDialog(all, *all.Find("LetterHead"), PreviewOfLetterHead, 172)
{
    // While there is no logo, nothing in the preview could be clicked.
    AddButton("&Logo...", "clip", [this] { OfferChanges(letters::logoObject, true, view->mapToGlobal(QPoint(24, 0))); });
    AddButton("&Print...", "print", [this] {
        print::Report sheet = PreviewOfLetterHead(Record());
        sheet.page = print::A4(QPageLayout::Portrait, 12);
        PrintPages(print::LayOut(std::make_shared<const print::Report>(sheet)), this);
    });
    view->setToolTip(Tr("Click a text or a picture to change it."));
    connect(view, &PageView::Clicked, this, [this](const print::Item& item, const QPoint& at) {
        OfferChanges(view->Pages().BlockOf(item).name, item.kind == print::Item::Picture, at);
    });
}

void TfrmLetterHead::LoadPicture(const QString& object)
{
    constexpr int mostDots = 900;
    QImage picture = AskForPicture(this);
    if (picture.width() > mostDots) picture = picture.scaledToWidth(mostDots, Qt::SmoothTransformation);
    letters::ChangeObject(Record(), object, [&](LetterHeadObject& changed) { changed.picture = picture; });
}

void TfrmLetterHead::OfferChanges(const QString& object, bool isPicture, const QPoint& at)
{
    QMenu menu;
    const auto offer = [&](const char* text, bool enabled, const std::function<void()>& work) {
        menu.addAction(Tr(text), [work] { Try(work); })->setEnabled(enabled);
    };
    const auto change = [&](const std::function<void(LetterHeadObject&)>& how) { letters::ChangeObject(Record(), object, how); };
    offer("Font...", !isPicture, [&] { change([this](LetterHeadObject& changed) { changed.style.font = AskForFont(changed.style.font, this); }); });
    offer("Color...", !isPicture, [&] { change([this](LetterHeadObject& changed) { changed.style.ink = AskForColour(changed.style.ink, this); }); });
    offer("Properties...", true, [&] {
        const QVariant before = Record().Value("LetterHeadTemplate");
        bool isKept = false;
        Entity form = letters::ObjectProperties(Record(), object);
        form.save = [&](Row) { isKept = true; };
        screens.Fill(form);
        if (!isKept) Record().In().Quietly([&] { Record()["LetterHeadTemplate"] = before; });
    });
    offer("Load From File...", isPicture, [&] { LoadPicture(object); });
    menu.exec(at);
}
