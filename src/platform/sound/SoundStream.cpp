#include "sound/SoundStream.h"

#include "files/Files.h"
#include "net/Http.h"
#include "sound/Mixer.h"
#include "sound/Mp3Reader.h"
#include "sound/SoundFeed.h"
#include "work/Workers.h"

Ref<SoundStream> SoundStream::load(const std::string& address)
{
    const auto stream = make<SoundStream>();
    if (address.starts_with("http://") || address.starts_with("https://"))
        stream->download(address);
    else
        stream->read(address);
    return stream;
}

void SoundStream::download(const std::string& address)
{
    HttpRequest request = HttpRequest::get(address);
    request.onPiece = [this](std::string&& bytes) { append(bytes); };
    Http::current().send(*this, std::move(request),
                         [this](HttpAnswer&& answer) { answer.isGood() ? finish() : fail(); });
}

void SoundStream::read(const std::string& path)
{
    const auto work = [folder = Files::current().packaged, path] { return folder.read(path); };
    Workers::current().run(*this, work, [this](std::optional<std::string>&& file) {
        append(file.value_or(""));
        finish();
    });
}

Ref<SoundChannel> SoundStream::play(double volume, double position, int times)
{
    if (hasFailed() || times < 1)
        return nullptr;
    return Mixer::current().play(std::make_unique<SoundFeed>(this, Mixer::frameAt(position), times), volume, position);
}

void SoundStream::finish()
{
    if (isComplete())
        return;
    std::vector<float> samples;
    if (Mp3Reader().read(_file, true, samples) != Mp3Reader::Step::SOUND)
        return fail();
    _file.shrink_to_fit();
    _state = State::LOADED;
    send(LOADED);
}

void SoundStream::fail()
{
    if (isComplete())
        return;
    _state = State::FAILED;
    send(FAILED);
}
