#pragma once

#include "assets/AssetStore.h"
#include "base/Current.h"
#include "base/Static.h"
#include "clip/Clip.h"
#include "clip/ClipBundle.h"
#include "codec/Value.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Image;

/// Loads and unloads the game's pictures and animations, and finds them by key. A texture's key is the name of its
/// file, or that of its region in an atlas ("panels/itemsSupport").
class AssetsManager : public Owner, public Current<AssetsManager> {
public:
    // Folders or addresses with which the paths of files begin: `BASE_PATH` for files that come with the game,
    // `REMOTE_BASE_PATH` for files on the server, `EXTERNAL_PATH` for paths that contain one of `EXTERNAL_NAMES`.
    inline static Static<std::string> BASE_PATH{"."};
    inline static Static<std::string> REMOTE_BASE_PATH;
    inline static Static<std::string> EXTERNAL_PATH;
    static constexpr std::string_view EXTERNAL_NAMES[] = {"liveopsEx"};
    inline static Static<int> GRAPHICS_REV{0};
    inline static Static<int> DATA_REV{0};
    inline static Static<int> EXPERIMENT_DATA_REV{0};
    /// `loadPhoto` does not load pictures whose address contains this text. If it is "", all are loaded.
    inline static Static<std::string> PROFILE_PICTURE_HOST;

    using OnComplete = std::function<void()>;
    using OnProgress = std::function<void(double part)>;
    using OnError = std::function<void(const AssetError& error)>;

    AssetsManager();

    /// The address of a file: the base path and the path, followed by "?rev=" and the revision if that isn't 0.
    static std::string completePath(std::string_view path, const std::string& basePath, int rev = 0);

    struct Asset {
        std::string name;
        std::string extension;
        std::string path; // the complete path or address, from `completePath`
        bool isAnimationBundle() const { return extension == "zip"; }
        /// Files with the same name are the same asset, even in different folders.
        friend bool operator==(const Asset& a, const Asset& b)
        {
            return a.name == b.name && a.extension == b.extension;
        }
    };
    /// Returns the name, extension and complete path of each file.
    static std::vector<Asset> processAssetsPaths(const std::vector<std::string>& paths);

    /// Loads the files that are not loaded yet, and returns false if there are none. `onComplete` is called 300 ms
    /// after all loading has ended, including that of other calls. `onProgress` is only called for the latest call,
    /// `onError` for each file of this call that can't be loaded.
    bool loadAssets(const Owner& owner, const std::vector<std::string>& paths, OnComplete onComplete = {},
                    OnProgress onProgress = {}, OnError onError = {});
    bool areLoaded(const std::vector<std::string>& paths) const;
    /// Cancels all loading. No callback of `loadAssets` is called any more.
    void purgeQueue();
    void removeAssets(const std::vector<std::string>& paths);
    /// Unloads only the animations among the files.
    void cleanAnimationFromGPU(const std::vector<std::string>& paths);

    /// Null if the texture is missing, which is also reported.
    Ref<Texture> getTexture(std::string_view key) const;
    bool hasTexture(std::string_view key) const { return static_cast<bool>(_store.texture(key)); }
    /// All textures whose keys begin with the prefix, sorted by key.
    std::vector<Ref<Texture>> getTextures(std::string_view prefix) const { return _store.textures(prefix); }
    /// Whether the file has been downloaded before and is still on the device.
    bool hasCashedFile(const std::string& path) const;
    /// Downloads files to the device for later, without delaying `loadAssets`. `onEnd` tells whether all of them are
    /// now on the device in the current revision.
    void downloadToCache(const Owner& owner, const std::vector<std::string>& paths,
                         std::function<void(bool areAllHere)> onEnd);
    /// Deletes downloaded files of earlier revisions.
    void removeOldDownloads() const { _store.downloadCache().removeOlderThan(GRAPHICS_REV); }
    AssetStore& rawAssetManager() { return _store; }

    /// Reads a file, from a path within the game or from an address.
    void loadData(const Owner& owner, const std::string& path, std::function<void(std::string content)> onComplete,
                  std::function<void()> onError = {});

    /// Draws the object into a texture and keeps that under the name. If there already is a texture with this name, it
    /// is returned unchanged.
    Ref<Texture> rasterize(const std::string& name, DisplayObject* object);
    /// Loads a picture from its address and shows it in `frame`, scaled to the frame's size. Does nothing more if the
    /// frame has been deleted meanwhile.
    void loadPhoto(const Owner& owner, const std::string& fullPath, Image* frame = nullptr,
                   std::function<void(const Ref<Texture>&)> onComplete = {}, std::function<void()> onError = {});
    std::string getFBLogoPath() const { return *REMOTE_BASE_PATH + "/assets/graphics/fb_logo.png"; }
    std::string getAppleButtonPath() const { return *REMOTE_BASE_PATH + "/assets/graphics/apple_btn.png"; }
    void addFBLogo(Container& container, Point size, Point position);
    void addAppleButton(Container& container, Point size, Point position);

    /// Returns a new clip, which is not playing yet, or null if there is no such animation. If `bundle` is empty, it
    /// has the same name as the animation.
    Ref<Clip> createBundleAnimation(const std::string& animation, const std::string& bundle = "");
    /// Like `createBundleAnimation`, but returns an empty clip with one frame if the animation is missing, so that
    /// callers who wait for the end of the clip can go on.
    Ref<Clip> createClipOrEmpty(const std::string& animation, const std::string& bundle = "");
    bool hasBundleAnimation(const std::string& animation, const std::string& bundle = "") const;
    Ref<Texture> getBundleTexture(const std::string& textureName, const std::string& animation,
                                  const std::string& bundle = "") const;

private:
    struct PendingAsset : Asset {
        bool isDecoding = false; // the file of an animation bundle is loaded and is being decoded
    };
    /// A call of `loadAssets` that has not ended.
    struct LoadRequest {
        Lifetime owner;
        std::vector<Asset> assets;
        OnComplete onComplete;
        OnProgress onProgress;
        OnError onError;
    };

    AssetStore _store;
    std::vector<PendingAsset> _pendingAssets;
    std::vector<LoadRequest> _loadRequests;
    /// Owns the callbacks of everything that is being loaded; `purgeQueue` replaces it, which cancels them.
    std::unique_ptr<Owner> _loadingCallbackOwner = std::make_unique<Owner>();
    std::map<std::string, Ref<ClipBundle>, std::less<>> _clipBundles;

    bool needsLoading(const Asset& asset) const;
    void onLoadingProgress(double ratio);
    void reportLoadingProgress(double part) const;
    void decodeBundle(const Asset& asset, std::string bytes);
    void onBundleDecoded(const Asset& asset, const Ref<ClipBundle>& bundle, const std::string& error);
    void finishLoading();
    void onAssetError(const AssetError& error);
    void applyTexture(const Weak<Image>& frame, const Ref<Texture>& texture) const;
    void addRemotePicture(Container& container, Point size, Point position, const std::string& address);
    const Ref<ClipBundle>* findBundle(const std::string& animation, const std::string& bundle) const;
};
