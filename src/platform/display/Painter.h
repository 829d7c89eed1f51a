#pragma once

#include "base/Ref.h"
#include "display/Geometry.h"
#include "gpu/DrawState.h"
#include "gpu/Vertex.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class DisplayObject;
class GpuTexture;
class Stage;
class Texture;

/// What an object draws with in its method `draw`. Places are in the object's own space; where it lies on the screen,
/// its alpha, clips, masks and filters are taken care of. Neighbours with the same texture go out in one call.
///
/// The pieces of the last frame are kept: of an object in which nothing changed they are taken over, and its `draw` is
/// not called.
class Painter {
public:
    Painter();
    ~Painter();

    /// A stage and the part of the window in which it lies, in pixels.
    struct Layer {
        Stage& stage;
        Rect viewport;
    };
    /// Shows stages in a window, one above the other, on the colour of the lowest. Nothing is drawn, and false comes
    /// back, when the window shows it all already.
    bool show(std::span<const Layer> layers, int windowWidth, int windowHeight);
    /// Draws the next frame in any case, and whole: the window lost its picture.
    void forget() { _isForgotten = true; }

    /// Draws on what a texture holds, or on a background. The matrix leads from the function's space to pixels.
    void drawOn(GpuTexture& target, const Matrix& matrix, DrawState::Blend blend, std::optional<uint32_t> background,
                const std::function<void(Painter&)>& draw);

    // For objects, in their method `draw`.

    /// Nothing follows this picture, so all that is to be seen has to be in it, however long that takes. In other
    /// frames it may come with a later one.
    bool isWhole() const { return _isWhole; }
    unsigned frame() const { return _frameNumber; }

    /// The whole texture with its corner at 0, 0.
    void picture(const Texture& texture, Color tint = 0xffffff);
    /// One upright piece of a texture's page; `part` is in parts of the page, from 0 to 1.
    void piece(const Texture& texture, const Rect& place, const Rect& part, Color tint = 0xffffff, double alpha = 1);
    /// Pieces of a texture's page, four corners each. No texture: all corners are PLAIN.
    void pieces(const Texture* texture, std::span<const Vertex> corners);

    /// From the object's space to the pixels of the screen or picture that is drawn on.
    const Matrix& matrix() const { return _view->matrix; }
    /// The object's alpha, with that of all around it.
    double alpha() const { return _view->alpha; }
    /// Pixels for each unit of the object's space; to choose a resolution by.
    double pixelScale() const;
    /// Moves the object's origin to a whole pixel, unless it is turned or skewed: letters are sharp there.
    void snap();

    /// Until `endSolid`, pieces are as solid as their texture: quicker for large ones. False when something around them
    /// is transparent: then don't call `endSolid`.
    bool beginSolid();
    void endSolid();

    /// Draws a child, as `Container` does.
    void child(DisplayObject& object);
    /// Until `endClip`, only what lies in the rectangle is seen. False when that is nothing: then don't call `endClip`.
    bool beginClip(const Rect& rect);
    void endClip();

    // For filters and flattened containers.

    /// What the object shows, without its own place, alpha, mask and filter.
    void content(DisplayObject& object);
    /// Until `endColors`, every colour is changed by these rows; see `DrawState::Colors`.
    void beginColors(const DrawState::Colors& colors);
    void endColors(const DrawState::Colors& before);
    const DrawState::Colors& colors() const { return _state.colors; }
    /// The area a little larger, so that the pixels of its picture fall on those of the screen.
    Rect alignToPixels(const Rect& area) const;
    /// Draws an area of the object's space into a new texture, before anything of this frame is shown.
    Ref<Texture> takePicture(const Rect& area, double pixelScale, const std::function<void(Painter&)>& draw);

private:
    /// Where the object lies that is being drawn.
    struct View {
        Matrix matrix;
        double alpha = 1;
        size_t first = 0;     // its first piece in this frame
        size_t lastFirst = 0; // its first piece in the last frame
        bool isAnew = true;   // nothing of the last frame holds for it
    };
    struct Frame {
        std::vector<GpuVertex> corners; // with room for more pieces than there are
        std::vector<DrawCommand> commands;
        size_t pieces = 0; // the last of them may still have to be copied
        size_t room = 0;   // in pieces
    };
    struct Clipped {
        DrawState::Clip outer;
        std::optional<Rect> turned; // a clip that is turned on the screen is cut out by a mask
    };

    Frame _frame, _last;
    size_t _takenFirst = 0, _takenEnd = 0; // pieces of the last frame that follow here, not copied yet
    DrawState _state;                      // of the next piece
    bool _isStateNew = true;               // or there are taken pieces to copy first
    float _clipX = 0, _clipY = 0, _clipWidth = 0, _clipHeight = 0; // its middle and half its size
    bool _keeps = false;                                           // whether this frame is kept for the next
    bool _isForgotten = true;
    bool _isWhole = true;
    unsigned _frameNumber = 0;
    View _root;
    View* _view = &_root;
    std::vector<Clipped> _clips;
    unsigned _textureChanges = 0;
    unsigned _context = 0;
    std::unique_ptr<Painter> _forPictures;
    int _width = 0, _height = 0;
    struct Shown {
        const Stage* stage;
        Rect viewport;
        friend bool operator==(const Shown&, const Shown&) = default;
    };
    std::vector<Shown> _shown; // the last frame's layers

    void begin(int width, int height);
    void drawInside(DisplayObject& object, size_t first, bool isAnew);
    void drawSpecial(DisplayObject& object, bool isChanged);
    bool beginMask(const std::function<void()>& draw);
    void endMask(const std::function<void()>& draw);
    void drawMask(const std::function<void()>& draw, DrawState::Stencil stencil, int depth);
    [[gnu::noinline]] void takeOver(size_t first, size_t count);
    void copyTaken();
    GpuVertex* add(size_t pieces);
    void use(uint32_t texture, bool isSmooth);
    [[gnu::noinline]] void beginCommand(uint32_t texture, bool isSmooth); // rare: kept out of the way
    [[gnu::noinline]] void makeRoom(size_t pieces);
    [[gnu::noinline]] void takeBack(size_t pieces);
    void fill(const Rect& rect);
    void setClip(const DrawState::Clip& clip);
};
