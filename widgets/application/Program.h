#pragma once

/// The whole run of the program. Exit codes: 0 a normal end, help, or a URI that a running copy took; 1 it
/// could not start, or the agreement was declined; 2 a wrong command line.
int RunProgram(int argc, char** argv);
