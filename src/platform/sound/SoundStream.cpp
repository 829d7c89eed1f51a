#include "sound/SoundStream.h"

#include "files/Files.h"
#include "net/DownloadCache.h"
#include "net/Http.h"
#include "sound/Mixer.h"
#include "sound/Mp3Reader.h"
#include "sound/StreamDecoder.h"
#include "work/Workers.h"

namespace {

constexpr uintmax_t MAX_MUSIC_CACHE_BYTES = 40'000'000; // bytes of downloaded music, about forty files

/// Checks that a downloaded file is really an MP3, since public networks may send a login page instead.
bool isMp3File(std::string_view file)
{
    std::vector<float> samples;
    return Mp3Reader().read(file, true, samples) == Mp3Reader::Result::SOUND;
}

struct FoundFile {
    std::string file; // empty if there is none
    bool isUpToDate = false;
};

/// Returns the downloaded file, otherwise the packaged one. Packaged files have no revision, so they are only up to
/// date if the path contains none.
FoundFile findSoundOnDevice(const std::string& path, const DownloadCache& copies, const Folder& packaged)
{
    if (auto copy = copies.read(path); copy && isMp3File(*copy))
        return {std::move(*copy), copies.hasRevision(path)};
    const size_t revision = path.find('?');
    auto file = packaged.read(path.substr(0, revision));
    return file ? FoundFile{std::move(*file), revision == path.npos} : FoundFile();
}

Folder musicFolder()
{
    return Files::current().writableFolder.subfolder("music");
}

} // namespace

Ref<SoundStream> SoundStream::load(const std::string& path, const std::string& server)
{
    const auto stream = make<SoundStream>();
    const auto look = [path, copies = DownloadCache(musicFolder()), packaged = Files::current().packagedFolder] {
        return findSoundOnDevice(path, copies, packaged);
    };
    Workers::current().run(*stream, look, [stream = stream.get(), path, server](FoundFile&& found) {
        stream->append(found.file);
        if (!found.isUpToDate && !server.empty())
            stream->download(path, server);
        if (!found.file.empty() || server.empty())
            stream->finish();
    });
    return stream;
}

/// Downloads the file. If there is no older revision on the device, the music can be played during the download.
void SoundStream::download(const std::string& path, const std::string& server)
{
    HttpRequest request = HttpRequest::get(server + path);
    const bool isFirst = _file.empty();
    if (isFirst)
        request.onData = [this](std::string&& bytes) { append(bytes); };
    Http::current().send(*this, std::move(request), [this, path, isFirst](HttpResponse&& answer) {
        if (!answer.isSuccess())
            return fail();
        const auto keep = [path, folder = musicFolder(), file = isFirst ? _file : std::move(answer.body)] {
            if (isMp3File(file) && DownloadCache(folder).write(path, file))
                folder.limitTotalSize(MAX_MUSIC_CACHE_BYTES);
        };
        Workers::current().run(*this, keep, [] {});
        finish();
    });
}

Ref<SoundChannel> SoundStream::play(double volume, double position, int times)
{
    if (hasFailed() || times < 1)
        return nullptr;
    return Mixer::current().play(std::make_unique<StreamDecoder>(this, Mixer::audioFrameAt(position), times), volume,
                                 position);
}

void SoundStream::finish()
{
    if (isComplete())
        return;
    if (!isMp3File(_file))
        return fail();
    _file.shrink_to_fit();
    _state = State::LOADED;
    send(SOUND_LOADED);
}

void SoundStream::fail()
{
    if (isComplete())
        return;
    _state = State::FAILED;
    send(FAILED);
}
