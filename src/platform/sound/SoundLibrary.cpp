#include "sound/SoundLibrary.h"

#include "codec/Zip.h"
#include "files/Files.h"
#include "sound/SoundFile.h"
#include "work/Workers.h"

#include <variant>

namespace {

struct NamedTake {
    std::string name;
    std::variant<SoundClip::Take, std::string> sound; // decoded or not
};

std::vector<NamedTake> readAll(std::optional<std::string> file, bool isDecodedLate)
{
    std::vector<NamedTake> takes;
    const auto archive = file ? Zip::open(std::move(*file)) : std::nullopt;
    if (!archive)
        return takes;
    for (const std::string& name : archive->names()) {
        const std::string plainName = name.substr(0, name.find_first_of("~."));
        auto sound = archive->read(name);
        if (sound && isDecodedLate)
            takes.push_back({plainName, std::move(*sound)});
        else if (auto samples = sound ? SoundFile::decode(*sound) : std::nullopt)
            takes.push_back({plainName, std::move(*samples)});
    }
    return takes;
}

} // namespace

void SoundLibrary::load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end)
{
    const auto work = [folder = Files::current().packaged, path = std::move(path),
                       isDecodedLate = Files::current().isDecodedLate] {
        return readAll(folder.read(path), isDecodedLate);
    };
    Workers::current().run(owner, work, [end = std::move(end)](std::vector<NamedTake>&& takes) {
        const auto library = make<SoundLibrary>();
        for (auto& take : takes) {
            Ref<SoundClip>& clip = library->_sounds[take.name];
            if (!clip)
                clip = make<SoundClip>();
            std::visit([&clip](auto& sound) { clip->add(std::move(sound)); }, take.sound);
        }
        end(takes.empty() ? nullptr : library);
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
