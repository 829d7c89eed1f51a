// Tells which live events open in the next weeks, and which number each week has in the "opens" of content/tables/events.json:
//   node tools/content/tables/calendar.mjs
import fs from 'fs';
import path from 'path';
import { fileURLToPath } from 'url';

const DAY = 86_400_000, WEEK = 7 * DAY;
const FIRST = 3 * DAY; // Sunday 4 January 1970: with it all first weeks began. The game server counts from there, too

const nameOf = ({ category, type, levels }) => category + (type === 'regular' ? levels[0].localeNo : '');
const inWords = (moment, form) => new Date(moment).toLocaleDateString('en-GB', { ...form, timeZone: 'UTC' });

/// A line for each week from the one of this moment on, until all events have had their turn.
export function calendarOf(events, now) {
    const openings = events.flatMap(event => event.opens.map(opens => ({ ...opens, name: nameOf(event) })));
    const turns = [...new Set(openings.map(({ of }) => of))].filter(of => of > 1).sort((a, b) => b - a);
    const thisWeek = Math.floor((now - FIRST) / WEEK);
    return Array.from({ length: turns[0] ?? 1 }, (_, i) => {
        const number = thisWeek + i, begin = FIRST + number * WEEK;
        const opening = openings.filter(({ week, of }) => (number - week + 1) % of === 0).sort((a, b) => a.weekday - b.weekday);
        const told = opening.map(({ weekday, name }) => `${inWords(begin + weekday * DAY, { weekday: 'short' })} ${name}`);
        return `${inWords(begin, { day: 'numeric', month: 'long' })}, ${turns.map(of => `week ${number % of + 1} of ${of}`).join(', ')}: ${told.join(', ')}`;
    });
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    const { SERVER_LIVE_OPS } = JSON.parse(fs.readFileSync(new URL('../../../content/tables/events.json', import.meta.url), 'utf8'));
    console.log(`Weeks begin on Sunday.\n${calendarOf(SERVER_LIVE_OPS, Date.now()).join('\n')}`);
}
