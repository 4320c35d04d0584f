export const USERNAME_MIN_LENGTH = 3;
export const USERNAME_MAX_LENGTH = 20;

type ProfileField = 'username' | 'idioma' | 'voz';

interface Profile {
  username?: string | null;
  idioma?: string | null;
  voz?: string | null;
}

function isValidUsername(text: string): boolean {
  const name = text.trim();
  const isLongEnough = name.length >= USERNAME_MIN_LENGTH;
  return isLongEnough && name.length <= USERNAME_MAX_LENGTH && /^[A-Za-z0-9_]+$/.test(name);
}

/** In the order of the screen. None: the profile can be sent. */
export function missingProfileFields({ username, idioma, voz }: Profile): ProfileField[] {
  const missing: ProfileField[] = [];
  if (!username || !isValidUsername(username)) missing.push('username');
  if (!idioma) missing.push('idioma');
  if (voz !== 'male' && voz !== 'female') missing.push('voz');
  return missing;
}
