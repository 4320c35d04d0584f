import { strFromU8, unzipSync } from 'fflate';
import { logger } from '../../core/log';
import { asRecord, nonEmptyText } from '../../core/net';

const METADATA_FILE = 'metadata.json';

/** What the service has heard and made of it. */
export interface AudioTranslationMetadata {
  source_audio: { transcribed_text?: string };
  /** A language code. */
  source_language?: string;
  /** By language code; see `isFailedTranslation`. */
  translations: Record<string, string>;
  audio_files_info: unknown;
}

/** Names what the archive holds, and reads its files one by one. Throws for what is no archive. */
export function openArchive(archive: Uint8Array) {
  const names: string[] = [];
  unzipSync(archive, {
    filter({ name }) {
      names.push(name);
      return false;
    },
  });
  return {
    names,
    read(wanted: string): Uint8Array<ArrayBuffer> {
      const file = unzipSync(archive, { filter: ({ name }) => name === wanted })[wanted];
      if (!file) throw new Error(`The archive has no file ${wanted}`);
      return file;
    },
  };
}

/** A translation can do without: then its texts are missing. */
export function readMetadata(
  archive: ReturnType<typeof openArchive>,
): AudioTranslationMetadata | undefined {
  if (!archive.names.includes(METADATA_FILE)) return undefined;
  try {
    const text = strFromU8(archive.read(METADATA_FILE));
    const metadata = asRecord(JSON.parse(text));
    logger.messaging.log('[AudioTranslationService] ✅ Metadata leído correctamente');
    return {
      source_audio: {
        transcribed_text: nonEmptyText(asRecord(metadata.source_audio).transcribed_text),
      },
      source_language: nonEmptyText(metadata.source_language),
      translations: asRecord(metadata.translations) as Record<string, string>,
      audio_files_info: metadata.audio_files_info,
    };
  } catch (error) {
    logger.messaging.warn('[AudioTranslationService] Error leyendo metadata.json:', error);
    return undefined;
  }
}
