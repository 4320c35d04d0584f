import i18next from 'i18next';
import { visibleUsername } from '../../people';

/** Where somebody has no name, the service may send their id in its place: nobody is called by it. */
export function shownName(username: string | null | undefined): string {
  return visibleUsername(username) ?? i18next.t('common.unknownUser');
}
