#include "widgets/application/Program.h"

int main(int argc, char** argv)
{
    return RunProgram(argc, argv);
}
