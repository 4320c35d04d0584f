/*
 * Drives the panel for calling a telephone as a person would, by typing, pressing and reading,
 * with a fake API supplied through the context. The texts looked for come from the Spanish locale,
 * which is why the signed-in user prefers Spanish. A test usually adjusts the fake's answers,
 * opens the panel, waits for a text that shows it is ready, acts, and then checks the screen or
 * the calls that the fake recorded. What it changes must be set before the press or the opening
 * that triggers the request.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import es from '../../../locales/es.json';
import { AuthStore } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { fakeMicrophone, openScreen, PATIENCE, signInAs } from '../../core/testing';
import type { PhoneErrorCode, PhoneNumbersApi } from '../api';
import { PhoneNumbersApiContext } from '../api';
import { CallAPhonePanel } from './CallAPhonePanel';

const { call, errors, setup: texts, verify } = es.phoneNumbers;
const OWN = { number: '+34600111222', country: 'ES', mine: true };
/**
 * The state in which dialling is open: the step is done and one own number can be shown. Tests
 * spread it and override single members to lock the panel.
 */
const READY = {
  steps: [{ id: 'phone_code', state: 'done', typicalWait: null, reason: null, optional: false }],
  canCallPhones: true,
  languages: ['es', 'fr'],
  numbers: [OWN],
};
const VERDICT = { allowed: true, theySee: 'own_number', why: null, country: null, number: null };

/**
 * The type parameter lets the fakes below answer with ok<unknown>, so that a test can later put in
 * data of another shape.
 */
const ok = <Data,>(data: Data) => ({ ok: true as const, data });
/**
 * The status is 503 whatever the code, so the tests tell failures apart by their code alone.
 */
const fail = (error: PhoneErrorCode) => ({
  ok: false as const,
  error,
  status: 503,
  data: null,
  retryAfter: null,
});

/**
 * By default the setup is ready and the destination is allowed, but calling fails with 'unknown'
 * and sending a code with 'code_sent_moments_ago'. Tests that need another course replace the
 * single answer.
 */
function fakeApi() {
  return {
    getCallSetup: vi.fn(async () => ok<unknown>(READY)),
    checkDestination: vi.fn(async (_to: string, _from?: string) => ok<unknown>(VERDICT)),
    startPhoneCall: vi.fn(async (_order: { idempotencyKey: string }) => fail('unknown')),
    hangUpPhoneCall: vi.fn(async () => ok({ status: 'ended' })),
    getCallerId: vi.fn(async () => ok({ countries: ['ES'], number: null })),
    sendCallerIdCode: vi.fn(async () => fail('code_sent_moments_ago')),
    confirmCallerId: vi.fn(async (phone: string, _code: string) =>
      ok({ countries: ['ES'], number: { phone, state: 'verified', channel: 'sms' } }),
    ),
  };
}

let api: ReturnType<typeof fakeApi>;
beforeEach(() => {
  // New mocks for each test keep recorded calls and replaced answers from leaking into the next
  // one.
  api = fakeApi();
  fakeMicrophone();
  signInAs('ana');
  AuthStore.setState(({ user }) => ({ user: user && { ...user, preferredLanguage: 'es' } }));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const open = async () => {
  const screen = await openScreen(
    <PhoneNumbersApiContext value={api as unknown as PhoneNumbersApi}>
      <CallAPhonePanel />
    </PhoneNumbersApiContext>,
  );
  const dial = (number: string) => screen.type(call.to, number);
  return { ...screen, dial };
};
/**
 * The keys of the orders sent so far, oldest first, so that repeats can be compared with new
 * orders.
 */
const keys = () => api.startPhoneCall.mock.calls.map(([order]) => order.idempotencyKey);

it('shows people the number that was chosen before, until another one is chosen', async () => {
  // Stands for the stored settings: the value under 'caller number' is the choice from an earlier
  // visit.
  const kept = new Map([['caller number', OWN.number]]);
  const db = {
    // The SQL is ignored; the name is taken from the first parameter, and an unknown name gives no
    // rows.
    all: async (_sql: string, [name]: string[]) => {
      const value = kept.get(name ?? '');
      return { success: true, data: value ? [{ value }] : [] };
    },
    // A write without a value deletes the entry, so giving up the choice can be seen as an empty
    // map.
    run: async (_sql: string, [name = '', value]: string[]) => {
      if (value) kept.set(name, value);
      else kept.delete(name);
      return { success: true, data: { changes: 1 } };
    },
  };
  vi.stubGlobal('desktopApi', { db });
  const { container, unmount, dial } = await open();
  const lists = () => [...container.querySelectorAll('select')];
  // The stored choice is read asynchronously, so the list is looked up again until one shows that
  // number.
  const list = await vi.waitUntil(() => lists().find(({ value }) => value === OWN.number));
  await dial('+33639980001');
  // The destination is checked together with the number that people will see. Further arguments of
  // the call are cut off before comparing.
  await vi.waitFor(() =>
    expect(api.checkDestination.mock.lastCall?.slice(0, 2)).toEqual(['+33639980001', OWN.number]),
  );
  await act(async () => {
    list.value = '';
    // React hears events at the root of the tree, so the change has to bubble to be noticed.
    list.dispatchEvent(new Event('change', { bubbles: true }));
  });
  expect(kept.size).toBe(0);
  await unmount();
});

it('repeats an order whose answer got lost, and places a new one after any other end', async () => {
  const { dial, press, reads, find, unmount } = await open();
  await reads(verify.offerDone);
  await dial('+33639980001');
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  // Both clicks come in one act with no wait between them, so a button that is disabled by a later
  // render could not stop the second one. Still a single order may go out.
  await act(async () => {
    find(call.call).click();
    find(call.call).click();
  });
  expect(api.startPhoneCall).toHaveBeenCalledOnce();
  await reads(errors.unknown);
  await press(call.call);
  await reads(errors.unknown);
  // The end 'unknown' leaves open whether the service got the order, so the next press repeats it
  // under the same key.
  expect(keys()[1]).toBe(keys()[0]);
  api.startPhoneCall.mockResolvedValue(fail('call_in_progress'));
  await press(call.call);
  await reads(errors.call_in_progress);
  await press(call.call);
  // The third press followed another 'unknown' and still bears the first key. Its answer,
  // call_in_progress, is a definite end, so the fourth press gets a new key: four orders, two
  // different keys.
  expect([keys()[2] === keys()[0], new Set(keys()).size]).toEqual([true, 2]);
  await unmount();
});

it('ends no call with the second press of a double click', async () => {
  // The promise never settles, which holds the panel in the connecting state until the person
  // hangs up.
  api.startPhoneCall.mockReturnValue(new Promise(() => {}));
  const { dial, press, pressAgain, reads, find, text, unmount } = await open();
  await reads(verify.offerDone);
  await dial('+33639980001');
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  await press(call.call);
  // The hang-up button appears where a double click may still be under way, so a press that counts
  // as its second half must change nothing. The ordinary press after it does end the call.
  await pressAgain(call.hangUp);
  expect(text()).toContain(call.connecting);
  await press(call.hangUp);
  await vi.waitFor(() => expect(text()).not.toContain(call.connecting));
  await unmount();
});

it('calls nobody with the presses that were meant for hanging up', async () => {
  api.startPhoneCall.mockReturnValue(new Promise(() => {}));
  const { dial, press, reads, find, findAll, unmount } = await open();
  // Sends Enter to the number field itself, which places a call without the button.
  const pressEnter = () =>
    act(async () => {
      const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true });
      find(call.to).dispatchEvent(enter);
    });
  await reads(verify.offerDone);
  await dial('+33639980001');
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  await pressEnter();
  await press(call.hangUp);
  await reads(es.call.callEnded);
  // Right after hanging up nothing labelled 8 is found, and the hang-up button is still there but
  // disabled, so a further press does nothing.
  expect([findAll('8'), find(call.hangUp).disabled]).toEqual([[], true]);

  // The focus returns to the number field by itself after a while. Enter there must not call yet,
  // as it may have been meant for hanging up; once the person has pressed the field, it calls
  // again.
  await vi.waitFor(() => expect(document.activeElement).toBe(find(call.to)), PATIENCE);
  await pressEnter();
  expect(api.startPhoneCall).toHaveBeenCalledOnce();
  await press(call.to);
  await pressEnter();
  expect(api.startPhoneCall).toHaveBeenCalledTimes(2);
  await unmount();
});

it('says nothing of the number before to who corrects it', async () => {
  const { container, dial, press, reads, find, unmount } = await open();
  await reads(verify.offerDone);
  api.startPhoneCall.mockResolvedValue(fail('bad_number'));
  await dial('+33639980001');
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  await press(call.call);
  await reads(errors.bad_number);
  // Changing the number takes the old error away at once, before the new number has been tried.
  await dial('+33639980002');
  expect(container.textContent).not.toContain(errors.bad_number);
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  await press(call.call);
  // The same error must come back for the second number, so the text was cleared and not merely
  // shown once.
  await reads(errors.bad_number);
  await unmount();
});

it('says why a number can not be called, or that it is none', async () => {
  const why = { ...VERDICT, allowed: false, why: 'country_not_offered' };
  // The country arrives as the code FR and must be shown by its Spanish name, Francia.
  api.checkDestination.mockResolvedValue(ok({ ...why, country: 'FR' }));
  const { dial, reads, find, press, unmount } = await open();
  await reads(verify.offerDone);
  await dial('+33639980001');
  await reads(call.why.country_not_offered.replace('{{country}}', 'Francia'));
  expect(find(call.call).disabled).toBe(true);
  // Here the press is answered with the text about the format, and no order is sent.
  await dial('61');
  await press(call.call);
  await reads(es.phoneNumbers.phoneFormat);
  expect(api.startPhoneCall).not.toHaveBeenCalled();
  await unmount();
});

it('opens once the person has shown that a telephone is theirs, also when an answer got lost', async () => {
  const steps = [{ ...READY.steps[0], state: 'todo' }];
  // An unfinished step, no permission to call and no numbers together give the locked panel.
  api.getCallSetup.mockResolvedValue(ok({ ...READY, steps, canCallPhones: false, numbers: [] }));
  const { press, type, reads, find, unmount } = await open();
  await reads(texts.locked);
  await press(texts.step.phone_code.action);
  // The field appears some time after the press, so typing is tried again until it succeeds.
  await vi.waitFor(() => type(verify.myPhone, '600 111 222'));
  expect(document.activeElement).toBe(find(verify.myPhone));
  await press(verify.sendCode);
  // A refusal because a code was sent moments ago still leaves room to enter that code: the first
  // answer may have been lost although the code arrived.
  await reads(errors.code_sent_moments_ago);
  await type(verify.code, ' 123 ٤٥٦ ');
  // Set before confirming, because the panel asks for the setup again afterwards and must then
  // find it open.
  api.getCallSetup.mockResolvedValue(ok(READY));
  await press(verify.confirm);
  // The typed '600 111 222' gets the prefix of Spain and loses its spaces. The code loses its
  // spaces too, and its Arabic-Indic digits become 456.
  expect(api.confirmCallerId.mock.calls).toEqual([['+34600111222', '123456']]);
  await reads(verify.offerDone);
  await unmount();
});

it('lets the person dial as soon as the service can be asked, unless they write elsewhere', async () => {
  // Just the first request fails; the next one falls back to the ready setup of the fake.
  api.getCallSetup.mockResolvedValueOnce(fail('unavailable') as never);
  const { press, reads, find, container, unmount } = await open();
  await reads(errors.unavailable);
  // While nothing can be dialled the focus is left alone; it moves to the number field after the
  // retry succeeds.
  expect(document.activeElement).toBe(document.body);
  await press(es.phoneNumbers.retry);
  await reads(verify.offerDone);
  expect(document.activeElement).toBe(find(call.to));
  await unmount();

  api.getCallSetup.mockResolvedValueOnce(fail('unavailable') as never);
  // Catches the listeners that the panel registers, so that the return of the connection can be
  // played below without a real socket.
  const on = vi.spyOn(messagingSocketService, 'on');
  const again = await open();
  await again.reads(errors.unavailable);
  // A field outside the panel stands for the place where the person is writing when the connection
  // returns.
  const search = container.ownerDocument.body.appendChild(document.createElement('input'));
  search.focus();
  // Runs the listener for 'connect' by hand; this time the reconnection, not a press on retry,
  // makes the panel ask again.
  await act(async () => on.mock.calls.find(([event]) => event === 'connect')?.[1]({} as never));
  await again.reads(verify.offerDone);
  expect(document.activeElement).toBe(search);
  // The field was added to the body by hand, so unmounting the panel would leave it behind for
  // later tests.
  search.remove();
  await again.unmount();
});

it('says that a call was refused because of the number that is not verified', async () => {
  api.startPhoneCall.mockResolvedValue(fail('caller_id_not_verified'));
  const { dial, press, reads, find, unmount } = await open();
  await reads(verify.offerDone);
  await dial('+33639980001');
  await vi.waitFor(() => expect(find(call.call).disabled).toBe(false));
  await press(call.call);
  await reads(errors.caller_id_not_verified);
  await unmount();
});

it('leads back from another number to the verified one, and sends no code for a corrected one', async () => {
  const verified = { phone: '+34600111222', state: 'verified', channel: 'sms' };
  api.getCallerId.mockResolvedValue(ok({ countries: ['ES'], number: verified }) as never);
  const pending = { phone: '+34600333444', state: 'pending', channel: 'sms' };
  // Keeps the answer to the sent code back until the test calls it, so that the number can be
  // corrected in between.
  let answer = () => {};
  api.sendCallerIdCode.mockReturnValue(
    new Promise((resolve) => {
      answer = () => resolve(ok({ countries: ['ES'], number: pending }) as never);
    }),
  );
  const { press, type, reads, text, unmount } = await open();
  await reads(verify.offerDone);
  await press(verify.change);
  // The number is shown with no-break spaces, so plain ones would not match.
  await reads('600 111 222'.replaceAll(' ', '\u00a0'));
  // The first press showed the verified number; the second opens the field for another one.
  await press(verify.change);
  await type(verify.myPhone, '600 333 444');
  await press(verify.sendCode);
  await type(verify.myPhone, '600 333 445');
  await act(async () => answer());
  // The late answer belongs to the number ending in 444, while the field now holds 445. The panel
  // must not claim that a code went to the corrected number.
  expect(text()).not.toContain(verify.sentBySms);
  await type(verify.myPhone, '600 333 444');
  // The mock hands out the same promise, which is settled by now, so this answer arrives without
  // another release and matches the field.
  await press(verify.sendCode);
  await reads(verify.sentBySms);
  await press(es.phoneNumbers.back);
  await reads('600 111 222'.replaceAll(' ', '\u00a0'));
  await unmount();
});

it('leads back from a number that can not be shown just now', async () => {
  // The failure is used up by the first look at the number. After going back, the second look gets
  // the default answer with no number, and so leads straight to the empty field.
  api.getCallerId.mockResolvedValueOnce(fail('unavailable') as never);
  const { press, reads, unmount } = await open();
  await reads(verify.offerDone);
  await press(verify.change);
  await reads(errors.unavailable);
  await press(es.phoneNumbers.back);
  await reads(verify.offerDone);
  await press(verify.change);
  await reads(verify.myPhone);
  await unmount();
});
