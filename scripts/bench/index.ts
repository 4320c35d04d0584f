/*
 * Runs the benchmarks named on the command line, or all of them if none is named, and prints a
 * table for each. They run one after the other, so that no two compete for the machine. The exit
 * code is 0 only if every measured figure kept its limit.
 */
import { buildWhatIsStale } from '../build';
import type { Figure } from './figure';

/** Each topic in a file of its own; a name on the command line measures only that one. */
const topics: Record<string, () => Promise<Figure[]>> = {
  // Each module is imported only when its topic is measured.
  start: async () => (await import('./start')).measureStart(),
  bridge: async () => (await import('./bridge')).measureBridge(),
  store: async () => (await import('./store')).measureStore(),
  list: async () => (await import('./list')).measureList(),
  chat: async () => (await import('./chat')).measureChat(),
  flood: async () => (await import('./flood')).measureFlood(),
  calendar: async () => (await import('./calendar')).measureCalendar(),
  captions: async () => (await import('./captions')).measureCaptions(),
  room: async () => (await import('./room')).measureRoom(),
  sync: async () => (await import('./sync')).measureSync(),
  guest: async () => (await import('./guest')).measureGuestPage(),
  recordings: async () => (await import('./recordings')).measureRecordings(),
  camera: async () => (await import('./camera')).measureCamera(),
  calls: async () => (await import('./calls')).measureCalls(),
  groupCall: async () => (await import('./groupCall')).measureGroupCall(),
  joining: async () => (await import('./joining')).measureJoining(),
};

const wanted = process.argv.slice(2);
await buildWhatIsStale();

let isEveryFigureKept = true;
for (const [topic, measure] of Object.entries(topics)) {
  // The order is that of `topics`, not that of the command line.
  if (wanted.length > 0 && !wanted.includes(topic)) continue;
  const figures = await measure();
  console.log(`\n${topic}`);
  console.table(
    figures.map(({ name, value, baseline, unit, limit, isKept }) => ({
      figure: name,
      Tavio: `${format(value)} ${unit}`,
      baseline: baseline === undefined ? '' : `${format(baseline)} ${unit}`,
      limit,
      kept: isKept ? 'yes' : 'NO',
    })),
  );
  // Once false it stays false, yet the remaining topics are still measured and printed.
  isEveryFigureKept &&= figures.every(({ isKept }) => isKept);
}
process.exit(isEveryFigureKept ? 0 : 1);

/**
 * Three significant digits without trailing zeros: 33.333 becomes 33.3 and 2.001 becomes 2. From
 * 1000 on, `toPrecision(3)` would write 1234.4 as 1.23e+3, so such values are rounded to whole
 * numbers instead: 1234.
 */
function format(value: number): string {
  return value.toPrecision(3).includes('e')
    ? value.toFixed(0)
    : String(Number(value.toPrecision(3)));
}
