// Writes boards as text: tiles { layer, x, y, mark }, in half tiles, become the pictures that content/levels/FORMAT.md
// describes.
import fs from 'fs';

/// The four cells of half a tile's size that a tile covers, and a number that identifies a cell.
export const TILE_CELLS = [[0, 0], [1, 0], [0, 1], [1, 1]];
export const cellId = (layer, x, y) => (layer * 64 + y) * 64 + x;

/// Draws a picture of each layer, in which other characters than dots show where tiles of the layer below lie.
export function drawLayers(tiles) {
    const [left, top] = [Math.min(...tiles.map(tile => tile.x)), Math.min(...tiles.map(tile => tile.y)) & ~1];
    const width = Math.max(...tiles.map(tile => tile.x)) - left + 2;
    const rows = Math.ceil((Math.max(...tiles.map(tile => tile.y)) - top + 2) / 2);
    const layers = Math.max(...tiles.map(tile => tile.layer)) + 1;
    return Array.from({ length: layers }, (_, layer) => {
        const below = new Set(tiles.filter(tile => tile.layer === layer - 1)
            .flatMap(tile => TILE_CELLS.map(([dx, dy]) => cellId(0, tile.x + dx - left, tile.y + dy - top))));
        const lines = Array.from({ length: rows }, (_, row) => Array.from({ length: width }, (_, x) =>
            ".',:"[below.has(cellId(0, x, 2 * row)) + 2 * below.has(cellId(0, x, 2 * row + 1))]));
        for (const tile of tiles.filter(one => one.layer === layer)) {
            const [open, close] = tile.y & 1 ? '()' : '[]';
            lines[(tile.y - top) >> 1].splice(tile.x - left, 2, open, tile.mark || close);
        }
        return lines.map(line => line.join('')).join('\n');
    }).join('\n\n');
}

/// Writes the file of a level from `readLevel` again, neatly drawn.
export function writeLevel({ file, headText, tiles }) {
    const drawn = tiles.map(({ layer, drawnX, drawnY, mark }) => ({ layer, x: drawnX, y: drawnY, mark }));
    fs.writeFileSync(file, `${headText}\n\n${drawLayers(drawn)}\n`);
}
