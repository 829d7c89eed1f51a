/*
 * Loads a zip archive of sounds and finds them by name. The slow part, reading the archive and
 * decoding WAV files, is the work passed to `Workers`. It results in plain recordings, from which
 * the callback then builds the clips, so the library itself isn't touched by the work.
 */
#include "sound/SoundLibrary.h"

#include "codec/Zip.h"
#include "files/Files.h"
#include "sound/SoundFile.h"
#include "work/Workers.h"

#include <variant>

namespace {

/// A sound of the library: a compressed file, which `SoundClip` decodes when it is played, or an uncompressed sound. A
/// damaged file is also kept, so that `SoundClip` reports it when it is played.
struct Recording {
    std::string name;
    std::variant<std::string, DecodedSound> content;
};

Recording readRecording(const std::string& path, std::string&& file)
{
    // The name ends at the first "~" or ".": `tap~1.mp3` and `tap.wav` both become "tap". Without
    // either, the whole path is the name.
    Recording recording{path.substr(0, path.find_first_of("~.")), {}};
    // Nothing here means either a compressed file or a WAV file that can't be decoded. `file` is
    // still intact then and is kept as it is.
    auto sound = SoundFile::isCompressed(file) ? std::nullopt : SoundFile::decode(file);
    if (sound)
        recording.content = std::move(*sound);
    else
        recording.content = std::move(file);
    return recording;
}

std::vector<Recording> readRecordings(std::optional<std::string> file)
{
    std::vector<Recording> recordings;
    const auto archive = file ? Zip::open(std::move(*file)) : std::nullopt;
    if (!archive)
        return recordings;
    // Entries that can't be read are left out, and the others are still loaded.
    for (const std::string& name : archive->names())
        if (auto sound = archive->read(name))
            recordings.push_back(readRecording(name, std::move(*sound)));
    return recordings;
}

} // namespace

void SoundLibrary::load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end)
{
    // The folder is fetched before the work starts, so that the work doesn't have to call
    // `Files::current()`.
    const auto work = [folder = Files::current().packagedFolder, path = std::move(path)] {
        return readRecordings(folder.read(path));
    };
    Workers::current().run(owner, work, [end = std::move(end)](auto&& recordings) {
        const auto library = make<SoundLibrary>();
        for (auto& [name, content] : recordings) {
            // The first recording of a name creates an empty entry, which gets its clip below.
            // Later ones find that clip and become its further variants.
            Ref<SoundClip>& clip = library->_sounds[name];
            if (!clip)
                clip = make<SoundClip>();
            // The type of the content selects the overload of `add`: a string is a file, otherwise
            // it is a decoded sound.
            std::visit([&clip](auto& sound) { clip->add(std::move(sound)); }, content);
        }
        end(recordings.empty() ? nullptr : library);
    });
}

std::vector<std::string> SoundLibrary::names() const
{
    std::vector<std::string> names;
    for (const auto& [name, sound] : _sounds)
        names.push_back(name);
    return names;
}

Ref<Sound> SoundLibrary::sound(std::string_view name) const
{
    const auto found = _sounds.find(name);
    return found == _sounds.end() ? Ref<Sound>() : found->second;
}
