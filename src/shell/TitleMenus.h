// The commands of the menus "Einstellungen" and "Hilfe" in the title bar.
#pragma once

class TWKMainForm;

void ConnectTitleMenus(TWKMainForm& main);

// Both functions are also called on the first program start.
void ChangeLanguage(TWKMainForm& main);
void ChangeSettingsPath(TWKMainForm& main);
