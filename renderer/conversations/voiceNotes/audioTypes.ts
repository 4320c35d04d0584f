import { logger } from '../../core/log';

const DEFAULT_TYPE = 'audio/mp4';
const DEFAULT_EXTENSION = '.m4a';

const EXTENSIONS: Record<string, string> = {
  'audio/webm': '.webm',
  'audio/ogg': '.ogg',
  'audio/wav': '.wav',
  'audio/wave': '.wav',
  'audio/x-wav': '.wav',
  'audio/mpeg': '.mp3',
  'audio/mp3': '.mp3',
  'audio/m4a': '.m4a',
  'audio/mp4': '.m4a',
  'audio/x-m4a': '.m4a',
  'audio/aac': '.aac',
  'audio/flac': '.flac',
};

/** What an address may say of its type, the first that it contains. */
const HINTS: [hint: RegExp, type: string][] = [
  [/\.m4a|audio\/m4a|audio\/mp4/, 'audio/mp4'],
  [/\.ogg|audio\/ogg/, 'audio/ogg'],
  [/\.webm|audio\/webm/, 'audio/webm'],
  [/\.wav|audio\/wav/, 'audio/wav'],
  [/\.mp3|audio\/mpeg/, 'audio/mpeg'],
  [/\.aac|audio\/aac/, 'audio/aac'],
];

export function getExtensionFromMimeType(type: string): string {
  return EXTENSIONS[type] ?? DEFAULT_EXTENSION;
}

/** The type of audio whose sender may have called it anything. */
export async function audioTypeOf(
  audio: Blob,
  contentType: string | null,
  address: string,
): Promise<string> {
  const told = [contentType ?? '', audio.type].map((type) => type.split(';')[0]?.trim());
  return (
    told.find((type) => type?.startsWith('audio/')) ??
    (await detectAudioTypeFromBlob(audio)) ??
    HINTS.find(([hint]) => hint.test(address))?.[1] ??
    DEFAULT_TYPE
  );
}

/** Judges by the first bytes; null when they tell nothing. */
export async function detectAudioTypeFromBlob(audio: Blob): Promise<string | null> {
  try {
    return detectType(new Uint8Array(await audio.slice(0, 12).arrayBuffer()));
  } catch (error) {
    logger.messaging.error('[AudioTranslationService] Error detectando tipo de audio:', error);
    return null;
  }
}

function detectType(bytes: Uint8Array): string | null {
  const letters = String.fromCharCode(...bytes);
  const [first, second = 0] = bytes;
  if (letters.startsWith('RIFF')) return 'audio/wav';
  // A tag, or the eleven set bits with which every frame begins.
  if (letters.startsWith('ID3') || (first === 0xff && second >= 0xe0)) return 'audio/mpeg';
  if (letters.startsWith('OggS')) return 'audio/ogg';
  if (letters.startsWith('\x1a\x45\xdf\xa3')) return 'audio/webm';
  if (letters.startsWith('ftyp', 4)) return 'audio/mp4';
  return letters.startsWith('fLaC') ? 'audio/flac' : null;
}
