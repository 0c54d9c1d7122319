// A group of radio buttons in an import dialog, each of which stands for a value. One that deletes
// has to be chosen each time: it is never preselected, whatever was chosen the last time.
//
//     Action.AddTo(OptionItems, "gb_Kat", "Kategorien",
//                  {{"rb_KatAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
//                   TImportChoice::DeletingButton("rb_KatNeu", iaNeu), …});
//     Action.LinkDeletion(Clubs); // theirs only together with this one
//     Action.Show(ImportHandler.ImportAction);               // ReadImportOptions
//     ImportHandler.ImportAction = Action.Value().toInt();   // WriteImportOptions
#pragma once

#include "framework/controls/AddControls.h"

#include <functional>

// A member of the dialog; the controls are the dialog's.
class TImportChoice {
public:
    struct TButton {
        TButton(const char* name, const QString& caption, int value)
            : Name(name), Caption(caption), Value(value) {}
        TButton(const char* name, const QString& caption, const QString& value)
            : Name(name), Caption(caption), Value(value) {}

        const char* Name;
        QString Caption; // native
        QVariant Value;
        bool Deletes = false;
    };
    static TButton DeletingButton(const char* name, int value); // "Loeschen und neu erzeugen"
    void AddTo(TControlPlace to, const char* name, const QString& caption,
               const std::vector<TButton>& buttons);

    TZNGroupbox* Group = nullptr; // further controls go below the buttons

    // Without a button for it, or with a deleting one, the first; the result is false then.
    bool Show(const QVariant& value);
    QVariant Value() const;
    bool Deletes() const { return CurrentChoice().Deletes; }

    // What comes along can be deleted only while this choice deletes too.
    void LinkDeletion(TImportChoice& other);
    void LinkDeletion(TZNCheckbox& box);
    QString OptionText() const; // for the protocol: "Kategorien: Hinzufügen und ändern"

private:
    struct TChoice {
        TZNRadioButton* Button;
        QVariant Value;
        bool Deletes;
    };
    const TChoice& CurrentChoice() const;
    const TChoice& DefaultChoice() const; // the first that doesn't delete
    void EnableDeletion(bool on);
    void WhenDeletionChanges(const std::function<void(bool deletes)>& handler);

    std::vector<TChoice> choices_;
};

QString OptionText(const TZNCheckbox& box); // for the protocol: its caption, and yes or no
