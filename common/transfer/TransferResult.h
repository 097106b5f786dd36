#pragma once

#include <string>
#include <utility>
#include <vector>

/// How one attempt at a transfer, or one request of it, has ended.
struct TransferResult {
    enum Kind {
        Done,
        Cancelled,
        LoginRefused,  ///< another log-in may help
        UnAuthorised,  ///< none will, or the user has given none
        ServerBusy,    ///< it takes no further connection for now
        NotCalledBack, ///< the FTP server could not connect to this computer; a passive transfer may help
        Failed
    };

    TransferResult(Kind kind = Done) : kind(kind) {}
    static TransferResult Failure(std::string text)
    {
        TransferResult result(Failed);
        result.text = std::move(text);
        return result;
    }
    bool IsDone() const { return kind == Done; }

    Kind kind;
    std::string text;                      ///< of a failure: for the user, without a final dot
    std::vector<std::string> invalidUsers; ///< the recipients for whose sake a Faspex upload was cancelled
};

inline constexpr char fileNotReadText[] = "The file could not be read";
inline constexpr char fileChangedText[] = "The file has changed meanwhile, please upload it again";
inline constexpr char fileNotWrittenText[] = "The file could not be written";
inline constexpr char diskFullText[] = "The disk is full";
inline constexpr char fileNotOnServerText[] = "The file is not on the server";
inline constexpr char fileNotTakenText[] = "The server does not take files in this folder";
inline constexpr char replacesFilmText[] = "Encrypted, it would replace the film itself";
inline constexpr char connectionLostText[] = "The connection was lost";
inline constexpr char noRoomText[] = "The server has no room for the file";
/// Many FTP and all SFTP servers do not tell which of the two it is.
inline constexpr char uploadBrokenText[] = "The connection was lost, or the server's disk is full";
inline constexpr char notConfirmedText[] = "The server has not confirmed that the file is whole";
inline constexpr char unusableNameText[] = "The file's name can't be used on the server";
inline constexpr char strangeAnswerText[] = "The server's answer could not be understood";
