// Makes a control, names it and puts it behind what a panel or layout has so far. Texts are native.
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

// Where a control goes: a layout, or anything that has Items.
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
Control* AddControl(TControlPlace to, const char* name) {
    auto* control = Named(name, new Control);
    to.Items->addWidget(control);
    return control;
}

// Below its caption, as in settings panels.
template <class Control>
Control* AddLabeled(TControlPlace to, const char* name, const QString& caption,
                    const QString& hint = {}) {
    to.Items->addWidget(new TZNLabel(caption));
    auto* control = AddControl<Control>(to, name);
    control->setToolTip(hint);
    return control;
}

// Beside its caption, as in dialogs. A width is the least one.
template <class Control>
Control* AddRow(QFormLayout* rows, const char* name, const QString& caption, int width = 0,
                const QString& hint = {}) {
    auto* control = Named(name, new Control);
    if (width > 0) control->setMinimumWidth(width);
    control->setToolTip(hint);
    rows->addRow(new TZNLabel(caption), control);
    return control;
}

TZNGroupbox* AddGroup(TControlPlace to, const char* name, const QString& caption);
TZNCheckbox* AddCheckbox(TControlPlace to, const char* name, const QString& caption,
                         const QString& hint = {});
// One that shows and hides something.
TZNCheckbox* AddVisibilityCheckbox(TControlPlace to, const char* name, const QString& caption,
                                   bool checked, std::function<void(bool show)> change);
TZNRadioButton* AddRadioButton(TControlPlace to, const char* name, const QString& caption);
TZNCombobox* AddCombobox(TControlPlace to, const char* name, const QStringList& entries);
TZNButton* AddPushButton(TControlPlace to, const char* name, const QString& caption,
                         const QString& hint, std::function<void()> click);

template <class Item = TZNMenuItem>
Item* AddMenuItem(TControlPlace to, const char* name, const QString& caption, const QString& hint,
                  TControlImage image, std::function<void()> click) {
    auto* item = AddControl<Item>(to, name);
    item->setText(caption);
    item->setToolTip(hint);
    if (image.Images) item->SetImage(image.Images, image.Index);
    item->OnClick = std::move(click);
    return item;
}
