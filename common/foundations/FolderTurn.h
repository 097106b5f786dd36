#pragma once

#include <string>

/// Several copies of the program may change the files in one folder of the user. While one of them holds its
/// turn there, the others wait: else the second would undo what the first changes between its reading and its
/// writing. One that hangs is not waited for.
class FolderTurn
{
public:
    explicit FolderTurn(const std::string& folder);
    ~FolderTurn();
    FolderTurn(const FolderTurn&) = delete;
    FolderTurn& operator=(const FolderTurn&) = delete;

private:
    const int folder;
};
