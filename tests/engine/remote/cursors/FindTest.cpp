#include "engine/cursor/FindTest.cpp"
