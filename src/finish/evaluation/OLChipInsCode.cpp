#include "finish/evaluation/OLChipInsCode.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"

static constexpr int MostCodes = 10; // codes that are remembered

QStringList CreditedCodes() {
    return AktWK()->InsCodeList.split(QRegularExpression("\\D+"), Qt::SkipEmptyParts);
}

TOLChipInsCodeForm::TOLChipInsCodeForm(QWidget* owner) : TBaseDlgForm(owner, "OLChipInsCodeForm") {
    setWindowTitle("Posten werten");
    Items->addWidget(
        new TZNLabel("Geben Sie die Code-Nr. des Postens an, der gewertet werden soll."));
    fld_CodeNr = AddRow<TZNCombobox>(AddFormRows(), "fld_CodeNr", "Code-Nr.");
    fld_CodeNr->setEditable(true);
    fld_CodeNr->setInsertPolicy(QComboBox::NoInsert);
    fld_CodeNr->setCompleter(nullptr); // a completer would turn "3" into "31"
    Items->addWidget(new TZNLabel("Er zaehlt fuer alle, deren Chip schon gelesen ist. Wiederholen "
                                  "Sie es fuer die spaeteren."));
    Items->addWidget(new TZNLabel("Diese Aktion kann nur manuell rueckgaengig gemacht werden!"));
}

void TOLChipInsCodeForm::InitForm() {
    HelpContext = 5030;
}

int TOLChipInsCodeForm::GetInsCodeNr() {
    AktWK()->ReadInsCodes();
    const int last = AktWK()->LastInscode;
    fld_CodeNr->clear();
    fld_CodeNr->addItems(CreditedCodes());
    fld_CodeNr->setEditText(last > 0 ? QString::number(last) : QString());
    fld_CodeNr->lineEdit()->selectAll();
    fld_CodeNr->setFocus();
    return ShowModal() == mrOk ? CodeNr() : -1;
}

int TOLChipInsCodeForm::CodeNr() const {
    return fld_CodeNr->currentText().toInt();
}

void TOLChipInsCodeForm::ValidateData() {
    if (CodeNr() <= 0) SetFehler(fld_CodeNr, "Ungueltige Eingabe");
}

void TOLChipInsCodeForm::SaveData() {
    QStringList codes = CreditedCodes();
    codes.prepend(QString::number(CodeNr()));
    codes.removeDuplicates();
    AktWK()->InsCodeList = codes.mid(0, MostCodes).join(',');
    AktWK()->LastInscode = CodeNr();
    AktWK()->WriteInsCodes();
}
