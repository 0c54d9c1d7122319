// The commands of the menus "Einstellungen" and "Hilfe" in the title bar. They don't need an open
// competition.
#pragma once

class TWKMainForm;

void ConnectTitleMenus(TWKMainForm& main);

// The first start of the program also calls these two functions.
void ChangeLanguage(TWKMainForm& main);
void ChangeSettingsPath(TWKMainForm& main);
