// A library without any function that the program looks for.
extern "C" void SomethingElse() {}
