// What lists say about an item's transfer.
#include "common/session/TransferStatusText.h"

#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/session/MovieListEntry.h"
#include "common/transfer/IDataStream.h"

namespace
{

/// Kilobytes in the largest unit of which there is at least one, as "%.2f unit".
struct Amount {
    const char* unit;
    double kilobytes; ///< of one such unit
    std::string Format(double value) const { return FormatFixed(value / kilobytes, 2); }
    std::string FormatWithUnit(double value) const { return Format(value) + " " + unit; }
};

Amount ChooseUnit(double kilobytes)
{
    if (kilobytes >= 1024 * 1024)
        return {"GB", 1024 * 1024};
    if (kilobytes >= 1024)
        return {"MB", 1024};
    return {"KB", 1};
}

std::string GetRemainingText(double seconds)
{
    const char* unit = "seconds";
    for (const char* const larger : {"minutes", "hours"}) {
        if (seconds <= 60)
            break;
        seconds /= 60;
        unit = larger;
    }
    return FormatFixed(seconds, 0) + " " + unit + " remaining";
}

/// "12.00 of 24.00 MB (1.00 MB/sec) - 12 seconds remaining"
std::string GetProgressText(double doneKilobytes, double totalKilobytes, double speed)
{
    const Amount amount = ChooseUnit(totalKilobytes);
    const std::string done = amount.Format(doneKilobytes);
    const std::string speedText = speed == 0 ? "0 KB/sec" : ChooseUnit(speed).FormatWithUnit(speed) + "/sec";
    if (totalKilobytes == 0 || speed == 0)
        return done + " at " + speedText;
    return done + " of " + amount.FormatWithUnit(totalKilobytes) + " (" + speedText + ") - " +
           GetRemainingText((totalKilobytes - doneKilobytes) / speed);
}

/// Kilobytes a second since the last call, or at first since the start.
double TakeSpeed(MovieListEntry& item, double elapsed, double doneKilobytes)
{
    if (elapsed == 0)
        return 0;
    const bool hasSample = item.lastSampleSeconds != 0 && item.lastSampleKilobytes != 0;
    const double speed = hasSample && elapsed != item.lastSampleSeconds
                             ? (doneKilobytes - item.lastSampleKilobytes) / (elapsed - item.lastSampleSeconds)
                             : doneKilobytes / elapsed;
    item.lastSampleSeconds = elapsed;
    item.lastSampleKilobytes = doneKilobytes;
    return speed;
}

} // namespace

std::string DescribeWatermarking(DataStreamStatus status)
{
    switch (status) {
    case DataStreamStatus::SafeStreamAuthorizing:
        return "Authorizing with SafeStream.";
    case DataStreamStatus::SafeStreamPreparing:
        return "Setting up transfer to SafeStream.";
    case DataStreamStatus::SafeStreamTransferring:
        return "Transferring to SafeStream.";
    case DataStreamStatus::SafeStreamInProgress:
        return "In Progress...";
    default:
        return "";
    }
}

std::string MovieListEntry::GetTransferStatusText()
{
    if (!transferStream)
        return {};
    switch (const DataStreamStatus status = transferStream->GetStatus(transferFileIndex)) {
    case DataStreamStatus::Encrypting:
        return "Encrypting files.";
    case DataStreamStatus::Connecting:
    case DataStreamStatus::NotStartedYet:
        return "Connecting to Server…";
    case DataStreamStatus::Authorizing:
        lastSampleSeconds = lastSampleKilobytes = 0;
        return "Logging in…";
    case DataStreamStatus::Transferring: {
        const double done = transferStream->GetTransferredBytes(transferFileIndex) / 1024.;
        const double total = transferStream->GetTotalBytes(transferFileIndex) / 1024.;
        return GetProgressText(done, total, TakeSpeed(*this, transferStream->GetElapsedSeconds(), done));
    }
    case DataStreamStatus::Finished:
        return "Complete.";
    case DataStreamStatus::Cancelled:
        return "Cancelled.";
    case DataStreamStatus::UnAuthorised:
        return "Unauthorized.";
    case DataStreamStatus::Error: {
        const std::string error = transferStream->GetErrorText();
        return (error.empty() ? "Error" : error) + ".";
    }
    case DataStreamStatus::Waiting:
        return "Waiting…";
    case DataStreamStatus::Paused:
        return "Paused.";
    case DataStreamStatus::SafeStreamAuthorizing:
    case DataStreamStatus::SafeStreamPreparing:
    case DataStreamStatus::SafeStreamTransferring:
    case DataStreamStatus::SafeStreamInProgress:
        return DescribeWatermarking(status);
    }
    CHECK_THAT(!"a status of the stream");
    return {};
}
