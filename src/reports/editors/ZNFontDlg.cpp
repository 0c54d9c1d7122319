#include "reports/editors/ZNFontDlg.h"

namespace {
constexpr int NameWidth = 220;
constexpr int SizeWidth = 80;
constexpr int ExampleHeight = 70;
} // namespace

TZNFontForm::TZNFontForm(QWidget* owner, const TZNFont& font)
    : TBaseDlgForm(owner, "ZNFontForm"), Font(font) {
    setWindowTitle("Font");
    miHilfe->hide();
    auto* top = new QHBoxLayout;
    Items->addLayout(top);
    auto* left = new QVBoxLayout;
    auto* right = new QVBoxLayout;
    top->addLayout(left, 1);
    top->addLayout(right);

    fld_Name = AddControl<TZNFontCombobox>(left, "fld_Name");
    fld_Name->SetDesignWidth(NameWidth);
    fld_Size = AddControl<TZNFontSizeCombobox>(right, "fld_Size");
    fld_Size->SetDesignWidth(SizeWidth);
    fld_Bold = AddStyleCheckbox(left, "fld_Bold", "Fett", font.Bold);
    fld_Italic = AddStyleCheckbox(left, "fld_Italic", "Kursiv", font.Italic);
    fld_Underline = AddStyleCheckbox(left, "fld_Underline", "Unterstrichen", font.Underline);
    fld_StrikeOut = AddStyleCheckbox(left, "fld_StrikeOut", "Durchgestrichen", font.StrikeOut);
    fld_Color = AddLabeled<TZNColorButton>(right, "fld_Color", "Farbe", "Farbe");
    right->addStretch();

    fld_Example = AddControl<TZNLabel>(Items, "fld_Example");
    fld_Example->setAlignment(Qt::AlignCenter);
    fld_Example->setFixedHeight(ExampleHeight);
    // Prevents a large font from widening the dialog.
    fld_Example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

TZNCheckbox* TZNFontForm::AddStyleCheckbox(QBoxLayout* to, const char* name, const QString& caption,
                                           bool on) {
    TZNCheckbox* box = AddCheckbox(to, name, caption);
    box->setChecked(on);
    box->OnClick = [this] { ApplyChoices(); };
    return box;
}

void TZNFontForm::InitData() {
    fld_Example->setText("AaBbYyZz");
    fld_Name->SetFontName(Font.Name);
    fld_Size->SetFontName(Font.Name);
    fld_Size->SetValue(Font.Size);
    fld_Color->SetColorValue(Font.Color);
    ApplyChoices();

    fld_Name->OnChange = [this] {
        Font.Name = fld_Name->FontName();
        fld_Size->SetFontName(Font.Name);
        ApplyChoices();
    };
    fld_Size->OnChange = [this] { ApplyChoices(); };
    fld_Color->OnColorChanged = [this] { ApplyChoices(); };
}

void TZNFontForm::ApplyChoices() {
    if (fld_Size->Value() > 0) Font.Size = fld_Size->Value();
    Font.Bold = fld_Bold->isChecked();
    Font.Italic = fld_Italic->isChecked();
    Font.Underline = fld_Underline->isChecked();
    Font.StrikeOut = fld_StrikeOut->isChecked();
    Font.Color = fld_Color->ColorValue();

    fld_Example->setFont(Font.ToQFont());
    QPalette colors = fld_Example->palette();
    colors.setColor(QPalette::WindowText, Font.Color);
    fld_Example->setPalette(colors);
}
