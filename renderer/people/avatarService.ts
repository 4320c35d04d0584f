import { logger } from '../core/log';
import { answerFields, readText, requestService, resolveAvatarUrl } from '../core/net';
import { getAuthToken } from '../core/session';

const PATH = '/users/profile/avatar';
/** Earlier versions kept pictures there. */
const CACHE_KEY = 'avatar_cache';

export interface OwnAvatarResult {
  success: boolean;
  avatarUrl?: string;
  /** For the log, in English. */
  error?: string;
}

/** The signed-in person's own picture at the service. Nothing here rejects. */
export class AvatarService {
  private static readonly instance = new AvatarService();

  static getInstance(): AvatarService {
    return AvatarService.instance;
  }

  constructor() {
    this.clearStorageCache();
  }

  async uploadAvatar(picture: File): Promise<OwnAvatarResult> {
    logger.network.log('[AvatarService] 📤 Iniciando upload de avatar...');
    if (!getAuthToken()) return withoutToken();
    const body = new FormData();
    body.append('avatar', picture, 'avatar.jpg');
    try {
      logger.network.log('[AvatarService] 📡 Enviando al servidor...');
      const answer = await requestService(PATH, { method: 'POST', body });
      if (!answer.ok) return await refused(answer);
      const fields = answerFields(await answer.json());
      const avatarUrl = readText(
        fields,
        'profilePictureUrl',
        'profile_picture_url',
        'avatarUrl',
        'avatar_url',
      );
      if (!avatarUrl) {
        logger.network.error('[AvatarService] ❌ No se recibió URL del avatar, respuesta:', fields);
        return { success: false, error: 'No avatar URL in response' };
      }
      logger.network.log('[AvatarService] ✅ Avatar subido exitosamente:', avatarUrl);
      return { success: true, avatarUrl };
    } catch (error) {
      return failed('subiendo', error);
    }
  }

  async deleteAvatar(): Promise<OwnAvatarResult> {
    logger.network.log('[AvatarService] Eliminando avatar...');
    if (!getAuthToken()) return withoutToken();
    try {
      const answer = await requestService(PATH, { method: 'DELETE' });
      if (!answer.ok) return await refused(answer);
      logger.network.log('[AvatarService] ✅ Avatar eliminado');
      return { success: true };
    } catch (error) {
      return failed('eliminando', error);
    }
  }

  /** An address that may be shown, of the service or of a picture that was just picked. */
  getAvatarUrl(address: string | null | undefined, _userId?: string): string | null {
    if (address?.startsWith('blob:')) return address;
    return resolveAvatarUrl(address) ?? null;
  }

  clearAllCache(): void {
    this.clearStorageCache();
  }

  private clearStorageCache(): void {
    try {
      localStorage.removeItem(CACHE_KEY);
      logger.network.log(
        '[AvatarService] 🧹 Caché de localStorage limpiado (blob URLs no persisten)',
      );
    } catch (error) {
      logger.network.error('[AvatarService] ❌ Error limpiando caché:', error);
    }
  }
}

export const avatarService = AvatarService.getInstance();

function withoutToken(): OwnAvatarResult {
  logger.network.error('[AvatarService] ❌ No hay token JWT');
  return { success: false, error: 'No authenticated' };
}

async function refused(answer: Response): Promise<OwnAvatarResult> {
  const text = await answer.text();
  logger.network.error(`[AvatarService] ❌ Error del servidor (${answer.status}):`, text);
  return { success: false, error: `Server error: ${answer.status}` };
}

function failed(doing: string, error: unknown): OwnAvatarResult {
  if (error instanceof DOMException && error.name === 'TimeoutError') {
    logger.network.error(`[AvatarService] ❌ Timeout ${doing} avatar`);
    return { success: false, error: 'Upload timeout' };
  }
  logger.network.error(`[AvatarService] ❌ Error ${doing} avatar:`, error);
  const text = error instanceof Error ? error.message : '';
  return { success: false, error: text || 'Unknown error' };
}
