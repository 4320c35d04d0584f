import { asRecord, asTexts, nonEmptyText } from '../../core/net';
import { isE164 } from '../../core/phoneNumbers';
import { toOneOf, toRecords } from './fields';

export type CodeChannel = 'sms' | 'call';

/** The person's own number, which those they call may see. */
export interface CallerIdStatus {
  /** Where it can be shown: codes of two capital letters. */
  countries: string[];
  number: CallerIdNumber | null;
}

export interface CallerIdNumber {
  phone: string;
  country: string | null;
  /** "pending", "verified" or another word. */
  state: string;
  channel: CodeChannel;
  askedAt: string | null;
  verifiedAt: string | null;
}

/** What lets this window into the room of a call. */
export interface PhoneCallTicket {
  room: string;
  token: string;
  url: string;
}

const STEP_STATES = ['todo', 'in_review', 'done', 'rejected'] as const;

/** What the account needs before it can call telephones, and what it may call with. */
export interface PhoneCallSetup {
  steps: PhoneCallSetupStep[];
  canCallPhones: boolean;
  /** Null where any language will do. */
  languages: string[] | null;
  numbers: CallerNumberOption[];
}

export interface PhoneCallSetupStep {
  id: string;
  state: (typeof STEP_STATES)[number];
  typicalWait: string | null;
  reason: string | null;
  optional: boolean;
}

export interface CallerNumberOption {
  number: string;
  country: string;
  /** The person's own verified number rather than one of the account's. */
  mine: boolean;
}

const SHOWN_CALLERS = ['own_number', 'tavio_number', 'hidden'] as const;

/** Whether a number may be called. */
export interface DestinationVerdict {
  allowed: boolean;
  theySee: (typeof SHOWN_CALLERS)[number] | null;
  /** Why not. */
  why: string | null;
  country: string | null;
  /** What the called person sees when it is the caller's own. */
  number: string | null;
}

export const PHONE_CALL_STATUSES = [
  'ringing',
  'active',
  'not_answered',
  'failed',
  'ended',
] as const;
const YOUR_STATES = ['connecting', 'in', 'away'] as const;
const PHONE_STATES = ['ringing', 'talking', 'gone'] as const;

export interface PhoneCallStatus {
  status: (typeof PHONE_CALL_STATUSES)[number];
  /** Of a call that was not answered: "busy", "no_answer", "wrong_number" or another word. */
  reason: string | null;
  sides: CallSides | null;
}

export interface CallSides {
  you: CallSide<(typeof YOUR_STATES)[number]>;
  phone: CallSide<(typeof PHONE_STATES)[number]>;
}

export interface CallSide<State extends string> {
  language: string | null;
  state: State | null;
}

export function isPhoneRoomName(room: unknown): room is string {
  return typeof room === 'string' && /^[A-Za-z0-9_-]{1,128}$/.test(room);
}

export function parseCallerIdStatus(value: unknown): CallerIdStatus {
  const fields = asRecord(value);
  return {
    countries: asTexts(fields.countries).filter((country) => /^[A-Z]{2}$/.test(country)),
    number: parseCallerIdNumber(fields.number),
  };
}

function parseCallerIdNumber(value: unknown): CallerIdNumber | null {
  const fields = asRecord(value);
  const phone = nonEmptyText(fields.phone);
  if (!phone) return null;
  return {
    phone,
    country: nonEmptyText(fields.country) ?? null,
    state: nonEmptyText(fields.state) ?? '',
    channel: fields.channel === 'call' ? 'call' : 'sms',
    askedAt: nonEmptyText(fields.asked_at) ?? null,
    verifiedAt: nonEmptyText(fields.verified_at) ?? null,
  };
}

export function parsePhoneCallTicket(value: unknown): PhoneCallTicket | null {
  const fields = asRecord(value);
  const [room, token, url] = [fields.room, fields.token, fields.url].map(nonEmptyText);
  return room && token && url ? { room, token, url } : null;
}

export function parsePhoneCallSetup(value: unknown): PhoneCallSetup {
  const fields = asRecord(value);
  const { languages } = fields;
  return {
    steps: toRecords(fields.steps, parseSetupStep),
    canCallPhones: asRecord(fields.can).call_phones === true,
    languages: Array.isArray(languages) ? asTexts(languages) : null,
    numbers: toRecords(fields.numbers, parseCallerNumber),
  };
}

function parseSetupStep(value: unknown): PhoneCallSetupStep | null {
  const fields = asRecord(value);
  const id = nonEmptyText(fields.id);
  if (!id) return null;
  return {
    id,
    state: toOneOf(STEP_STATES, fields.state) ?? 'todo',
    typicalWait: nonEmptyText(fields.typical_wait) ?? null,
    reason: nonEmptyText(fields.reason) ?? null,
    optional: fields.optional === true,
  };
}

function parseCallerNumber(value: unknown): CallerNumberOption | null {
  const fields = asRecord(value);
  const number = nonEmptyText(fields.number) ?? '';
  if (!isE164(number)) return null;
  return { number, country: nonEmptyText(fields.country) ?? '', mine: fields.mine === true };
}

export function parseDestinationVerdict(value: unknown): DestinationVerdict {
  const fields = asRecord(value);
  return {
    allowed: fields.allowed === true,
    theySee: toOneOf(SHOWN_CALLERS, fields.they_see),
    why: nonEmptyText(fields.why) ?? null,
    country: nonEmptyText(fields.country) ?? null,
    number: nonEmptyText(fields.number) ?? null,
  };
}

/** Null for a state that nobody knows. */
export function parsePhoneCallStatus(value: unknown): PhoneCallStatus | null {
  const fields = asRecord(value);
  const status = toOneOf(PHONE_CALL_STATUSES, fields.status);
  if (!status) return null;
  return { status, reason: nonEmptyText(fields.reason) ?? null, sides: parseSides(fields) };
}

function parseSides({ sides }: Record<string, unknown>): CallSides | null {
  const fields = asRecord(sides);
  if (fields !== sides) return null;
  return { you: parseSide(fields.you, YOUR_STATES), phone: parseSide(fields.phone, PHONE_STATES) };
}

function parseSide<State extends string>(value: unknown, states: readonly State[]) {
  const fields = asRecord(value);
  return { language: nonEmptyText(fields.language) ?? null, state: toOneOf(states, fields.state) };
}
