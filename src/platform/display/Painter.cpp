#include "display/Container.h"

// The painter comes with the next change; until then nothing is drawn.
void Container::draw(Painter&) {}
void Container::flatten()
{
    _isFlattened = true;
}
void Container::unflatten()
{
    _isFlattened = false;
}
