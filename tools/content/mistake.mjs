import fs from 'fs';
import path from 'path';

/// A mistake in a file of the content folder, reported to the person who wrote the file. The text says what is wrong
/// and what to do: new Mistake(file, 12, 'no icon is called "bomp"; see the list in …').
/// Line 0 means the whole file. Throw one mistake, or several as `new AggregateError(mistakes)`.
export class Mistake extends Error {
    constructor(file, line, text) {
        super(text);
        this.file = file;
        this.line = line;
    }
}

/// Throws the error of a full disk if a file has fewer bytes than `size`: some programs report success although they
/// could not write the whole file.
export function checkSize(file, size) {
    if (fs.statSync(file).size < size) throw Object.assign(new Error(`${file} is cut off`), { code: 'ENOSPC' });
}

/// The number of the line, counted from 1, that contains the character at `index`.
export const lineAt = (text, index) => text.slice(0, index).split('\n').length;

/// The lines to print for a thrown error: one for each mistake, beginning with the file's path from the parent of the
/// content folder. Any other error is a bug of this build and keeps its stack.
export function errorLines(error, content, stepName) {
    if (error instanceof AggregateError) return error.errors.flatMap(one => errorLines(one, content, stepName));
    if (error?.code === 'ENOSPC') return ['The disk is or was full: free some space, then start again.'];
    if (!(error instanceof Mistake)) return [`${stepName}: ${error?.stack ?? error}`];
    const file = path.relative(path.dirname(path.resolve(content)), path.resolve(error.file));
    return [`${file}${error.line ? `:${error.line}` : ''}: ${error.message.replace(/\s*\n\s*/g, ' ')}`];
}

/// Reads a JSON file. If its syntax is wrong, throws a mistake with the line.
export function readJson(file) {
    if (!fs.existsSync(file)) throw new Mistake(file, 0, 'is missing; write it, tools/content/README.md tells how');
    const text = fs.readFileSync(file, 'utf8');
    try {
        return JSON.parse(text);
    } catch (error) {
        const reason = error.message.replace(/ in JSON at position.*|, ".*/s, '');
        throw new Mistake(file, lineOfSyntaxError(text), `${reason}; look for a missing or surplus comma, quote or bracket`);
    }
}

/// The line of the first syntax error. JSON.parse does not always tell it, so this tries the first line, the first two
/// lines and so on until no valid JSON can begin that way.
function lineOfSyntaxError(text) {
    const lines = text.trimEnd().split('\n');
    for (let count = 1; count <= lines.length; count++) {
        const beginning = lines.slice(0, count).join('\n').trimEnd();
        try {
            JSON.parse(beginning);
        } catch (error) {
            const at = /position (\d+)/.exec(error.message);
            if (!/end of JSON/.test(error.message) && !(at && Number(at[1]) >= beginning.length)) return count;
        }
    }
    return lines.length;
}
