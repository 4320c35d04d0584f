import { asRecord, readText, resolveAvatarUrl } from '../net';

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
  const text = (...names: string[]) => readText(fields, ...names) ?? '';
  return {
    id: text('id'),
    username: text('username'),
    displayName: text('displayName', 'display_name'),
    email: text('email'),
    avatarUrl: resolveAvatarUrl(
      text('avatarUrl', 'avatar_url', 'profilePictureUrl', 'profile_picture_url'),
    ),
    preferredLanguage: text('preferredLanguage', 'preferred_language') || 'es',
    voiceGender: text('voiceGender', 'voice_gender') || undefined,
    createdAt: fields.createdAt ?? fields.created_at,
    updatedAt: fields.updatedAt ?? fields.updated_at,
  };
}
