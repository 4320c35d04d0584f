import type { MessageRow } from '../../../bridge';
import { languageDetection, translationService } from '../../conversations';
import { logger } from '../../core/log';
import { callSocketService } from '../../core/sockets';

export type TextTranslation =
  | { ok: true; texto: string }
  | { ok: false; motivo: 'fallo' | 'sinConexion' | 'sinIdiomaDePartida' | 'mismoIdioma' }
  /** With the codes of both languages. */
  | { ok: false; motivo: 'parNoSoportado'; origen: string; destino: string };

type WrittenText = Pick<MessageRow, 'text' | 'detected_language'>;

/** Into the language that the person chose. `idiomaDeQuienEscribe` is a guess for what can't be told. */
export async function translateTextMessage(
  row: WrittenText,
  targetLanguage: string,
  idiomaDeQuienEscribe?: string | null,
): Promise<TextTranslation> {
  if (!row.text?.trim()) return { ok: false, motivo: 'fallo' };
  const source = await sourceLanguageOf(row, idiomaDeQuienEscribe);
  if (!source) {
    logger.messaging.warn('[Traducir] No se sabe de qué idioma traducir');
    return { ok: false, motivo: 'sinIdiomaDePartida' };
  }
  if (source === targetLanguage) {
    logger.messaging.log('[Traducir] El mensaje ya está en ese idioma');
    return { ok: false, motivo: 'mismoIdioma' };
  }
  const translation = await translationService.translate(row.text, source, targetLanguage);
  if (translation.ok) {
    const isSame = translation.text.trim() === row.text.trim();
    return isSame ? { ok: false, motivo: 'mismoIdioma' } : { ok: true, texto: translation.text };
  }
  const isOnline = navigator.onLine && callSocketService.isConnected();
  if (!isOnline) return { ok: false, motivo: 'sinConexion' };
  if (translation.reason === 'failed') return { ok: false, motivo: 'fallo' };
  return { ok: false, motivo: 'parNoSoportado', origen: source, destino: targetLanguage };
}

export async function sourceLanguageOf(
  row: WrittenText,
  idiomaDeQuienEscribe?: string | null,
): Promise<string | undefined> {
  if (row.detected_language) return row.detected_language;
  if (!row.text?.trim()) return undefined;
  try {
    const found = await languageDetection.detectLanguageWithDisambiguation(
      row.text,
      idiomaDeQuienEscribe,
    );
    if (found) return found.language;
  } catch (error) {
    logger.messaging.warn('[Traducir] No se pudo detectar el idioma de partida:', error);
  }
  return idiomaDeQuienEscribe || undefined;
}
