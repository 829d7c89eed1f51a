/*
 * Has each object in the filter's list redrawn together with its descendants.
 */
#include "display/Filter.h"

#include "display/DisplayObject.h"

Filter::~Filter() = default;

void Filter::redraw()
{
    for (DisplayObject* object : _filteredObjects)
        object->redrawDescendants();
}
