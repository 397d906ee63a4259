// The command `orvex`: what a program that links the engine can do, from the command line.
#include <iostream>

int main() {
    std::cerr << "orvex: name a report to show, for example: orvex examples/orders.orvex\n";
    return 2;
}
