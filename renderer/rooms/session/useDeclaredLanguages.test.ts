import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderHook } from '../../core/testing';
import { decodeDataPacket, LANGUAGE_TOPIC } from '../conventions';
import { FakeRoom } from '../testing/fakeRoom';
import { type DeclaredLanguagesOptions, useDeclaredLanguages } from './useDeclaredLanguages';
import { useRemoteParticipants } from './useRemoteParticipants';

const OPTIONS: DeclaredLanguagesOptions = {
  myIdentity: 'me',
  myDisplayName: 'Yo',
  spokenLanguage: 'es',
  translationActive: true,
  participantNames: { ben: 'Ben' },
  serverLanguages: {},
};

let room: FakeRoom;

beforeEach(() => {
  room = new FakeRoom();
  room.join('ana');
  room.join('ben');
});
afterEach(() => {
  vi.restoreAllMocks();
});

const open = (options: Partial<DeclaredLanguagesOptions> = {}) =>
  renderHook(useLanguages, { ...OPTIONS, ...options });

function useLanguages(options: DeclaredLanguagesOptions) {
  const people = useRemoteParticipants(room.asRoom);
  return useDeclaredLanguages(room.asRoom, people, options);
}

const sent = () => room.localParticipant.published.map(({ bytes }) => decodeDataPacket(bytes));

const receive = (from: string | undefined, packet: object, topic = LANGUAGE_TOPIC) =>
  act(async () => room.receive(packet, from, topic));

it('tells the own language on coming in, at a change and to everybody who comes later', async () => {
  const { rerender, unmount } = await open();
  await rerender({ ...OPTIONS, spokenLanguage: 'ca' });
  await act(async () => void room.join('cleo'));
  const declaration = { type: 'language_declaration', identity: 'me' };
  expect(sent()).toEqual([
    { ...declaration, language: 'es' },
    { ...declaration, language: 'ca' },
    { ...declaration, language: 'ca' },
  ]);
  await unmount();
});

it('answers whoever declares a language for the first time, who came too late to hear', async () => {
  const { unmount } = await open();
  const declaration = { type: 'language_declaration', identity: 'ana' };
  await receive('ana', { ...declaration, language: 'fr' });
  await receive('ana', { ...declaration, language: 'de' });
  expect(room.localParticipant.published.map(({ to }) => to)).toEqual([undefined, ['ana']]);
  await unmount();
});

it('believes what people say of themselves, and the service of everybody', async () => {
  const { shown, unmount } = await open();
  expect(shown.current.undeclared).toEqual([
    { identity: 'ana', displayName: 'ana' },
    { identity: 'ben', displayName: 'Ben' },
  ]);
  const ofBen = { type: 'language_declaration', identity: 'ben' };
  await receive('ana', { ...ofBen, language: 'fr' });
  await receive('ben', { ...ofBen, language: 'de' }, 'chat');
  expect(shown.current.languages).toEqual({ ana: 'fr' });
  await receive(undefined, { ...ofBen, language: 'it' });
  expect(shown.current.languages).toEqual({ ana: 'fr', ben: 'it' });
  expect(shown.current.undeclared).toEqual([]);
  await unmount();
});

it('asks others for their language, and shows who asks for the own one', async () => {
  const { shown, unmount } = await open();
  shown.current.askFor('ana');
  expect(sent().at(-1)).toEqual({ type: 'language_request', target: 'ana', from_name: 'Yo' });

  await receive('ana', { type: 'language_request', from_name: 'Ana' });
  expect(shown.current.askedBy).toBeNull();
  await receive('ana', { type: 'language_request', target: 'me', from_name: 'Ana' });
  expect(shown.current.askedBy).toBe('Ana');
  await act(async () => shown.current.dismissAsk());
  await receive('ana', { type: 'language_request', target: 'me', from_name: 'Ana' });
  expect(shown.current.askedBy).toBeNull();
  await receive('ben', { type: 'language_request', target: 'me', from_name: 'Ben' });
  expect(shown.current.askedBy).toBe('Ben');
  await unmount();
});
