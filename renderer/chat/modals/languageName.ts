import type { TFunction } from 'i18next';
import { getLanguageByCode } from '../../core/constants';

/** In the language of the screens, else in its own. */
export function languageName(code: string, t: TFunction): string {
  return t(`languages.${code}` as 'languages.es', getLanguageByCode(code).name);
}
