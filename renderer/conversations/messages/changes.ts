import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { requestService } from '../../core/net';
import { getAuthToken } from '../../core/session';
import type { MessagingEvents } from '../../core/sockets';
import { ageOfMessage, serviceNow } from '../../core/times';
import { groupsService } from '../../people';
import { holdAccount, MessagesDatabase } from '../../store';
import { correctedText } from './correctedText';
import { currentUserHelper } from './currentUser';
import { readEditedLinkPreview } from './linkPreview';
import { linkPreviewService } from './linkPreviewService';
import { inTurn } from './messageTurns';
import { readSentTime } from './readSentTime';
import { detectLanguage } from './receiver';
import { tellForSure } from './unconfirmed';

const DELETABLE_FOR_MS = 60 * 60_000;

const database = MessagesDatabase.getInstance();

/** Answers whether the message says the new text now. Never rejects. */
export function editMessage(id: string, text: string): Promise<boolean> {
  return inTurn(id, () => edit(id, text)).catch(() => false);
}

async function edit(id: string, text: string): Promise<boolean> {
  if (!getAuthToken()) {
    logger.messaging.error('[MessageEditor] No se encontró token de autenticación');
    return false;
  }
  const checkAccount = holdAccount();
  try {
    const answer = await requestService(`/messages/${encodeURIComponent(id)}`, {
      method: 'PATCH',
      body: { content: text },
    });
    if (!answer.ok) {
      const refusal = await answer.json().catch(() => ({}));
      logger.messaging.error('[MessageEditor] Error editando mensaje:', refusal);
      return false;
    }
    checkAccount();
    await database.updateMessage(id, { ...correctedText(text), edited_at: serviceNow() });
    await renewLinkPreview(id, text);
    return true;
  } catch (error) {
    logger.messaging.error('[MessageEditor] Error en editMessage:', error);
    return false;
  }
}

async function renewLinkPreview(id: string, text: string): Promise<void> {
  const checkAccount = holdAccount();
  try {
    const url = linkPreviewService.extractFirstUrl(text);
    const preview = url && (await linkPreviewService.fetchPreview(url));
    checkAccount();
    await database.updateMessage(id, { link_preview: preview ? JSON.stringify(preview) : null });
  } catch (error) {
    logger.messaging.warn('[MessageEditor] No se pudo rehacer la vista previa al editar:', error);
  }
}

/** Somebody corrected their message. Answers what changed in its row. */
export function handleMessageEdited(
  id: string,
  edit: MessagingEvents['message_edited'],
): Promise<Partial<MessageRow>> {
  return inTurn(id, async () => {
    const { new_text: text, edited_at } = edit;
    if ((await database.getMessage(id))?.deleted_at) return {};
    const editedAt = readSentTime(edited_at) ?? serviceNow();
    const changes = {
      ...(typeof text === 'string' && (await readCorrection(id, text))),
      edited_at: editedAt,
      ...('link_preview' in edit && { link_preview: readEditedLinkPreview(edit.link_preview) }),
    };
    await database.updateMessage(id, changes);
    return changes;
  });
}

async function readCorrection(id: string, text: string): Promise<Partial<MessageRow>> {
  const checkAccount = holdAccount();
  const stored = await database.getMessage(id);
  const language = stored && (await detectLanguage({ ...stored, text }));
  checkAccount();
  return { ...correctedText(text, stored?.text), ...language };
}

export async function deleteMessageForMe(id: string): Promise<void> {
  logger.messaging.log('Borrando mensaje para mí (soft delete):', id);
  await database.markMessageAsDeleted(id);
}

/** The refusal's text is for the person. */
export async function deleteMessageForEveryone(
  id: string,
): Promise<{ success: boolean; error?: string }> {
  logger.messaging.log('Intentando borrar mensaje para todos:', id);
  const checkAccount = holdAccount();
  const myId = currentUserHelper.getCurrentUserId();
  const message = await database.getMessage(id);
  checkAccount();
  if (!message) return { success: false, error: 'Mensaje no encontrado' };
  if (message.sender_id !== myId) {
    return { success: false, error: 'Solo puedes borrar tus propios mensajes' };
  }
  if (ageOfMessage(message.sent_at) > DELETABLE_FOR_MS) {
    return { success: false, error: i18next.t('chat.errors.deleteTooOld') };
  }
  if (message.group_id && (await groupsService.wasLeft(message.group_id))) {
    return { success: false, error: i18next.t('chat.errors.deleteFailed') };
  }
  checkAccount();
  await tellForSure('delete_message', id, {
    message_id: id,
    deleter_id: myId,
    receiver_id: message.receiver_id || undefined,
    group_id: message.group_id || undefined,
  });
  checkAccount();
  await database.markMessageAsDeleted(id);
  return { success: true };
}

/** Somebody took their message back, maybe before it came. */
export async function handleMessageDeleted(id: string): Promise<void> {
  logger.messaging.log('Mensaje borrado por otro usuario:', id);
  await database.marcarBorradoAunqueNoEste(id);
}
