// The base of the lists of the archive's runners. It writes a runner's line and label, and exports
// runners as CSV and as an IOF XML list of competitors.
#pragma once

#include "archive/lists/ArchivList.h"

class TOLRptArchivTeilnBaseForm : public TArchivList<TListForm> {
public:
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    QString WriteXMLRecord(int idNr) override;

protected:
    TOLRptArchivTeilnBaseForm(QWidget* owner, const char* name, const QString& title, int reportId);

    struct TClubTexte {
        QString AbkOrt, OrtAbk;
    };
    struct TKatTexte {
        QString Kurz, Lang;
    };
    // Return the texts for TeilnDB's current runner. Each club and class is looked up only once
    // while the tables are open.
    const TClubTexte& ClubTexteOfCurrentRunner();
    const TKatTexte& KatTexteOfCurrentRunner();

    TKarteiTable& TeilnDB = AddTable(ArTeiln::Table);
    TKarteiTable& KatDB = AddTable(ArKat::Table);
    TKarteiTable& ClubDB = AddTable(ArClub::Table);
    TKarteiTable& AdressDB = AddTable(ArAdress::Table);

private:
    void DeclareLineFields();
    void DeclareLabelFields();

    std::map<QString, TClubTexte> clubs_; // by number; the key for Null is an empty text
    std::map<QString, TKatTexte> kategorien_;
};
