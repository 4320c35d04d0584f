import { expect, it } from 'vitest';
import { type PanelTab, roomPanelState, type SidePanelChoice, togglePanel } from './roomPanelState';

const ALL = { translation: true, chat: true, people: true };

it('shows one panel at a time, the one of the last button', () => {
  let choice: SidePanelChoice = { open: false, tab: 'translation' };
  const presses: PanelTab[] = ['translation', 'translation', 'chat', 'people', 'people', 'chat'];
  const shown = presses.map((pressed) => {
    choice = togglePanel(choice, pressed);
    return roomPanelState({ ...choice, available: ALL, micOn: true, dropped: false }).shown;
  });
  expect(shown).toEqual(['translation', null, 'chat', 'people', null, 'chat']);
});

it.each([
  ['translation', ALL, true, 'translation', true],
  ['translation', ALL, false, 'translation', false],
  ['chat', ALL, true, 'chat', false],
  // Who leads the meeting no longer has no list of its people.
  ['people', { ...ALL, people: false }, true, 'translation', true],
  ['chat', { translation: false, chat: false, people: true }, true, 'people', false],
] as const)(
  '%s of %j with the microphone %s: %s',
  (tab, available, micOn, shown, isMeterActive) => {
    const state = roomPanelState({ open: true, tab, available, micOn, dropped: false });
    const isCaptionAllowed = shown !== 'translation';
    expect(state).toEqual({ shown, isMeterActive, isCaptionAllowed });
  },
);
