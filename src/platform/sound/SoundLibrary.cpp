#include "sound/SoundLibrary.h"

#include "codec/Zip.h"
#include "files/Files.h"
#include "work/Workers.h"

namespace {

/// The files in a zip, each with the name of its sound.
std::vector<std::pair<std::string, std::string>> readAll(std::optional<std::string> file)
{
    std::vector<std::pair<std::string, std::string>> takes;
    const auto archive = file ? Zip::open(std::move(*file)) : std::nullopt;
    if (!archive)
        return takes;
    for (const std::string& name : archive->names())
        if (auto sound = archive->read(name))
            takes.emplace_back(name.substr(0, name.find_first_of("~.")), std::move(*sound));
    return takes;
}

} // namespace

void SoundLibrary::load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end)
{
    const auto work = [folder = Files::current().packaged, path = std::move(path)] {
        return readAll(folder.read(path));
    };
    Workers::current().run(owner, work, [end = std::move(end)](auto&& takes) {
        const auto library = make<SoundLibrary>();
        for (auto& [name, file] : takes) {
            Ref<SoundClip>& clip = library->_sounds[name];
            if (!clip)
                clip = make<SoundClip>();
            clip->add(std::move(file));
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
