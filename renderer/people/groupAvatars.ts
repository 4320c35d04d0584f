import i18next from 'i18next';
import { UPLOAD_TIMEOUT_MS } from '../core/constants';
import { logger } from '../core/log';
import { asRecord, readText, requestService } from '../core/net';
import { getAuthToken } from '../core/session';
import { GroupsDB, watchAccount } from '../store';

export type AvatarResult =
  { success: true; avatarUrl?: string } | { success: false /** For the person. */; error: string };

export function uploadGroupAvatar(groupId: string, picture: File): Promise<AvatarResult> {
  const body = new FormData();
  body.append('avatar', picture);
  return changeAvatar(groupId, {
    doing: 'subiendo',
    request: () =>
      requestService(`${groupPath(groupId)}/avatar`, {
        method: 'POST',
        body,
        timeoutMs: UPLOAD_TIMEOUT_MS,
      }),
    explain(status, error) {
      if (status === 403) return i18next.t('groups.details.onlyAdminsChangeAvatar');
      if (status === 413) return i18next.t('groups.details.avatarTooLarge', { max: '5 MB' });
      const isOtherFile = status === 400 && error === 'INVALID_FILE_TYPE';
      return isOtherFile ? i18next.t('avatarPicker.invalidFileType') : undefined;
    },
    read(answer) {
      const avatarUrl = readText(answer, 'avatar_url');
      if (avatarUrl) return avatarUrl;
      logger.messaging.error('❌ [GroupsService] No se recibió avatar_url del servidor');
      throw new Error('No avatar URL in response');
    },
  });
}

/** Takes the address of a picture that the service already has. */
export function setGroupAvatar(groupId: string, avatarUrl: string): Promise<AvatarResult> {
  return changeAvatar(groupId, {
    doing: 'actualizando',
    request: () => patchAvatar(groupId, avatarUrl),
    explain: (status) =>
      status === 403 ? i18next.t('groups.details.onlyAdminsChangeAvatar') : undefined,
    read: (answer) => readText(answer, 'avatar_url') ?? avatarUrl,
  });
}

export function deleteGroupAvatar(groupId: string): Promise<AvatarResult> {
  return changeAvatar(groupId, {
    doing: 'eliminando',
    request: () => patchAvatar(groupId, null),
    explain: (status) =>
      status === 403 ? i18next.t('groups.details.onlyAdminsDeleteAvatar') : undefined,
    read: () => undefined,
  });
}

export function groupPath(groupId: string): string {
  return `/groups/${encodeURIComponent(groupId)}`;
}

interface AvatarChange {
  /** For the log. */
  doing: 'subiendo' | 'actualizando' | 'eliminando';
  request: () => Promise<Response>;
  /** The text for a refusal that the person can do something about. */
  explain: (status: number, error: unknown) => string | undefined;
  /** The picture that the group has from now on. */
  read: (answer: Record<string, unknown>) => string | undefined;
}

async function changeAvatar(
  groupId: string,
  { doing, request, explain, read }: AvatarChange,
): Promise<AvatarResult> {
  if (!getAuthToken()) return { success: false, error: 'No authenticated' };
  const isSameAccount = watchAccount();
  try {
    const answer = await request();
    const body = asRecord(await answer.json().catch(() => null));
    if (!answer.ok) {
      const { status } = answer;
      logger.messaging.error(`❌ [GroupsService] Error ${doing} avatar (${status}):`, body);
      const reason = explain(status, body.error) ?? body.message;
      return { success: false, error: String(reason || `Server error: ${status}`) };
    }
    const avatarUrl = read(body);
    if (isSameAccount()) {
      await GroupsDB.getInstance().updateGroup(groupId, { avatar_url: avatarUrl ?? null });
    }
    return { success: true, avatarUrl };
  } catch (error) {
    logger.messaging.error(`❌ [GroupsService] Error ${doing} avatar de grupo:`, error);
    const text = error instanceof Error ? error.message : '';
    return { success: false, error: text || 'Unknown error' };
  }
}

function patchAvatar(groupId: string, avatarUrl: string | null): Promise<Response> {
  return requestService(groupPath(groupId), {
    method: 'PATCH',
    body: { avatar_url: avatarUrl },
  });
}
