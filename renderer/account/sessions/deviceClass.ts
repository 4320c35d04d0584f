import { asRecord, safeJsonParse } from '../../core/net';

export type DeviceClass = 'escritorio' | 'android' | 'iphone' | 'web' | 'otro';

/** The first that fits counts: this application's own agent also calls itself a browser. */
const MARKS: [DeviceClass, RegExp][] = [
  ['escritorio', /tavio\//],
  ['android', /okhttp|android/],
  ['iphone', /cfnetwork|darwin|iphone/],
  ['web', /mozilla/],
];

/** What kind of device signed in, by its user agent or by a record that has one. */
export function deviceClassOf(info: unknown): DeviceClass {
  if (typeof info !== 'string') return 'otro';
  const { user_agent: named } = asRecord(safeJsonParse(info));
  const agent = (typeof named === 'string' ? named : info).toLowerCase();
  return MARKS.find(([, mark]) => mark.test(agent))?.[0] ?? 'otro';
}
