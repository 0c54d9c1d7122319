// The base of the finish's lists and runs. Each build reads a TZielSnapshot, and lines are made
// from that. It brings the selection of runners, and the fields of a runner and of his team. Who is
// selected stays so in whichever record of his leg he is when the rows are read anew.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/checks/ZielSnapshot.h"
#include "reports/window/ListForm.h"

// The fields of the selection.
namespace Ausw {
constexpr auto IdNr = "IdNr", StartNr = "StartNr", LNr = "LNr", Club = "Club", StBez = "StBez",
               KatKurz = "KatKurz", Bahn = "Bahn", Kombi = "Kombi", ChipNr = "ChipNr",
               Name = "Name", Vorname = "Vorname", Start = "Start", Ziel = "Ziel", ncKen = "ncKen";
} // namespace Ausw

class TZielListForm : public TListForm {
public:
    TZNCheckCombobox* fld_SelectLNr = nullptr; // with the selection of runners

    void CloseTables() override;

protected:
    // It has neither labels nor an export, unless it names label layouts.
    TZielListForm(QWidget* owner, const char* name, const TListInfo& info);

    // For constructors. Without names of columns it has the usual ones.
    enum TReserve { WithReserve, WithoutReserve };
    void DefineLaeuferAuswahl(TReserve reserve, QStringList columns = {});
    void SelectEverybody(); // for windows that remember no selection

    const TZielSnapshot&
    Snapshot(); // read when it is first needed, and kept until the tables close

    // Lines in layout 1 or 2 of the selected runner, if he, his team and its class are still there.
    virtual void WriteLaeufer(const TZielLaeufer& laeufer);
    virtual TReportFelder BuildTeilnZeile(const TZielLaeufer& laeufer); // layout 1
    void WriteTeilnZeile(const TZielLaeufer& laeufer);
    bool TeilnGefunden = false; // this build has made such a line

    // A group's header and a blank line. The text is native, and rest is put behind it.
    void WriteHeading(const QString& text, const QString& rest = {});
    void WriteBetweenBlanks(const QString& text);
    void WriteBlanks(int count);
    static QString TimeOfDayText(const QDateTime& moment); // nothing for an invalid one

    void AppendAuswahlRows() override;
    void ApplyZeitFormat() override;
    void BeforeWrite() override; // takes new runners into the selection
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    struct TRunner {
        int Team, Leg;
        TPersonKey Laeufer;
        bool operator==(const TRunner&) const = default;
    };
    using TRunners = std::map<int, TRunner>; // by their IdNr
    static std::optional<int> FindIdNrOf(const TRunner& runner, const TRunners& runners, int first);
    std::optional<int> FindFormerIdNr(const TRunners& former, TGridRecord row) const;
    bool IsLegChosen(TGridRecord row) const;
    void RefreshAuswahlRows();

    std::optional<TZielSnapshot> snapshot_;
    TRunners listed_; // in the selection
    TReserve reserve_ = WithReserve;
};
