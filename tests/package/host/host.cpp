#include "dosk/Stream.h"

int main() { dosk::outs() << "linked\n"; }
