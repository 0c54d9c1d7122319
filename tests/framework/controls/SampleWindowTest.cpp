// Shows all menus, panels and simple controls, and saves pictures of them for visual checks. The
// environment variable QT_SCALE_FACTOR enlarges the pictures.
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNColorButton.h"
#include "framework/controls/ZNFensterMenuItem.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNPageControl.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/look/ZNStyle.h"
#include "support/framework/Windows.h"

namespace {

// Adds the pixel ratio, so that pictures of different scales don't overwrite each other: "sample"
// becomes "sample-1.5" at a ratio of 1.5.
QString PictureName(const QString& name) {
    return QString("%1-%2").arg(name).arg(qApp->devicePixelRatio());
}

// A window that stacks a title bar, a menu bar, a middle row and a status line without gaps. The
// middle row has the settings on the left, the pages above the selection panel in the centre, and
// the window list on the right. Parts that the tests click or fold get a name through Named(), by
// which Find() gets them back, so a renamed part must be renamed in the tests too.
class SampleForm : public TZNForm {
public:
    explicit SampleForm(QWidget* owner) : TZNForm(owner) {
        setObjectName("SampleForm");
        resize(900, 520);
        auto* whole = new QVBoxLayout(this);
        whole->setContentsMargins(0, 0, 0, 0);
        whole->setSpacing(0);
        whole->addWidget(TitleBar());
        whole->addWidget(MenuBar());
        auto* middle = new QHBoxLayout;
        middle->addWidget(Settings());
        auto* work = new QVBoxLayout;
        // The stretch factor gives the pages the height that the selection panel releases when it
        // closes.
        work->addWidget(Pages(), 1);
        work->addWidget(Selection());
        middle->addLayout(work, 1);
        middle->addWidget(WindowList());
        whole->addLayout(middle, 1);
        whole->addWidget(StatusLine());
    }

protected:
    // Works on the controls that exist at this point, so the constructor must have built them all
    // before.
    void AfterConstruction() override {
        InitFormFonts(this);
        MLTranslateForm(this);
    }

private:
    QWidget* TitleBar() {
        auto* title = Named("FormTitle", new TZNWorkPanel);
        title->SetFill(Look::TitleBar);
        title->setFixedHeight(27);
        auto* row = new QHBoxLayout(title);
        row->setContentsMargins(3, 1, 3, 1);
        auto* icon = Named("FormIcon", new TZNFormIcon);
        icon->SetImage(&ImageModul().imlMenuMain, 1);
        row->addWidget(icon);
        row->addWidget(new TZNLabel("Meldungen"), 1);
        row->addWidget(Item("miHilfe", "Hilfe", &ImageModul().imlNCButtons, 2));
        return title;
    }

    // Makes the entries of the title bar, the menu bar and the groups. The image is an index into
    // the list, and an empty name is used for entries that no test looks up.
    TZNMenuItem* Item(const char* name, const QString& caption, const TZNImageList* list,
                      int image) {
        auto* item = Named(name, new TZNMenuItem);
        item->setText(caption);
        item->setToolTip(caption);
        item->SetImage(list, image);
        return item;
    }

    QWidget* MenuBar() {
        const TZNImageModul& images = ImageModul();
        auto* bar = Named("mnWorkMenue", new TZNMenuBar);
        auto* entries = Item("miMld", "Meldungen", &images.imlMenuMain, 1);
        auto* courses = Item("miBahnen", "Bahnen", &images.imlMenuMain, 2);
        auto* dead = Item("miStl", "Startliste", &images.imlMenuMain, 3);
        // Shows the disabled look next to two enabled entries; this entry gets no submenu.
        dead->setEnabled(false);
        for (auto* item : {entries, courses, dead}) bar->Items->addWidget(item);
        bar->Items->addWidget(new TZNMenuSeparator);
        bar->Items->addWidget(Item("miRefresh", "Aktualisieren", &images.imlWorkButtons, 0));

        // The submenu is created with the form as its parent and then linked to its entry, so that
        // a click on miMld opens it.
        auto* entriesMenu = Named("smMld", new TZNSubMenu(this));
        entries->SetSubMenu(entriesMenu);
        auto* column = entriesMenu->AddColumn();
        column->Items->addWidget(Group("Bearbeiten", {"Meldungen", "Startgeld-Einstellungen"}));
        column->Items->addWidget(Group("Importieren", {"Laeufernamen", "Kategorien"}));
        // Group() returns the box, so a highlighted heading and one more entry can follow the two
        // plain ones.
        auto* reports = Group("Berichte - Teilnehmer", {"Staffeln einzeln", "Kategorien"});
        auto* heading = new TZNHeaderPanel;
        heading->SetCaption("Teilnehmerzahlen");
        heading->SetHighlightHeader(true);
        reports->Items->addWidget(heading);
        reports->Items->addWidget(Item("", "Vereine", &images.imlMenuMld, 3));
        entriesMenu->AddColumn()->Items->addWidget(reports);

        auto* coursesMenu = Named("smBahnen", new TZNSubMenu(this));
        courses->SetSubMenu(coursesMenu);
        coursesMenu->AddColumn()->Items->addWidget(
            Group("Bearbeiten", {"Bahnverteilung", "Kategorien", "Bahnen", "Ersatzposten"}));
        return bar;
    }

    TZNGroupbox* Group(const QString& caption, const QStringList& items) {
        auto* group = new TZNGroupbox(caption);
        // The position also picks the picture: the second caption gets image 1.
        for (int i = 0; i < items.size(); ++i) {
            group->Items->addWidget(Item("", items[i], &ImageModul().imlMenuMld, i));
        }
        return group;
    }

    QWidget* Settings() {
        auto* panel = Named("spWorkLeft", new TZNSlidePanel(Qt::LeftEdge));
        panel->SetCaption("Einstellungen");
        auto* bar = Named("tbWorkLeft", new TZNToolBar(Qt::Vertical));
        panel->Items->addWidget(bar);
        auto* options = new TZNGroupbox("Optionen");
        options->SetUserCanFold(true);
        options->Items->setSpacing(3);
        auto* all = new TZNCheckbox;
        all->setText("Alle Etappen");
        all->setChecked(true);
        options->Items->addWidget(all);
        for (const char* caption : {"Vorname Name", "Name, Vorname"}) {
            auto* choice = new TZNRadioButton;
            choice->setText(caption);
            // True only for "Vorname Name", as the other caption starts with N. The picture thus
            // has one checked and one unchecked button.
            choice->setChecked(caption[0] == 'V');
            options->Items->addWidget(choice);
        }
        auto* closed = new TZNGroupbox("Zeitformat");
        closed->SetUserCanFold(true);
        closed->Items->addWidget(new TZNSwitch);
        // Folded only after it has its content, so the picture shows a closed box between two open
        // ones.
        closed->SetIsOpen(false);
        auto* plain = new TZNGroupbox("Anzeige");
        plain->SetHasWhiteGround(true);
        plain->Items->addWidget(new TZNTrackBar);
        for (auto* group : {options, closed, plain}) bar->Items->addWidget(group);
        bar->Items->setSpacing(3);
        return panel;
    }

    QWidget* Pages() {
        auto* pages = Named("Pages", new TZNPageControl);
        auto* first = new QWidget;
        auto* column = new QVBoxLayout(first);
        auto* row = new QHBoxLayout;
        auto* ok = new TZNButton;
        ok->setText("OK");
        ok->SetImage(&ImageModul().imlDlgButtons, 0);
        ok->SetDefaultButton(true);
        auto* cancel = new TZNButton;
        cancel->setText("Abbrechen");
        cancel->SetImage(&ImageModul().imlDlgButtons, 2);
        auto* link = new TZNButton;
        link->setText("Vereine");
        link->SetLinkButton(true);
        // The element type is written out because the braces mix pointers to different classes,
        // from which no common type can be deduced.
        for (QWidget* control : std::initializer_list<QWidget*>{
                 ok, cancel, link, Named("fld_Color", new TZNColorButton), new TZNCSLed,
                 new TZNSwitch}) {
            row->addWidget(control);
        }
        // Takes the spare width, so that the controls stay together on the left.
        row->addStretch();
        column->addLayout(row);
        auto* bar = new TZNProgressbar;
        bar->setValue(40);
        // The text is set on its own and doesn't follow from the value, so both must be changed
        // together.
        bar->SetStatusText("40/100");
        column->addWidget(bar);
        auto* path = new TZNLabel("C:/Benutzer/Veranstalter/Wettkaempfe/Altdorf 2024/Staffel");
        // Far too long for the 220 pixels allowed below, so the picture shows how a path is
        // shortened.
        path->SetEllipsis(ekPath);
        path->setMaximumWidth(220);
        column->addWidget(path);
        auto* text = new TZNTextPanel;
        text->SetCaption("AaBbYyZz");
        column->addWidget(text);
        column->addStretch();
        pages->addTab(first, "Staffeln");
        pages->addTab(new QWidget, "Laeufer");
        pages->addTab(new QWidget, "Gesperrt");
        // Tabs count from 0, so this is the third one, "Gesperrt".
        pages->setTabEnabled(2, false);
        return pages;
    }

    QWidget* Selection() {
        auto* panel = Named("spWorkBottom", new TZNSlidePanel(Qt::BottomEdge));
        panel->SetCaption("Auswahl");
        panel->SetOpenedLimits(60, 300);
        // Must lie within the limits set just before, 60 to 300.
        panel->SetOpenedSize(80);
        panel->Items->addWidget(new TZNLabel("Alle Kategorien"));
        return panel;
    }

    QWidget* WindowList() {
        auto* list = Named("fld_OpenWorks", new TZNGroupbox("Work_Forms"));
        // Too narrow for the second caption below, so that line shows how a long text is handled.
        list->setFixedWidth(170);
        for (const char* caption :
             {"Meldungen", "Startzeiten fuer den Notstart pro Kategorie", "Ergebnisse"}) {
            auto* line = new TZNFensterMenuItem;
            line->btnForm->setText(caption);
            line->btnForm->SetImage(&ImageModul().imlMenuMain, 1);
            // The first letter tells the captions apart: M highlights the first line, E changes
            // the last one below, and the middle line stays plain.
            line->btnForm->SetHighlightLink(caption[0] == 'M');
            if (caption[0] == 'E') {
                line->SwitchToFav();
                line->ShowOpenIndicator(true);
            }
            list->Items->addWidget(line);
        }
        list->Items->addStretch();
        return list;
    }

    QWidget* StatusLine() {
        auto* line = Named("WorkStatusLine", new TZNStatusLine);
        auto* led = new TZNCSLed;
        led->SetLedStatus(3);
        line->InitLayout({new TZNLabel("Geaendert"), new TZNMenuSeparator,
                          new TZNLabel("Satz gespeichert"), new TZNMenuSeparator, led});
        return line;
    }
};

class SampleWindow : public testing::Test {
protected:
    // The style is installed first, so that the form's controls are created under it. Settle()
    // then lets the layouts finish before a test clicks or takes a picture.
    SampleWindow() {
        InstallZNStyle();
        form = TFormPtr(CreateForm<SampleForm>(nullptr));
        form->show();
        Settle();
    }
    template <class Part>
    Part* Find(const char* name) {
        return FindPart<Part>(form.get(), name);
    }

    TFormPtr<SampleForm> form;
};

// Simulates a control's state without a user.
QPixmap InState(QWidget* control, TZNState state) {
    // A button takes the state itself. In other controls the first button inside takes it, and
    // where there is none, the pressed state looks like the normal one.
    auto* button = qobject_cast<QAbstractButton*>(control);
    if (!button) button = control->findChild<QAbstractButton*>(); // header of a group box
    // Each mark is set or cleared on every call, because one control goes through all states in
    // turn and must not keep anything of the state before.
    control->setEnabled(state != csDisabled);
    control->setAttribute(Qt::WA_UnderMouse, state == csHot);
    if (button) {
        button->setAttribute(Qt::WA_UnderMouse, state == csHot);
        button->setDown(state == csPressed);
    }
    if (state == csFocused) {
        control->setFocus();
    } else {
        control->clearFocus();
    }
    // The parent window has no layout, so the control gets its size here. A maximum width still
    // holds: the tab strip stays at 130 even if its hint is wider.
    control->resize(control->sizeHint());
    return control->grab();
}

} // namespace

TEST_F(SampleWindow, Pictures) {
    Picture(form.get(), PictureName("sample"));
    Click(Find<QWidget>("miMld"));
    Picture(form.get(), PictureName("sample-menu"));
    // Without this the open menu would still be in the next picture.
    HideSubMenus(form.get());
    Find<TZNSlidePanel>("spWorkLeft")->SetIsOpen(false);
    Find<TZNSlidePanel>("spWorkBottom")->SetIsOpen(false);
    // Folding the panels moves the colour button, so the layouts must be done before it is
    // clicked.
    Settle();
    Click(Find<QWidget>("fld_Color"));
    Picture(form.get(), PictureName("sample-closed"));
    Find<TZNSlidePanel>("spWorkLeft")->SetIsOpen(true);
    // The colour grid closes when the focus goes elsewhere, so it is gone before the window
    // shrinks.
    form->setFocus();
    form->resize(500, 240);
    // Nested layouts pass a new size down step by step. Several rounds let the innermost controls
    // arrive at their final size before the picture is taken.
    for (int level = 0; level < 6; ++level) Settle();
    Picture(form.get(), PictureName("sample-narrow"));
}

TEST_F(SampleWindow, PicturesOfAllStates) {
    QWidget window;
    window.resize(200, 100);
    std::vector<std::pair<QWidget*, QString>> controls;
    // Generic in the control's type, so that the result keeps its class and a setter of that class
    // can follow in the same line. The window becomes the owner.
    const auto add = [&](auto* control, const char* caption) {
        control->setText(caption);
        control->setParent(&window);
        controls.emplace_back(control, caption);
        return control;
    };
    add(new TZNButton, "Speichern")->SetImage(&ImageModul().imlDlgButtons, 0);
    add(new TZNButton, "Link")->SetLinkButton(true);
    add(new TZNMenuItem, "Meldungen")->SetImage(&ImageModul().imlMenuMain, 1);
    add(new TZNCheckbox, "Alle")->setChecked(true);
    add(new TZNCheckbox, "Keine");
    add(new TZNCheckbox, "Fest")->SetReadOnly(true);
    add(new TZNRadioButton, "Absolut")->setChecked(true);
    add(new TZNRadioButton, "Laufzeit");
    add(new TZNSwitch, "Ein")->setChecked(true);
    add(new TZNSwitch, "Aus");
    add(new TZNCSLed, "LED");
    add(new TZNColorButton, "Farbe")->SetColorValue(Qt::red);
    // The remaining controls are registered without add(), which would overwrite their text or
    // needs a setText(). Their names in the sheet are independent of what they show.
    auto* track = new TZNTrackBar(&window);
    track->setValue(40);
    controls.emplace_back(track, "TrackBar");
    controls.emplace_back(new TZNLabel("Startzeit", &window), "Label");
    auto* group = new TZNGroupbox("Optionen", &window);
    group->SetUserCanFold(true);
    group->Items->addWidget(new QWidget);
    controls.emplace_back(group, "Groupbox");
    auto* tabs = new TZNWorkTab(&window); // wider than the window
    for (const char* caption : {"Staffeln", "Laeufer", "Vereine"}) tabs->addTab(caption);
    tabs->setMaximumWidth(130);
    controls.emplace_back(tabs, "WorkTab");
    window.show();
    // Qt gives the keyboard focus only to a control in the active window, so the focused state
    // depends on this.
    window.activateWindow();
    Settle();

    // One row of 45 units for each control, turned into real pixels: 16 controls at a ratio of 2
    // give 1800 by 1440.
    QImage sheet(QSize(900, 45 * int(controls.size())) * qApp->devicePixelRatio(),
                 QImage::Format_RGB32);
    // Lets the painter count in the same units as the controls. Without it, everything would fill
    // only a quarter of the sheet at a ratio of 2.
    sheet.setDevicePixelRatio(qApp->devicePixelRatio());
    sheet.fill(Qt::white);
    QPainter canvas(&sheet);
    canvas.setFont(GetStdFont());
    int y = 5;
    for (const auto& [control, caption] : controls) {
        canvas.drawText(5, y + 15, caption);
        for (const TZNState state : {csNormal, csHot, csPressed, csFocused, csDisabled}) {
            // The state's number gives the column: a state with the value 2 starts at 80 + 320 =
            // 400.
            canvas.drawPixmap(80 + 160 * state, y, InState(control, state));
        }
        y += 45;
    }
    canvas.end();
    Picture(sheet, PictureName("states"));
}
