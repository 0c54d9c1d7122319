// Functions that create a control, name it and add it to the end of a panel or layout. Pass
// untranslated texts.
//
//     gb_Archiv = AddGroup(tbWorkLeft, "gb_Archiv", "Archiv");
//     fld_Auto = AddCheckbox(gb_Archiv, "fld_Auto", "Automatisch oeffnen");
//     miVakant = AddMenuItem(mnWorkMenue, "miVakant", "Vakant", "Auf Vakantplatz zuruecksetzen",
//                            {ImageModul().imlWorkButtons, 4}, [this] { miVakantClick(); });
//     fld_Bez = AddRow<TZNTextEdit>(fields, "fld_Bez", "Bezeichnung");
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNCombobox.h"

// The place for a new control: a layout, or any panel with Items.
struct TControlPlace {
    TControlPlace(QBoxLayout* items) : Items(items) {}
    template <class Panel>
    requires requires(Panel* panel) { panel->Items; }
    TControlPlace(Panel* panel) : Items(panel->Items) {}

    QBoxLayout* Items;
};

struct TControlImage {
    TControlImage() = default;
    TControlImage(const TZNImageList& images, int index) : Images(&images), Index(index) {}

    const TZNImageList* Images = nullptr;
    int Index = -1;
};

template <class Control>
Control* AddControl(TControlPlace place, const char* name) {
    auto* control = Named(name, new Control);
    place.Items->addWidget(control);
    return control;
}

// Adds a control below its caption, as in settings panels.
template <class Control>
Control* AddLabeled(TControlPlace place, const char* name, const QString& caption,
                    const QString& hint = {}) {
    place.Items->addWidget(new TZNLabel(caption));
    auto* control = AddControl<Control>(place, name);
    control->setToolTip(hint);
    return control;
}

// Adds a control beside its caption, as in dialogs. `width` is the minimum width.
template <class Control>
Control* AddRow(QFormLayout* rows, const char* name, const QString& caption, int width = 0,
                const QString& hint = {}) {
    auto* control = Named(name, new Control);
    if (width > 0) control->setMinimumWidth(width);
    control->setToolTip(hint);
    rows->addRow(new TZNLabel(caption), control);
    return control;
}

TZNGroupbox* AddGroup(TControlPlace place, const char* name, const QString& caption);
TZNCheckbox* AddCheckbox(TControlPlace place, const char* name, const QString& caption,
                         const QString& hint = {});
// Adds a check box for something that `change` shows or hides.
TZNCheckbox* AddVisibilityCheckbox(TControlPlace place, const char* name, const QString& caption,
                                   bool checked, std::function<void(bool show)> change);
TZNRadioButton* AddRadioButton(TControlPlace place, const char* name, const QString& caption);
TZNCombobox* AddCombobox(TControlPlace place, const char* name, const QStringList& entries);
TZNButton* AddPushButton(TControlPlace place, const char* name, const QString& caption,
                         const QString& hint, std::function<void()> click);

template <class Item = TZNMenuItem>
Item* AddMenuItem(TControlPlace place, const char* name, const QString& caption,
                  const QString& hint, TControlImage image, std::function<void()> click) {
    auto* item = AddControl<Item>(place, name);
    item->setText(caption);
    item->setToolTip(hint);
    if (image.Images) item->SetImage(image.Images, image.Index);
    item->OnClick = std::move(click);
    return item;
}
