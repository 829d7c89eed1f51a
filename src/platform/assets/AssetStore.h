#pragma once

#include "base/Owner.h"
#include "codec/Pixels.h"
#include "display/TextureAtlas.h"
#include "files/Folder.h"
#include "net/DownloadCache.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

/// Sent for each file that could not be loaded.
struct AssetError {
    static constexpr EventType<AssetError> ERROR{"ioError"};
    std::string name;
    std::string address;
    std::string reason;
};

/// Loads files and stores their content by base name: "…/common-0.png?rev=4" is "common-0". Pictures become textures.
/// An XML file and the picture of the same name become an atlas, whose regions are textures as well. Other files are
/// stored as bytes. Files with an http or https address are downloaded and cached on the device; others are packaged
/// files. Pictures are decoded on other threads, and at most one is uploaded to the graphics card in each frame.
class AssetStore : public Owner, public EventSender {
public:
    AssetStore();
    ~AssetStore() override;

    static std::string nameOf(std::string_view address);
    /// The file's extension without its dot; "" if it contains unusual characters.
    static std::string extensionOf(std::string_view address);

    void enqueue(const std::string& address);
    /// Loads the enqueued files. `onProgress` is called after each file with a number from 0 to 1, and with exactly 1
    /// at the end, also if files have failed. A second call replaces `onProgress`.
    void loadQueue(std::function<void(double part)> onProgress);
    /// Cancels all files that are not loaded yet.
    void purgeQueue();
    bool isLoading() const { return _totalFileCount > 0; }
    void setMaxDownloads(int count) { _maxDownloads = count; }

    /// A picture, or a region of an atlas, or null.
    Ref<Texture> texture(std::string_view name) const;
    /// All textures whose names begin with `prefix`, sorted by name.
    std::vector<Ref<Texture>> textures(std::string_view prefix) const;
    void addTexture(const std::string& name, Ref<Texture> texture) { _textures[name] = std::move(texture); }
    void removeTexture(std::string_view name);
    Ref<TextureAtlas> atlas(std::string_view name) const;
    void removeAtlas(std::string_view name);
    const std::string* bytes(std::string_view name) const;
    void removeBytes(std::string_view name);

    const DownloadCache& downloadCache() const { return _downloadCache; }

private:
    static constexpr int MAX_PARALLEL_READS = 3; // packaged files that are read at the same time

    template <class T>
    using ByName = std::map<std::string, T, std::less<>>;
    struct File {
        std::string address;
        std::string name;
        std::string extension;
    };
    struct Content {
        std::string error;
        std::string bytes;
        std::optional<Pixels> pixels;
    };

    const DownloadCache _downloadCache;
    const Folder _packagedFolder;
    ByName<Ref<Texture>> _textures;
    ByName<Ref<TextureAtlas>> _atlases;
    ByName<std::string> _bytes;

    std::unique_ptr<Owner> _queueCallbackOwner; // owns the callbacks of the current queue; `purgeQueue` replaces it
    std::deque<File> _waitingFiles;
    std::deque<std::pair<File, Content>> _decodedFiles;
    ByName<std::pair<File, Pixels>> _unmatchedAtlasPictures; // pictures whose atlas description has not arrived yet
    ByName<std::pair<File, std::string>> _unmatchedAtlasDescriptions;
    std::set<std::string, std::less<>> _expectedAtlasDescriptions; // names of the atlas descriptions in the queue
    ByName<std::string> _pictureAddresses; // addresses of pictures that were loaded without a description
    std::function<void(double)> _onProgress;
    int _maxDownloads = 3;
    int _activeLoadCount = 0;
    int _handledFileCount = 0;
    int _totalFileCount = 0;

    void callInNextFrame(void (AssetStore::*what)());
    void loadNextFiles();
    void load(const File& file);
    void decode(const File& file, std::string bytes, bool isNew);
    void onDecoded(const File& file, Content content);
    void handleNextDecodedFile();
    void handleDecodedFile(const File& file, Content& content);
    void handlePicture(const File& file, Pixels&& pixels);
    void handleAtlasDescription(const File& file, const std::string& xml);
    void makeAtlas(const File& picture, const Pixels& pixels, const File& description, const std::string& xml);
    void addPicture(const File& file, const Pixels& pixels);
    void handleUnmatchedFiles();
    void reportFailure(const File& file, const std::string& reason);
    void finish();
    std::function<Pixels()> createPixelReader(const std::string& address) const;
    std::string packagedPath(const std::string& address) const;
};
