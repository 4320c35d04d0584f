import type { TFunction } from 'i18next';
import type { TextTranslation } from '../items';
import { languageName } from './languageName';

/** Why a message was not translated, for who asked for it. */
export function translationRefusalText(
  refusal: Extract<TextTranslation, { ok: false }>,
  t: TFunction,
): string {
  switch (refusal.motivo) {
    case 'mismoIdioma':
      return t('chat.translateSameLanguage');
    case 'sinIdiomaDePartida':
      return t('chat.translateUnknownSource');
    case 'sinConexion':
      return t('files.uploadErrors.connection');
    case 'parNoSoportado':
      return t('chat.translatePairUnavailable', {
        origen: languageName(refusal.origen, t),
        destino: languageName(refusal.destino, t),
      });
    default:
      return t('chat.translateFailed');
  }
}
