// What the entries of the menus "Einstellungen" and "Hilfe" in the title bar do. They need no open
// competition.
#pragma once

class TWKMainForm;

void ConnectTitleMenus(TWKMainForm& main);

// These two are also the questions of the first start.
void ChangeLanguage(TWKMainForm& main);
void ChangeSettingsPath(TWKMainForm& main);
