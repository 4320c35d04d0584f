import { asRecord, asTexts } from './net';

/** Whether the service refuses because the other person does not want it: a call, or an invitation. */
export function meetingBlockReason(body: unknown): 'llamada' | 'invitacion' | undefined {
  const { error, code, message } = asRecord(body);
  const said = asTexts([error, code, message]).join(' ').toUpperCase();
  if (said.includes('CALL_NOT_ALLOWED')) return 'llamada';
  return said.includes('INVITE_NOT_ALLOWED') ? 'invitacion' : undefined;
}
