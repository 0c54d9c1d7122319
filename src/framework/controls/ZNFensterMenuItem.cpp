#include "framework/controls/ZNFensterMenuItem.h"

namespace {

// Indices of the pictures in imlFensterItems.
enum { iiClose = 0, iiAddFav = 1, iiRemoveFav = 2, iiOpen = 3 };

TZNButton* AddSmallButton(const char* name, int image, TZNMenuPanel* line) {
    auto* button = Named(name, new TZNButton(line));
    button->setFocusPolicy(Qt::NoFocus);
    button->SetShowCaption(false);
    button->SetImage(&ImageModul().imlFensterItems, image);
    InitFlatButtonOptions(button->Options);
    button->setFixedWidth(16);
    QSizePolicy policy(QSizePolicy::Fixed, QSizePolicy::Minimum);
    policy.setRetainSizeWhenHidden(true); // keeps the buttons of all lines aligned
    button->setSizePolicy(policy);
    line->Items->addWidget(button);
    return button;
}

} // namespace

TZNFensterMenuItem::TZNFensterMenuItem(QWidget* parent) : TZNMenuPanel(Qt::Horizontal, parent) {
    Items->setContentsMargins(0, 0, 3, 1);
    Items->setSpacing(0);
    btnForm = Named("btnForm", new TZNButton(this));
    btnForm->setFocusPolicy(Qt::NoFocus);
    btnForm->setCursor(Qt::PointingHandCursor);
    btnForm->SetAlignment(Qt::AlignLeft);
    btnForm->SetLinkButton(true);
    btnForm->SetWordWrap(true);
    Items->addWidget(btnForm, 1);
    btnFav = AddSmallButton("btnFav", iiAddFav, this);
    btnClose = AddSmallButton("btnClose", iiClose, this);
}

void TZNFensterMenuItem::SwitchToFav() {
    isFavorit_ = true;
    btnFav->SetImage(btnFav->Images(), iiRemoveFav);
    btnClose->SetImage(btnClose->Images(), iiOpen);
    btnClose->hide();
}

void TZNFensterMenuItem::ShowOpenIndicator(bool open) {
    btnClose->setVisible(open);
}
