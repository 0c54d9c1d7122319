// The engine's tests bring their own.
#include "support/engine/SecondProcess.cpp" // NOLINT
