import { desktopApi } from './desktop';
import { logger } from './log';

/** Whether the text reached the clipboard, by whichever way the window has. Never rejects. */
export async function copyToClipboard(text: string): Promise<boolean> {
  if (desktopApi.writeClipboard) {
    try {
      return await desktopApi.writeClipboard(text);
    } catch (error) {
      logger.general.warn('[Clipboard] El portapapeles nativo falló:', error);
    }
  }
  if (navigator.clipboard?.writeText) {
    try {
      await navigator.clipboard.writeText(text);
      return true;
    } catch (error) {
      logger.general.warn('[Clipboard] El portapapeles de la página falló:', error);
    }
  }
  return copyFromField(text);
}

/** Old browsers copy only what is selected. */
function copyFromField(text: string): boolean {
  const field = document.createElement('textarea');
  try {
    Object.assign(field, { value: text, readOnly: true, ariaHidden: 'true' });
    Object.assign(field.style, { position: 'fixed', top: '-9999px' });
    document.body.append(field);
    field.select();
    return document.execCommand('copy');
  } catch (error) {
    logger.general.error('[Clipboard] No se pudo copiar de ninguna manera:', error);
    return false;
  } finally {
    field.remove();
  }
}
