// The window "Bahnverteilung": a row for each team with the forking of each leg. Below, it shows an
// example forking for each leg.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "courses/rules/TeilNamen.h"
#include "courses/windows/BahnWorkForm.h"
#include "data/rules/courses/StaffelKombis.h"

class TQVBahnVerteilungForm : public TBahnWorkForm {
public:
    explicit TQVBahnVerteilungForm(QWidget* owner);

    TZNGridView* tvTip;
    TZNMenuItem* miKombiAuto;
    TZNMenuItem* miBahnVerteilungPruefen;

protected:
    void OpenTables() override;
    void AfterVisible() override;
    void RefreshData() override;
    void EnableOwnControls() override;
    void SearchGrid(const QString& text, bool fromStart) override;
    void ValidateRecord() override;
    void WorkDBAfterPost(TDataSet& table) override;
    void WorkDBAfterCancel(TDataSet& table) override;

private:
    void BuildMenu();
    void BuildTeamView();
    void AddLegColumn(int leg);
    void BuildExampleGrid();
    TZNGridColumn& LegColumn(int leg) const;
    TKatBahnen KatOf(TGridRecord row) const; // has no legs if the class doesn't exist

    void RefreshBahnen();
    void LoadKombis(); // of all rows
    void LoadFocusedKombis();
    void ShowKombis(TGridRecord row, const TLaeuferKombis& laeufer);
    void ShowExampleKombis();
    QStringList TypedKombis(int legs) const;
    QString NormalizeTypedKombi(const QString& text, const TBahnDef& bahn);
    void StoreTeamWithKombis(const std::function<void()>& storeTeam);
    void miKombiAutoClick();

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
    TKarteiTable& RefTeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr); // all runners
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr); // the runners of one team

    TKatBahnenListe kats_;
    TBahnDefs bahnen_;
    TTeilNamen teilNamen_;
};
