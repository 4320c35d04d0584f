import { act, useState } from 'react';
import { expect, it } from 'vitest';
import es from '../../../locales/es.json';
import { toE164 } from '../../core/phoneNumbers';
import { openScreen, typeInto } from '../../core/testing';
import { Dialler, type DiallerProps } from './Dialler';

const { call, phoneFormat } = es.phoneNumbers;

type Dialled = Pick<DiallerProps, 'country' | 'dialed'>;

function KeptDialler({ first, tell }: { first: Dialled; tell: (now: Dialled) => void }) {
  const [value, setValue] = useState(first);
  tell(value);
  return (
    <Dialler
      {...value}
      onCountry={(country) => setValue((now) => ({ ...now, country }))}
      onDialed={(dialed) => setValue((now) => ({ ...now, dialed }))}
      onSubmit={() => {}}
    />
  );
}

/** A field in the hands of a person; "|" stands for the caret. */
async function openDialler(country = 'ES') {
  let shown = { country, dialed: '' };
  const tell = (now: Dialled) => {
    shown = now;
  };
  const screen = await openScreen(<KeptDialler first={shown} tell={tell} />);
  const field = screen.container.querySelector('input') as HTMLInputElement;

  /** As the engine does it: first the text and the caret change, then the page hears of it. */
  const change = (from: number, to: number, words: string, inputType: string) =>
    act(async () => {
      const text = field.value.slice(0, from) + words + field.value.slice(to);
      const setter = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
      setter?.call(field, text);
      field.setSelectionRange(from + words.length, from + words.length);
      field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }));
    });
  const caret = () => field.selectionStart ?? 0;
  return {
    ...screen,
    shown: () => shown,
    text: () => `${field.value.slice(0, caret())}|${field.value.slice(caret())}`,
    put: (place: number) => field.setSelectionRange(place, place),
    async type(digits: string): Promise<void> {
      for (const digit of digits) await change(caret(), caret(), digit, 'insertText');
    },
    paste: (words: string) => change(0, field.value.length, words, 'insertFromPaste'),
    backspace: () => change(caret() - 1, caret(), '', 'deleteContentBackward'),
    del: () => change(caret(), caret() + 1, '', 'deleteContentForward'),
  };
}

it.each([
  ['ES', '612345678', '+34612345678'],
  ['FR', '0639980001', '+33639980001'],
  ['GB', '02079460958', '+442079460958'],
  ['DE', '03023125123', '+493023125123'],
  ['IT', '0612345678', '+390612345678'],
  ['PT', '912345678', '+351912345678'],
  ['PL', '512345678', '+48512345678'],
  ['UA', '0501234567', '+380501234567'],
  ['RU', '89161234567', '+79161234567'],
  ['US', '2125550123', '+12125550123'],
  ['CA', '6135550123', '+16135550123'],
  ['MX', '5512345678', '+525512345678'],
  ['BR', '11912345678', '+5511912345678'],
  ['AR', '91123456789', '+5491123456789'],
  ['JP', '09012345678', '+819012345678'],
  ['KR', '01012345678', '+821012345678'],
  ['CN', '13812345678', '+8613812345678'],
  ['IN', '9812345678', '+919812345678'],
  ['EG', '01012345678', '+201012345678'],
  ['SA', '0512345678', '+966512345678'],
])('keeps the caret where the person is in a number of %s', async (country, digits, number) => {
  const { shown, text, put, type, paste, backspace, del, unmount } = await openDialler(country);
  const isWhole = () => toE164(shown().country, shown().dialed) === number;
  await type(digits);
  expect([isWhole(), text().endsWith('|')]).toEqual([true, true]);

  // Behind the fifth digit, which is the second one of a group.
  put(6);
  const before = text();
  await backspace();
  expect(text().replace(/ /g, '')).toBe(`${digits.slice(0, 4)}|${digits.slice(5)}`);
  await type(digits.charAt(4));
  expect([text(), isWhole()]).toEqual([before, true]);

  // The blank behind the first group stands for the digit beside it.
  put(4);
  await backspace();
  expect(text().replace(/ /g, '')).toBe(`${digits.slice(0, 2)}|${digits.slice(3)}`);
  await type(digits.charAt(2));
  put(3);
  await del();
  expect(text().replace(/ /g, '')).toBe(`${digits.slice(0, 3)}|${digits.slice(4)}`);

  await paste(number);
  expect([isWhole(), shown().country, shown().dialed.startsWith('+')]).toEqual([
    true,
    country,
    false,
  ]);
  expect(text().endsWith('|')).toBe(true);
  await unmount();
});

it('takes no country from a code that is still being typed before the number', async () => {
  const { shown, text, put, type, unmount } = await openDialler('FR');
  await type('612345678');
  put(0);
  await type('+34');
  expect([shown().country, text()]).toEqual(['FR', '+34|6 123 456 78']);
  expect(toE164(shown().country, shown().dialed)).toBe('+34612345678');
  await unmount();
});

it('ignores what is no digit, and leaves the caret', async () => {
  const { text, put, type, unmount } = await openDialler();
  await type('612345678');
  put(2);
  await type('x');
  expect(text()).toBe('61|2 345 678');
  await unmount();
});

it('makes no number of one that stands in a note', async () => {
  const { shown, paste, reads, text, type, unmount } = await openDialler();
  await type('6');
  await paste('612 345 678 (2 líneas)');
  await reads(phoneFormat);
  expect([shown().dialed, text()]).toEqual(['6', '6|']);
  await unmount();
});

it('goes on with a search for a country that was left', async () => {
  const { shown, find, press, container, unmount } = await openDialler();
  await press(call.prefix);
  await typeInto(find(call.searchCountry), 'franc');
  await press(call.prefix);
  await press(call.prefix);
  await act(async () => {
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true });
    container.querySelector('[role=combobox]')?.dispatchEvent(enter);
  });
  expect(shown().country).toBe('FR');
  await unmount();
});
