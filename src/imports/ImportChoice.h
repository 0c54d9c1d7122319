// A group of radio buttons in an import dialog, each of which stands for a value.
//
//     Action.AddTo(OptionItems, "gb_Kat", "Kategorien",
//                  {{"rb_KatAddUpdate", "Hinzufuegen und aendern", iaAddUpdate}, …});
//     Action.Show(ImportHandler.ImportAction);               // ReadImportOptions
//     ImportHandler.ImportAction = Action.Value().toInt();   // WriteImportOptions
#pragma once

#include "framework/controls/AddControls.h"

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
    };
    void AddTo(TControlPlace to, const char* name, const QString& caption,
               const std::vector<TButton>& buttons);

    TZNGroupbox* Group = nullptr; // further controls go below the buttons

    bool Show(const QVariant& value); // without a button for it the first one, and false
    QVariant Value() const;
    QString OptionText() const; // for the protocol: "Kategorien: Hinzufügen und ändern"

private:
    using TChoice = std::pair<TZNRadioButton*, QVariant>;
    const TChoice& Chosen() const;

    std::vector<TChoice> choices_;
};

QString OptionText(const TZNCheckbox& box); // for the protocol: its caption, and yes or no
