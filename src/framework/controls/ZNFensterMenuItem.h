// A line in the main window's list of windows and favourites. The owner of the line sets its texts
// and the actions of its buttons.
#pragma once

#include "framework/controls/ZNMenus.h"

class TZNFensterMenuItem : public TZNMenuPanel {
public:
    explicit TZNFensterMenuItem(QWidget* parent = nullptr);

    QPointer<TZNMenuItem> OrgMenuItem; // opens the window
    QPointer<QWidget> OrgForm;         // the open window; null for a favourite

    TZNButton* btnForm; // picture and caption; a long caption makes the line higher
    TZNButton* btnFav;
    TZNButton* btnClose;

    // Makes this item a favourite. It shows whether its window is open, and has no close button.
    void SwitchToFav();
    bool IsFavorit() const { return isFavorit_; }
    void ShowOpenIndicator(bool open);

private:
    bool isFavorit_ = false;
};
