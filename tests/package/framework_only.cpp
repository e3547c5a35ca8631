// Calls only the framework, and needs libparcel.so all the same.
#include <zilo/worker.h>

int main() { return Worker::Receive({}, "four"); }
