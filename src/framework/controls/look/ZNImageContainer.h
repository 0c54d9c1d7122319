// The program's icons. There is a list for each purpose, and an icon has a number in its list.
//
// In resources/icons, lists.ini assigns the SVG files to lists and numbers. The build renders them
// for all usual screen scales. A number without a picture shows a crossed box.
#pragma once

#include <QIcon>
#include <QPainter>
#include <QSize>
#include <QString>

#include <memory>

class QWidget;

class TZNImageList {
public:
    const QString Name;
    const QSize Size; // on the window, not in pixels of the picture; the same for Large()
    const bool IsLarge;

    bool HasImage(int index) const;
    void Draw(QPainter& canvas, const QRect& rect, int index, double opacity = 1) const;
    QIcon Icon(int index) const;

    // The list for high resolutions, with twice as many pixels for the same size on the window.
    const TZNImageList* Large() const { return IsLarge ? this : twin_.get(); }
    const TZNImageList* Normal() const { return IsLarge ? normal_ : this; }

private:
    friend struct TZNImageModul;
    TZNImageList(const char* name, QSize size, bool hasTwin = true);
    explicit TZNImageList(const TZNImageList* normal);

    std::unique_ptr<TZNImageList> twin_;
    const TZNImageList* normal_ = nullptr;
};

struct TZNImageModul {
    // Buttons
    const TZNImageList imlNCButtons{"imlNCButtons", {16, 16}}; // title bars
    const TZNImageList imlDlgButtons{"imlDlgButtons", {16, 16}};
    const TZNImageList imlEditButtons{"imlEditButtons", {16, 16}};
    const TZNImageList imlMsgDlg{"imlMsgDlg", {32, 32}}; // message boxes

    // The menus of the main window
    const TZNImageList imlMenuMain{"imlMenuMain", {20, 20}};
    const TZNImageList imlMenuWK{"imlMenuWK", {20, 20}};
    const TZNImageList imlMenuMld{"imlMenuMld", {20, 20}};
    const TZNImageList imlMenuBahnen{"imlMenuBahnen", {20, 20}};
    const TZNImageList imlMenuStl{"imlMenuStl", {20, 20}};
    const TZNImageList imlMenuZiel{"imlMenuZiel", {20, 20}};
    const TZNImageList imlMenuErg{"imlMenuErg", {20, 20}};
    const TZNImageList imlMenuSpeaker{"imlMenuSpeaker", {20, 20}};
    const TZNImageList imlMenuZielZeitnahme{"imlMenuZielZeitnahme", {20, 20}};
    const TZNImageList imlMenuExtras{"imlMenuExtras", {20, 20}};
    const TZNImageList imlMenuArchiv{"imlMenuArchiv", {20, 20}};
    const TZNImageList imlMenuCfg{"imlMenuCfg", {20, 20}};
    const TZNImageList imlMenuWeb{"imlMenuWeb", {20, 20}};
    const TZNImageList imlMenuHilfe{"imlMenuHilfe", {20, 20}};

    // Work and report windows
    const TZNImageList imlWorkButtons{"imlWorkButtons", {20, 20}};
    const TZNImageList imlWorkBreit{"imlWorkBreit", {40, 20}};
    const TZNImageList imlWorkMld{"imlWorkMld", {20, 20}};
    const TZNImageList imlWorkBahnen{"imlWorkBahnen", {20, 20}};
    const TZNImageList imlWorkStl{"imlWorkStl", {20, 20}};
    const TZNImageList imlWorkZiel{"imlWorkZiel", {20, 20}};
    const TZNImageList imlWorkSpeaker{"imlWorkSpeaker", {20, 20}};
    const TZNImageList imlReportButtons{"imlReportButtons", {20, 20}};

    // Others
    const TZNImageList imlFensterItems{"imlFensterItems", {8, 8}}; // the list of windows
    const TZNImageList imlLEDs{"imlLEDs", {16, 16}};
    const TZNImageList imlLEDsGP{"imlLEDsGP", {16, 16}, false};
    const TZNImageList imlSonst{"imlSonst", {20, 20}};
    const TZNImageList imlEventor{"imlEventor", {32, 16}};
    const TZNImageList imlKJHeats{"imlKJHeats", {20, 20}};

    // Returns the large list if the scale is above 1.4, otherwise the normal one.
    static const TZNImageList* SwitchImageList(const QWidget* form, const TZNImageList* list);
    static const TZNImageList* SwitchImageList(double scaleFactor, const TZNImageList* list);
};

const TZNImageModul& ImageModul();
