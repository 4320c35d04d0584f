import { asRecord, trimmedText } from '../../core/net';
import { isE164 } from '../../core/phoneNumbers';

/** A call from an ordinary telephone to one of the person's own numbers. */
export interface PhoneLine {
  /** Null when it is hidden. */
  callerPhone: string | null;
  /** The number that was called, and its id. */
  lineId: number | null;
  lineNumber: string | null;
  /** What the caller speaks. */
  callerLanguage: string | null;
  /** What this person listens in. */
  myLanguage: string | null;
}

/** Null for a call between two people of this service. */
export function parsePhoneLine(call: unknown): PhoneLine | null {
  const fields = asRecord(call);
  if (fields.kind !== 'phone_number') return null;
  const [caller, line, languages] = [fields.caller, fields.line, fields.languages].map(asRecord);
  return {
    callerPhone: toPhoneNumber(caller?.phone),
    lineId: toId(line?.id),
    lineNumber: toPhoneNumber(line?.number),
    callerLanguage: trimmedText(languages?.caller) ?? null,
    myLanguage: trimmedText(languages?.you) ?? null,
  };
}

function toId(value: unknown): number | null {
  const id = typeof value === 'string' ? Number(value) : value;
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0 ? id : null;
}

function toPhoneNumber(value: unknown): string | null {
  return typeof value === 'string' && isE164(value) ? value : null;
}
