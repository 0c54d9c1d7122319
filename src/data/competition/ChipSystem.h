// The punching system of a competition.
#pragma once

enum class TChipSystem { Daze, SportIdent }; // stored as these numbers
