import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import es from '../../locales/es.json';
import { fakeMicrophone, openScreen, signInAs } from '../core/testing';
import { PhoneNumbersApi, PhoneNumbersApiContext } from './api';
import { PhoneNumbersScreen } from './PhoneNumbersScreen';

vi.mock('../core/allowList', () => ({ isAllowListedAccount: (id: string) => id === 'ana' }));

const { call, verify } = es.phoneNumbers;
const step = { id: 'phone_code', state: 'done', typicalWait: null, reason: null, optional: false };
const setup = { steps: [step], canCallPhones: true, languages: null, numbers: [] } as const;
const api = {
  ...PhoneNumbersApi,
  getCallSetup: async () => ({ ok: true, data: { ...setup, steps: [step] } }),
  startPhoneCall: () => new Promise(() => {}),
} as unknown as PhoneNumbersApi;

const open = () =>
  openScreen(
    <PhoneNumbersApiContext value={api}>
      <PhoneNumbersScreen />
    </PhoneNumbersApiContext>,
  );

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it('sends everybody away who is not on the list', async () => {
  signInAs('ben');
  const { text, unmount } = await open();
  expect(text()).toBe('/ null');
  await unmount();
});

it('keeps its tabs shut while a call is under way', async () => {
  fakeMicrophone();
  signInAs('ana');
  const { container, reads, type, findAll, unmount } = await open();
  const areShut = () =>
    [...container.querySelectorAll<HTMLButtonElement>('[role=tab]')].map((tab) => tab.disabled);
  await reads(verify.offerDone);
  expect(areShut()).toEqual([false, false]);
  const choose = (list: HTMLSelectElement, language: string) =>
    act(async () => {
      list.value = language;
      list.dispatchEvent(new Event('change', { bubbles: true }));
    });
  const [from, to] = container.querySelectorAll('select');
  if (from && to) {
    await choose(from, 'es');
    await choose(to, 'fr');
  }
  await type(call.to, '+33639980001');
  // The first one of that name is the tab.
  const callButton = () => findAll(call.call).at(-1);
  await vi.waitFor(() => expect(callButton()?.disabled).toBe(false));
  await act(async () => callButton()?.click());
  expect(areShut()).toEqual([true, true]);
  await unmount();
});
