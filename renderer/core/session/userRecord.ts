import { asRecord, resolveAvatarUrl } from '../net';

/** The signed-in person, as every window keeps them. */
export interface UserRecord {
  id: string;
  username: string;
  displayName: string;
  email: string;
  /** Only ever an address on the service's own host. */
  avatarUrl?: string;
  /** Language code; it is also the language of the screens. */
  preferredLanguage: string;
  voiceGender?: string;
  /** As the service sends it. */
  createdAt?: unknown;
  updatedAt?: unknown;
}

/** Reads the service's user object, whose fields have had several names. */
export function toUserRecord(user: unknown): UserRecord {
  const fields = asRecord(user);
  const first = (...names: string[]) =>
    names.map((name) => fields[name]).find((value) => (value ?? '') !== '');
  const text = (...names: string[]) => String(first(...names) ?? '');
  return {
    id: text('id'),
    username: text('username'),
    displayName: text('displayName', 'display_name'),
    email: text('email'),
    avatarUrl: resolveAvatarUrl(
      first('avatarUrl', 'avatar_url', 'profilePictureUrl', 'profile_picture_url'),
    ),
    preferredLanguage: text('preferredLanguage', 'preferred_language') || 'es',
    voiceGender: text('voiceGender', 'voice_gender') || undefined,
    createdAt: first('createdAt', 'created_at'),
    updatedAt: first('updatedAt', 'updated_at'),
  };
}
