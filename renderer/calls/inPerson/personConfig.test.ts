import { expect, it } from 'vitest';
import { ALL_LANGUAGES, type Language } from '../../core/constants';
import type { AudioDevice } from '../../rooms';
import { deviceLabelWithIndex, fillIn, findObstacle, NOTHING_CHOSEN } from './personConfig';

const device = (deviceId: string, label = deviceId) => ({ deviceId, label }) as AudioDevice;
const only = (...codes: string[]) =>
  codes.map((code) => ALL_LANGUAGES.find((language) => language.code === code) as Language);
const outputs = [device('cable'), device('wireless')];
const choices = {
  languages: ALL_LANGUAGES,
  inputs: [device('desk 1'), device('desk 2')],
  outputs,
  getSuggestedOutput: (input: string) => (input === 'desk 1' ? outputs[0] : undefined),
};
const shown = (people: ReturnType<typeof fillIn>) =>
  people.map(({ inputDeviceId, outputDeviceId, language }) => [
    inputDeviceId,
    outputDeviceId,
    language?.code ?? null,
  ]);

it.each([
  ['what there is', {}, ['desk 1', 'cable', 'es'], ['desk 2', null, 'en']],
  [
    'one microphone to one person',
    { inputs: [device('desk 1')] },
    ['desk 1', 'cable', 'es'],
    [null, null, 'en'],
  ],
  [
    'one language to one person',
    { languages: only('en') },
    ['desk 1', 'cable', 'en'],
    ['desk 2', null, null],
  ],
  [
    'other languages in their order',
    { languages: only('fr', 'de') },
    ['desk 1', 'cable', 'fr'],
    ['desk 2', null, 'de'],
  ],
])('proposes %s', (_name, changes, ...expected) => {
  const people = fillIn(NOTHING_CHOSEN, { ...choices, ...changes });
  expect(shown(people)).toEqual(expected);
  expect(fillIn(people, { ...choices, ...changes })).toBe(people);
});

it('keeps what people chose, until the device is gone', () => {
  const [one, two] = fillIn(NOTHING_CHOSEN, choices);
  const people = [one, { ...two, outputDeviceId: 'wireless' }] as const;
  expect(findObstacle(people)).toBeNull();
  expect(findObstacle([people[1], people[1]])).toBe('localTranslation.languagesMustDiffer');
  const unplugged = fillIn(people, { ...choices, inputs: [device('desk 2'), device('new')] });
  expect(shown(unplugged)[0]).toEqual([null, 'cable', 'es']);
  expect(findObstacle(unplugged)).toBe('localTranslation.selectDevices');
});

it('numbers devices of the same name', () => {
  const devices = [device('a', 'Headset'), device('b', 'Speaker'), device('c', 'Headset')];
  expect(devices.map((one) => deviceLabelWithIndex(one, devices))).toEqual([
    'Headset (#1)',
    'Speaker',
    'Headset (#2)',
  ]);
});
