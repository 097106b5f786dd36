// A pause holds the worker inside the callback that takes or gives the bytes. So the connection stays,
// nothing piles up in memory, and the server is held back by the network itself.
#include "common/transfer/CurlTransfer.h"

#include "common/foundations/FileReader.h"
#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/PartFile.h"
#include "common/transfer/RemoteListing.h"

#include <algorithm>
#include <cstdio>
#include <functional>

namespace
{

constexpr long bufferSize = 512 * 1024;

class Download
{
public:
    Download(TransferControl& control, CurlConnection& connection)
        : control(control), connection(connection), file(control.GetOpenFiles().at(0)),
          part(file.path, control.GetDownloadKeys(), GetSource(*control.Access().account))
    {
        connection.Set(CURLOPT_BUFFERSIZE, bufferSize);
        connection.Set(CURLOPT_WRITEFUNCTION, &OnData);
        connection.Set(CURLOPT_WRITEDATA, this);
    }

    /// Once more it goes on from the part that is there.
    TransferResult Run()
    {
        if (part.HasFailed())
            return TransferResult::Failure(part.GetFailure());
        CurlHandle::Result result = Request();
        if (offset > 0 && IsWholeAlready(result))
            return Finish();
        if (offset > 0 && CannotResume(result)) {
            part.StartOver();
            result = Request();
        }
        if (part.HasFailed())
            return TransferResult::Failure(part.GetFailure());
        TransferResult judged = connection.Judge(result);
        if (!hasData || judged.kind == TransferResult::Cancelled)
            return judged.IsDone() ? Finish() : judged;
        // What an FTP server says behind the last byte can get lost, and changes nothing.
        const bool isAnswerMissing = connection.IsAnswerMissing(result);
        if (isAnswerMissing && part.GetSize() == part.GetExpectedSize())
            return Finish();
        if (isAnswerMissing || part.GetSize() < part.GetExpectedSize())
            return TransferResult::Failure(connectionLostText);
        return judged.IsDone() ? Finish() : judged;
    }

private:
    static std::string GetSource(const FileTransferAccount& account)
    {
        // The signature in the query of an S3 link changes; elsewhere the query may be what names the file.
        return account.resume && account.url.scheme != "ss"
                   ? account.url.ToString(false, account.url.scheme != "s3")
                   : "";
    }

    CurlHandle::Result Request()
    {
        offset = part.GetSize();
        hasData = isOtherFile = false;
        connection.Set(CURLOPT_RESUME_FROM_LARGE, static_cast<curl_off_t>(offset));
        return connection.Perform();
    }

    bool IsWholeAlready(const CurlHandle::Result& result)
    {
        curl_header* range = nullptr;
        return connection.IsHttp() && result.status == 416 && offset == part.GetExpectedSize() &&
               curl_easy_header(connection.Get(), "Content-Range", 0, CURLH_HEADER, -1, &range) ==
                   CURLHE_OK &&
               range->value == "bytes */" + std::to_string(offset);
    }

    bool CannotResume(const CurlHandle::Result& result) const
    {
        const bool endsWithOurPart = connection.Judge(result).IsDone() && !hasData;
        return isOtherFile || endsWithOurPart || (connection.IsHttp() && result.status == 416) ||
               result.code == CURLE_RANGE_ERROR || result.code == CURLE_BAD_DOWNLOAD_RESUME ||
               result.code == CURLE_FTP_COULDNT_USE_REST;
    }

    TransferResult Finish()
    {
        const std::optional<std::string> hash = part.Finish();
        if (!hash)
            return TransferResult::Failure(part.GetFailure());
        control.SetLocalPath(file.index, part.GetPath());
        control.SetReceivedSha1(*hash);
        return TransferResult::Done;
    }

    static size_t OnData(char* data, size_t, size_t length, void* self)
    {
        return static_cast<Download*>(self)->Take({data, length}) ? length : CURL_WRITEFUNC_ERROR;
    }

    bool Take(std::string_view data)
    {
        if (!hasData && !Begin())
            return false;
        if (!control.WaitWhilePaused() || !part.Write(data))
            return false;
        control.SetProgress(file.index, part.GetSize(), part.GetExpectedSize());
        return true;
    }

    /// False when what comes is not the file, or not the rest of the one that was begun.
    bool Begin()
    {
        long status = 0;
        curl_easy_getinfo(connection.Get(), CURLINFO_RESPONSE_CODE, &status);
        if (connection.IsHttp() && status / 100 != 2)
            return false;
        curl_off_t coming = -1;
        curl_easy_getinfo(connection.Get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &coming);
        const uint64_t total = coming < 0 ? 0 : offset + static_cast<uint64_t>(coming);
        isOtherFile = offset > 0 && total != part.GetExpectedSize();
        if (isOtherFile)
            return false;
        part.SetExpectedSize(total);
        hasData = true;
        return true;
    }

    TransferControl& control;
    CurlConnection& connection;
    const TransferControl::File file;
    PartFile part;
    uint64_t offset = 0;
    bool hasData = false;
    bool isOtherFile = false;
};

class Upload
{
public:
    Upload(TransferControl& control, CurlConnection& connection, uint64_t limit)
        : control(control), connection(connection), file(control.GetOpenFiles().at(0)), reader(file.path),
          size(std::min(static_cast<uint64_t>(reader.GetSize()), limit))
    {
        // With TLS 1.3 libcurl closes the data connection before it has read what the server still says
        // there. That resets it, and some FTP servers lose the end of the file.
        if (!connection.IsHttp())
            connection.Set(CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_MAX_TLSv1_2));
        // Over HTTP/2 libcurl can't send the file again to a server that first asks for the log-in.
        connection.Set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
        connection.Set(CURLOPT_UPLOAD_BUFFERSIZE, bufferSize);
        connection.Set(CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(size));
        connection.Set(CURLOPT_FTP_CREATE_MISSING_DIRS, static_cast<long>(CURLFTP_CREATE_DIR_RETRY));
        connection.Set(CURLOPT_READFUNCTION, &OnRead);
        connection.Set(CURLOPT_READDATA, this);
        connection.Set(CURLOPT_SEEKFUNCTION, &OnSeek);
        connection.Set(CURLOPT_SEEKDATA, this);
    }

    TransferResult Run()
    {
        if (!reader.IsOpen() || !reader.Seek(0))
            return TransferResult::Failure(fileNotReadText);
        connection.Set(CURLOPT_UPLOAD, 1L);
        position = 0;
        hasBegun = false;
        control.SetProgress(file.index, 0, size);
        AwaitConfirmation(size == 0);
        const CurlHandle::Result result = connection.Perform();
        if (isCutShort)
            return TransferResult::Failure(fileNotReadText);
        TransferResult judged = connection.Judge(result);
        const bool hasFtpNoRoom = !connection.IsHttp() && (result.status == 452 || result.status == 552);
        if (judged.kind == TransferResult::Failed && hasFtpNoRoom)
            return TransferResult::Failure(noRoomText);
        // With TLS libcurl may take FTP's refusal, a 55x, for the answer to another command.
        const bool isRefusedByFtp = !connection.IsHttp() && result.status / 10 == 55;
        if (judged.kind == TransferResult::Failed && (judged.text == fileNotOnServerText || isRefusedByFtp))
            return TransferResult::Failure(fileNotTakenText);
        const bool isAnswerMissing =
            hasBegun && judged.kind != TransferResult::Cancelled && connection.IsAnswerMissing(result);
        if (isAnswerMissing && position == size && !connection.IsHttp())
            return AskWhetherItIsThere();
        if (isAnswerMissing || (judged.IsDone() && position < size))
            return TransferResult::Failure(uploadBrokenText);
        return judged;
    }

private:
    static size_t OnRead(char* buffer, size_t, size_t room, void* self)
    {
        Upload& upload = *static_cast<Upload*>(self);
        upload.hasBegun = true;
        if (!upload.control.WaitWhilePaused())
            return CURL_READFUNC_ABORT;
        const size_t wanted = std::min<uint64_t>(room, upload.size - upload.position);
        if (wanted == 0)
            return 0;
        const std::string_view piece = upload.reader.Read(wanted);
        upload.isCutShort = piece.size() < wanted;
        if (upload.isCutShort)
            return CURL_READFUNC_ABORT;
        upload.position += piece.copy(buffer, wanted);
        upload.control.SetProgress(upload.file.index, upload.position, upload.size);
        if (upload.position == upload.size)
            upload.AwaitConfirmation(true);
        return wanted;
    }

    /// An FTP server's word may get lost: its connection is quiet while the film travels. Nobody shall have
    /// to send hours of film again for that. A web server may still have the former film there.
    TransferResult AskWhetherItIsThere()
    {
        AwaitConfirmation(false);
        const std::optional<bool> isThere = connection.HasFileOfSize(size);
        if (isThere == true)
            return TransferResult::Done;
        return TransferResult::Failure(isThere ? uploadBrokenText : notConfirmedText);
    }

    /// Servers that copy or scan a large film before they confirm it need minutes.
    void AwaitConfirmation(bool isNext)
    {
        connection.Set(CURLOPT_LOW_SPEED_TIME, isNext ? 600L : 60L);
        connection.Set(CURLOPT_SERVER_RESPONSE_TIMEOUT, isNext ? 600L : 0L); // 0: libcurl's own
    }

    /// A redirect, or a server that asks for the log-in, makes the file go once more.
    static int OnSeek(void* self, curl_off_t position, int origin)
    {
        Upload& upload = *static_cast<Upload*>(self);
        if (origin != SEEK_SET || !upload.reader.Seek(position))
            return CURL_SEEKFUNC_FAIL;
        upload.position = static_cast<uint64_t>(position);
        return CURL_SEEKFUNC_OK;
    }

    TransferControl& control;
    CurlConnection& connection;
    const TransferControl::File file;
    FileReader reader;
    const uint64_t size;
    uint64_t position = 0;
    bool hasBegun = false; ///< the server takes the file
    bool isCutShort = false;
};

} // namespace

TransferResult RepeatAfterPauses(TransferControl& control, const std::function<TransferResult()>& attempt)
{
    while (true) {
        TransferResult result = attempt();
        if (result.kind != TransferResult::Failed || !control.TakePause())
            return result;
        control.SetStage(DataStreamStatus::Connecting);
    }
}

TransferResult UploadFile(TransferControl& control, CurlConnection& connection)
{
    Upload upload(control, connection, UINT64_MAX);
    return RepeatAfterPauses(control, [&] { return upload.Run(); });
}

TransferResult UploadOnce(TransferControl& control, CurlConnection& connection, uint64_t limit)
{
    return Upload(control, connection, limit).Run();
}

TransferResult DownloadFile(TransferControl& control, CurlConnection& connection)
{
    Download download(control, connection);
    return RepeatAfterPauses(control, [&] { return download.Run(); });
}

bool SettleUploadName(TransferControl& control)
{
    const URL& url = control.Access().account->url;
    if (url.fileName.empty())
        control.ChangeAccount([name = control.GetOpenFiles().at(0).name](
                                  FileTransferAccount& account) { account.url.fileName = name; },
                              TransferControl::Announce::No);
    return IsPlainRemoteName(url.fileName);
}

TransferResult SendByCurl(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    if (!SettleUploadName(control))
        return TransferResult::Failure(unusableNameText);
    CurlConnection connection(control.Access());
    connection.OpenAccountUrl(control.Access().account->url);
    return UploadFile(control, connection);
}

TransferResult ReceiveByCurl(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    URL url = control.Access().account->url;
    CurlConnection connection(control.Access());
    connection.OpenAccountUrl(url);
    if (!connection.IsHttp() && (url.fileName.empty() || url.fileName.ends_with('/')))
        return TransferResult::Failure(fileNotOnServerText); // the folder's listing would come instead
    TransferResult result = DownloadFile(control, connection);
    const std::string path = url.GetPath();
    url.directory = ToWindows1252(url.directory);
    url.fileName = ToWindows1252(url.fileName);
    if (connection.IsHttp() || result.text != fileNotOnServerText || url.GetPath() == path)
        return result;
    connection.OpenAccountUrl(url); // old servers have such names, which listings show as UTF-8
    return DownloadFile(control, connection);
}
