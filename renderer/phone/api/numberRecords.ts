import { asList, asRecord, finiteNumber, nonEmptyText } from '../../core/net';
import { toOneOf, toRecords, toTexts } from './fields';

/** A country whose numbers can be had. */
export interface CountryOffer {
  /** Two capital letters. */
  country: string;
  types: CountryOfferType[];
}

export interface CountryOfferType {
  /** "local", "national", "mobile", "toll_free" or another word. */
  type: string;
  needsDocuments: boolean;
  needsLocalAddress: boolean;
  /** "minutes", or a word for something longer. */
  typicalWait: string;
}

export interface AvailableNumber {
  number: string;
  locality: string | null;
}

/** What a country asks of the holder of a number. */
export interface RequirementsSet {
  /** The account has approved documents for this kind of number. */
  alreadyApproved: boolean;
  status: string | null;
  fields: RequirementField[];
}

export interface RequirementField {
  id: string;
  /** "text", "document", "address" or another word. */
  kind: string;
  labelCode: string;
  name: string | null;
  description: string | null;
  example: string | null;
  translated: boolean;
  original: { name: string | null; description: string | null; example: string | null } | null;
  rules: RequirementRules;
  parts: string[] | null;
  sameAreaAsNumber: boolean;
  maxAgeDays: number | null;
  /** "accepted", "declined" or another word. */
  state: string | null;
  reason: string | null;
}

export interface RequirementRules {
  pattern: string | null;
  minLength: number | null;
  maxLength: number | null;
  allowedValues: string[] | null;
  onlyIn: string[] | null;
}

export const ANSWER_MODES = ['off', 'forward', 'app', 'ai'] as const;
export type AnswerMode = (typeof ANSWER_MODES)[number];

/** The loudest that an original voice may be under its translation, in per cent. */
export const MAX_ORIGINAL_VOLUME = 40;

/** A number of the account. */
export interface PhoneNumber {
  id: number;
  /** Null until one is assigned. */
  number: string | null;
  country: string;
  type: string;
  status: string;
  reason: string | null;
  area: string | null;
  answerMode: string | null;
  /** Those that can be chosen for this number. */
  answerModes: AnswerMode[];
  forwardTo: string | null;
  callerLanguage: string | null;
  answerLanguage: string | null;
  /** Ids of users. */
  ringUsers: (string | number)[];
  originalVolume: number | null;
}

export interface NumberApproval {
  country: string;
  type: string;
  area: string | null;
  approvedAt: string | null;
}

export function isPhoneNumberId(id: unknown): id is number {
  return Number.isSafeInteger(id) && (id as number) > 0;
}

export function parseCountryOffer(value: unknown): CountryOffer | null {
  const fields = asRecord(value);
  const country = nonEmptyText(fields.country);
  const types = toRecords(fields.types, parseCountryOfferType);
  return country && types.length > 0 ? { country, types } : null;
}

function parseCountryOfferType(value: unknown): CountryOfferType | null {
  const fields = asRecord(value);
  const type = nonEmptyText(fields.type);
  if (!type) return null;
  return {
    type,
    needsDocuments: fields.needs_documents === true,
    needsLocalAddress: fields.needs_local_address === true,
    typicalWait: nonEmptyText(fields.typical_wait) ?? '',
  };
}

export function parseAvailableNumber(value: unknown): AvailableNumber | null {
  const fields = asRecord(value);
  const number = nonEmptyText(fields.number);
  return number ? { number, locality: nonEmptyText(fields.locality) ?? null } : null;
}

export function parseRequirementsSet(value: unknown): RequirementsSet {
  const fields = asRecord(value);
  return {
    alreadyApproved: fields.already_approved === true,
    status: nonEmptyText(fields.status) ?? null,
    fields: toRecords(fields.fields, parseRequirementField),
  };
}

function parseRequirementField(value: unknown): RequirementField | null {
  const fields = asRecord(value);
  const id = nonEmptyText(fields.id);
  if (!id) return null;
  const hasOriginal = asRecord(fields.original) === fields.original;
  return {
    id,
    kind: nonEmptyText(fields.kind) ?? '',
    labelCode: nonEmptyText(fields.label_code) ?? '',
    ...parseWording(fields),
    translated: fields.translated !== false,
    original: hasOriginal ? parseWording(asRecord(fields.original)) : null,
    rules: parseRules(asRecord(fields.rules)),
    parts: toTexts(fields.parts),
    sameAreaAsNumber: fields.same_area_as_number === true,
    maxAgeDays: finiteNumber(fields.max_age_days) ?? null,
    state: nonEmptyText(fields.state) ?? null,
    reason: nonEmptyText(fields.reason) ?? null,
  };
}

function parseWording(fields: Record<string, unknown>) {
  return {
    name: nonEmptyText(fields.name) ?? null,
    description: nonEmptyText(fields.description) ?? null,
    example: nonEmptyText(fields.example) ?? null,
  };
}

function parseRules(fields: Record<string, unknown>): RequirementRules {
  return {
    pattern: nonEmptyText(fields.pattern) ?? null,
    minLength: finiteNumber(fields.min_length) ?? null,
    maxLength: finiteNumber(fields.max_length) ?? null,
    allowedValues: toTexts(fields.allowed_values),
    onlyIn: toTexts(fields.only_in),
  };
}

/** Null without an id of its own: nothing could be asked about such a number. */
export function parsePhoneNumber(value: unknown): PhoneNumber | null {
  const fields = asRecord(value);
  if (!isPhoneNumberId(fields.id)) return null;
  const modes = asList(fields.answer_modes).flatMap((mode) => toOneOf(ANSWER_MODES, mode) ?? []);
  return {
    id: fields.id,
    number: nonEmptyText(fields.number) ?? null,
    country: nonEmptyText(fields.country) ?? '',
    type: nonEmptyText(fields.type) ?? '',
    status: nonEmptyText(fields.status) ?? '',
    reason: nonEmptyText(fields.reason) ?? null,
    area: nonEmptyText(fields.area) ?? null,
    answerMode: nonEmptyText(fields.answer_mode) ?? null,
    answerModes: [...new Set(modes)],
    forwardTo: nonEmptyText(fields.forward_to) ?? null,
    callerLanguage: nonEmptyText(fields.caller_language) ?? null,
    answerLanguage: nonEmptyText(fields.answer_language) ?? null,
    ringUsers: asList(fields.ring_users).filter(
      (id): id is string | number => typeof id === 'string' || finiteNumber(id) !== undefined,
    ),
    originalVolume: toVolume(fields.original_volume),
  };
}

function toVolume(value: unknown): number | null {
  const volume = finiteNumber(value) ?? -1;
  return Number.isInteger(volume) && volume >= 0 && volume <= MAX_ORIGINAL_VOLUME ? volume : null;
}

export function parseNumberApproval(value: unknown): NumberApproval | null {
  const fields = asRecord(value);
  const country = nonEmptyText(fields.country);
  if (!country) return null;
  return {
    country,
    type: nonEmptyText(fields.type) ?? '',
    area: nonEmptyText(fields.area) ?? null,
    approvedAt: nonEmptyText(fields.approved_at) ?? null,
  };
}
