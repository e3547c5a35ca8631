// Names nothing of libparcel.so, which only the framework calls.
#include <zilo/worker.h>

int main() { return Worker::Receive({}, "four"); }
