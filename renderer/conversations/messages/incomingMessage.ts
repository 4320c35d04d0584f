import type { MessageRecord } from '../../core/sockets';

/** A message as the service delivers it. Only its id is sure to be there. */
export type IncomingChatMessage = Partial<MessageRecord> & { group_name?: string };
