#include "engine/cursor/CursorTest.cpp"
