#include "engine/cursor/TwoUsersTest.cpp"
