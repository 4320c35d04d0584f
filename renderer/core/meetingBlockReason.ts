import { asRecord } from './net';

/** Whether the service refuses because the other person does not want it: a call, or an invitation. */
export function meetingBlockReason(body: unknown): 'llamada' | 'invitacion' | undefined {
  const { error, code, message } = asRecord(body);
  const texts = [error, code, message].filter((text) => typeof text === 'string');
  const said = texts.join(' ').toUpperCase();
  if (said.includes('CALL_NOT_ALLOWED')) return 'llamada';
  return said.includes('INVITE_NOT_ALLOWED') ? 'invitacion' : undefined;
}
