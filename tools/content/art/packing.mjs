// Packs many pictures into one page, the image of an atlas.
import { createHash } from 'crypto';
import { blank, visibleBounds } from './png.mjs';

const MAX_PAGE_SIZE = 2048;

/// The free areas that remain when a box is taken out of a free area: up to four, which may overlap.
function splitArea(free, box) {
    const right = free.x + free.width, below = free.y + free.height, boxRight = box.x + box.width, boxBelow = box.y + box.height;
    return [
        { ...free, width: box.x - free.x },
        { ...free, height: box.y - free.y },
        { ...free, x: boxRight, width: right - boxRight },
        { ...free, y: boxBelow, height: below - boxBelow },
    ].filter(area => area.width > 0 && area.height > 0);
}

const overlap = (a, b) => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
const contains = (a, b) => a.x <= b.x && a.y <= b.y && a.x + a.width >= b.x + b.width && a.y + a.height >= b.y + b.height;

/// Sets the x and y of each box, each as high as possible on a page of this width. Returns the height of the page, or
/// Infinity if the boxes don't fit.
function placeBoxes(boxes, width) {
    let freeAreas = [{ x: 0, y: 0, width, height: MAX_PAGE_SIZE }], height = 0;
    for (const box of boxes) {
        const fitting = freeAreas.filter(free => free.width >= box.width && free.height >= box.height);
        if (!fitting.length) return Infinity;
        const { x, y } = fitting.reduce((best, free) => (free.y < best.y || (free.y === best.y && free.x < best.x) ? free : best));
        Object.assign(box, { x, y });
        height = Math.max(height, y + box.height);
        const [untouched, touched] = [false, true].map(isTaken => freeAreas.filter(free => overlap(free, box) === isTaken));
        const rest = touched.flatMap(free => splitArea(free, box)).sort((a, b) => b.width * b.height - a.width * a.height);
        freeAreas = untouched;
        for (const free of rest) if (!freeAreas.some(other => contains(other, free))) freeAreas.push(free);
    }
    return height;
}

/// Orders in which the boxes are placed. All are tried, since it depends on the boxes which of them fills the page
/// best.
const SORT_ORDERS = [
    (a, b) => b.height - a.height || b.width - a.width,
    (a, b) => b.width * b.height - a.width * a.height,
    (a, b) => Math.max(b.width, b.height) - Math.max(a.width, a.height),
];

/// Sets the x and y of each box, { width, height }, on the smallest page that holds them all. Returns the page's size,
/// or undefined if they don't fit.
export function pack(boxes) {
    const widest = Math.max(...boxes.map(box => box.width));
    let best;
    for (const order of SORT_ORDERS) {
        const sorted = [...boxes].sort(order);
        for (let width = Math.ceil(widest / 64) * 64; width <= MAX_PAGE_SIZE; width += 64) {
            const height = placeBoxes(sorted, width);
            if (height <= MAX_PAGE_SIZE && !(best && best.width * best.height <= width * height)) best = { width, height, sorted };
        }
    }
    if (!best) return undefined;
    placeBoxes(best.sorted, best.width);
    return { width: best.width, height: best.height };
}

/// Copies the `part` of a picture to a page. Where the part touches the picture's edge, the outermost pixels are
/// repeated once: otherwise the edge would become half transparent when the game enlarges the picture.
function copyPart(picture, part, page, toX, toY) {
    const { left, top, width, height } = part;
    const before = [left === 0 ? 1 : 0, top === 0 ? 1 : 0];
    const after = [left + width === picture.width ? 1 : 0, top + height === picture.height ? 1 : 0];
    for (let y = -before[1]; y < height + after[1]; y++)
        for (let x = -before[0]; x < width + after[0]; x++) {
            const u = left + Math.min(Math.max(x, 0), width - 1), v = top + Math.min(Math.max(y, 0), height - 1);
            const from = 4 * (v * picture.width + u);
            page.data.set(picture.data.subarray(from, from + 4), 4 * ((toY + y) * page.width + toX + x));
        }
}

/// Packs pictures, { name, picture }, into one page. Returns `page` and `places`: by name, the region of each picture
/// in pixels, { x, y, left, top, width, height, fullWidth, fullHeight }. Returns undefined if they don't fit.
/// There is one pixel of margin around each picture, so two lie 2 pixels apart. Identical pictures share one region.
export function packPictures(pictures) {
    const uniquePictures = new Map();
    const uniqueOf = pictures.map(({ picture }) => {
        const contentHash = createHash('sha1').update(`${picture.width} `).update(picture.data).digest('hex');
        if (!uniquePictures.has(contentHash)) {
            const part = visibleBounds(picture);
            uniquePictures.set(contentHash, { picture, part, width: part.width + 2, height: part.height + 2 });
        }
        return uniquePictures.get(contentHash);
    });
    const size = pack([...uniquePictures.values()]);
    if (!size) return undefined;
    const page = blank(size.width, size.height), places = {};
    for (const { picture, part, x, y } of uniquePictures.values()) copyPart(picture, part, page, x + 1, y + 1);
    uniqueOf.forEach(({ picture, part, x, y }, i) => {
        const full = { fullWidth: picture.width, fullHeight: picture.height };
        places[pictures[i].name] = { x: x + 1, y: y + 1, ...part, ...full };
    });
    return { page, places };
}
