/*
 * Renders the parts of the panel on their own and works them as a person would, by clicks, keys
 * and focus. What is expected is taken from the Spanish texts themselves, so rewording them
 * doesn't break the tests, while a changed key or placeholder does. Each test unmounts what it has
 * rendered.
 */
import { act } from 'react';
import { beforeAll, expect, it, vi } from 'vitest';
import texts from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { openScreen, render } from '../../../core/testing';
import type { SubtitlesState } from '../subtitlesState';
import { GuestsTranslationPanel } from './GuestsTranslationPanel';
import { SpokenLanguagePrompt } from './SpokenLanguagePrompt';
import { SubtitlesSection } from './SubtitlesSection';
import { UndeclaredLanguageAlert } from './UndeclaredLanguageAlert';

const { guests, languageAlert } = texts.call;

// The texts have to be loaded before the first render, or the comparisons with the Spanish file
// would fail. `void` drops the result, since Vitest would take a returned function for a cleanup.
beforeAll(async () => void (await i18nReady));

// The ids are told from names by their form: 'guest_0a1b2c' has the six hex digits that are
// needed, 'guest_0a1b2' only five and is shown as it stands. The last one shows that capitals
// count as hex digits too.
it.each([
  ['me', guests.you],
  ['ana', 'Ana'],
  ['guest_0a1b2c', guests.someone],
  ['guest_0a1b2', 'guest_0a1b2'],
  ['2F1E0A34-0000-4abc-8def-001122334455', guests.someone],
])('says of the language that "%s" has set: %s', async (setBy, name) => {
  const { container, unmount } = await render(
    <GuestsTranslationPanel
      guests={[{ id: 'guest_1', name: ' ', language: 'da', set_by: setBy }]}
      participantNames={new Map([['ana', 'Ana']])}
      myIdentity="me"
      onAnswer={() => {}}
      onDismiss={() => {}}
      busy={false}
      refused={false}
    />,
  );
  // Fills in the placeholder by hand, as i18next does when it renders. The guest's own name is a
  // blank here, hence the "someone" before the dot.
  const setter = guests.setBy.replace('{{name}}', name);
  expect(container.querySelector('span')?.textContent).toBe(`${guests.someone} · ${setter}`);
  expect(container.querySelector('select')?.value).toBe('da');
  await unmount();
});

it('answers for a guest once the list of languages is closed or left', async () => {
  const answered = vi.fn();
  const { container, unmount } = await render(
    <GuestsTranslationPanel
      guests={[{ id: 'guest_1', name: 'Eva', language: 'de', set_by: 'me' }]}
      participantNames={new Map()}
      myIdentity="me"
      onAnswer={(_id, language) => answered(language)}
      onDismiss={() => {}}
      busy={false}
      refused={false}
    />,
  );
  const list = container.querySelector('select') as HTMLSelectElement;
  const choose = async (language: string) => {
    list.value = language;
    await act(async () => list.dispatchEvent(new Event('change', { bubbles: true })));
  };
  // React listens for bubbling events at its root, so these have to bubble to reach the handlers.
  const tell = (name: string, key: string) =>
    act(async () => list.dispatchEvent(new KeyboardEvent(name, { key, bubbles: true })));
  // A choice without a key before it, as with the mouse, is answered at once.
  await choose('fr');
  expect(answered.mock.calls).toEqual([['fr']]);

  // In a closed list, each arrow is a choice.
  for (const language of ['es', 'it']) {
    await tell('keydown', 'ArrowDown');
    await choose(language);
    await tell('keyup', 'ArrowDown');
  }
  // The list already shows 'it', but the guest has still been answered for only once.
  expect([list.value, answered.mock.calls.length]).toEqual(['it', 1]);
  // React's `onBlur` hangs on `focusout`, as `blur` itself doesn't bubble. Leaving sends the last
  // choice alone: 'es' was only passed on the way.
  await act(async () => list.dispatchEvent(new FocusEvent('focusout', { bubbles: true })));
  expect(answered.mock.calls).toEqual([['fr'], ['it']]);
  await unmount();
});

it('changes the subtitles once for two presses, and never while the meeting is translated', async () => {
  // Holds the resolver of the pending change, so that the test decides when the change is over.
  let done = () => {};
  const change = vi.fn(() => new Promise<void>((resolve) => (done = resolve)));
  const state = { subtitulosPuestos: true, sePuedeCambiar: true } as SubtitlesState;
  const { container, unmount } = await render(
    <SubtitlesSection estado={state} onCambiar={change} />,
  );
  const toggle = container.querySelector('input') as HTMLInputElement;
  await act(async () => toggle.click());
  // Comes while the first change is pending and the switch is disabled, so it must not lead to a
  // second call.
  await act(async () => toggle.click());
  expect(change).toHaveBeenCalledExactlyOnceWith(false);
  expect(toggle.disabled).toBe(true);
  await act(async () => done());
  // `estado` is still the same, so only the lock has gone; the switch still stands at on.
  expect(toggle.disabled).toBe(false);
  await unmount();

  const translated = await render(
    <SubtitlesSection estado={state} onCambiar={change} laReunionTraduce />,
  );
  // Disabled although `sePuedeCambiar` is true, because translation brings the subtitles with it.
  expect(translated.container.querySelector('input')?.disabled).toBe(true);
  await translated.unmount();
});

it('asks one person or everybody for the language, and shows who was asked', async () => {
  const ask = vi.fn();
  const people = ['ana', 'ben'].map((identity) => ({ identity, displayName: identity }));
  const screen = await openScreen(<UndeclaredLanguageAlert participants={people} onAsk={ask} />);
  await screen.press(languageAlert.ask);
  expect(screen.findAll(languageAlert.asked)).toHaveLength(1);
  // 'ana' has been asked before and is simply marked again, so two people make two marks.
  await screen.press(languageAlert.askAll);
  expect(screen.findAll(languageAlert.asked)).toHaveLength(2);
  expect(ask.mock.calls).toEqual([['ana'], [undefined]]);
  await screen.unmount();
});

it('can be answered with one key, but interrupts nobody who is writing', async () => {
  const ask = () =>
    render(<SpokenLanguagePrompt currentLanguage="es" onConfirm={() => {}} onDismiss={() => {}} />);
  const { container, unmount } = await ask();
  expect(document.activeElement).toBe(container.querySelector('select'));
  await unmount();

  // Put into the body by hand, outside what `render` made, and therefore removed by hand at the
  // end. The focus has to be there before the prompt is mounted, as the prompt looks for it on its
  // first render only.
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  const second = await ask();
  expect(document.activeElement).toBe(field);
  await second.unmount();
  field.remove();
});
