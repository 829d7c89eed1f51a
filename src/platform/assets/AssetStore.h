#pragma once

#include "base/Owner.h"
#include "codec/Pixels.h"
#include "display/TextureAtlas.h"
#include "files/Folder.h"
#include "net/DeviceCopies.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

/// One for each file that could not be loaded.
struct AssetError {
    static constexpr EventType<AssetError> ERROR{"ioError"};
    std::string name;
    std::string address;
    std::string reason;
};

/// Loads files and keeps what is in them, each under its base name: "…/common-0.png?rev=4" is "common-0". Pictures
/// become textures; an XML file and the picture of its name become an atlas, whose regions are textures too; of all
/// other files the bytes are kept.
///
/// Addresses with http or https are downloaded, and kept on the device for the next time; all others are packaged
/// files. Decoding is done on other threads, and at most one picture goes to the graphics card in each frame.
class AssetStore : public Owner, public EventSender {
public:
    AssetStore();
    ~AssetStore() override;

    static std::string nameOf(std::string_view address);
    /// What follows the last point of the file's name; "" when that is no plain word.
    static std::string extensionOf(std::string_view address);

    void enqueue(const std::string& address);
    /// Loads what was enqueued. The part that is done, from 0 to 1, is told after each file, and exactly 1 once all are
    /// handled, also those that failed. A later call takes over from the one before.
    void loadQueue(std::function<void(double part)> onProgress);
    /// Forgets what is not loaded yet.
    void purgeQueue();
    bool isLoading() const { return _total > 0; }
    /// How many files are downloaded at once.
    void setConnections(int count) { _connections = count; }

    /// A picture or a region of an atlas; none when there is no such thing.
    Ref<Texture> texture(std::string_view name) const;
    /// All whose names begin so, in the order of their names.
    std::vector<Ref<Texture>> textures(std::string_view prefix) const;
    void addTexture(const std::string& name, Ref<Texture> texture) { _textures[name] = std::move(texture); }
    void removeTexture(std::string_view name);
    Ref<TextureAtlas> atlas(std::string_view name) const;
    void removeAtlas(std::string_view name);
    const std::string* bytes(std::string_view name) const;
    void removeBytes(std::string_view name);

    /// The copies that stay on the device.
    const DeviceCopies& copies() const { return _copies; }

private:
    static constexpr int FILES_AT_ONCE = 3; // that are read from the device

    template <class T>
    using ByName = std::map<std::string, T, std::less<>>;
    struct File {
        std::string address;
        std::string name;
        std::string extension;
    };
    /// What a thread makes of a file.
    struct Content {
        std::string error;
        std::string bytes;
        std::optional<Pixels> pixels;
    };

    const DeviceCopies _copies;
    const Folder _packaged;
    ByName<Ref<Texture>> _textures;
    ByName<Ref<TextureAtlas>> _atlases;
    ByName<std::string> _bytes;

    std::unique_ptr<Owner> _run; // owns all that is under way; a purge ends it
    std::deque<File> _waiting;
    std::deque<std::pair<File, Content>> _arrived;
    ByName<std::pair<File, Pixels>> _pages;             // pictures whose description is still to come
    ByName<std::pair<File, std::string>> _descriptions; // descriptions whose picture is still to come
    std::set<std::string, std::less<>> _expected;       // names of descriptions in the queue
    ByName<std::string> _addresses;                     // of pictures that were loaded without a description
    std::function<void(double)> _onProgress;
    int _connections = 3;
    int _active = 0;
    int _handled = 0;
    int _total = 0;

    void inNextTurn(void (AssetStore::*what)());
    void startNext();
    void load(const File& file);
    void decode(const File& file, std::string bytes, bool isNew);
    void arrive(const File& file, Content content);
    void takeNext();
    void take(const File& file, Content& content);
    void takePicture(const File& file, Pixels&& pixels);
    void takeDescription(const File& file, const std::string& xml);
    void makeAtlas(const File& picture, const Pixels& pixels, const File& description, const std::string& xml);
    void addPicture(const File& file, const Pixels& pixels);
    void settle();
    void fail(const File& file, const std::string& reason);
    void finish();
    std::function<Pixels()> reader(const std::string& address) const;
    std::string packagedPath(const std::string& address) const;
};
