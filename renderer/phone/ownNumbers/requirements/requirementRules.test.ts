/*
 * Checks the rules behind the requirement forms without rendering anything: text validation, the
 * building of answers, what holds a correction back, document files and address areas. Fields are
 * made through parseRequirementsSet from raw objects, so the rules meet them in the shape the app
 * works with. Most cases are rows of a table that pair an input with the exact result.
 */
import { describe, expect, it } from 'vitest';
import { parseRequirementsSet, type RequirementField } from '../../api';
import type { NumberStatus } from '../numberStatus';
import { addressFromArea, lockedAddressParts } from './addresses';
import { checkDocumentFile } from './checkDocumentFile';
import {
  buildRequirementAnswers,
  fieldsToCorrect,
  missingRequirementIds,
  type RequirementAnswer,
  validateRequirementValue,
} from './requirementRules';

/** Fields as the service sends them. */
function fieldsFrom(...fields: object[]): RequirementField[] {
  return parseRequirementsSet({ fields }).fields;
}

/**
 * Gives a text field that differs from others just in its rules; it throws if parsing drops the
 * field, so that a case can't pass without one.
 */
function ruledBy(rules: object): RequirementField {
  const [field] = fieldsFrom({ id: 'tax', kind: 'text', rules });
  if (!field) throw new Error('The field could not be read');
  return field;
}

// Lengths count without outer blanks: ' 1234 ' has 4 characters, more than 3, and blanks alone are
// no problem. 'Other' is also shorter than 9, but the allowed values are checked first. The
// pattern '(' is no valid expression, so it finds nothing wrong.
it.each([
  [{ min_length: 9 }, '12345', 'too_short'],
  [{ min_length: 9 }, '   ', null],
  [{ max_length: 3 }, ' 1234 ', 'too_long'],
  [{ allowed_values: ['Private'], min_length: 9 }, 'Other', 'not_allowed'],
  [{ pattern: '^\\d+$' }, '12a', 'pattern'],
  [{ pattern: '(' }, '12a', null],
])('checks a typed text by %j: "%s"', (rules, text, problem) => {
  expect(validateRequirementValue(ruledBy(rules), text)).toBe(problem);
});

it('sends what was answered, as the service reads it', () => {
  // Each field stands for one case: 'closed' is accepted and left out despite its answer, 'empty'
  // has blanks alone, and 'visit' is of a kind that can't be answered here. '__proto__' must come
  // out as an ordinary key, which plain assignment to an object would not give.
  const fields = fieldsFrom(
    { id: 'closed', kind: 'text', state: 'accepted' },
    { id: '__proto__', kind: 'text' },
    { id: 'holder', kind: 'text', parts: ['name', 'phone'] },
    { id: 'other', kind: 'text', parts: ['phone'] },
    { id: 'home', kind: 'address' },
    { id: 'empty', kind: 'text' },
    { id: 'visit', kind: 'appointment' },
    { id: 'paper', kind: 'document' },
  );
  // The province is left out on purpose: it isn't needed for the address to count as answered, and
  // it is sent as an empty text.
  const home = { street: ' Sol 1 ', city: 'Madrid', postal_code: '28013', country: 'ES' };
  const values = new Map<string, RequirementAnswer>([
    ['closed', 'x'],
    ['__proto__', ' x '],
    ['holder', { name: ' Ana ', phone: '0034 600-111-222' }],
    ['other', { phone: ' 600 ' }],
    ['home', home],
    ['empty', ' '],
    ['visit', 'x'],
    ['paper', { document_id: 'd1' }],
  ]);
  // Comparing entries checks the order of the fields too. The phone with 0034 comes out in
  // international form, while '600' is merely trimmed.
  expect(Object.entries(buildRequirementAnswers(fields, values))).toEqual([
    ['__proto__', 'x'],
    ['holder', { name: 'Ana', phone: '+34600111222' }],
    ['other', { phone: '600' }],
    ['home', { ...home, street: 'Sol 1', province: '' }],
    ['paper', { document_id: 'd1' }],
  ]);
  // 'closed' isn't missing either, since accepted fields are dropped before the check.
  expect(missingRequirementIds(fields, values)).toEqual(['empty', 'visit']);
});

type Answered = [fieldId: string, answer: RequirementAnswer];

describe('a correction', () => {
  const fields = fieldsFrom(
    { id: 'paper', kind: 'document', state: 'declined' },
    { id: 'name', kind: 'text' },
  );
  const paper: Answered = ['paper', { document_id: 'd2' }];

  // After a refusal the untouched name isn't waited for, but a name of one blank counts as touched
  // and unanswered. With 'awaiting_documents' every open field is needed, so the untouched name
  // holds it back.
  it.each<[NumberStatus, Answered[], string[]]>([
    ['declined', [], ['paper']],
    ['declined', [paper], []],
    ['declined', [paper, ['name', ' ']], ['name']],
    ['awaiting_documents', [paper], ['name']],
  ])('of a number that is %s waits, after %j, for %j', (status, answers, missing) => {
    expect(fieldsToCorrect(fields, new Map(answers), status)).toEqual(missing);
  });

  // No field was declined and none touched, so nothing is missing; the '*' keeps such an empty
  // correction from counting as ready.
  it('without anything to send is held back', () => {
    const open = fieldsFrom({ id: 'name', kind: 'text' });
    expect(fieldsToCorrect(open, new Map(), 'declined')).toEqual(['*']);
  });
});

const LIMIT = 10 * 1024 * 1024;
// The ending .HEIC outweighs the type image/jpeg, and the type is compared in lower case. Exactly
// 10 MiB is still taken; one byte more is not.
it.each([
  ['photo.HEIC', 'image/jpeg', 1, 'heic'],
  ['photo.gif', 'image/gif', 1, 'format'],
  ['paper.pdf', 'application/PDF', LIMIT, null],
  ['paper.pdf', 'application/pdf', LIMIT + 1, 'size'],
  ['paper.pdf', 'application/pdf', 0, 'empty'],
])('takes the document %s (%s, %i bytes) or tells what is wrong', (name, type, size, problem) => {
  expect(checkDocumentFile({ name, type, size })).toBe(problem);
});

// The area is trimmed before use. `same` changes which parts are locked, not the address to start
// from: with false, "Madrid" locks the country alone.
it.each([
  [' 28013 ', true, { postal_code: '28013', city: '' }, ['country', 'postal_code']],
  ['Madrid', true, { postal_code: '', city: 'Madrid' }, ['country', 'city']],
  ['Madrid', false, {}, ['country']],
  ['', true, {}, ['country']],
])('holds an address to the area "%s"', (area, same, address, locked) => {
  const [field] = fieldsFrom({ id: 'home', kind: 'address', same_area_as_number: same });
  expect(addressFromArea(area, 'ES')).toMatchObject({ ...address, country: 'ES' });
  expect(field && lockedAddressParts(field, area)).toEqual(locked);
});
