import { expect, it } from 'vitest';
import { desktopLocale } from './desktopLocale';

it.each([
  [{ LC_TELEPHONE: 'it_IT.UTF-8' }, 'en-US', 'en-IT'],
  [{ LC_ALL: 'de_AT@euro', LC_TELEPHONE: 'it_IT.UTF-8' }, 'de-AT', 'de-AT'],
  [{ LC_ALL: 'C.UTF-8', LC_TELEPHONE: 'C' }, 'fr-FR', 'fr-FR'],
  [{}, 'zh-Hans-CN', 'zh-CN'],
  [{}, 'ca-ES-valencia', 'ca-ES'],
  [{}, 'eo', 'eo'],
])('finds the country of a desktop with %j in %s', (environment, ownLocale, locale) => {
  expect(desktopLocale(environment, ownLocale)).toBe(locale);
});
