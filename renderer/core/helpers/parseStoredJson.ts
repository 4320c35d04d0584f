import { logger } from '../log';

/** A stored record, or null when there is none that can be read: then all goes on without it. */
export function parseStoredJson(text: string | null | undefined): Record<string, unknown> | null {
  if (!text) return null;
  try {
    const value = JSON.parse(text);
    return typeof value === 'object' && !Array.isArray(value) ? value : null;
  } catch {
    logger.auth.warn('[sesión] Los datos guardados no se pueden leer: se sigue como si no hubiera');
    return null;
  }
}
