import { withinTime } from '../../core/helpers';
import { logger } from '../../core/log';
import { asRecord, requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';
import { retryWhileEngineBusy } from './retryWhileEngineBusy';
import { isFailedTranslation } from './translations';

/** In milliseconds, for everything: also for the waits while the engine is busy. */
const TIMEOUT = 10_000;

export interface TextToTranslate {
  text: string;
  sourceLanguage: string;
  targetLanguage: string;
}

export type Translation =
  | { ok: true; text: string }
  /** "unsupported": the engine can't do it between these languages, and trying again won't help. */
  | { ok: false; reason: 'failed' | 'unsupported' };

const FAILED = { ok: false, reason: 'failed' } as const;
const UNSUPPORTED = { ok: false, reason: 'unsupported' } as const;

/** Translates texts between languages given by their codes. Never rejects. */
export class TranslationService {
  private static readonly instance = new TranslationService();

  static getInstance(): TranslationService {
    return TranslationService.instance;
  }

  /** Null for what fails, whatever the reason. */
  async translateText(text: string, source: string, target: string): Promise<string | null> {
    const translation = await this.translate(text, source, target);
    return translation.ok ? translation.text : null;
  }

  async translate(text: string, source: string, target: string): Promise<Translation> {
    if (source === target) {
      logger.messaging.log('[TranslationService] Idiomas iguales, no se traduce');
      return { ok: true, text };
    }
    const complaint = whatIsMissing(text, source, target, this.getAuthToken());
    if (complaint) {
      logger.messaging.warn(`[TranslationService] ${complaint}`);
      return FAILED;
    }
    const body = { text: text.trim(), source_language: source, target_languages: target };
    const request = { method: 'POST', body, timeoutMs: TIMEOUT } as const;
    try {
      const answer = await withinTime(
        retryWhileEngineBusy(() => requestService('/translate', request), TIMEOUT),
        TIMEOUT,
      );
      return await readTranslation(answer, source, target);
    } catch (error) {
      if (error instanceof DOMException && error.name === 'TimeoutError') {
        logger.messaging.error('[TranslationService] Timeout - el servidor no respondió a tiempo');
      } else {
        logger.messaging.error('[TranslationService] Error traduciendo:', error);
      }
      return FAILED;
    }
  }

  /** In the same order, all at once. */
  translateBatch(texts: TextToTranslate[]): Promise<(string | null)[]> {
    return Promise.all(
      texts.map(({ text, sourceLanguage, targetLanguage }) =>
        this.translateText(text, sourceLanguage, targetLanguage),
      ),
    );
  }

  needsTranslation(source: string, target: string): boolean {
    return source !== target;
  }

  getAuthToken(): string | null {
    return getAuthToken();
  }
}

export const translationService = TranslationService.getInstance();

function whatIsMissing(
  text: string,
  source: string,
  target: string,
  token: string | null,
): string | null {
  if (!text?.trim()) return 'Texto vacío';
  if (!target?.trim()) return 'Idioma destino vacío o no definido';
  if (!source?.trim()) return 'Idioma origen vacío o no definido';
  return token ? null : 'No hay token JWT';
}

async function readTranslation(
  answer: Response,
  source: string,
  target: string,
): Promise<Translation> {
  if (!answer.ok) {
    const refusal = await answer.text();
    logger.messaging.error(`[TranslationService] Error del servidor (${answer.status}):`, refusal);
    return answer.status === 400 ? UNSUPPORTED : FAILED;
  }
  const { translations } = asRecord(await answer.json());
  const translation = asRecord(translations)[target];
  if (typeof translation !== 'string' || !translation) {
    logger.messaging.warn('[TranslationService] No se encontró traducción en la respuesta');
    return UNSUPPORTED;
  }
  if (isFailedTranslation(translation)) {
    logger.messaging.warn(
      `[TranslationService] El motor no pudo traducir ${source}→${target}:`,
      translation,
    );
    return UNSUPPORTED;
  }
  logger.messaging.log('[TranslationService] ✅ Traducción exitosa');
  return { ok: true, text: translation };
}
