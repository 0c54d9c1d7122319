// A line in the main window's list of windows and favourites. Its owner fills it and says what its
// buttons do.
#pragma once

#include "framework/controls/ZNMenus.h"

class TZNFensterMenuItem : public TZNMenuPanel {
public:
    explicit TZNFensterMenuItem(QWidget* parent = nullptr);

    QPointer<TZNMenuItem> OrgMenuItem; // opens the window
    QPointer<QWidget> OrgForm;         // the open window; none for a favourite

    TZNButton* btnForm; // picture and caption; a long caption makes the line higher
    TZNButton* btnFav;
    TZNButton* btnClose;

    // A favourite shows no close button but, while its window is open, a sign of that.
    void SwitchToFav();
    bool IsFavorit() const { return isFavorit_; }
    void ShowOpenIndicator(bool open);

private:
    bool isFavorit_ = false;
};
