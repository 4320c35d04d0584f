import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findCheckout } from '../../checkout';
import { isLanguage } from '../../configuration';

/** One phrase as Opus packets of 20 ms each. */
export type Recording = Buffer[];

const FOLDER = join(findCheckout(), 'service', 'rooms', 'voices');
const read = new Map<string, Recording[]>();

/** The phrase at this place of the conversation, spoken in a language; nothing where nobody speaks it. */
export function recordingOf(language: string, position: number): Recording {
  let recordings = read.get(language);
  if (!recordings) {
    if (!isLanguage(language)) return [];
    recordings = readRecordings(readFileSync(join(FOLDER, `${language}.ogg`)));
    read.set(language, recordings);
  }
  return recordings[position % recordings.length] ?? [];
}

const PAGE_HEADER_BYTES = 27;
const FIRST_PAGE = 2;
/** Each stream begins with two packets that hold no sound. */
const HEADER_PACKETS = 2;

/** Takes a chain of Ogg streams apart. */
function readRecordings(file: Buffer): Recording[] {
  const streams: Buffer[][] = [];
  let pieces: Buffer[] = [];
  for (let page = 0; page < file.length; ) {
    const segments = file.subarray(
      page + PAGE_HEADER_BYTES,
      page + PAGE_HEADER_BYTES + file.readUInt8(page + 26),
    );
    if (file.readUInt8(page + 5) & FIRST_PAGE) streams.push([]);
    let at = page + PAGE_HEADER_BYTES + segments.length;
    for (const size of segments) {
      pieces.push(file.subarray(at, at + size));
      at += size;
      // A full segment says that the packet goes on in the next one.
      if (size === 255) continue;
      streams.at(-1)?.push(Buffer.concat(pieces));
      pieces = [];
    }
    page = at;
  }
  return streams.map((packets) => packets.slice(HEADER_PACKETS));
}
