// Input controls for a record's fields in a side panel. Add() gets each field's name and caption:
//
//     AdressFelder.Add(group, "fld_Adresse", {{"Strasse", "Strasse"}, {"Zus", "Address_Line2"}});
//     AdressFelder.OnTyped = [this] { AdresseTyped(); };
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/work/FeldTexte.h"
#include "framework/work/SpaltenCheck.h"

class TPanelFelder {
public:
    struct TFeld {
        const char* Name; // of the field
        const char* Caption;
        bool IsNumber = false;
    };
    // Adds an edit for each field, with `name` and the field's name as object name.
    void Add(TZNGroupbox* group, const QByteArray& name, const std::vector<TFeld>& fields);

    TEvent<> OnTyped; // also when the program has changed a text
    TEvent<> OnEnter;
    TEvent<bool& /*handled*/> OnEscape;

    TZNCustomEdit* Edit(const QString& field) const { return edits_.at(field); }

    void Clear();
    void Show(const TDataSet& table);          // the current record
    void SetMaxLengths(const TDataSet& table); // limits typed texts to the sizes of the fields
    TFeldTexte Texts() const;                  // without blanks at their ends

private:
    std::map<QString, TZNCustomEdit*> edits_;
    std::map<QString, QString> shown_;
};

// Lets the input checks mark errors at the edits of a panel.
class TPanelCheck : public TSpaltenCheck {
public:
    TPanelCheck(TBaseWorkForm& form, TZNGridView& view, const TPanelFelder& felder)
        : TSpaltenCheck(form, view), form_(form), felder_(felder) {}

    void SetFehler(const QString& field, const QString& text) override {
        form_.SetFehler(felder_.Edit(field), text);
    }

private:
    TBaseWorkForm& form_;
    const TPanelFelder& felder_;
};

QFormLayout* AddFieldRows(TZNGroupbox* group);
// Adds a row at the top of a panel: `first` at the left, a close button at the right.
TZNGraphicButton* AddCloseButtonRow(TZNFoldPanel* panel, const char* name, const QString& hint,
                                    QWidget* first = nullptr);
QVBoxLayout* AddScrollArea(TZNFoldPanel* panel);
