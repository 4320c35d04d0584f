import { logger } from '../core/log';
import {
  answerFields,
  asList,
  asRecord,
  finiteNumber,
  readText,
  requestService,
  resolveAvatarUrl,
  type ServiceRequest,
  type WishOptions,
} from '../core/net';

export interface BlockedUser {
  userId: string;
  /** The id for somebody without a name. */
  username: string;
  displayName?: string;
  /** On the service's own host. */
  avatar?: string;
  /** When, as the service tells it. */
  bloqueadoEl?: string;
}

export interface BlockedUsersPage {
  bloqueados: BlockedUser[];
  /** The first one is 1. */
  pagina: number;
  /** On all pages. */
  total: number;
}

/**
 * Whom this account keeps away, and whether it hides from the searches of others. Nothing here
 * rejects: a failure is logged, and the answer says that it did not work.
 */
export class BlocksService {
  private static readonly instance = new BlocksService();

  static getInstance(): BlocksService {
    return BlocksService.instance;
  }

  async bloquear(userId: string, { keepalive }: WishOptions = {}): Promise<boolean> {
    const answer = await ask('/blocks', {
      keepalive,
      method: 'POST',
      body: { user_id: userId },
      refused: 'El servidor no aceptó el bloqueo',
      failed: 'No se pudo bloquear',
      read: () => true,
    });
    return answer ?? false;
  }

  async desbloquear(userId: string, { keepalive }: WishOptions = {}): Promise<boolean> {
    const answer = await ask(`/blocks/${encodeURIComponent(userId)}`, {
      keepalive,
      method: 'DELETE',
      refused: 'El servidor no aceptó el desbloqueo',
      failed: 'No se pudo desbloquear',
      read: () => true,
    });
    return answer ?? false;
  }

  losBloqueados(page = 1): Promise<BlockedUsersPage | undefined> {
    return ask(`/blocks?page=${Math.max(1, page)}`, {
      refused: 'No se pudo leer la lista',
      failed: 'No se pudo leer la lista',
      read: readPage,
    });
  }

  /** Nothing when it can't be known. */
  estoyOculto(): Promise<boolean | undefined> {
    return ask('/me/privacy', { failed: 'No se pudo leer la privacidad', read: readHidden });
  }

  /** Answers what holds from now on; nothing when the service did not take it. */
  ponerOculto(hidden: boolean): Promise<boolean | undefined> {
    return ask('/me/privacy', {
      method: 'PATCH',
      body: { hidden },
      refused: 'El servidor no aceptó el cambio de privacidad',
      failed: 'No se pudo cambiar la privacidad',
      read: readHidden,
    });
  }
}

export const blocksService = BlocksService.getInstance();

interface Question<Value> extends ServiceRequest {
  /** What the log says of a refusal; nothing when absent. */
  refused?: string;
  failed: string;
  read: (answer: Response) => Value | Promise<Value>;
}

async function ask<Value>(
  path: string,
  { refused, failed, read, ...request }: Question<Value>,
): Promise<Value | undefined> {
  try {
    const answer = await requestService(path, request);
    if (answer.ok) return await read(answer);
    if (refused) logger.contacts.warn(`[Blocks] ${refused}: ${answer.status}`);
  } catch (error) {
    logger.contacts.error(`[Blocks] ${failed}:`, error);
  }
  return undefined;
}

async function readPage(answer: Response): Promise<BlockedUsersPage> {
  const { blocked, page, total } = answerFields(await answer.json());
  const bloqueados = asList(blocked).flatMap(toBlockedUser);
  return {
    bloqueados,
    pagina: finiteNumber(page) ?? 1,
    total: finiteNumber(total) ?? bloqueados.length,
  };
}

async function readHidden(answer: Response): Promise<boolean | undefined> {
  const { hidden } = answerFields(await answer.json());
  return typeof hidden === 'boolean' ? hidden : undefined;
}

function toBlockedUser(entry: unknown): BlockedUser[] {
  const fields = asRecord(entry);
  const userId = readText(fields, 'user_id', 'userId');
  if (!userId) return [];
  return [
    {
      userId,
      username: readText(fields, 'username') ?? userId,
      displayName: readText(fields, 'display_name'),
      avatar: resolveAvatarUrl(fields.profile_picture_url),
      bloqueadoEl: readText(fields, 'blocked_at'),
    },
  ];
}
