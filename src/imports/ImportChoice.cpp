#include "imports/ImportChoice.h"

#include "framework/basics/ZNML.h"

#include <algorithm>

TImportChoice::TButton TImportChoice::DeletingButton(const char* name, int value) {
    TButton button(name, "Loeschen und neu erzeugen", value);
    button.Deletes = true;
    return button;
}

void TImportChoice::AddTo(TControlPlace to, const char* name, const QString& caption,
                          const std::vector<TButton>& buttons) {
    Group = AddGroup(to, name, caption);
    Group->SetUserCanFold(false);
    for (const TButton& button : buttons) {
        choices_.push_back(
            {AddRadioButton(Group, button.Name, button.Caption), button.Value, button.Deletes});
    }
    DefaultChoice().Button->setChecked(true);
}

bool TImportChoice::SelectOrDefault(const QVariant& value) {
    const auto found = std::ranges::find_if(
        choices_, [&](const TChoice& c) { return c.Value == value && !c.Deletes; });
    (found == choices_.end() ? DefaultChoice() : *found).Button->setChecked(true);
    return found != choices_.end();
}

const TImportChoice::TChoice& TImportChoice::DefaultChoice() const {
    const auto found = std::ranges::find_if(choices_, [](const TChoice& c) { return !c.Deletes; });
    return found == choices_.end() ? choices_.front() : *found;
}

const TImportChoice::TChoice& TImportChoice::CurrentChoice() const {
    const auto found =
        std::ranges::find_if(choices_, [](const TChoice& c) { return c.Button->isChecked(); });
    return found == choices_.end() ? choices_.front() : *found;
}

QVariant TImportChoice::Value() const {
    return CurrentChoice().Value;
}

QString TImportChoice::OptionText() const {
    return Group->Caption() + ": " + CurrentChoice().Button->text();
}

// --- Deleting ---

void TImportChoice::EnableDeletion(bool on) {
    if (!on && Deletes()) DefaultChoice().Button->setChecked(true);
    for (const TChoice& choice : choices_) {
        if (choice.Deletes) choice.Button->setEnabled(on);
    }
}

void TImportChoice::RunNowAndOnDeletionChange(const std::function<void(bool)>& handler) {
    for (const TChoice& choice : choices_) {
        if (choice.Deletes) Connect(choice.Button, &QRadioButton::toggled, Group, handler);
    }
    handler(Deletes());
}

void TImportChoice::RestrictDeletionIn(TImportChoice& other) {
    RunNowAndOnDeletionChange([&other](bool deletes) { other.EnableDeletion(deletes); });
}

void TImportChoice::RestrictDeletionIn(TZNCheckbox& deletingBox) {
    RunNowAndOnDeletionChange([&deletingBox](bool deletes) {
        if (!deletes) deletingBox.setChecked(false);
        deletingBox.setEnabled(deletes);
    });
}

QString CaptionWithYesOrNo(const TZNCheckbox& box) {
    return box.text() + ": " + MLText(box.isChecked() ? "Ja" : "Nein");
}
