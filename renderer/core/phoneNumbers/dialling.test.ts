import { expect, it } from 'vitest';
import {
  appendDialKey,
  defaultCountryFromLocale,
  normalizeDialInput,
  normalizeE164,
  phoneNumberInText,
  searchCountries,
  toE164,
} from '.';

/** What people dial at home, and the whole number that they mean. */
it.each([
  ['ES', '612 34 56 78', '+34612345678'],
  ['FR', '06 39 98 00 01', '+33639980001'],
  ['GB', '020 7946 0958', '+442079460958'],
  ['DE', '030 23125 123', '+493023125123'],
  ['IT', '06 123 456 78', '+390612345678'],
  ['RU', '8 916 123 45 67', '+79161234567'],
  ['RU', '812 123 45 67', '+78121234567'],
  ['KZ', '8 701 234 56 78', '+77012345678'],
  ['US', '1 212 555 0123', '+12125550123'],
  ['CA', '(613) 555-0123', '+16135550123'],
  ['HU', '06 20 123 4567', '+36201234567'],
  ['BY', '80 29 123 45 67', '+375291234567'],
  ['LT', '0 612 34567', '+37061234567'],
  ['LT', '8 612 34567', '+37061234567'],
  ['TJ', '8 917 12 34 56', '+992917123456'],
  ['TM', '8 66 12 34 56', '+99366123456'],
  ['CI', '07 12 34 56 78', '+2250712345678'],
  ['JP', '090 1234 5678', '+819012345678'],
  ['BR', '011 91234 5678', '+5511912345678'],
  ['AU', '0412 345 678', '+61412345678'],
  ['ES', '00 44 20 7946 0958', '+442079460958'],
  ['US', '(+34) 612 345 678', '+34612345678'],
  ['US', 'tel:+34612345678', '+34612345678'],
  ['ES', '+33 (0)6 39 98 12 34', '+33639981234'],
  ['ES', '0044 (0)20 7946 0958', '+442079460958'],
  ['ES', '+39 (0)6 123 456 78', '+390612345678'],
  ['ES', '+226 01 23 45 67', '+22601234567'],
  ['EG', '٠١٠ ١٢٣٤ ٥٦٧٨', '+201012345678'],
  ['ES', '+۹۸ ۹۱۲ ۳۴۵ ۶۷۸۹', '+989123456789'],
  ['ES', '+34 612 345 678 ext. 12', null],
  ['EG', '٠١٠ ١٢٣٤ ٥٦٧٨ داخلي ١٢', null],
  ['US', '+1 212 555 0100,,12', null],
  ['ES', '+34 612 345 678 / 699 999 999', null],
  ['AU', '0011 34 612 345 678', null],
  ['CA', '011 34 612 345 678', null],
  ['XX', '612 34 56 78', null],
  ['ES', '+34 6', null],
  ['ES', '', null],
])('takes what is dialled in %s as %s for %s', (country, dialed, number) => {
  expect(toE164(country, dialed)).toBe(number);
});

it('moves the code of an international number into the country', () => {
  let field = { dialed: '', country: 'FR' };
  for (const key of '+3461') {
    field = normalizeDialInput(appendDialKey(field.dialed, key), field.dialed, field.country);
  }
  expect(field).toEqual({ dialed: '61', country: 'ES' });
  expect(normalizeDialInput('0044 20 7946 0958', '', 'ES')).toEqual({
    dialed: '2079460958',
    country: 'GB',
  });
  expect(normalizeDialInput('+1 613 555 0123', '', 'CA').country).toBe('CA');
  // Put before a number that is there, the first digits are no code yet.
  expect(normalizeDialInput('+612 345 678', '612345678', 'ES', 1)).toEqual({
    dialed: '+612345678',
    country: 'ES',
  });
});

it('takes a number that was copied from a text, with its invisible marks', () => {
  const copied = `${phoneNumberInText('+33639980001')}\u202c`;
  expect(normalizeDialInput(copied, '', 'ES')).toEqual({ dialed: '639980001', country: 'FR' });
  expect([toE164('ES', copied), normalizeE164(copied)]).toEqual(['+33639980001', '+33639980001']);
});

it('keeps to the digits and the length that a number can have', () => {
  expect(normalizeDialInput('612+345', '', 'ES').dialed).toBe('612345');
  expect(normalizeDialInput('12345678901234567890', '', 'ES').dialed).toBe('123456789012345');
  expect(['*', '#', '+'].map((key) => appendDialKey('612', key))).toEqual(['612', '612', '612']);
});

it('finds countries by name, code and calling code, and the one of a language', () => {
  const spanish = new Intl.DisplayNames(['es'], { type: 'region' });
  const names = (country: string) => spanish.of(country) ?? country;
  expect(searchCountries('peru', names)).toEqual(['PE']);
  expect(searchCountries('+34', names)).toEqual(['ES']);
  expect(searchCountries('es', names)[0]).toBe('SK');
  expect(searchCountries('es', names)).toContain('ES');
  expect(searchCountries('', names)).toHaveLength(243);
  const locales = ['es-MX', 'en_GB', 'en', 'zh-Hans-CN'];
  expect(locales.map(defaultCountryFromLocale)).toEqual(['MX', 'GB', 'ES', 'ES']);
});
