#include "managers/AssetsManager.h"

#include "base/Missing.h"
#include "codec/Picture.h"
#include "display/Image.h"
#include "display/RenderTexture.h"
#include "files/Files.h"
#include "net/Http.h"
#include "time/Timer.h"
#include "utils/LogUtil.h"
#include "work/Workers.h"

#include <algorithm>

namespace {

constexpr auto CONVERSION_DELAY = 10ms;
constexpr auto COMPLETION_DELAY = 300ms;
constexpr double LOADED_PART = 0.9; // the rest is for the conversion of bundles

bool isPicture(const std::string& extension)
{
    return extension == "png" || extension == "jpg";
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

std::string AssetsManager::completePath(std::string_view path, const std::string& basePath, int rev)
{
    const bool isExternal =
        std::ranges::any_of(*EXTERNAL_NAMES, [path](const std::string& name) { return path.find(name) != path.npos; });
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

/// Files of other kinds are never missing: nothing would load them.
bool AssetsManager::isMissing(const Asset& asset) const
{
    if (isPicture(asset.extension))
        return !_store.texture(asset.name) && !_store.atlas(asset.name);
    if (asset.extension == "xml")
        return !_store.atlas(asset.name);
    return asset.isAnimationBundle() && !_bundles.contains(asset.name);
}

bool AssetsManager::loadAssets(const std::vector<std::string>& paths, OnComplete onComplete, OnProgress onProgress,
                               OnError onError)
{
    _completions.push_back(std::move(onComplete));
    _errorCallbacks.push_back(std::move(onError));
    _progressCallback = std::move(onProgress);
    for (const Asset& asset : processAssetsPaths(paths)) {
        const auto isSame = [&asset](const Asset& other) {
            return other.name == asset.name && other.extension == asset.extension;
        };
        if (isMissing(asset) && std::ranges::none_of(_pendingAssets, isSame))
            _pendingAssets.push_back(asset);
    }
    if (_pendingAssets.empty()) {
        finishLoading();
        return false;
    }
    for (const Asset& asset : _pendingAssets)
        enqueue(asset);
    _store.loadQueue([this](double ratio) { progress(ratio); });
    return true;
}

void AssetsManager::enqueue(const Asset& asset)
{
    if (std::ranges::find(_loadingAssets, asset.path) != _loadingAssets.end() ||
        std::ranges::find(_converting, asset.name) != _converting.end())
        return;
    _loadingAssets.push_back(asset.path);
    _store.enqueue(asset.path);
}

void AssetsManager::progress(double ratio)
{
    const unsigned purges = _purges;
    if (const OnProgress onProgress = _progressCallback)
        onProgress(ratio * LOADED_PART);
    if (ratio != 1 || purges != _purges)
        return;
    const std::vector<Asset> handled = std::exchange(_pendingAssets, {});
    _loadingAssets.clear();
    for (const Asset& asset : handled)
        if (asset.isAnimationBundle() &&
            (_store.bytes(asset.name) || std::ranges::find(_converting, asset.name) != _converting.end()))
            _pendingAssets.push_back(asset);
    for (const Asset& asset : std::vector(_pendingAssets))
        processAnimationBundle(asset);
    if (_pendingAssets.empty())
        finishLoading();
}

void AssetsManager::processAnimationBundle(const Asset& asset)
{
    if (std::ranges::find(_converting, asset.name) != _converting.end())
        return;
    _converting.push_back(asset.name);
    timer(CONVERSION_DELAY, [this, asset, purges = _purges] {
        const std::string* bytes = _store.bytes(asset.name);
        if (purges != _purges || !bytes)
            return;
        ClipBundle::load(*this, *bytes, [this, asset, purges](const Ref<ClipBundle>& bundle, const std::string& error) {
            if (purges == _purges)
                takeBundle(asset, bundle, error);
        });
    });
}

/// A damaged bundle is fetched anew the next time.
void AssetsManager::takeBundle(const Asset& asset, const Ref<ClipBundle>& bundle, const std::string& error)
{
    std::erase(_converting, asset.name);
    forget(asset.name);
    if (bundle) {
        _bundles[asset.name] = bundle;
    } else {
        _store.removeBytes(asset.name);
        _store.copies().remove(asset.path);
        onAssetError({asset.name, asset.path, error});
    }
    if (_pendingAssets.empty())
        finishLoading();
}

void AssetsManager::forget(const std::string& name)
{
    std::erase_if(_pendingAssets, [&name](const Asset& asset) { return asset.name == name; });
}

void AssetsManager::finishLoading()
{
    if (_store.isLoading())
        return;
    const std::vector<OnComplete> completions = std::exchange(_completions, {});
    _errorCallbacks.clear();
    if (const OnProgress onProgress = std::exchange(_progressCallback, {}))
        onProgress(1);
    timer(COMPLETION_DELAY, [completions] {
        for (const OnComplete& onComplete : completions)
            if (onComplete)
                onComplete();
    });
}

void AssetsManager::onAssetError(const AssetError& error)
{
    LogUtil::log("Cannot load " + error.address + ": " + error.reason);
    const std::vector<OnError> callbacks = _errorCallbacks;
    for (const OnError& onError : callbacks)
        if (onError)
            onError(error);
}

void AssetsManager::purgeQueue()
{
    ++_purges;
    _pendingAssets.clear();
    _loadingAssets.clear();
    _converting.clear();
    _completions.clear();
    _errorCallbacks.clear();
    _progressCallback = {};
    _store.purgeQueue();
}

void AssetsManager::removeAssets(const std::vector<std::string>& paths)
{
    for (const Asset& asset : processAssetsPaths(paths)) {
        std::erase(_loadingAssets, asset.path);
        if (isPicture(asset.extension))
            _store.removeTexture(asset.name);
        else if (asset.extension == "xml")
            _store.removeAtlas(asset.name);
    }
    cleanAnimationFromGPU(paths);
}

void AssetsManager::cleanAnimationFromGPU(const std::vector<std::string>& paths)
{
    for (const Asset& asset : processAssetsPaths(paths))
        if (asset.isAnimationBundle()) {
            _store.removeBytes(asset.name);
            _bundles.erase(asset.name);
        }
}

Ref<Texture> AssetsManager::getTexture(std::string_view key) const
{
    const Ref<Texture> texture = _store.texture(key);
    if (!texture)
        Missing::report("texture", std::string(key));
    return texture;
}

bool AssetsManager::hasCashedFile(const std::string& path) const
{
    return _store.copies().has(completePath(path, BASE_PATH, GRAPHICS_REV));
}

void AssetsManager::loadData(const Owner& owner, const std::string& path,
                             std::function<void(std::string content)> onComplete, std::function<void()> onError)
{
    const auto answer = [onComplete, onError](std::optional<std::string> content) {
        if (content && onComplete)
            onComplete(std::move(*content));
        else if (!content && onError)
            onError();
    };
    if (isRemote(path))
        return Http::current().send(owner, HttpRequest::get(path), [answer](HttpAnswer&& got) {
            answer(got.isGood() ? std::optional(std::move(got.body)) : std::nullopt);
        });
    const std::string file =
        path.substr(path.starts_with("./") ? 2 : 0, path.find('?') - (path.starts_with("./") ? 2 : 0));
    Workers::current().run(
        owner, [folder = Files::current().packaged, file] { return folder.read(file); },
        [answer](std::optional<std::string>&& content) { answer(std::move(content)); });
}

Ref<Texture> AssetsManager::rasterize(const std::string& name, DisplayObject* object)
{
    if (!object || name.empty())
        return nullptr;
    if (const Ref<Texture> known = _store.texture(name))
        return known;
    const Rect bounds = object->ownBounds();
    const Ref<RenderTexture> texture = make<RenderTexture>(bounds.right(), bounds.bottom());
    texture->draw(*object, object->matrix().inverse());
    _store.addTexture(name, texture);
    return texture;
}

void AssetsManager::loadPhoto(const std::string& fullPath, Image* frame,
                              std::function<void(const Ref<Texture>&)> onComplete, std::function<void()> onError)
{
    if (fullPath.empty())
        return;
    const Weak<Image> weakFrame(frame);
    if (const Ref<Texture> known = _store.texture(fullPath)) {
        applyTexture(weakFrame, known);
        if (onComplete)
            onComplete(known);
        return;
    }
    if (!PROFILE_PICTURE_HOST->empty() && fullPath.find(*PROFILE_PICTURE_HOST) != fullPath.npos)
        return;
    const auto show = [this, fullPath, weakFrame, hasFrame = frame != nullptr, onComplete,
                       onError](std::string content) {
        const auto pixels = Picture::read(content);
        if (!pixels) {
            if (onError)
                onError();
            return;
        }
        const Ref<Texture> texture = Texture::fromPixels(*pixels);
        _store.addTexture(fullPath, texture);
        if (hasFrame && !weakFrame)
            return;
        applyTexture(weakFrame, texture);
        if (onComplete)
            onComplete(texture);
    };
    loadData(*this, fullPath, show, onError);
}

/// The new picture fills the frame's box, whatever its own size.
void AssetsManager::applyTexture(const Weak<Image>& frame, const Ref<Texture>& texture) const
{
    if (frame.get())
        frame->swapTexture(texture);
}

void AssetsManager::addFBLogo(Container& container, Point size, Point position)
{
    addPicture(container, size, position, getFBLogoPath());
}

void AssetsManager::addAppleButton(Container& container, Point size, Point position)
{
    addPicture(container, size, position, getAppleButtonPath());
}

void AssetsManager::addPicture(Container& container, Point size, Point position, const std::string& address)
{
    const Ref<Image> image = container.addChild(make<Image>(Texture::ofColor(size.x, size.y, 0, 0)));
    image->setPosition(position);
    loadPhoto(address, image.get());
}

const Ref<ClipBundle>* AssetsManager::findBundle(const std::string& animation, const std::string& bundle) const
{
    const auto found = _bundles.find(bundle.empty() ? animation : bundle);
    return found == _bundles.end() ? nullptr : &found->second;
}

Ref<Clip> AssetsManager::createBundleAnimation(const std::string& animation, const std::string& bundle)
{
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    const Ref<Clip> clip = found ? (*found)->clip(animation) : nullptr;
    if (!clip)
        Missing::report("clip", (bundle.empty() ? animation : bundle) + "/" + animation);
    return clip;
}

Ref<Clip> AssetsManager::createClip(const std::string& animation, const std::string& bundle)
{
    static const ClipTimeline EMPTY;
    const Ref<Clip> clip = createBundleAnimation(animation, bundle);
    return clip ? clip : make<Clip>(nullptr, EMPTY);
}

bool AssetsManager::hasBundleAnimation(const std::string& animation, const std::string& bundle) const
{
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    return found && (*found)->hasClip(animation);
}

Ref<Texture> AssetsManager::getBundleTexture(const std::string& textureName, const std::string& animation,
                                             const std::string& bundle) const
{
    const Ref<ClipBundle>* found = findBundle(animation, bundle);
    return found ? (*found)->texture(textureName) : nullptr;
}

void AssetsManager::registerSkeletonAnimations(const Value& animations)
{
    const auto add = [this](const Value& skeleton) {
        const std::string name = skeleton["name"].text();
        if (!name.empty() && std::ranges::find(_skeletonNames, name) == _skeletonNames.end())
            _skeletonNames.push_back(name);
    };
    for (const Value& skeleton : animations.items())
        add(skeleton);
    if (animations.isRecord())
        for (const auto& [key, skeleton] : animations.members())
            add(skeleton);
}
