#include "shell/MenuBuilder.h"

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNPanels.h"

namespace {

constexpr int EntryWidth = 150; // minimum, so that all groups look alike

QWidget* CreateHeading(const TMenuEntry& entry) {
    auto* heading = new TZNHeaderPanel;
    heading->SetHighlightHeader(true);
    heading->SetCaptionAlignment(Qt::AlignLeft);
    heading->SetCaption(entry.Caption);
    return heading;
}

QWidget* CreateCheckbox(const TMenuEntry& entry) {
    auto* box = new TZNCheckbox;
    box->setText(entry.Caption);
    return box;
}

QWidget* CreateMenuItem(const TMenuEntry& entry, const TMenu& menu) {
    auto* item = new TZNMenuItem;
    item->setText(entry.Caption);
    item->SetImage(&(ImageModul().*menu.Images), entry.Image);
    item->SetWordWrap(false);
    return item;
}

bool IsHeading(const TMenuEntry& entry) {
    return QLatin1String(entry.Name).startsWith(QLatin1String("hd_"));
}

} // namespace

void BuildSubMenu(TZNMenuItem* item, const TMenu& menu,
                  const std::function<void(const TMenuEntry&, QWidget*)>& added) {
    if (menu.Columns.empty()) return;
    auto* subMenu = new TZNSubMenu(item->window());
    item->SetSubMenu(subMenu);
    for (const TMenuColumn& groups : menu.Columns) {
        TZNMenuPanel* column = subMenu->AddColumn();
        for (const TMenuGroup& group : groups) {
            auto* box = Named(group.Name, new TZNGroupbox(group.Caption));
            box->setMinimumWidth(EntryWidth);
            column->Items->addWidget(box);
            for (const TMenuEntry& entry : group.Entries) {
                const bool portal = entry.Action.Opens == TOpens::Portal;
                QWidget* control = IsHeading(entry) ? CreateHeading(entry)
                                   : portal         ? CreateCheckbox(entry)
                                                    : CreateMenuItem(entry, menu);
                control->setObjectName(entry.Name);
                control->setToolTip(entry.Hint);
                box->Items->addWidget(control);
                if (!IsHeading(entry)) added(entry, control);
            }
        }
    }
}
