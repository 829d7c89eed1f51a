/*
 * Brings assets into memory for groups of callers, and also fetches single files and photos
 * outside that queue. A load request joins a shared list of pending assets; the store fetches
 * them, bundles are then decoded, and when nothing is pending all waiting requests complete
 * together after a short delay. Failures take an asset off the pending list, so one bad file does
 * not hold up the rest. `_loadingCallbackOwner` owns the callbacks of the current run, and
 * replacing it cancels them. Lookups use the asset's name, while downloads and cached copies use
 * its completed path.
 */
#include "managers/AssetsManager.h"

#include "base/Missing.h"
#include "codec/Picture.h"
#include "codec/Zip.h"
#include "display/Image.h"
#include "display/RenderTexture.h"
#include "files/Files.h"
#include "net/Http.h"
#include "time/Timers.h"
#include "utils/LogUtil.h"
#include "work/Workers.h"

#include <algorithm>

namespace {

constexpr int COMPLETE_CALLBACK_DELAY_MS = 300; // from the end of all loading to the `onComplete` callbacks
constexpr double PROGRESS_BEFORE_DECODING =
    0.9; // the progress when all files are loaded; the rest is for decoding them

// Also decides what `needsLoading` treats as a picture: an image with another extension counts as
// already loaded and is never queued.
bool isPicture(const std::string& extension)
{
    return extension == "png" || extension == "jpg";
}

/// Checks a downloaded file: in a network that requires a login, every download returns the login page.
bool isValidFile(const std::string& extension, const std::string& bytes)
{
    // Reading a picture's size is enough to tell it from a login page. A zip must open, and all
    // other types pass unchecked.
    return isPicture(extension) ? Picture::readSizeOnly(bytes).has_value()
                                : extension != "zip" || Zip::open(bytes).has_value();
}

bool isRemote(std::string_view path)
{
    return path.starts_with("http://") || path.starts_with("https://");
}

} // namespace

AssetsManager::AssetsManager()
{
    listen(_store, AssetError::ERROR, &AssetsManager::onAssetError);
}

// An external name may stand anywhere in `path`. With `rev` 3, "ui/a.png" becomes the base path
// followed by "ui/a.png?rev=3"; with `rev` 0 nothing is appended. The revision is thus part of the
// address, and a new one makes a different address.
std::string AssetsManager::completePath(std::string_view path, const std::string& basePath, int rev)
{
    const bool isExternal =
        std::ranges::any_of(EXTERNAL_NAMES, [path](std::string_view name) { return path.find(name) != path.npos; });
    return (isExternal ? *EXTERNAL_PATH : basePath) + std::string(path) +
           (rev == 0 ? "" : "?rev=" + std::to_string(rev));
}

std::vector<AssetsManager::Asset> AssetsManager::processAssetsPaths(const std::vector<std::string>& paths)
{
    std::vector<Asset> assets;
    for (const std::string& path : paths)
        assets.push_back(
            {AssetStore::nameOf(path), AssetStore::extensionOf(path), completePath(path, BASE_PATH, GRAPHICS_REV)});
    return assets;
}

/// Whether the asset's texture, atlas or animation is not in memory. False for all other types of files.
bool AssetsManager::needsLoading(const Asset& asset) const
{
    // A picture whose name belongs to an atlas in the store counts as loaded, even without a
    // texture of its own.
    if (isPicture(asset.extension))
        return !_store.texture(asset.name) && !_store.atlas(asset.name);
    if (asset.extension == "xml")
        return !_store.atlas(asset.name);
    return asset.isAnimationBundle() && !_clipBundles.contains(asset.name);
}

// True for an empty list, and for files of types that are not kept as a texture, atlas or bundle.
bool AssetsManager::areLoaded(const std::vector<std::string>& paths) const
{
    return std::ranges::none_of(processAssetsPaths(paths), [this](const Asset& asset) { return needsLoading(asset); });
}

bool AssetsManager::loadAssets(const Owner& owner, const std::vector<std::string>& paths, OnComplete onComplete,
                               OnProgress onProgress, OnError onError)
{
    const std::vector<Asset> assets = processAssetsPaths(paths);
    // The request is recorded before anything is queued, so that progress and errors of its own
    // files can already find it.
    _loadRequests.push_back(
        {owner.lifetime(), assets, std::move(onComplete), std::move(onProgress), std::move(onError)});
    bool isAnyNew = false;
    for (const Asset& asset : assets) {
        // An asset that another request is waiting for is not queued twice. This request simply
        // completes together with that one.
        if (!needsLoading(asset) || std::ranges::find(_pendingAssets, asset) != _pendingAssets.end())
            continue;
        _pendingAssets.push_back({asset});
        _store.enqueue(asset.path);
        isAnyNew = true;
    }
    if (isAnyNew)
        _store.loadQueue([this](double ratio) { onLoadingProgress(ratio); });
    // True means that assets are still pending, possibly only those of earlier requests. False
    // means nothing had to be loaded, but `onComplete` still comes later, after the delay in
    // `finishLoading`.
    if (!_pendingAssets.empty())
        return true;
    finishLoading();
    return false;
}

void AssetsManager::onLoadingProgress(double ratio)
{
    // When all files are here, the pending list is emptied and only bundles that are being decoded
    // are put back. Textures and atlases need no further step, so they are done at this point.
    if (ratio == 1)
        for (PendingAsset& asset : std::exchange(_pendingAssets, {})) {
            const std::string* bytes = asset.isAnimationBundle() ? _store.bytes(asset.name) : nullptr;
            // A later run can reach ratio 1 while a bundle of an earlier one is still being
            // decoded. The flag keeps such a bundle pending without decoding it a second time.
            if (bytes && !std::exchange(asset.isDecoding, true))
                decodeBundle(asset, *bytes);
            if (asset.isDecoding)
                _pendingAssets.push_back(std::move(asset));
        }
    // A progress callback may call `purgeQueue`, which ends this lifetime. The run must then not
    // be finished, since its requests are gone.
    const Lifetime run = _loadingCallbackOwner->lifetime();
    // Files that are half loaded report 0.45, and fully loaded ones 0.9. The value 1 is left to
    // `finishLoading`.
    reportLoadingProgress(ratio * PROGRESS_BEFORE_DECODING);
    if (ratio == 1 && !run.hasEnded())
        finishLoading();
}

void AssetsManager::reportLoadingProgress(double part) const
{
    // Only the newest request hears about progress, and the value covers the whole queue, not just
    // its own assets.
    if (_loadRequests.empty() || _loadRequests.back().owner.hasEnded())
        return;
    // The function is copied because it may start or purge loads, which changes `_loadRequests`
    // while it is still running.
    if (const OnProgress onProgress = _loadRequests.back().onProgress)
        onProgress(part);
}

void AssetsManager::decodeBundle(const Asset& asset, std::string bytes)
{
    // `bytes` is this function's own copy, so the store can give up its file before decoding
    // starts.
    _store.removeBytes(asset.name);
    ClipBundle::load(*_loadingCallbackOwner, std::move(bytes),
                     [this, asset](const Ref<ClipBundle>& bundle, const std::string& error) {
                         onBundleDecoded(asset, bundle, error);
                     });
}

/// A damaged bundle is deleted, so that it is downloaded again the next time.
void AssetsManager::onBundleDecoded(const Asset& asset, const Ref<ClipBundle>& bundle, const std::string& error)
{
    // The asset stops being pending whether decoding worked or not; otherwise `finishLoading`
    // would wait for it forever.
    std::erase(_pendingAssets, asset);
    if (bundle) {
        _clipBundles[asset.name] = bundle;
    } else {
        _store.downloadCache().remove(asset.path);
        onAssetError({asset.name, asset.path, error});
    }
    finishLoading();
}

void AssetsManager::finishLoading()
{
    // Called after each step that may be the last one. With two bundles being decoded, the first
    // to end returns here and the second goes on.
    if (!_pendingAssets.empty() || _store.isLoading())
        return;
    reportLoadingProgress(1);
    // The requests are moved out now, so one that arrives during the delay belongs to the next run
    // and is not completed too early.
    const auto complete = [loads = std::exchange(_loadRequests, {})] {
        for (const LoadRequest& load : loads)
            if (load.onComplete && !load.owner.hasEnded())
                load.onComplete();
    };
    Timers::current().start(*_loadingCallbackOwner, COMPLETE_CALLBACK_DELAY_MS, 1,
                            Call(*_loadingCallbackOwner, complete));
}

void AssetsManager::onAssetError(const AssetError& error)
{
    LogUtil::log("Cannot load " + error.address + ": " + error.reason);
    // Matching is by name alone, so a picture and an atlas file with the same name fail together.
    const auto hasFailed = [&error](const Asset& asset) { return asset.name == error.name; };
    std::erase_if(_pendingAssets, hasFailed);
    // The loop runs over a copy because `onError` may add or purge requests. A failed request
    // stays in the list, so its `onComplete` is still called at the end.
    for (const LoadRequest& load : std::vector(_loadRequests))
        if (load.onError && !load.owner.hasEnded() && std::ranges::any_of(load.assets, hasFailed))
            load.onError(error);
}

void AssetsManager::purgeQueue()
{
    // A new owner ends the lifetime of the old one, which drops running decodes and delayed
    // completions. Purged requests get neither `onComplete` nor `onError`.
    _loadingCallbackOwner = std::make_unique<Owner>();
    _pendingAssets.clear();
    _loadRequests.clear();
    _store.purgeQueue();
}

void AssetsManager::removeAssets(const std::vector<std::string>& paths)
{
    const std::vector<Asset> assets = processAssetsPaths(paths);
    for (const Asset& asset : assets) // otherwise, a removed asset that is still pending could not be loaded again
        if (!needsLoading(asset))
            std::erase(_pendingAssets, asset);
    // Must come after the loop above: once the textures and atlases are removed, `needsLoading`
    // would be true for them and their pending entries would stay.
    for (const Asset& asset : assets)
        if (isPicture(asset.extension))
            _store.removeTexture(asset.name);
        else if (asset.extension == "xml")
            _store.removeAtlas(asset.name);
    cleanAnimationFromGPU(paths);
}

void AssetsManager::cleanAnimationFromGPU(const std::vector<std::string>& paths)
{
    for (const Asset& asset : processAssetsPaths(paths))
        if (asset.isAnimationBundle())
            _clipBundles.erase(asset.name);
}

Ref<Texture> AssetsManager::getTexture(std::string_view key) const
{
    // The result may be null; the report does not replace the missing texture.
    const Ref<Texture> texture = _store.texture(key);
    if (!texture)
        Missing::report("texture", std::string(key));
    return texture;
}

bool AssetsManager::hasCashedFile(const std::string& path) const
{
    // The path is completed as in `downloadToCache`, because copies are stored under the full
    // address with its revision.
    return _store.downloadCache().has(completePath(path, BASE_PATH, GRAPHICS_REV));
}

void AssetsManager::downloadToCache(const Owner& owner, const std::vector<std::string>& paths,
                                    std::function<void(bool areAllHere)> onEnd)
{
    std::vector<Asset> missing = processAssetsPaths(paths);
    std::erase_if(missing, [this](const Asset& asset) { return _store.downloadCache().hasRevision(asset.path); });
    // Both values are shared by the callbacks of all downloads. With three missing files of which
    // one fails, the count goes 3, 2, 1, 0 and `onEnd` is called once, with false.
    const auto left = std::make_shared<size_t>(missing.size());
    const auto areAllHere = std::make_shared<bool>(true);
    const auto end = [left, areAllHere, onEnd](bool isHere) {
        *areAllHere &= isHere;
        if (--*left == 0)
            onEnd(*areAllHere);
    };
    for (const Asset& asset : missing)
        Http::current().send(owner, HttpRequest::get(asset.path), [this, &owner, asset, end](HttpResponse&& answer) {
            if (!answer.isSuccess())
                return end(false);
            // The check comes first, so a login page is never written to the cache as if it were
            // the asset.
            const auto keep = [asset, bytes = std::move(answer.body), copies = _store.downloadCache()] {
                return isValidFile(asset.extension, bytes) && copies.write(asset.path, bytes);
            };
            Workers::current().run(owner, keep, end);
        });
    if (missing.empty())
        // `onEnd` is not called immediately, since callers may expect the callback after this call.
        Workers::current().run(
            owner, [] { return true; }, onEnd);
}

void AssetsManager::loadData(const Owner& owner, const std::string& path,
                             std::function<void(std::string content)> onComplete, std::function<void()> onError)
{
    // Calls one of the two callbacks at most, and none if the fitting one is empty.
    const auto answer = [onComplete, onError](std::optional<std::string> content) {
        if (content && onComplete)
            onComplete(std::move(*content));
        else if (!content && onError)
            onError();
    };
    if (isRemote(path))
        return Http::current().send(owner, HttpRequest::get(path), [answer](HttpResponse&& got) {
            answer(got.isSuccess() ? std::optional(std::move(got.body)) : std::nullopt);
        });
    // Packaged files have no query and no leading "./": "./data/a.json?rev=3" starts at 2 with
    // length 13 - 2 = 11, giving "data/a.json". Without a "?", the length is larger than any path
    // and the rest is taken.
    const std::string file =
        path.substr(path.starts_with("./") ? 2 : 0, path.find('?') - (path.starts_with("./") ? 2 : 0));
    Workers::current().run(
        owner, [folder = Files::current().packagedFolder, file] { return folder.read(file); },
        [answer](std::optional<std::string>&& content) { answer(std::move(content)); });
}

Ref<Texture> AssetsManager::rasterize(const std::string& name, DisplayObject* object)
{
    if (!object || name.empty())
        return nullptr;
    // A name is drawn only once. Later calls return the stored picture, even if `object` looks
    // different by then.
    if (const Ref<Texture> known = _store.texture(name))
        return known;
    const Rect bounds = object->localBounds();
    const Ref<RenderTexture> texture = make<RenderTexture>(bounds.right(), bounds.bottom());
    texture->draw(*object, object->matrix().inverse());
    _store.addTexture(name, texture);
    return texture;
}

void AssetsManager::loadPhoto(const Owner& owner, const std::string& fullPath, Image* frame,
                              std::function<void(const Ref<Texture>&)> onComplete, std::function<void()> onError)
{
    if (fullPath.empty())
        return;
    const Weak<Image> weakFrame(frame);
    // A photo in memory is applied during this call, so `onComplete` can run before `loadPhoto`
    // returns.
    if (const Ref<Texture> known = _store.texture(fullPath)) {
        applyTexture(weakFrame, known);
        if (onComplete)
            onComplete(known);
        return;
    }
    // Pictures from this host are shown only if already in memory. Neither callback is called for
    // them.
    if (!PROFILE_PICTURE_HOST->empty() && fullPath.find(*PROFILE_PICTURE_HOST) != fullPath.npos)
        return;
    const auto fail = [life = owner.lifetime(), onError] {
        if (onError && !life.hasEnded())
            onError();
    };
    // `hasFrame` tells a call without a frame, which still gets `onComplete`, from one whose frame
    // was destroyed meanwhile, which gets nothing. The texture is stored before that check, so a
    // later call can use it.
    const auto show = [this, life = owner.lifetime(), fullPath, weakFrame, hasFrame = frame != nullptr, onComplete,
                       fail](const std::optional<Pixels>& pixels) {
        if (!pixels)
            return fail();
        const Ref<Texture> texture = Texture::fromPixels(*pixels);
        _store.addTexture(fullPath, texture);
        if (hasFrame && !weakFrame)
            return;
        applyTexture(weakFrame, texture);
        if (onComplete && !life.hasEnded())
            onComplete(texture);
    };
    const auto decode = [this, show](std::string file) {
        Workers::current().run(
            *this, [file = std::move(file)] { return Picture::read(file); }, show);
    };
    // The manager owns the download, not the caller, so the photo reaches the store even if
    // `owner` ends first. The callbacks check the caller's lifetime themselves.
    loadData(*this, fullPath, decode, fail);
}

void AssetsManager::applyTexture(const Weak<Image>& frame, const Ref<Texture>& texture) const
{
    if (frame.get())
        frame->setTextureKeepingSize(texture);
}

void AssetsManager::addFBLogo(Container& container, Point size, Point position)
{
    addRemotePicture(container, size, position, getFBLogoPath());
}

void AssetsManager::addAppleButton(Container& container, Point size, Point position)
{
    addRemotePicture(container, size, position, getAppleButtonPath());
}

void AssetsManager::addRemotePicture(Container& container, Point size, Point position, const std::string& address)
{
    // The placeholder gives the image its size, which `applyTexture` keeps when the real picture
    // arrives.
    const Ref<Image> image = container.addChild(make<Image>(Texture::ofColor(size.x, size.y, 0, 0)));
    image->setPosition(position);
    loadPhoto(*image, address, image.get());
}

const Ref<ClipBundle>* AssetsManager::findBundle(const std::string& animation, const std::string& bundle) const
{
    // Without a bundle name, the bundle is expected to be called like the animation. The returned
    // pointer leads into `_clipBundles`, so it must be used before that entry is erased.
    const auto found = _clipBundles.find(bundle.empty() ? animation : bundle);
    return found == _clipBundles.end() ? nullptr : &found->second;
}

Ref<Clip> AssetsManager::createBundleAnimation(const std::string& animation, const std::string& bundle)
{
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    const Ref<Clip> clip = found ? (*found)->clip(animation) : nullptr;
    // A missing bundle and a missing clip are reported alike: "hero" without a bundle name appears
    // as "hero/hero".
    if (!clip)
        Missing::report("clip", (bundle.empty() ? animation : bundle) + "/" + animation);
    return clip;
}

Ref<Clip> AssetsManager::createClipOrEmpty(const std::string& animation, const std::string& bundle)
{
    // Static, so that the timeline outlives every substitute clip made from it.
    static const ClipTimeline EMPTY;
    const Ref<Clip> clip = createBundleAnimation(animation, bundle);
    return clip ? clip : make<Clip>(nullptr, EMPTY);
}

bool AssetsManager::hasBundleAnimation(const std::string& animation, const std::string& bundle) const
{
    // Unlike `createBundleAnimation`, this reports nothing, so it suits animations that may be
    // absent.
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    return found && (*found)->hasClip(animation);
}

Ref<Texture> AssetsManager::getBundleTexture(const std::string& textureName, const std::string& animation,
                                             const std::string& bundle) const
{
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    // Null if the bundle is not loaded, without a report.
    return found ? (*found)->texture(textureName) : nullptr;
}
