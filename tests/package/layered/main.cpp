// Exits with 1 if Serve accepts the frame "four", otherwise with 0.
bool Serve(const char* frame);

int main() { return Serve("four"); }
