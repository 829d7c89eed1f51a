/*
 * Runs a queue of files through reading, decoding and storing. Files in `_waitingFiles` are
 * fetched from the package, the cache or the network, decoded by a worker and collected in
 * `_decodedFiles`, which is worked off one file at a time. An XML description and a picture of the
 * same name wait for each other in two maps; leftovers are settled after the last file. Failed
 * files take the same path, so that the handled count still reaches the total. Listeners may call
 * `purgeQueue` in the middle, so the queue's state is checked again after them.
 */
#include "assets/AssetStore.h"

#include "codec/Picture.h"
#include "files/Files.h"
#include "net/Http.h"
#include "time/Timers.h"
#include "work/Workers.h"

#include <algorithm>

namespace {

/// The file name of an address, without the part from "?" on.
std::string_view fileName(std::string_view address)
{
    // The query goes first, so that a slash in it is not taken for a folder: "a.png?from=x/y"
    // gives "a.png".
    address = address.substr(0, address.find('?'));
    const size_t slash = address.find_last_of("/\\");
    return slash == address.npos ? address : address.substr(slash + 1);
}

bool isRemote(std::string_view address)
{
    return address.starts_with("http://") || address.starts_with("https://");
}

// Case matters: a file with the extension "PNG" or "jpeg" is stored as bytes.
bool isPicture(std::string_view extension)
{
    return extension == "png" || extension == "jpg";
}

/// Reads a packaged file, or its first `most` bytes. If its text is "same as back1.jpg", it stands for that file in its
/// folder: a picture can have many names without taking more space.
std::optional<std::string> readPackaged(const Folder& folder, const std::string& path, size_t most = std::string::npos)
{
    constexpr std::string_view REFERENCE = "same as ";
    auto content = folder.read(path, most);
    // The rest of the text is used as it is, so a trailing line break would become part of the
    // name. For "img/a.jpg", "same as back1.jpg" reads "img/back1.jpg"; without a slash, npos + 1
    // is 0 and the folder part is empty. A reference is followed only once.
    if (content && content->starts_with(REFERENCE))
        content = folder.read(path.substr(0, path.rfind('/') + 1) + content->substr(REFERENCE.size()), most);
    return content;
}

template <class Map>
auto findByName(const Map& map, std::string_view name)
{
    const auto place = map.find(name);
    return place == map.end() ? typename Map::mapped_type() : place->second;
}

template <class Map>
void removeByName(Map& map, std::string_view name)
{
    if (const auto place = map.find(name); place != map.end())
        map.erase(place);
}

} // namespace

AssetStore::AssetStore()
    : _downloadCache(Files::current().writableFolder.subfolder("copies")),
      _packagedFolder(Files::current().packagedFolder),
      _queueCallbackOwner(std::make_unique<Owner>())
{
}

AssetStore::~AssetStore() = default;

std::string AssetStore::extensionOf(std::string_view address)
{
    const std::string_view file = fileName(address);
    const size_t point = file.rfind('.');
    const std::string_view end = point == file.npos ? "" : file.substr(point + 1);
    // The parameter is unsigned because `std::isalnum` is undefined for negative values.
    const bool isPlain =
        std::ranges::all_of(end, [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-'; });
    return std::string(isPlain ? end : "");
}

std::string AssetStore::nameOf(std::string_view address)
{
    const std::string_view file = fileName(address);
    const size_t ending = extensionOf(address).size();
    // The extra 1 is the dot: "common-0.png" has 12 characters, and 12 - 3 - 1 leaves "common-0".
    // A file whose extension was rejected keeps its ending.
    return std::string(ending == 0 ? file : file.substr(0, file.size() - ending - 1));
}

void AssetStore::enqueue(const std::string& address)
{
    const File file{address, nameOf(address), extensionOf(address)};
    // Noted now rather than on arrival, so that a picture decoded before its description knows
    // that it has to wait.
    if (file.extension == "xml")
        _expectedAtlasDescriptions.insert(file.name);
    _waitingFiles.push_back(file);
    ++_totalFileCount;
}

void AssetStore::loadQueue(std::function<void(double)> onProgress)
{
    _onProgress = std::move(onProgress);
    loadNextFiles();
}

void AssetStore::purgeQueue()
{
    // Destroying the old owner drops its pending answers, worker results and timers. Otherwise
    // they would arrive later and lower the count that is set to 0 below.
    _queueCallbackOwner = std::make_unique<Owner>();
    _waitingFiles.clear();
    _decodedFiles.clear();
    _unmatchedAtlasPictures.clear();
    _unmatchedAtlasDescriptions.clear();
    _expectedAtlasDescriptions.clear();
    _onProgress = {};
    _activeLoadCount = _handledFileCount = _totalFileCount = 0;
}

void AssetStore::callInNextFrame(void (AssetStore::*what)())
{
    // A lambda is needed, because `Call` casts the owner to the class of a method pointer, and the
    // queue's owner is a plain `Owner`.
    Timers::current().start(*_queueCallbackOwner, 0, 1, Call(*_queueCallbackOwner, [this, what] { (this->*what)(); }));
}

void AssetStore::loadNextFiles()
{
    while (!_waitingFiles.empty()) {
        const File file = _waitingFiles.front();
        // The count covers reads and downloads together; only the limit depends on the front file.
        // If that file has to wait, it holds back those behind it, so files start in the order of
        // the queue.
        if (_activeLoadCount >= (isRemote(file.address) ? _maxDownloads : MAX_PARALLEL_READS))
            return;
        _waitingFiles.pop_front();
        ++_activeLoadCount;
        load(file);
    }
}

void AssetStore::load(const File& file)
{
    if (!isRemote(file.address) || _downloadCache.has(file.address))
        return decode(file, "", false);
    Http::current().send(*_queueCallbackOwner, HttpRequest::get(file.address), [this, file](HttpResponse&& answer) {
        if (answer.isSuccess())
            decode(file, std::move(answer.body), true);
        else
            onDecoded(file, {.error = answer.error});
    });
}

/// Reads a file on another thread, or caches it if it was downloaded (`isNew`), and decodes it if it is a picture.
void AssetStore::decode(const File& file, std::string bytes, bool isNew)
{
    constexpr size_t PICTURE_HEADER_BYTES = 65'536; // bytes at the start of a picture that are enough to read its size
    const bool isLate = isPicture(file.extension) && Files::current().decodesPicturesOnDemand;
    // The worker gets copies instead of `this`, so that it touches no member of the store from its
    // thread.
    const auto work = [file, isNew, copies = _downloadCache, packaged = _packagedFolder,
                       path = packagedPath(file.address), most = isLate ? PICTURE_HEADER_BYTES : std::string::npos,
                       readPicture = isLate ? Picture::readSizeOnly : Picture::readAsLumaOrRgba,
                       given = std::move(bytes)]() mutable -> Content {
        auto found = isNew                    ? std::optional(std::move(given))
                     : isRemote(file.address) ? copies.read(file.address)
                                              : readPackaged(packaged, path, most);
        if (!found)
            return {.error = "there is no such file"};
        // A download that cannot be stored counts as failed although its bytes are here, because
        // `createPixelReader` later reads from the cache. A broken picture is stored too, until
        // `reportFailure` removes it.
        if (isNew && !copies.write(file.address, *found))
            return {.error = "the device has no room for it"};
        if (!isPicture(file.extension))
            return {.bytes = std::move(*found)};
        auto pixels = readPicture(*found);
        return pixels ? Content{.pixels = std::move(pixels)} : Content{.error = "this is no picture"};
    };
    Workers::current().run(*_queueCallbackOwner, work,
                           [this, file](Content&& content) { onDecoded(file, std::move(content)); });
}

void AssetStore::onDecoded(const File& file, Content content)
{
    --_activeLoadCount;
    _decodedFiles.emplace_back(file, std::move(content));
    loadNextFiles();
    // A larger size means that another file is being handled or has its call scheduled, and that
    // run will get to this one.
    if (_decodedFiles.size() == 1)
        handleNextDecodedFile();
}

/// Uploads at most one picture in each frame, so that no frame takes too long.
void AssetStore::handleNextDecodedFile()
{
    // The content is moved out, but the entry stays at the front until the file is handled, so
    // that `onDecoded` does not start a second run meanwhile.
    auto [file, content] = std::move(_decodedFiles.front());
    const bool isHeavy = content.pixels.has_value();
    handleDecodedFile(file, content);
    if (_decodedFiles.empty()) // a listener has called `purgeQueue` after an error
        return;
    _decodedFiles.pop_front();
    // Ends when `purgeQueue` replaces the owner, which a listener or `onProgress` can cause.
    const Lifetime run = _queueCallbackOwner->lifetime();
    if (++_handledFileCount == _totalFileCount)
        handleUnmatchedFiles();
    if (run.hasEnded())
        return;
    // Compared again, because `handleUnmatchedFiles` may have enqueued pictures. With 4 of 4
    // handled and one added, loading continues and the progress is 4 / 5.
    if (_handledFileCount == _totalFileCount)
        return finish();
    if (const auto onProgress = _onProgress)
        onProgress(static_cast<double>(_handledFileCount) / _totalFileCount);
    if (run.hasEnded() || _decodedFiles.empty())
        return;
    if (isHeavy)
        callInNextFrame(&AssetStore::handleNextDecodedFile);
    else
        handleNextDecodedFile();
}

void AssetStore::handleDecodedFile(const File& file, Content& content)
{
    if (!content.error.empty())
        reportFailure(file, content.error);
    else if (content.pixels)
        handlePicture(file, std::move(*content.pixels));
    else if (file.extension == "xml")
        handleAtlasDescription(file, content.bytes);
    else
        _bytes[file.name] = std::move(content.bytes);
}

// `_expectedAtlasDescriptions` still holds the name if the description has already failed; the
// picture then waits until `handleUnmatchedFiles` makes it a single texture.
void AssetStore::handlePicture(const File& file, Pixels&& pixels)
{
    if (const auto found = _unmatchedAtlasDescriptions.extract(file.name))
        makeAtlas(file, pixels, found.mapped().first, found.mapped().second);
    else if (_expectedAtlasDescriptions.contains(file.name))
        _unmatchedAtlasPictures[file.name] = {file, std::move(pixels)};
    else
        addPicture(file, pixels);
}

void AssetStore::handleAtlasDescription(const File& file, const std::string& xml)
{
    if (const auto page = _unmatchedAtlasPictures.extract(file.name))
        makeAtlas(page.mapped().first, page.mapped().second, file, xml);
    else
        _unmatchedAtlasDescriptions[file.name] = {file, xml};
}

void AssetStore::makeAtlas(const File& picture, const Pixels& pixels, const File& description, const std::string& xml)
{
    std::string error;
    const Ref<TextureAtlas> atlas = TextureAtlas::read(xml, pixels, createPixelReader(picture.address), &error);
    if (!atlas)
        return reportFailure(description, error);
    _atlases[picture.name] = atlas;
}

void AssetStore::addPicture(const File& file, const Pixels& pixels)
{
    _textures[file.name] = Texture::fromPixels(pixels, {.reloadPixels = createPixelReader(file.address)});
    // Remembered for a description in a later queue, which needs the pixels again.
    _pictureAddresses[file.name] = file.address;
}

/// Reports the error and removes the file from the cache, so that it is downloaded again next time.
void AssetStore::reportFailure(const File& file, const std::string& reason)
{
    if (isRemote(file.address))
        _downloadCache.remove(file.address);
    send(AssetError::ERROR, {file.name, file.address, reason});
}

/// Called after the last file. A picture whose atlas description failed becomes a single texture. A picture that was
/// loaded earlier without its description is loaded again as an atlas.
void AssetStore::handleUnmatchedFiles()
{
    for (const auto& [name, page] : std::exchange(_unmatchedAtlasPictures, {}))
        addPicture(page.first, page.second);
    _expectedAtlasDescriptions.clear();
    std::vector<File> alone;
    std::erase_if(_unmatchedAtlasDescriptions, [&](const auto& each) {
        const auto& [name, description] = each;
        // Copied before `removeTexture` erases it. The description stays in the map for the
        // reloaded picture to find. If that reload fails, the next pass finds no address and
        // reports the description, so this does not repeat endlessly.
        const std::string address = findByName(_pictureAddresses, name);
        if (address.empty()) {
            alone.push_back(description.first);
            return true;
        }
        removeTexture(name);
        enqueue(address);
        return false;
    });
    loadNextFiles();
    for (const File& file : alone) // reported last, because a listener may call `purgeQueue`
        reportFailure(file, "its picture is missing");
}

void AssetStore::finish()
{
    // Everything is reset before the call, so that `isLoading` is false in the callback and it can
    // start another queue.
    _handledFileCount = _totalFileCount = 0;
    if (const std::function<void(double)> onProgress = std::exchange(_onProgress, {}))
        onProgress(1);
}

/// Returns a function that reads the pixels again. It is needed after the device has released the graphics memory.
std::function<Pixels()> AssetStore::createPixelReader(const std::string& address) const
{
    // Reads the whole file, even if only its size was read at first. The folder and the cache are
    // captured as copies, so the function does not need the store. A failed read gives empty
    // pixels.
    return [address, copies = _downloadCache, packaged = _packagedFolder, path = packagedPath(address)] {
        const auto bytes = isRemote(address) ? copies.read(address) : readPackaged(packaged, path);
        return bytes ? Picture::readAsLumaOrRgba(*bytes).value_or(Pixels()) : Pixels();
    };
}

std::string AssetStore::packagedPath(const std::string& address) const
{
    const std::string path = address.substr(0, address.find('?'));
    return path.starts_with("./") ? path.substr(2) : path;
}

Ref<Texture> AssetStore::texture(std::string_view name) const
{
    // A single texture hides atlas regions of the same name; among atlases, the first by name
    // wins.
    if (const Ref<Texture> single = findByName(_textures, name))
        return single;
    for (const auto& [atlasName, atlas] : _atlases)
        if (const Ref<Texture> region = atlas->texture(name))
            return region;
    return nullptr;
}

std::vector<Ref<Texture>> AssetStore::textures(std::string_view prefix) const
{
    ByName<Ref<Texture>> found;
    // `emplace` keeps the first region of a name and `insert_or_assign` lets a single texture
    // replace it, the same precedence as in `texture`.
    for (const auto& [atlasName, atlas] : _atlases)
        for (const std::string& name : atlas->names(prefix))
            found.emplace(name, atlas->texture(name));
    for (const auto& [name, texture] : _textures)
        if (name.starts_with(prefix))
            found.insert_or_assign(name, texture);
    std::vector<Ref<Texture>> textures;
    for (const auto& [name, texture] : found)
        textures.push_back(texture);
    return textures;
}

// The address goes too, so a description that arrives later is reported as lacking its picture.
// Regions of atlases stay.
void AssetStore::removeTexture(std::string_view name)
{
    removeByName(_textures, name);
    removeByName(_pictureAddresses, name);
}
Ref<TextureAtlas> AssetStore::atlas(std::string_view name) const
{
    return findByName(_atlases, name);
}
void AssetStore::removeAtlas(std::string_view name)
{
    removeByName(_atlases, name);
}
void AssetStore::removeBytes(std::string_view name)
{
    removeByName(_bytes, name);
}

const std::string* AssetStore::bytes(std::string_view name) const
{
    const auto place = _bytes.find(name);
    return place == _bytes.end() ? nullptr : &place->second;
}
