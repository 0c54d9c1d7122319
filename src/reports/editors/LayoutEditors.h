// Plugs the editors of list and label layouts into the menus of all report windows.
#pragma once

void InstallLayoutEditors();
