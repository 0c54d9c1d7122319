// The clubs of the demos and their members, created from lists of names.
#pragma once

#include "DemoText.h"

struct TMember {
    int IdNr; // number in the archive
    int ClubNr;
    int KatNr; // class in the archive
    QString KatKurz;
    QString Name, Vorname;
    int Jgg;
    bool Maennlich;
    int ChipNr;

    QString DBIdNr() const { return QString("D%1").arg(IdNr, 4, 10, QChar('0')); }
    void Put(TDataSet& table) const; // fields that archive and competition share
};

// Returns the same members for each demo.
std::vector<TMember> MakeMembers(const TDemoText& text);

// Adds the clubs. Each gets the address of one of its members.
void AddClubs(const TDemoText& text, TKarteiTable& clubDB, void (*init)(TDataSet&),
              TKarteiTable& adressDB);
// returns its number
int AddAddress(const TDemoText& text, const TMember& member, TKarteiTable& adressDB);

void MakeArchive(const TDemoText& text, const QString& verz);
