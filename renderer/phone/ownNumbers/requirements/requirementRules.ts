import { normalizeE164 } from '../../../core/phoneNumbers';
import type { RequirementField } from '../../api';
import type { NumberStatus } from '../numberStatus';

/** A text, or several by the names of their parts. */
export type RequirementAnswer = string | Record<string, string>;

/** Answers by the ids of their fields. Null is one that was taken back. */
export type RequirementValues = ReadonlyMap<string, RequirementAnswer | null>;

export type RuleProblem = 'not_allowed' | 'too_short' | 'too_long' | 'pattern';

export const ADDRESS_PARTS = ['street', 'city', 'postal_code', 'province', 'country'] as const;
const NEEDED_ADDRESS_PARTS = ['street', 'city', 'postal_code', 'country'];
const ANSWERABLE_KINDS = ['text', 'document', 'address'];

/** Stands for all fields: nothing was touched yet. */
export const NOTHING_TOUCHED = '*';

export function isAnswerableKind(kind: string): boolean {
  return ANSWERABLE_KINDS.includes(kind);
}

/** Without those that the authorities have accepted already. */
export function openRequirementFields(fields: readonly RequirementField[]): RequirementField[] {
  return fields.filter(({ state }) => state !== 'accepted');
}

/** Those that only the service's web panel can fill in. */
export function panelOnlyFields(fields: readonly RequirementField[]): RequirementField[] {
  return openRequirementFields(fields).filter(({ kind }) => !isAnswerableKind(kind));
}

export function isRequirementAnswered(
  { kind, parts }: RequirementField,
  answer: RequirementAnswer | null | undefined,
): boolean {
  const hasAll = (names: readonly string[]) => names.every((name) => partOf(answer, name) !== '');
  switch (kind) {
    case 'text':
      return parts ? hasAll(parts) : typeof answer === 'string' && answer.trim() !== '';
    case 'document':
      return hasAll(['document_id']);
    case 'address':
      return hasAll(NEEDED_ADDRESS_PARTS);
    default:
      return false;
  }
}

export function missingRequirementIds(
  fields: readonly RequirementField[],
  values: RequirementValues,
): string[] {
  return openRequirementFields(fields)
    .filter((field) => !isRequirementAnswered(field, values.get(field.id)))
    .map(({ id }) => id);
}

/** What still holds a correction back: after a refusal only what was refused or touched. */
export function fieldsToCorrect(
  fields: readonly RequirementField[],
  values: RequirementValues,
  status: NumberStatus,
): string[] {
  if (status !== 'declined') return missingRequirementIds(fields, values);
  const isTouched = ({ id }: RequirementField) => Boolean(values.get(id) ?? null);
  const open = openRequirementFields(fields);
  const concerned = open.filter((field) => field.state === 'declined' || isTouched(field));
  const missing = missingRequirementIds(concerned, values);
  return missing.length === 0 && !open.some(isTouched) ? [NOTHING_TOUCHED] : missing;
}

/** What is wrong with a typed text. It holds nobody back: the service has the last word. */
export function validateRequirementValue(
  { rules }: RequirementField,
  text: string,
): RuleProblem | null {
  const { allowedValues, minLength, maxLength, pattern } = rules;
  const typed = text.trim();
  if (!typed) return null;
  if (allowedValues && !allowedValues.includes(typed)) return 'not_allowed';
  if (minLength !== null && typed.length < minLength) return 'too_short';
  if (maxLength !== null && typed.length > maxLength) return 'too_long';
  return pattern !== null && !matches(pattern, typed) ? 'pattern' : null;
}

/** The answers as the service takes them, in the order of the fields. */
export function buildRequirementAnswers(
  fields: readonly RequirementField[],
  values: RequirementValues,
): Record<string, RequirementAnswer> {
  const answers = openRequirementFields(fields).flatMap((field) => {
    const answer = values.get(field.id);
    const isGiven = isRequirementAnswered(field, answer);
    return isGiven ? [[field.id, answerToSend(field, answer)] as const] : [];
  });
  return Object.fromEntries(answers);
}

function answerToSend(
  { kind, parts }: RequirementField,
  answer: RequirementAnswer | null | undefined,
): RequirementAnswer {
  if (kind === 'document') return pick(answer, ['document_id']);
  if (kind === 'address') return pick(answer, ADDRESS_PARTS);
  if (!parts) return String(answer).trim();
  const texts = pick(answer, parts);
  if (texts.phone) texts.phone = normalizeE164(texts.phone) ?? texts.phone;
  return texts;
}

function pick(
  answer: RequirementAnswer | null | undefined,
  names: readonly string[],
): Record<string, string> {
  return Object.fromEntries(names.map((name) => [name, partOf(answer, name)]));
}

/** Without the blanks around it; empty when it was never typed. */
function partOf(answer: RequirementAnswer | null | undefined, name: string): string {
  const isGiven = answer && typeof answer === 'object' && Object.hasOwn(answer, name);
  return isGiven ? (answer[name] ?? '').trim() : '';
}

function matches(pattern: string, text: string): boolean {
  try {
    return new RegExp(pattern).test(text);
  } catch {
    // The service may write patterns that this engine doesn't know.
    return true;
  }
}
