import i18next, { type ParseKeys } from 'i18next';

/** Attachments are stored as Spanish words, alone or after their sender's name. */
const PREVIEWS: [stored: string, key: ParseKeys][] = [
  ['📷 Imagen', 'conversations.lastMessage.image'],
  ['📷 Foto', 'conversations.lastMessage.image'],
  ['🎥 Video', 'conversations.lastMessage.video'],
  ['🎵 Audio', 'conversations.lastMessage.audio'],
  ['📄 Documento', 'conversations.lastMessage.document'],
  ['📍 Ubicación', 'conversations.lastMessage.location'],
  ['📎 Archivo', 'conversations.lastMessage.file'],
];

/** The preview of a last message in the language of the screens. */
export function localizeLastMessage(text: string): string {
  const match = PREVIEWS.find(([stored]) => text === stored || text.endsWith(`: ${stored}`));
  if (!match) return text;
  const [stored, key] = match;
  const [emoji] = stored.split(' ');
  return `${text.slice(0, -stored.length)}${emoji} ${i18next.t(key)}`;
}
