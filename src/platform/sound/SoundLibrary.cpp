#include "sound/SoundLibrary.h"

#include "codec/Zip.h"
#include "files/Files.h"
#include "sound/SoundFile.h"
#include "work/Workers.h"

namespace {

struct NamedTake {
    std::string name;
    SoundClip::Take samples;
};

std::vector<NamedTake> decode(std::optional<std::string> file)
{
    std::vector<NamedTake> takes;
    const auto archive = file ? Zip::open(std::move(*file)) : std::nullopt;
    if (!archive)
        return takes;
    for (const std::string& name : archive->names()) {
        const auto sound = archive->read(name);
        if (auto samples = sound ? SoundFile::decode(*sound) : std::nullopt)
            takes.push_back({name.substr(0, name.find_first_of("~.")), std::move(*samples)});
    }
    return takes;
}

} // namespace

void SoundLibrary::load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end)
{
    const auto work = [folder = Files::current().packaged, path = std::move(path)] {
        return decode(folder.read(path));
    };
    Workers::current().run(owner, work, [end = std::move(end)](std::vector<NamedTake>&& takes) {
        const auto library = make<SoundLibrary>();
        for (auto& [name, samples] : takes) {
            Ref<SoundClip>& sound = library->_sounds[name];
            if (sound)
                sound->add(std::move(samples));
            else
                sound = make<SoundClip>(std::move(samples));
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
