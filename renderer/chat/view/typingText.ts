import type { TFunction } from 'i18next';
import { summarizeTypers } from '../helpers';

/** "Ana está escribiendo…"; empty when nobody writes. */
export function typingText(names: string[], t: TFunction): string {
  const typers = names.map((nombre) => ({ nombre }));
  const summary = summarizeTypers(typers, t('call.chat.someone'));
  switch (summary.que) {
    case 'nadie':
      return '';
    case 'uno':
      return t('call.chat.typingOne', { name: summary.nombre });
    case 'dos':
      return t('call.chat.typingTwo', { name: summary.nombre, other: summary.otro });
    case 'varios':
      return t('call.chat.typingMany', { count: summary.cuantos });
  }
}
