// A dialog that overrides all hooks, as an example. Records the calls and the form's state.
#pragma once

#include "framework/controls/edits/ZNEditControls.h"
#include "framework/dialogs/BaseDlg.h"

// The hooks append their names to a static list in the order in which they run, and a test fetches
// that order with Calls().
class TSampleForm : public TBaseDlgForm {
public:
    explicit TSampleForm(QWidget* owner) : TBaseDlgForm(owner, "SampleForm") {
        setWindowTitle("Zahl eingeben");
        fld_Name = Named("fld_Name", new TZNTextEdit);
        fld_Anz = Named("fld_Anz", new TZNIntegerEdit);
        fld_Text = Named("fld_Text", new TZNMemoEdit);
        QFormLayout* fields = AddFormRows();
        fields->addRow(new TZNLabel("Vereine"), fld_Name);
        fields->addRow(new TZNLabel("Start_fee2"), fld_Anz);
        fields->addRow(new TZNLabel("Adressen"), fld_Text);
    }

    // Returns the calls since the last Calls().
    static QString Calls() { return std::exchange(calls, {}).join(' '); }

    // Static, so a name saved by one form is loaded by the next one in InitData.
    static inline QString StoredName; // replaces the tables of a real dialog
    // Set it before the form is initialised, because InitForm copies it into AllowResize.
    static inline bool Resizable = false;

    TZNTextEdit* fld_Name;
    TZNIntegerEdit* fld_Anz;
    TZNMemoEdit* fld_Text;

protected:
    void InitForm() override {
        Call("InitForm");
        HelpContext = 4711;
        AllowResize = Resizable;
    }
    void TranslateForm() override { Call("TranslateForm"); }
    void InitData() override {
        Call("InitData");
        fld_Name->setText(StoredName);
    }
    void AfterShow() override {
        Call("AfterShow");
        // AfterShow and CloseOK pass on to the base class, whereas the other hooks only record the
        // call or do work of their own.
        TBaseDlgForm::AfterShow();
    }
    void AdjustLayout() override { Call("AdjustLayout"); }
    void RealignControls() override { Call("RealignControls"); }

    void ValidateData() override {
        Call("ValidateData");
        // Both fields are checked for input before CheckFehler is called, and the range from 1 to
        // 9 comes last.
        CheckEingabe(fld_Name);
        CheckEingabe(fld_Anz);
        CheckFehler();
        if (!fld_Anz->CheckBereich(1, 9)) SetFehler(fld_Anz, "Ungueltige Eingabe");
    }
    void SaveData() override {
        Call("SaveData");
        StoredName = fld_Name->text();
    }
    void CloseOK() override {
        Call("CloseOK");
        TBaseDlgForm::CloseOK();
    }
    void DoClose() override { Call("DoClose"); }
    void FreeObjects() override { Call("FreeObjects"); }

    void SaveOrgSizes() override { Call("SaveOrgSizes"); }
    void BeforeRescale() override { Call("BeforeRescale"); }
    void RescaleControls(int oldDpi, int newDpi) override {
        // Tells a call with an unchanged resolution from a real change: 96 to 96 is recorded as
        // "RescaleControls", 96 to 144 as "scaled".
        Call(oldDpi == newDpi ? "RescaleControls" : "scaled");
    }

private:
    static void Call(const char* hook) { calls += hook; }
    // Shared by all sample forms, so two open at once would mix their calls.
    static inline QStringList calls;
};
