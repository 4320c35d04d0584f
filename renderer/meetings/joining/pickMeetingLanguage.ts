import { parseLanguageCode } from '../../core/net';

interface LanguageWishes {
  profileLanguage: string | undefined;
  interfaceLanguage: string | undefined;
  /** Codes, in the order of the list. */
  offered: readonly string[];
}

/** In which language somebody most likely wants to speak and listen. */
export function pickMeetingLanguage(wishes: LanguageWishes): string {
  const { profileLanguage, interfaceLanguage, offered } = wishes;
  const candidates = [profileLanguage, interfaceLanguage, 'en'].map(parseLanguageCode);
  return candidates.find((code) => code && offered.includes(code)) ?? offered[0] ?? 'en';
}
