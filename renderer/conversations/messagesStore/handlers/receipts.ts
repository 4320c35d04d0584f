import type { MessageRow, SendStatus } from '../../../../bridge';
import { logger } from '../../../core/log';
import type { MessagingEvents } from '../../../core/sockets';
import { MessagesDatabase, watchAccount } from '../../../store';
import { inTurn, messagesService, readSentTime } from '../../messages';
import { changeMessage } from '../messageList';
import type { HandlerNeeds } from './needs';

const database = MessagesDatabase.getInstance();

/** How far an own message has come with the other person. */
export async function statusUpdate(
  needs: HandlerNeeds,
  update: MessagingEvents['message_status_update'],
): Promise<void> {
  const { message_id: id, status, conversation_type } = update;
  if (status === 'read' && conversation_type === 'group') {
    logger.messaging.log("⏭️ [MessagesStore] IGNORANDO message_status_update 'read' para grupo");
    return;
  }
  if (!isId(id)) return;
  if (status === 'read') await raise(needs, id, { delivered: 1, read: 1 });
  if (status === 'delivered') await raise(needs, id, { delivered: 1 });
}

/** Without the field it has come to all. */
export async function groupDelivered(
  needs: HandlerNeeds,
  { message_id: id, delivered_to_all }: MessagingEvents['group_message_delivered'],
): Promise<void> {
  if (!isId(id) || delivered_to_all === false) return;
  const failure = 'No se pudo marcar el mensaje de grupo como entregado';
  await raise(needs, id, { delivered: 1 }, failure);
}

/** The service took the message, or refused it. Everybody else sees it at the time that the service has. */
export async function sendStatusUpdate(
  needs: HandlerNeeds,
  receipt: MessagingEvents['message_sent'],
  send_status: SendStatus,
): Promise<void> {
  const { message_id: id } = receipt;
  if (!isId(id)) return;
  const sent_at = readSentTime(receipt.sent_at);
  const changes = { send_status, ...(sent_at !== null && { sent_at }) };
  await keepAndShow(needs, id, changes, 'No se pudo guardar el estado de envío');
  void needs.get().refreshConversationOf(id);
}

/** Who has the file on this computer keeps it. */
export async function fileExpired(
  needs: HandlerNeeds,
  { message_id: id }: MessagingEvents['file_expired'],
): Promise<void> {
  if (!isId(id) || (await messagesService.getMessage(id))?.file_local_path) return;
  logger.messaging.warn('⚠️ [MessagesStore] Archivo caducado:', id);
  const failure = 'No se pudo marcar el archivo como caducado';
  await keepAndShow(needs, id, { file_status: 'expired' }, failure);
}

async function raise(
  needs: HandlerNeeds,
  id: string,
  marks: Pick<MessageRow, 'delivered' | 'read'>,
  failure = 'Error actualizando BD',
): Promise<void> {
  const shown = needs.get().messages.find((message) => message.id === id);
  const hasMarks = shown?.delivered === 1 && (shown.read === 1 || !marks.read);
  if (hasMarks) return;
  await keepAndShow(needs, id, marks, failure);
  void needs.get().refreshConversationOf(id);
}

/**
 * The screen tells what the service said, also when that could not be stored. After a break, the message
 * itself may still be on its way into the database.
 */
async function keepAndShow(
  { set }: HandlerNeeds,
  id: string,
  changes: Partial<MessageRow>,
  failure: string,
): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    await inTurn(id, () => database.updateMessage(id, changes));
  } catch (error) {
    logger.messaging.error(`❌ [MessagesStore] ${failure}:`, error);
  }
  if (!isSameAccount()) return;
  set(({ messages }) => ({ messages: changeMessage(messages, id, changes) }));
}

function isId(id: unknown): id is string {
  return typeof id === 'string' && id !== '';
}
