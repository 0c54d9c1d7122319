// The base of the windows that list or correct runners at the finish. It provides the selection of
// runners, and the fields of a runner and his team. A selected runner stays selected even if his
// IdNr changes.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/checks/ZielSnapshot.h"
#include "reports/window/ListForm.h"

namespace Ausw {
constexpr auto IdNr = "IdNr", StartNr = "StartNr", LNr = "LNr", Club = "Club", StBez = "StBez",
               KatKurz = "KatKurz", Bahn = "Bahn", Kombi = "Kombi", ChipNr = "ChipNr",
               Name = "Name", Vorname = "Vorname", Start = "Start", Ziel = "Ziel", ncKen = "ncKen";
} // namespace Ausw

class TZielListForm : public TListForm {
public:
    TZNCheckCombobox* fld_SelectLNr = nullptr; // null without a selection of runners

    void CloseTables() override;

protected:
    // The window has no export, and labels only if `info` names their layouts.
    TZielListForm(QWidget* owner, const char* name, const TListInfo& info);

    // Creates the selection of runners. Shows the usual columns if `shownColumns` is empty. Call it
    // in the constructor.
    enum TReserve { WithReserve, WithoutReserve };
    void DefineLaeuferAuswahl(TReserve reserve, QStringList shownColumns = {});
    void SelectEverybody(); // for windows that remember no selection

    const TZielSnapshot&
    Snapshot(); // read when it is first needed, and kept until the tables close

    // Writes a selected runner's lines. Called only if his team and its class exist.
    virtual void ProcessLaeufer(const TZielLaeufer& laeufer);
    virtual TReportFelder BuildLaeuferZeile(const TZielLaeufer& laeufer); // layout 1
    void WriteTeilnZeile(const TZielLaeufer& laeufer);
    bool TeilnGefunden = false; // this build has written a runner's line

    // Writes a group's header and a blank line. Translates `text`, and appends `rest`.
    void WriteHeading(const QString& text, const QString& rest = {});
    void WriteBetweenBlankLines(const QString& text);
    void WriteBlankLines(int count);
    static QString TimeOfDayText(const QDateTime& moment); // empty for an invalid moment

    void FillMemAuswahl() override;
    void ApplyZeitFormat() override;
    void BeforeWrite() override; // adds new runners to the selection
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    struct TRunner {
        int Team, Leg;
        TPersonKey Laeufer;
        bool operator==(const TRunner&) const = default;
    };
    using TRunners = std::map<int, TRunner>; // by their IdNr
    static std::optional<int> FindIdNrOf(const TRunner& runner, const TRunners& runners,
                                         int likelyIdNr);
    std::optional<int> FindFormerIdNr(const TRunners& former, TGridRecord row) const;
    bool IsLegChosenExplicitly(TGridRecord row) const;
    void RefreshAuswahlRows();

    std::optional<TZielSnapshot> snapshot_;
    TRunners listed_; // runners in the selection
    TReserve reserve_ = WithReserve;
};
