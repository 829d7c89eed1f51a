// Prints which live events open in the next weeks, and the number of each week for "opens" in
// content/tables/events.json:
//   node tools/content/tables/calendar.mjs
import fs from 'fs';
import path from 'path';
import { fileURLToPath } from 'url';

const DAY = 86_400_000, WEEK = 7 * DAY;
// Sunday 4 January 1970, when all cycles of weeks began; the game server counts from the same day
const FIRST_WEEK = 3 * DAY;

const nameOf = ({ category, type, levels }) => category + (type === 'regular' ? levels[0].localeNo : '');
const formatDate = (moment, form) => new Date(moment).toLocaleDateString('en-GB', { ...form, timeZone: 'UTC' });

/// Returns a line for each week, from the current one until all events have opened once.
export function calendarOf(events, now) {
    const openings = events.flatMap(event => event.opens.map(opens => ({ ...opens, name: nameOf(event) })));
    const cycleLengths = [...new Set(openings.map(({ of }) => of))].filter(of => of > 1).sort((a, b) => b - a);
    const thisWeek = Math.floor((now - FIRST_WEEK) / WEEK);
    return Array.from({ length: cycleLengths[0] ?? 1 }, (_, i) => {
        const number = thisWeek + i, begin = FIRST_WEEK + number * WEEK;
        const opening = openings.filter(({ week, of }) => (number - week + 1) % of === 0).sort((a, b) => a.weekday - b.weekday);
        const openingTexts = opening.map(({ weekday, name }) => `${formatDate(begin + weekday * DAY, { weekday: 'short' })} ${name}`);
        return `${formatDate(begin, { day: 'numeric', month: 'long' })}, ${cycleLengths.map(of => `week ${number % of + 1} of ${of}`).join(', ')}: ${openingTexts.join(', ')}`;
    });
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    const { SERVER_LIVE_OPS } = JSON.parse(fs.readFileSync(new URL('../../../content/tables/events.json', import.meta.url), 'utf8'));
    console.log(`Weeks begin on Sunday.\n${calendarOf(SERVER_LIVE_OPS, Date.now()).join('\n')}`);
}
