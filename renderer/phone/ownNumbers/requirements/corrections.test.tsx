/*
 * Plays the correction screen through against a fake API: what it asks for, how it uploads a
 * document, and what it sends after failures. The fake reads the variables below at each call, so
 * a test sets `state` before opening the screen and fills `answers` before pressing send. What was
 * sent is collected in `sent` and compared at the end. Expected texts come from the Spanish locale
 * file.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import spanish from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { type OpenedScreen, openScreen } from '../../../core/testing';
import {
  PhoneNumbersApi,
  PhoneNumbersApiContext,
  parsePhoneNumber,
  parseRequirementsSet,
  type RequirementsCorrection,
} from '../../api';
import { keepWork } from '../begunWork';
import { CorrectRequirementsScreen } from './CorrectRequirementsScreen';

const { req, correct, errors, reason, status } = spanish.phoneNumbers;

const NO_ANSWER = { ok: false, error: 'unknown', status: 0, data: null, retryAfter: null };
/**
 * The service's refusal that names a field; the screen is expected to mark "Full name" as missing
 * because of it.
 */
const INCOMPLETE = { ...NO_ANSWER, error: 'requirements_incomplete', data: { fields: ['name'] } };

let state: string;
let answers: object[];
let sent: RequirementsCorrection[];
/**
 * Set by the fake upload when it starts, so a test may call it only after a document of a
 * permitted type was picked.
 */
let finishUpload: (answer: object) => void;
let screen: OpenedScreen;

const api = {
  ...PhoneNumbersApi,
  // The number gets no status here; the one under test comes with the requirements, from `state`.
  getNumber: async () => ({ ok: true, data: parsePhoneNumber({ id: 7, country: 'GB' }) }),
  getNumberRequirements: async () => ({
    ok: true,
    data: parseRequirementsSet({
      status: state,
      fields: [
        { id: 'done', kind: 'text', name: 'Accepted before', state: 'accepted' },
        { id: 'paper', kind: 'document', state: 'declined', reason: 'documents_expired' },
        { id: 'name', kind: 'text', name: 'Full name' },
      ],
    }),
  }),
  // Stays pending until the test calls finishUpload, which leaves time to look at the screen
  // during the upload.
  uploadDocument: () =>
    new Promise((resolve) => {
      finishUpload = resolve;
    }),
  async correctRequirements(_: number, correction: RequirementsCorrection) {
    sent.push(correction);
    // Prepared answers are used up in order; once none is left, sending succeeds.
    return answers.shift() ?? { ok: true, data: null };
  },
} as unknown as typeof PhoneNumbersApi;

beforeEach(async () => {
  // Begun corrections outlive the screen, so without this the answers of one test would show up in
  // the next.
  keepWork({ correction: undefined });
  await i18nReady;
  state = 'declined';
  answers = [];
  sent = [];
});

afterEach(() => screen.unmount());

async function open(): Promise<void> {
  screen = await openScreen(
    <PhoneNumbersApiContext value={api}>
      <CorrectRequirementsScreen numberId={7} onBack={() => {}} />
    </PhoneNumbersApiContext>,
  );
}

async function pick(name: string, type: string): Promise<void> {
  const chooser = screen.container.querySelector<HTMLInputElement>('input[type=file]');
  if (!chooser) throw new Error('No document is asked for');
  const file = new File(['%PDF'], name, { type });
  // An input's files can't be filled with a plain array by assignment, so an own property covers
  // them. It has to be configurable because a second pick on the same input defines it again.
  Object.defineProperty(chooser, 'files', { configurable: true, value: [file] });
  await act(async () => chooser.dispatchEvent(new Event('change', { bubbles: true })));
}

const canSend = () => !screen.find(correct.send).disabled;

it('asks only for what was refused, and sends it once under one key', async () => {
  await open();
  expect(screen.text()).toContain(`${req.declined} ${reason.documents_expired}`);
  expect(screen.text()).not.toContain('Accepted before');
  await pick('dni.heic', 'image/heic');
  await screen.reads(req.doc.problem.heic);
  await pick('dni.pdf', 'application/pdf');
  await screen.reads(req.doc.uploading);
  expect(canSend()).toBe(false);
  await act(async () => finishUpload({ ok: true, data: { documentId: 'd1' } }));
  // One look at a chat in between.
  await screen.unmount();
  // No document is picked after this, so the 'd1' in what is sent below shows that the answer
  // survived the unmounting.
  await open();

  // Three sends follow: the first gets no answer, the second is refused for the missing name, and
  // the third finds the queue empty and succeeds.
  answers = [NO_ANSWER, INCOMPLETE];
  await screen.press(correct.send);
  await screen.reads(errors.unknown);
  await screen.press(correct.send);
  await screen.reads(req.missing);
  // Typing alone takes the mark away, before anything is sent again.
  await screen.type('Full name', 'Ana');
  expect(screen.text()).not.toContain(req.missing);
  await screen.press(correct.send);
  await screen.reads(status.documents_review);

  const paper = { document_id: 'd1' };
  expect(sent.map(({ requirements }) => requirements)).toEqual([
    { paper },
    { paper },
    { paper, name: 'Ana' },
  ]);
  // The first two sends carry the same answers and must share a key, so that a repeat can be told
  // from a new request. The added name makes it a different request with a key of its own.
  const [first, again, changed] = sent.map(({ idempotencyKey }) => idempotencyKey);
  expect(again).toBe(first);
  expect(changed).not.toBe(first);
});

it('tells that a refused upload has to be repeated', async () => {
  await open();
  await pick('dni.pdf', 'application/pdf');
  await act(async () => finishUpload({ ...NO_ANSWER, error: 'document_rejected', status: 422 }));
  await screen.reads(errors.document_rejected);
  expect(canSend()).toBe(false);
});

it('has nothing to correct for a number that works', async () => {
  // The fake still lists open fields, so it is the status that must lead to this error.
  state = 'active';
  await open();
  await screen.reads(errors.not_correctable);
});
