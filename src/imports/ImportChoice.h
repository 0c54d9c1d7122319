// Radio buttons in an import dialog, each of which stands for a value. A button that deletes data
// is never preselected.
//
//     Action.AddTo(OptionItems, "gb_Kat", "Kategorien",
//                  {{"rb_KatAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
//                   TImportChoice::DeletingButton("rb_KatNeu", iaNeu), …});
//     Action.RestrictDeletionIn(Clubs); // clubs can be deleted only if Action deletes too
//     Action.SelectOrDefault(ImportHandler.ImportAction);    // ReadImportOptions
//     ImportHandler.ImportAction = Action.Value().toInt();   // WriteImportOptions
#pragma once

#include "framework/controls/AddControls.h"

#include <functional>

// A group of radio buttons. Declare it as a member of the dialog, since the buttons refer to it.
class TImportChoice {
public:
    struct TButton {
        TButton(const char* name, const QString& caption, int value)
            : Name(name), Caption(caption), Value(value) {}
        TButton(const char* name, const QString& caption, const QString& value)
            : Name(name), Caption(caption), Value(value) {}

        const char* Name;
        QString Caption; // German, not translated
        QVariant Value;
        bool Deletes = false;
    };
    static TButton DeletingButton(const char* name, int value); // "Loeschen und neu erzeugen"
    void AddTo(TControlPlace to, const char* name, const QString& caption,
               const std::vector<TButton>& buttons);

    TZNGroupbox* Group = nullptr; // further controls go below the buttons

    // Selects the button with this value. If there is none, or if it deletes data, selects the
    // default and returns false.
    bool SelectOrDefault(const QVariant& value);
    QVariant Value() const;
    bool Deletes() const { return CurrentChoice().Deletes; }

    // Allows `other` to delete data, and `deletingBox` to be ticked, only while this choice deletes
    // too.
    void RestrictDeletionIn(TImportChoice& other);
    void RestrictDeletionIn(TZNCheckbox& deletingBox);
    QString OptionText() const; // for the protocol: "Kategorien: Hinzufügen und ändern"

private:
    struct TChoice {
        TZNRadioButton* Button;
        QVariant Value;
        bool Deletes;
    };
    const TChoice& CurrentChoice() const;
    const TChoice& DefaultChoice() const; // the first button that doesn't delete
    void EnableDeletion(bool on);
    void RunNowAndOnDeletionChange(const std::function<void(bool deletes)>& handler);

    std::vector<TChoice> choices_;
};

QString
CaptionWithYesOrNo(const TZNCheckbox& box); // for the protocol: the caption with "Ja" or "Nein"
