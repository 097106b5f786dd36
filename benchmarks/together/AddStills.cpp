// A folder of photographs on its way into the session, against what cannot be spared: decoding each once and
// making its thumbnail.
#include "benchmarks/Figure.h"
#include "common/foundations/AppPaths.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "tests/support/ReviewClient.h"
#include "tests/support/TestHome.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaProbe.h"

#include <FreeImage.h>

#include <future>

static constexpr int stillCount = 1000;

/// No two are the same, and no name has the number that follows another's.
static std::vector<std::string> MakeStills(const TestHome& home)
{
    const Image picture(FreeImage_Allocate(1280, 720, 24));
    for (unsigned y = 0; y < 720; ++y)
        for (unsigned x = 0; x < 3 * 1280; ++x)
            FreeImage_GetScanLine(picture.get(), y)[x] = static_cast<BYTE>((x * y) / 2000 + (x ^ y) % 16);
    FreeImage_Save(FIF_JPEG, picture.get(), (home / "still.jpg").c_str());
    const std::string data = TestHome::Slurp(home / "still.jpg");
    std::vector<std::string> paths;
    for (int still = 0; still < stillCount; ++still) {
        const std::string name = "stills/" + std::to_string(2 * still) + ".jpg";
        home.Put(name, data + std::to_string(still)); // what follows the picture's end is not looked at
        paths.push_back(home / name);
    }
    return paths;
}

int main()
{
    const TestHome home;
    const std::vector<std::string> paths = MakeStills(home);
    // On a thread as well: there the system takes the memory of each picture back, which is slow.
    const double decoding = BestMilliseconds(1, [&] {
        std::async(std::launch::async, [&] {
            for (const std::string& path : paths)
                WriteThumbnail(LoadImageFile(path).bitmap.get(), home / "thumbnail.png", {});
        }).get();
    });

    GuiQueue::Start([] {});
    ReviewClient client;
    MediaProbe probe([] { return EncryptionKeys(); });
    client.probe.realProbe = &probe;
    const double adding = BestMilliseconds(1, [&] {
        std::future<AddMoviesResult> work = std::async(std::launch::async, [&] {
            return client.controller->GetOperations().AddMovieFiles({home / "stills"}, false, true, {});
        });
        const auto isDone = [&] {
            return work.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        GuiQueue::RunUntil(isDone, std::chrono::minutes(10));
    });
    DeleteTempDirectory();
    if (client.controller->GetState()->playList.GetPlayListSize() != stillCount)
        return 1;
    PrintAtMost("operations.add-stills", adding / decoding, "times", 1.5);
    return 0;
}
