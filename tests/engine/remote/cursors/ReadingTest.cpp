#include "engine/cursor/ReadingTest.cpp"
