import { logger } from '../../core/log';
import { apiClient, asRecord, nonEmptyText, readText } from '../../core/net';

export type AiCallFailure = 'idioma' | 'apagado' | 'demasiado_rapido' | 'no_se_sabe';

/** The way into the room where the assistant waits. */
export interface OpenedAiCall {
  sala: string;
  pase: string;
  url: string;
  idioma: string;
  /** As the service wrote it. */
  terminaEn?: string;
}

export type AiCallAnswer =
  { abierta: true; llamada: OpenedAiCall } | { abierta: false; porQue: AiCallFailure };

/** What the assistant speaks. */
export const AI_CALL_LANGUAGES: readonly string[] = [
  'es',
  'en',
  'fr',
  'de',
  'it',
  'pt',
  'ca',
  'nl',
  'pl',
  'ru',
  'ar',
  'zh',
  'ja',
  'ko',
];
const OTHERWISE = 'en';

const REFUSALS: Record<string, AiCallFailure> = {
  BAD_LANGUAGE: 'idioma',
  NOT_FOUND: 'apagado',
  RATE_LIMITED: 'demasiado_rapido',
};

export function isAiCallLanguage(language: string | null | undefined): boolean {
  return AI_CALL_LANGUAGES.includes(primarySubtag(language));
}

/** The language in which the assistant answers somebody who speaks this one. */
export function aiCallLanguage(language: string | null | undefined): string {
  return isAiCallLanguage(language) ? primarySubtag(language) : OTHERWISE;
}

export async function openAiCall(language: string | null | undefined): Promise<AiCallAnswer> {
  // Sent again, it could open a second call.
  const { success, data, error } = await apiClient.post(
    '/ai-calls',
    { language: aiCallLanguage(language) },
    { retry: false },
  );
  if (!success) {
    const code = readText(asRecord(data), 'error') ?? error ?? '';
    return { abierta: false, porQue: REFUSALS[code] ?? 'no_se_sabe' };
  }
  const call = asRecord(asRecord(data).call);
  const [sala, pase, url] = [call.room, call.token, call.url].map(nonEmptyText);
  if (!sala || !pase || !url) {
    logger.livekit.warn('[IA] La respuesta no trae sala, pase o url usables');
    if (sala) await endAiCall(sala);
    return { abierta: false, porQue: 'no_se_sabe' };
  }
  const idioma = nonEmptyText(call.language) ?? '';
  const terminaEn = nonEmptyText(call.ends_at);
  return { abierta: true, llamada: { sala, pase, url, idioma, terminaEn } };
}

/** Outlives the page. Never fails: the service ends an empty room by itself. */
export async function endAiCall(room: string): Promise<void> {
  if (!room) return;
  await apiClient.post(`/ai-calls/${encodeURIComponent(room)}/end`, {}, { keepalive: true });
}

function primarySubtag(language: string | null | undefined): string {
  return language?.trim().toLowerCase().split(/[-_]/)[0] ?? '';
}
