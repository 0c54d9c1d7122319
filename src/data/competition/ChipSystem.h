#pragma once

enum class TChipSystem { Daze, SportIdent }; // stored as these numbers
