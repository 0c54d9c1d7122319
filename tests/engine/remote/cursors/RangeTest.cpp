#include "engine/cursor/RangeTest.cpp"
