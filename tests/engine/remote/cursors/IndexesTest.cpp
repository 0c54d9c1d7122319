#include "engine/cursor/IndexesTest.cpp"
