import { logger } from '../../core/log';
import { safeDecodeUri } from '../../core/meetings';
import {
  apiClient,
  asRecord,
  asTexts,
  finiteNumber,
  getRequestToken,
  isVerdict,
  requestService,
} from '../../core/net';
import { saveBlob } from '../../core/saveBlob';
import { watchAccount } from '../../store';

const STATUS_TIMEOUT_MS = 8000;
const DOWNLOAD_TIMEOUT_MS = 20_000;

/** What the service keeps of what was said. */
export interface MeetingTranscriptStatus {
  /** It will keep something. */
  actaEnabled: boolean;
  available: boolean;
  sentences: number;
  languages: string[];
  formats: string[];
  /** In milliseconds since the epoch. */
  expiresAt?: number;
}

/** There is nothing in that format, it isn't for this person, or it didn't arrive. */
type TranscriptFailure = 'no-hay-nada' | 'sin-permiso' | 'sin-red';

/** Nothing when the service couldn't be asked. One that refuses keeps nothing for this person. */
export async function readTranscriptStatus(
  meetingId: string,
): Promise<MeetingTranscriptStatus | undefined> {
  const answer = await apiClient.get(pathOf(meetingId), {
    timeout: STATUS_TIMEOUT_MS,
    on401: 'resource',
  });
  if (isVerdict(answer)) return toTranscriptStatus(asRecord(answer.data).data);
  logger.general.warn(`[Transcripción] No se pudo leer el estado: ${answer.error}`);
  return undefined;
}

/** Hands it over as a download; answers why it could not. */
export async function downloadMeetingTranscript(
  meetingId: string,
  format: string,
  fallbackName: string,
): Promise<TranscriptFailure | undefined> {
  const isSameAccount = watchAccount();
  try {
    const path = `${pathOf(meetingId)}/${encodeURIComponent(format)}`;
    const answer = await ask(path, DOWNLOAD_TIMEOUT_MS);
    // Whoever has signed in since is told nothing of it, and offered nothing.
    if (!isSameAccount()) return undefined;
    if (!answer.ok) {
      logger.general.warn(`[Transcripción] No se pudo bajar: ${answer.status}`);
      return REFUSALS.get(answer.status) ?? 'sin-red';
    }
    const name = transcriptFileNameFromHeader(answer.headers.get('Content-Disposition'));
    saveBlob(name ?? fallbackName, await answer.blob());
    return undefined;
  } catch (error) {
    logger.general.warn('[Transcripción] No se pudo bajar:', error);
    return isSameAccount() ? 'sin-red' : undefined;
  }
}

const REFUSALS = new Map<number, TranscriptFailure>([
  [404, 'no-hay-nada'],
  [401, 'sin-permiso'],
  [403, 'sin-permiso'],
]);

/** Only the name itself, whatever folder the header would like. */
export function transcriptFileNameFromHeader(header: string | null): string | undefined {
  const value = header?.match(/filename\*?=(?:UTF-8'')?"?([^";]*)/i)?.[1]?.trim() ?? '';
  const name = (safeDecodeUri(value).split(/[/\\]/).at(-1) ?? '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go.
    .replace(/[\u0000-\u001f]/g, '')
    .trim();
  return ['', '.', '..'].includes(name) ? undefined : name;
}

function toTranscriptStatus(data: unknown): MeetingTranscriptStatus {
  const { acta_enabled, available, sentences, languages, formats, expires_at } = asRecord(data);
  return {
    actaEnabled: acta_enabled === true,
    available: available === true,
    sentences: finiteNumber(sentences) ?? 0,
    languages: asTexts(languages),
    formats: asTexts(formats),
    expiresAt: finiteNumber(expires_at),
  };
}

function pathOf(meetingId: string): string {
  return `/scheduled-meetings/${encodeURIComponent(meetingId)}/acta`;
}

async function ask(path: string, timeoutMs: number): Promise<Response> {
  return requestService(path, { timeoutMs, token: await getRequestToken() });
}
