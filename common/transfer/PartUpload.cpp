#include "common/transfer/PartUpload.h"

#include "common/foundations/Deadline.h"
#include "common/foundations/Files.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/CurlTransfer.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/RemoteFolder.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <thread>

namespace
{

/// The addresses of the parts that are going up now.
Guarded<std::set<std::string>>& GetOpenParts()
{
    static auto& parts = *new Guarded<std::set<std::string>>;
    return parts;
}

constexpr std::string_view partMark = ".quorvane-part-";

/// It keeps its ending: some servers take no other files. "film.mov" becomes "film.quorvane-part-1.mov".
std::string MarkName(const std::string& name, const std::string& mark)
{
    constexpr size_t longestName = 200; // servers take 255 bytes
    const size_t dot = std::min(name.rfind('.'), name.size());
    const std::string ending = CutToLength(name.substr(dot), longestName);
    return CutToLength(name, std::min(dot, longestName - ending.size())) + std::string(partMark) + mark +
           ending;
}

/// Nobody else has this one now, though two people may upload the same film, or one of them two items of it.
/// Computers and their users often have the same names, so it is drawn by lot. But after a broken upload the
/// next one gets the same again, so that no parts pile up on the server.
URL TakePartPlace(const URL& target)
{
    static const std::string uploader = RandomAlphanumericString(8);
    URL part = target;
    for (int number = 1;; ++number) {
        part.fileName = MarkName(target.fileName, uploader + "-" + std::to_string(number));
        if (GetOpenParts()->insert(part.ToString()).second)
            return part;
    }
}

class PartUpload
{
public:
    PartUpload(TransferControl& control, CurlConnection& connection);
    ~PartUpload()
    {
        if (!isPartStuck)
            GetOpenParts()->erase(part.ToString());
    }
    PartUpload(const PartUpload&) = delete;
    PartUpload& operator=(const PartUpload&) = delete;

    TransferResult Run();

private:
    TransferResult PutEmptyPart();
    TransferResult Replace();
    bool IsFilmThereAlready() const;
    TransferResult PutInPlace() const;
    void RemovePart() const;
    CurlHandle::Result Remove(const std::string& name) const;
    std::string MakeFreeName() const { return MarkName(target.fileName, RandomAlphanumericString(12)); }

    TransferControl& control;
    CurlConnection& connection;
    const TransferControl::File file;
    const URL target;
    const URL part; ///< where it lies until it is whole
    const RemoteFolder folder;
    bool isPartStuck = false; ///< where nobody may delete anything; perhaps nobody may write into it either
};

PartUpload::PartUpload(TransferControl& control, CurlConnection& connection)
    : control(control), connection(connection), file(control.GetOpenFiles().at(0)),
      target(control.Access().account->url), part(TakePartPlace(target)), folder(connection, target)
{
}

TransferResult PartUpload::Run()
{
    TransferResult result = PutEmptyPart();
    if (!result.IsDone())
        return result;
    result = Replace();
    const bool mayBeWhole = result.text == notConfirmedText && !control.Access().IsCancelled();
    if (!result.IsDone() && !mayBeWhole)
        RemovePart();
    return result;
}

TransferResult PartUpload::PutEmptyPart()
{
    connection.OpenAccountUrl(part);
    return UploadOnce(control, connection, 0);
}

/// The empty file shows what to do: some servers take files and allow nothing else. Under its other name it
/// also makes room for the film where nobody may delete it. A second file of one name may get another one
/// there, untold.
TransferResult PartUpload::Replace()
{
    if (IsFilmThereAlready()) {
        isPartStuck = Remove(part.fileName).code == CURLE_QUOTE_ERROR;
        return file.path == file.film ? TransferResult::Done : TransferResult::Failure(replacesFilmText);
    }
    const std::string emptyFile = MakeFreeName();
    const CurlHandle::Result renamed = folder.Rename(part.fileName, emptyFile);
    const bool canBeRenamed = renamed.code == CURLE_OK;
    if (!canBeRenamed && renamed.code != CURLE_QUOTE_ERROR)
        return connection.Judge(renamed);
    isPartStuck = Remove(canBeRenamed ? emptyFile : part.fileName).code == CURLE_QUOTE_ERROR;
    if (canBeRenamed)
        control.TellFormerKept();
    if (canBeRenamed && isPartStuck && connection.IsSftp()) { // the empty file is back, to be replaced
        isPartStuck = !PutEmptyPart().IsDone();
        if (isPartStuck)
            folder.Rename(part.fileName, emptyFile);
    }
    connection.OpenAccountUrl(canBeRenamed ? part : target);
    TransferResult result = UploadOnce(control, connection);
    if (result.IsDone())
        control.TakePause(); // only what has broken off is sent again
    result = control.CheckSource(file.index, result);
    return canBeRenamed && result.IsDone() ? PutInPlace() : result;
}

/// Whoever sees the part beside the film looks into the server's folder.
bool PartUpload::IsFilmThereAlready() const
{
    const auto isInFolderOf = [this](const std::string& film) {
        const std::string place = GetParentDirectory(film);
        std::error_code error;
        return FileExists(JoinPath(place, part.fileName)) &&
               std::filesystem::equivalent(JoinPath(place, target.fileName), film, error);
    };
    return isInFolderOf(file.film) || isInFolderOf(GetRealPath(file.film));
}

TransferResult PartUpload::PutInPlace() const
{
    const CurlHandle::Result result = folder.Rename(part.fileName, target.fileName);
    if (connection.IsAnswerMissing(result))
        return TransferResult::Failure(notConfirmedText);
    if (result.code != CURLE_QUOTE_ERROR)
        return connection.Judge(result);
    const std::string below = target.fileName + "/" + part.fileName;
    if (folder.Rename(part.fileName, below).code == CURLE_OK) { // a folder has this name, and keeps it
        folder.Rename(below, part.fileName);
        return TransferResult::Failure(fileNotTakenText);
    }
    // There is a film of this name, and the server does not replace it by itself. It must not be without one,
    // even when the user cancels now.
    connection.GiveUpWhen([] { return false; });
    const std::string former = MakeFreeName();
    if (folder.Rename(target.fileName, former).code != CURLE_OK ||
        folder.Rename(part.fileName, target.fileName).code != CURLE_OK) {
        folder.Rename(former, target.fileName); // also where only the server's answer got lost
        return TransferResult::Failure(fileNotTakenText);
    }
    Remove(former);
    return TransferResult::Done;
}

/// A server may take its time to let us in again, and a full one to notice that the broken connection has
/// gone. Nobody shall wait for that who has cancelled, or quits.
void PartUpload::RemovePart() const
{
    const Deadline end(std::chrono::seconds(30)), cancelledEnd(std::chrono::seconds(5));
    const auto isOver = [&access = control.Access(), end, cancelledEnd] {
        return end.IsOver() || (cancelledEnd.IsOver() && access.IsCancelled());
    };
    connection.GiveUpWhen(isOver);
    while (connection.IsServerFull(Remove(part.fileName)) && !isOver())
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
}

/// What nobody may delete gets one name, so that only the last file stays. Most FTP servers replace the one
/// before; those for SFTP do that only when the next upload goes over it.
CurlHandle::Result PartUpload::Remove(const std::string& name) const
{
    const CurlHandle::Result result = folder.Delete(name);
    if (result.code == CURLE_QUOTE_ERROR)
        folder.Rename(name, connection.IsSftp() ? part.fileName : MarkName(target.fileName, "left"));
    return result;
}

} // namespace

bool IsUploadPart(const std::string& path)
{
    return GetFileNameFromPath(path).find(partMark) != std::string::npos;
}

TransferResult SendAsPart(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    if (!SettleUploadName(control))
        return TransferResult::Failure(unusableNameText);
    // After a pause half the film may still lie there, so all of it is done again.
    return RepeatAfterPauses(control, [&control] {
        CurlConnection connection(control.Access());
        return PartUpload(control, connection).Run();
    });
}
