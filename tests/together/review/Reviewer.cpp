#include "Reviewer.h"

#include <algorithm>

void Reviewer::Work(int actions, const std::vector<int>& items, bool leads)
{
    for (int action = 0; action < actions; ++action) {
        const std::string item =
            std::to_string(items[static_cast<size_t>(Any(static_cast<int>(items.size())))]);
        const int kind = Any(10);
        if (leads && kind == 0)
            Lead(items);
        else if (kind < 4)
            ChangeLook(item);
        else
            Draw(" " + item + " " + std::to_string(Any(3)));
    }
    note.clear(); // somebody else goes on with it
}

std::string Reviewer::Places(int count)
{
    std::string places;
    for (int i = 0; i < 2 * count; ++i)
        places += Place();
    return places;
}

void Reviewer::ChangeLook(const std::string& item)
{
    const std::string commands[] = {"grade " + item + Places(1),
                                    "mask " + item + Places(1),
                                    "aspect " + item + Places(1),
                                    "zoom " + item + Place() + Places(1),
                                    "mirror " + item + (Any(2) ? " 0 1" : " 1 0"),
                                    "rate " + item + Place(),
                                    "handles " + item + " " + std::to_string(Any(9)) + " 5",
                                    "itemdata " + item + " take " + std::to_string(Any(100)),
                                    "camera " + item + Places(1) + " 90"};
    Say(commands[Any(std::size(commands))]);
}

void Reviewer::Draw(const std::string& frame)
{
    switch (Any(12)) {
    case 0:
        participant("erase" + frame + Places(5));
        break;
    case 1:
        participant("circle" + frame + Places(2));
        break;
    case 2:
        note = participant("note" + frame + " Größer; 50 % \"heller\" " + std::to_string(Any(100)));
        note.pop_back(); // the end of the line
        noteFrame = frame;
        break;
    case 3:
        participant("arrow" + (note.empty() ? frame : noteFrame) + Places(2) + " " + note);
        break;
    case 4:
        Say("undo" + frame);
        break;
    case 5:
        Say("redo" + frame);
        break;
    case 6:
        if (Any(8) == 0)
            Say("clear" + frame);
        note.clear();
        break;
    case 7:
        if (!note.empty())
            Say("move " + note + Places(2));
        break;
    case 8:
        if (!note.empty())
            Say("retext " + note + " Nein, " + std::to_string(Any(100)));
        break;
    case 9:
        if (!note.empty())
            Say("top " + note);
        break;
    default:
        participant("line" + frame + Places(20));
    }
}

void Reviewer::Lead(const std::vector<int>& items)
{
    std::vector<int> shuffled = items;
    std::shuffle(shuffled.begin(), shuffled.end(), random);
    std::string some;
    for (int i = 0; i < 2; ++i)
        some += " " + std::to_string(shuffled[i]);
    const std::string number = std::to_string(Any(5));
    const std::string commands[] = {"group Day" + number + some,
                                    "ungroup Day" + number + some,
                                    "nogroup Day" + number,
                                    "link" + some,
                                    "unlink" + some,
                                    "select " + std::to_string(shuffled[0]),
                                    "play 0 " + std::to_string(Any(100)),
                                    "range " + number + " 50",
                                    "compare 1 0." + number,
                                    "ghosts 1 " + number + " 5",
                                    "stereo 0.5 0." + number,
                                    "lock guests " + std::to_string(Any(2)),
                                    "lock drawing " + std::to_string(Any(2)),
                                    "lock export " + std::to_string(Any(2)),
                                    "userdata reel; " + number,
                                    "rename Reel " + number,
                                    "add late" + number + " hash" + number};
    const std::string& command = commands[Any(std::size(commands))];
    Say(command);
    // People look at an item before they go on to the next, and a new one has to be there first.
    if (command.starts_with("select") || command.starts_with("add")) {
        const std::string word = "done" + std::to_string(random());
        Say("say " + word);
        Say("hear " + word);
    }
}
