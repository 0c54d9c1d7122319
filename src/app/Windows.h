#pragma once

void RegisterWindows();
