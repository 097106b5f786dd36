#include "Console.h"

#include "common/foundations/GuiQueue.h"

#include <iostream>
#include <thread>

/// The input is read on a thread of its own, since the session goes on meanwhile. Commands are run one after
/// another.
int main(int argc, char**)
{
    if (argc > 1) {
        std::cout << Console::GetUsage();
        return 2;
    }
    GuiQueue::Start([] {});
    Console console;
    bool isOver = false;
    std::thread reader([&] {
        for (std::string line; std::getline(std::cin, line);)
            RunAndWait([&] {
                std::string answer = console.Run(line);
                if (!answer.empty() && answer.back() != '\n')
                    answer += '\n';
                std::cout << answer << "." << std::endl;
            });
        RunLater([&] { isOver = true; });
    });
    GuiQueue::RunUntil([&] { return isOver; }, std::chrono::hours(24));
    reader.join();
    return 0;
}
