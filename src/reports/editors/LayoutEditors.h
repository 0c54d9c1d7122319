// Registers the editors of list and label layouts for the menus of all report windows.
#pragma once

void InstallLayoutEditors();
