import { asRecord, readText } from '../../core/net';

/** How the one who answers gets into the call's room. */
export interface AcceptAnswer {
  success: boolean;
  liveKitToken: string;
  liveKitRoomUrl: string;
  roomName: string;
  callerLanguage: string;
  calleeLanguage: string;
  translationEnabled: boolean;
}

/** The service has two spellings for most of its fields. */
export function normalizeAcceptAnswer(body: unknown): AcceptAnswer {
  const fields = asRecord(body);
  const text = (...names: string[]) => readText(fields, ...names) ?? '';
  return {
    success: fields.success !== false,
    liveKitToken: text('callee_token', 'liveKitToken'),
    liveKitRoomUrl: text('livekit_url', 'liveKitRoomUrl'),
    roomName: text('room_name', 'roomName'),
    callerLanguage: text('caller_language', 'callerLanguage'),
    calleeLanguage: text('callee_language', 'calleeLanguage'),
    translationEnabled: [fields.translation_enabled, fields.translationEnabled].some(isSwitchedOn),
  };
}

/** The service writes its switches in several ways. */
export function isSwitchedOn(value: unknown): boolean {
  return value === true || value === 1 || value === 'true' || value === '1';
}
