// The clubs of the demonstrations and their members, who are made up from lists of names.
#pragma once

#include "DemoText.h"

struct TMember {
    int IdNr; // in the archive
    int ClubNr;
    int KatNr; // of the archive, as the next
    QString KatKurz;
    QString Name, Vorname;
    int Jgg;
    bool Maennlich;
    int ChipNr;

    QString DBIdNr() const { return QString("D%1").arg(IdNr, 4, 10, QChar('0')); }
    void Put(TDataSet& table) const; // what runners of archive and competition both have
};

// The same for every demonstration.
std::vector<TMember> MakeMembers(const TDemoText& text);

// Each with the address of one of its members.
void AddClubs(const TDemoText& text, TKarteiTable& clubDB, void (*init)(TDataSet&),
              TKarteiTable& adressDB);
int AddAddress(const TDemoText& text, const TMember& member, TKarteiTable& adressDB); // its number

void MakeArchive(const TDemoText& text, const QString& verz);
