// Files that the game reads pictures from.
import fs from 'fs';
import { execFileSync } from 'child_process';
import { encode } from './png.mjs';

export const savePng = (picture, file) => fs.writeFileSync(file, encode(picture));

/// What is clear becomes black. Colours are half as sharp as the drawing: so the graphics card keeps them as they are,
/// in a third of the room.
export function saveJpeg({ width, height, data }, file, quality = 88) {
    const head = Buffer.from(`P6 ${width} ${height} 255\n`), picture = Buffer.alloc(head.length + 3 * width * height);
    head.copy(picture);
    for (let from = 0, to = head.length; from < data.length; from += 4)
        for (let i = 0; i < 3; i++) picture[to++] = data[from + i] * data[from + 3] / 255 + 0.5;
    execFileSync('cjpeg', ['-quality', quality, '-sample', '2x2', '-optimize', '-outfile', file], { input: picture });
}
