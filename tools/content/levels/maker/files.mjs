import path from 'path';
import { fileURLToPath } from 'url';
import { levelFilesIn } from '../../levels.mjs';

/// The folder of the levels, which also holds the stencils and houses.txt.
export const LEVELS_FOLDER = path.join(path.dirname(fileURLToPath(import.meta.url)), '../../../../content/levels');

/// The files of all levels and house boards, by their numbers.
export const levelFiles = () => new Map(levelFilesIn(LEVELS_FOLDER).map(file => [parseInt(path.basename(file), 10), file]));
