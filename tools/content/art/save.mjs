// Files that the game reads pictures from.
import fs from 'fs';
import { execFileSync } from 'child_process';
import { encode } from './png.mjs';

export const savePng = (picture, file) => fs.writeFileSync(file, encode(picture));

/// What is clear becomes black. `colours` of "4:2:0" are half as sharp as the drawing.
export function saveJpeg({ width, height, data }, file, { quality = 88, colours = '4:4:4' } = {}) {
    const picture = ['-size', `${width}x${height}`, '-depth', '8', 'rgba:-', '-background', 'black', '-flatten'];
    execFileSync('convert', [...picture, '-sampling-factor', colours, '-quality', quality, file], { input: data });
}
