#include "imports/ImportChoice.h"

#include "framework/basics/ZNML.h"

#include <algorithm>

void TImportChoice::AddTo(TControlPlace to, const char* name, const QString& caption,
                          const std::vector<TButton>& buttons) {
    Group = AddGroup(to, name, caption);
    Group->SetShowOpenButton(false);
    for (const TButton& button : buttons) {
        choices_.emplace_back(AddRadioButton(Group, button.Name, button.Caption), button.Value);
    }
    choices_.front().first->setChecked(true);
}

bool TImportChoice::Show(const QVariant& value) {
    const auto found = std::ranges::find(choices_, value, &TChoice::second);
    (found == choices_.end() ? choices_.front() : *found).first->setChecked(true);
    return found != choices_.end();
}

const TImportChoice::TChoice& TImportChoice::Chosen() const {
    const auto found =
        std::ranges::find_if(choices_, [](const TChoice& c) { return c.first->isChecked(); });
    return found == choices_.end() ? choices_.front() : *found;
}

QVariant TImportChoice::Value() const {
    return Chosen().second;
}

QString TImportChoice::OptionText() const {
    return Group->Caption() + ": " + Chosen().first->text();
}

QString OptionText(const TZNCheckbox& box) {
    return box.text() + ": " + MLText(box.isChecked() ? "Ja" : "Nein");
}
