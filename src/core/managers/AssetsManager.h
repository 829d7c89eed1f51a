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

/// Brings the game its pictures and animations: loads lists of them, answers for them by key, and lets go of what a
/// screen no longer needs. A texture's key is the name of its file, or that of its region in an atlas
/// ("panels/itemsSupport").
class AssetsManager : public Owner, public Current<AssetsManager> {
public:
    /// Where the files lie: the game's own, those on the server, and events' art, whose paths hold an external name.
    inline static Static<std::string> BASE_PATH{"."};
    inline static Static<std::string> REMOTE_BASE_PATH;
    inline static Static<std::string> EXTERNAL_PATH;
    static constexpr std::string_view EXTERNAL_NAMES[] = {"liveopsEx"};
    inline static Static<int> GRAPHICS_REV{0};
    inline static Static<int> DATA_REV{0};
    inline static Static<int> EXPERIMENT_DATA_REV{0};
    /// Pictures from here stay unloaded. Nothing, unless it is set.
    inline static Static<std::string> PROFILE_PICTURE_HOST;

    using OnComplete = std::function<void()>;
    using OnProgress = std::function<void(double part)>;
    using OnError = std::function<void(const AssetError& error)>;

    AssetsManager();

    /// Base and path, with the revision behind when there is one.
    static std::string completePath(std::string_view path, const std::string& basePath, int rev = 0);

    struct Asset {
        std::string name;
        std::string extension;
        std::string path; // complete
        bool isAnimationBundle() const { return extension == "zip"; }
        /// Files of one name are one asset, wherever they lie.
        friend bool operator==(const Asset& a, const Asset& b)
        {
            return a.name == b.name && a.extension == b.extension;
        }
    };
    static std::vector<Asset> processAssetsPaths(const std::vector<std::string>& paths);

    /// Loads what is missing. Every call has its own end, which comes 300 ms after everything is ready, also what
    /// others asked for; progress goes to the latest call. Each hears of the failures of its own files, and of no
    /// others. False when all was there.
    bool loadAssets(const Owner& owner, const std::vector<std::string>& paths, OnComplete onComplete = {},
                    OnProgress onProgress = {}, OnError onError = {});
    /// None of them is missing.
    bool areLoaded(const std::vector<std::string>& paths) const;
    /// Forgets what is under way, and everyone who waits for it.
    void purgeQueue();
    void removeAssets(const std::vector<std::string>& paths);
    /// Lets only the animations go.
    void cleanAnimationFromGPU(const std::vector<std::string>& paths);

    /// None when it is missing.
    Ref<Texture> getTexture(std::string_view key) const;
    bool hasTexture(std::string_view key) const { return static_cast<bool>(_store.texture(key)); }
    /// All whose keys begin so, in the order of their keys.
    std::vector<Ref<Texture>> getTextures(std::string_view prefix) const { return _store.textures(prefix); }
    bool hasCashedFile(const std::string& path) const;
    /// Brings files from the server onto the device beside the game, whose own loading waits for none of them. The end
    /// tells whether all are here in the present revision.
    void fetch(const Owner& owner, const std::vector<std::string>& paths, std::function<void(bool areAllHere)> onEnd);
    /// Those of earlier revisions, when nobody needs them any more.
    void removeOldCopies() const { _store.copies().removeOlderThan(GRAPHICS_REV); }
    AssetStore& rawAssetManager() { return _store; }

    /// A whole file, from a complete path or address.
    void loadData(const Owner& owner, const std::string& path, std::function<void(std::string content)> onComplete,
                  std::function<void()> onError = {});

    /// Draws the object into a texture, which is kept under the name; one that is there already is given as it is.
    Ref<Texture> rasterize(const std::string& name, DisplayObject* object);
    /// Loads a picture by its address and fills the frame's box with it. A frame that has gone meanwhile gets nothing.
    void loadPhoto(const Owner& owner, const std::string& fullPath, Image* frame = nullptr,
                   std::function<void(const Ref<Texture>&)> onComplete = {}, std::function<void()> onError = {});
    std::string getFBLogoPath() const { return *REMOTE_BASE_PATH + "/assets/graphics/fb_logo.png"; }
    std::string getAppleButtonPath() const { return *REMOTE_BASE_PATH + "/assets/graphics/apple_btn.png"; }
    void addFBLogo(Container& container, Point size, Point position);
    void addAppleButton(Container& container, Point size, Point position);

    /// A new clip that stands still, for the caller to keep; none when there is no such animation. An empty bundle is
    /// the one named like the animation.
    Ref<Clip> createBundleAnimation(const std::string& animation, const std::string& bundle = "");
    /// The same, but an empty clip of one frame stands in for a missing one; played, it ends with the next frame.
    Ref<Clip> createClip(const std::string& animation, const std::string& bundle = "");
    bool hasBundleAnimation(const std::string& animation, const std::string& bundle = "") const;
    Ref<Texture> getBundleTexture(const std::string& textureName, const std::string& animation,
                                  const std::string& bundle = "") const;

private:
    struct PendingAsset : Asset {
        bool isConverting = false; // a bundle whose file is here
    };
    /// Who called `loadAssets`, and for what.
    struct Load {
        Lifetime owner;
        std::vector<Asset> assets;
        OnComplete onComplete;
        OnProgress onProgress;
        OnError onError;
    };

    AssetStore _store;
    std::vector<PendingAsset> _pendingAssets;
    std::vector<Load> _loads;
    std::unique_ptr<Owner> _run = std::make_unique<Owner>(); // owns all that is under way; a purge ends it
    std::map<std::string, Ref<ClipBundle>, std::less<>> _bundles;

    bool isMissing(const Asset& asset) const;
    void progress(double ratio);
    void tellProgress(double part) const;
    void convert(const Asset& asset, std::string bytes);
    void takeBundle(const Asset& asset, const Ref<ClipBundle>& bundle, const std::string& error);
    void finishLoading();
    void onAssetError(const AssetError& error);
    void applyTexture(const Weak<Image>& frame, const Ref<Texture>& texture) const;
    void addPicture(Container& container, Point size, Point position, const std::string& address);
    const Ref<ClipBundle>* findBundle(const std::string& animation, const std::string& bundle) const;
};
