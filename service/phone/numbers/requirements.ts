/*
 * Holds what an offer of a number asks for in each country and checks the answers to it.
 * requirementsOf picks the list for an offer, toWire joins that list with the state of each answer
 * for a form, and findMissing returns the ids whose answer fails the check for its kind. States
 * and answers are both looked up by requirement id, so an id must be unique within its country.
 */
import type { RequirementStates } from '../../data';
import { isRecord, textOf } from '../../http';
import type { Offer } from './offers';

interface Requirement {
  id: string;
  kind: 'text' | 'document' | 'address';
  label_code: string;
  parts?: string[];
  /** In English, like every word of the authorities that is not translated yet. */
  name?: string;
  description?: string;
  example?: string;
  rules?: { pattern?: string; min_length?: number; max_length?: number; allowed_values?: string[] };
  same_area_as_number?: boolean;
  max_age_days?: number;
}

/**
 * Both lists hold this same object, so a change here reaches each of the two countries.
 */
const HOLDER: Requirement = {
  id: 'holder',
  kind: 'text',
  label_code: 'contact_info',
  parts: ['name', 'phone'],
};

const REQUIREMENTS: Record<string, Requirement[]> = {
  GB: [HOLDER, { id: 'identity', kind: 'document', label_code: 'id_or_company_registration' }],
  DE: [
    HOLDER,
    {
      id: 'use',
      kind: 'text',
      label_code: 'use',
      name: 'Use of the number',
      rules: { allowed_values: ['Private', 'Business'] },
    },
    {
      id: 'tax',
      kind: 'text',
      label_code: 'tax_id',
      example: '12345678901',
      rules: { pattern: '^[0-9 ]+$', min_length: 11, max_length: 14 },
    },
    {
      id: 'address',
      kind: 'address',
      label_code: 'address_in_area',
      same_area_as_number: true,
      example: 'Friedrichstraße 44',
    },
    { id: 'proof', kind: 'document', label_code: 'proof_of_address', max_age_days: 90 },
  ],
};

export function requirementsOf({ country, needsDocuments }: Offer): Requirement[] {
  // A country without an entry gives an empty list rather than undefined, so the result can be
  // mapped and filtered as it is.
  return needsDocuments ? (REQUIREMENTS[country] ?? []) : [];
}

/** The requirements as a form shows them, each with how its answer stands. */
export function toWire(offer: Offer, states: RequirementStates, language: string) {
  return requirementsOf(offer).map((requirement) => {
    const state = states[requirement.id];
    // A requirement without a name counts as translated in every language. In the lists above only
    // 'use' has one, so it alone is marked untranslated outside English.
    return {
      ...requirement,
      translated: !requirement.name || language === 'en',
      state: state === 'accepted' || state === 'declined' ? state : null,
      reason: state === 'declined' ? 'documents_expired' : null,
    };
  });
}

/** The ids of those without a usable answer. */
export function findMissing(requirements: Requirement[], answers: Record<string, unknown>) {
  return requirements
    .filter((requirement) => !isAnswered(requirement, answers[requirement.id]))
    .map(({ id }) => id);
}

function isAnswered({ kind, parts, rules = {} }: Requirement, answer: unknown): boolean {
  // Anything but a record becomes an empty one, so the field lookups can't throw on null.
  const fields = isRecord(answer) ? answer : {};
  const hasAll = (names: string[]) => names.every((name) => textOf(fields[name]) !== '');
  if (kind === 'document') return hasAll(['document_id']);
  if (kind === 'address') return hasAll(['street', 'city', 'postal_code', 'country']);
  // A text with parts is settled here and its rules are not consulted.
  if (parts) return hasAll(parts);
  const text = textOf(answer);
  // Length counts the spaces the pattern allows: for 'tax', '12 345 678 901' has 14 characters and
  // passes, while ten bare digits fail at the minimum of 11.
  return (
    text.length >= (rules.min_length ?? 1) &&
    text.length <= (rules.max_length ?? 1000) &&
    (!rules.pattern || new RegExp(rules.pattern).test(text)) &&
    (!rules.allowed_values || rules.allowed_values.includes(text))
  );
}
