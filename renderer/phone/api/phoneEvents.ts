/*
 * Listens for pushed events about calls and numbers on two sockets at once and passes what it can
 * read to a handler. Both watchers register through onBothSockets and return its stopping
 * function, which the caller has to keep and call.
 */
import { asRecord, nonEmptyText } from '../../core/net';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { type PhoneCallStatus, parsePhoneCallStatus } from './callRecords';
import { isPhoneNumberId } from './numberRecords';

/** Something changed about a number of the account. */
export interface NumberNotice {
  type: string;
  phoneNumberId: number | null;
}

/** Each state may arrive twice. Answers what ends the watching. */
export function watchPhoneCall(
  room: string,
  handler: (status: PhoneCallStatus) => void,
): () => void {
  return onBothSockets('phone_call.status', (payload) => {
    const status = asRecord(payload).room === room && parsePhoneCallStatus(payload);
    if (status) handler(status);
  });
}

/** Each notice may arrive twice. Answers what ends the watching. */
export function watchNumberNotices(handler: (notice: NumberNotice) => void): () => void {
  return onBothSockets('phone_number.notice', (payload) => {
    const fields = asRecord(payload);
    // Whatever asRecord does not hand back unchanged, such as null, is no notice and is dropped.
    if (fields !== payload) return;
    // An id of '12' becomes 12; 0 fails isPhoneNumberId and is reported as null, yet the notice is
    // still delivered.
    const id = Number(fields.phone_number_id);
    const type = nonEmptyText(fields.type) ?? '';
    handler({ type, phoneNumberId: isPhoneNumberId(id) ? id : null });
  });
}

function onBothSockets(
  event: 'phone_call.status' | 'phone_number.notice',
  handler: (payload: unknown) => void,
): () => void {
  callSocketService.on(event, handler);
  messagingSocketService.on(event, handler);
  // Removal needs the same function that was registered, so the closure keeps hold of it.
  return () => {
    callSocketService.off(event, handler);
    messagingSocketService.off(event, handler);
  };
}
