#include "framework/controls/AddControls.h"

#include "framework/basics/ZNML.h"

TZNGroupbox* AddGroup(TControlPlace place, const char* name, const QString& caption) {
    constexpr int spacing = 3;
    auto* group = Named(name, new TZNGroupbox(caption));
    group->Items->setSpacing(spacing);
    place.Items->addWidget(group);
    return group;
}

TZNCheckbox* AddCheckbox(TControlPlace place, const char* name, const QString& caption,
                         const QString& hint) {
    auto* box = AddControl<TZNCheckbox>(place, name);
    box->setText(caption);
    box->setToolTip(hint);
    return box;
}

TZNCheckbox* AddVisibilityCheckbox(TControlPlace place, const char* name, const QString& caption,
                                   bool checked, std::function<void(bool show)> change) {
    TZNCheckbox* box = AddCheckbox(place, name, caption);
    box->setChecked(checked);
    box->OnClick = [box, change = std::move(change)] { change(box->isChecked()); };
    return box;
}

TZNRadioButton* AddRadioButton(TControlPlace place, const char* name, const QString& caption) {
    auto* button = AddControl<TZNRadioButton>(place, name);
    button->setText(caption);
    return button;
}

TZNCombobox* AddCombobox(TControlPlace place, const char* name, const QStringList& entries) {
    auto* combo = AddControl<TZNCombobox>(place, name);
    for (const QString& entry : entries) combo->addItem(MLText(entry));
    return combo;
}

TZNButton* AddPushButton(TControlPlace place, const char* name, const QString& caption,
                         const QString& hint, std::function<void()> click) {
    return AddMenuItem<TZNButton>(place, name, caption, hint, {}, std::move(click));
}
