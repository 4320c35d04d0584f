import { asRecord, readText, readTime, resolveAvatarUrl } from '../core/net';
import type { Contact, UserInfo } from './contact';

/** Reads a person as the service describes them; the fields have had several names. */
export function toUserInfo(user: unknown): UserInfo {
  const fields = asRecord(user);
  return {
    id: readText(fields, 'id') ?? '',
    username: readText(fields, 'username') ?? '',
    displayName: readText(fields, 'displayName', 'display_name'),
    avatar: resolveAvatarUrl(
      readText(
        fields,
        'profile_picture_url',
        'profilePictureUrl',
        'avatar_url',
        'avatarUrl',
        'avatar',
      ),
    ),
    preferredLanguage: readText(fields, 'preferredLanguage', 'preferred_language'),
    isOnline: Boolean(fields.isOnline ?? fields.is_online),
    lastSeen: readTime(fields, 'lastSeen', 'last_seen'),
    isContact: Boolean(fields.isContact ?? fields.is_contact),
  };
}

/** Whether the person is online is known to the store alone. */
export function toContact(user: UserInfo, id = user.id): Contact {
  const { username, displayName, avatar: avatarUrl, preferredLanguage } = user;
  return {
    id,
    odooId: user.id,
    username,
    displayName,
    avatarUrl,
    preferredLanguage,
    isOnline: false,
  };
}
