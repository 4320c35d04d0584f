import type { Language } from '../../core/constants';
import type { VoiceGender } from '../../core/ui';
import type { AudioDevice } from '../../rooms';

export interface LocalPersonConfig {
  inputDeviceId: string | null;
  outputDeviceId: string | null;
  language: Language | null;
  /** Of their translated voice. */
  voiceGender: VoiceGender;
}

/** Both people, the first one first. */
export type People = readonly [LocalPersonConfig, LocalPersonConfig];

/** What a person who can take part has chosen. */
export type ReadyPerson = {
  [Field in keyof LocalPersonConfig]: NonNullable<LocalPersonConfig[Field]>;
};

interface Choices {
  languages: readonly Language[];
  inputs: readonly AudioDevice[];
  outputs: readonly AudioDevice[];
  getSuggestedOutput(inputDeviceId: string): AudioDevice | undefined;
}

const PREFERRED_LANGUAGES = ['es', 'en'];
const NOBODY: LocalPersonConfig = {
  inputDeviceId: null,
  outputDeviceId: null,
  language: null,
  voiceGender: 'male',
};

export const NOTHING_CHOSEN: People = [NOBODY, NOBODY];

/** Proposes what can be proposed, and forgets devices that are gone. The same pair when nothing changes. */
export function fillIn(people: People, choices: Choices): People {
  const { languages, inputs, outputs, getSuggestedOutput } = choices;
  const listed = people.map((person) => ({
    ...person,
    inputDeviceId: whereListed(person.inputDeviceId, inputs),
    outputDeviceId: whereListed(person.outputDeviceId, outputs),
  }));
  const lackLanguages = listed.every(({ language }) => !language);
  const lackMicrophones = listed.every(({ inputDeviceId }) => !inputDeviceId);
  const filled = listed.map((person, index) => {
    const language = lackLanguages ? proposeLanguage(languages, index) : person.language;
    const inputDeviceId = lackMicrophones
      ? (inputs[index]?.deviceId ?? null)
      : person.inputDeviceId;
    const outputDeviceId =
      person.outputDeviceId ||
      ((inputDeviceId && getSuggestedOutput(inputDeviceId)?.deviceId) ?? null);
    return { ...person, language, inputDeviceId, outputDeviceId };
  }) as [LocalPersonConfig, LocalPersonConfig];
  return filled.every((person, index) => isEqual(person, people[index])) ? people : filled;
}

/** Why the two can't talk yet, as the key of its text. */
export function findObstacle(people: People) {
  const [one, two] = people;
  if (people.some((person) => !person.inputDeviceId || !person.outputDeviceId)) {
    return 'localTranslation.selectDevices';
  }
  if (!one.language || !two.language) return 'localTranslation.selectLanguages';
  return one.language.code === two.language.code ? 'localTranslation.languagesMustDiffer' : null;
}

export function isConfigured(person: LocalPersonConfig): person is ReadyPerson {
  return Boolean(person.inputDeviceId && person.outputDeviceId && person.language);
}

/** Its place among the devices of the same name tells one from the other. */
export function deviceLabelWithIndex(device: AudioDevice, devices: readonly AudioDevice[]): string {
  const namesakes = devices.filter(({ label }) => label === device.label);
  if (namesakes.length < 2) return device.label;
  return `${device.label} (#${namesakes.indexOf(device) + 1})`;
}

function proposeLanguage(languages: readonly Language[], index: number): Language | null {
  const preferred = languages.find(({ code }) => code === PREFERRED_LANGUAGES[index]);
  return (languages[index] && preferred) ?? languages[index] ?? null;
}

/** Before the devices are known, none counts as gone. */
function whereListed(deviceId: string | null, devices: readonly AudioDevice[]): string | null {
  const isGone = devices.length > 0 && !devices.some((device) => device.deviceId === deviceId);
  return isGone ? null : deviceId;
}

function isEqual(one: LocalPersonConfig, other: LocalPersonConfig | undefined): boolean {
  const names = Object.keys(one) as (keyof LocalPersonConfig)[];
  return names.every((name) => one[name] === other?.[name]);
}
