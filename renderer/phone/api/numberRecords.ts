import { asList, asRecord } from '../../core/net';
import { toNumber, toOneOf, toOptionalText, toRecords, toText, toTexts } from './fields';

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
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0;
}

export function parseCountryOffer(value: unknown): CountryOffer | null {
  const fields = asRecord(value);
  const country = toText(fields.country);
  const types = toRecords(fields.types, parseCountryOfferType);
  return country && types.length > 0 ? { country, types } : null;
}

function parseCountryOfferType(value: unknown): CountryOfferType | null {
  const fields = asRecord(value);
  const type = toText(fields.type);
  if (!type) return null;
  return {
    type,
    needsDocuments: fields.needs_documents === true,
    needsLocalAddress: fields.needs_local_address === true,
    typicalWait: toText(fields.typical_wait),
  };
}

export function parseAvailableNumber(value: unknown): AvailableNumber | null {
  const fields = asRecord(value);
  const number = toText(fields.number);
  return number ? { number, locality: toOptionalText(fields.locality) } : null;
}

export function parseRequirementsSet(value: unknown): RequirementsSet {
  const fields = asRecord(value);
  return {
    alreadyApproved: fields.already_approved === true,
    status: toOptionalText(fields.status),
    fields: toRecords(fields.fields, parseRequirementField),
  };
}

function parseRequirementField(value: unknown): RequirementField | null {
  const fields = asRecord(value);
  const id = toText(fields.id);
  if (!id) return null;
  const hasOriginal = asRecord(fields.original) === fields.original;
  return {
    id,
    kind: toText(fields.kind),
    labelCode: toText(fields.label_code),
    ...parseWording(fields),
    translated: fields.translated !== false,
    original: hasOriginal ? parseWording(asRecord(fields.original)) : null,
    rules: parseRules(asRecord(fields.rules)),
    parts: toTexts(fields.parts),
    sameAreaAsNumber: fields.same_area_as_number === true,
    maxAgeDays: toNumber(fields.max_age_days),
    state: toOptionalText(fields.state),
    reason: toOptionalText(fields.reason),
  };
}

function parseWording(fields: Record<string, unknown>) {
  return {
    name: toOptionalText(fields.name),
    description: toOptionalText(fields.description),
    example: toOptionalText(fields.example),
  };
}

function parseRules(fields: Record<string, unknown>): RequirementRules {
  return {
    pattern: toOptionalText(fields.pattern),
    minLength: toNumber(fields.min_length),
    maxLength: toNumber(fields.max_length),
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
    number: toOptionalText(fields.number),
    country: toText(fields.country),
    type: toText(fields.type),
    status: toText(fields.status),
    reason: toOptionalText(fields.reason),
    area: toOptionalText(fields.area),
    answerMode: toOptionalText(fields.answer_mode),
    answerModes: [...new Set(modes)],
    forwardTo: toOptionalText(fields.forward_to),
    callerLanguage: toOptionalText(fields.caller_language),
    answerLanguage: toOptionalText(fields.answer_language),
    ringUsers: asList(fields.ring_users).filter(
      (id): id is string | number => typeof id === 'string' || toNumber(id) !== null,
    ),
    originalVolume: toVolume(fields.original_volume),
  };
}

function toVolume(value: unknown): number | null {
  const volume = toNumber(value);
  const isVolume =
    Number.isInteger(volume) && volume !== null && volume >= 0 && volume <= MAX_ORIGINAL_VOLUME;
  return isVolume ? volume : null;
}

export function parseNumberApproval(value: unknown): NumberApproval | null {
  const fields = asRecord(value);
  const country = toText(fields.country);
  if (!country) return null;
  return {
    country,
    type: toText(fields.type),
    area: toOptionalText(fields.area),
    approvedAt: toOptionalText(fields.approved_at),
  };
}
