#include "data/rules/names/StaffelTexte.h"

#include "data/race/OpTyp.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

int GetTeilnStLNr(TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    return teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() ? SplitLNr(lNr).Leg : lNr;
}

QString GetTeamBezText(TDataSet& teilnDB, TDataSet& clubDB) {
    const QString bez = teilnDB.FieldByName(Teiln::StBez).AsString();
    const QString club = GetClubText(teilnDB.FieldByName(Teiln::ClubNr).Value(), clubDB, true);
    return FormatTeamBez(club, bez);
}

QString GetStartNrAndTeamBez(TDataSet& teilnDB, TDataSet& clubDB) {
    const QString startNr = teilnDB.FieldByName(Teiln::StartNr).AsString();
    return (startNr + "  " + GetTeamBezText(teilnDB, clubDB)).trimmed();
}

QString FormatTeamBez(const QString& club, const QString& stBez) {
    return club.isEmpty() || stBez.isEmpty() ? club + stBez : club + ' ' + stBez;
}

QString GetZielstempelText(int pos, int code) {
    if (code == ZielCodeNr) return MLText("Zielstempel");
    if (code <= 0) return {};
    return pos > 0 ? QString("%1 (%2)").arg(pos).arg(code) : QString::number(code);
}

void ParseZielstempelText(const QString& text, int& pos, int& code) {
    if (text == MLText("Zielstempel")) {
        pos = code = ZielCodeNr;
        return;
    }
    const qsizetype bracket = text.indexOf('(');
    pos = bracket < 0 ? 0 : StrToIntVal(text.left(bracket).trimmed(), true);
    const QString codeText = text.mid(bracket + 1).section(')', 0, 0);
    code = StrToIntVal(codeText.trimmed(), false);
}
