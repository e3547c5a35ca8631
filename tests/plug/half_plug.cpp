// Not a plug: it has only one of the functions, and finds the others in the library that it is
// linked against.
extern "C" void* NewMessage() { return nullptr; }
