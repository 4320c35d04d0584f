import { beforeAll, expect, it } from 'vitest';
import { changeAppLanguage, i18nReady } from '../core/language';
import { conversationPreviewText, type PreviewedMessage } from './conversationUpkeep';

beforeAll(async () => {
  await i18nReady;
  await changeAppLanguage('es');
});

const ofGroup = { conversation_type: 'group', sender_username: 'bea' } as const;

it.each<[PreviewedMessage, string]>([
  [{ text: ' Hola \n', message_type: 'image' }, 'Hola'],
  [{ text: ' ', message_type: 'image' }, '📷 Imagen'],
  [{ text: '', message_type: 'sticker' as 'image' }, ''],
  [{ text: '', message_type: 'audio', is_local: 0, ...ofGroup }, 'bea: 🎵 Audio'],
  [{ text: 'Hola', is_local: 1, ...ofGroup }, 'Tú: Hola'],
  [{ text: 'Hola', is_local: 0, sender_username: 'bea' }, 'Hola'],
])('shows %o as "%s"', (message, preview) => {
  expect(conversationPreviewText(message)).toBe(preview);
});
