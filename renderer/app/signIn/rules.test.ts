import { expect, it } from 'vitest';
import { emailVerifiedState } from './emailVerifiedState';
import { PASSWORD_RULES } from './passwordRules';
import { missingProfileFields } from './profileRules';

it.each([
  ['abc12345!', 'register.passwordRules.uppercase'],
  ['Abc_12', 'register.passwordRules.minLength'],
  ['ABC_1234', 'register.passwordRules.lowercase'],
  ['Abcdefg1', 'register.passwordRules.special'],
  ['Abc_defg', 'register.passwordRules.number'],
])('finds what is missing in the password %s', (password, missing) => {
  const failed = PASSWORD_RULES.filter((rule) => !rule.isMet(password));
  expect(failed.map(({ text }) => text)).toEqual([missing]);
});

it.each(['Abc_1234', 'Abcd 123', 'Ábcd123A'])('accepts the password %s', (password) => {
  expect(PASSWORD_RULES.every((rule) => rule.isMet(password))).toBe(true);
});

it.each([
  [{}, ['username', 'idioma', 'voz']],
  [{ username: ' ana_1 ', idioma: 'es', voz: 'female' }, []],
  [{ username: 'an', idioma: 'es', voz: 'male' }, ['username']],
  [{ username: 'a'.repeat(21), idioma: 'es', voz: 'male' }, ['username']],
  [{ username: 'ana maria', idioma: 'es', voz: 'male' }, ['username']],
  [{ username: 'niño', idioma: 'es', voz: 'robot' }, ['username', 'voz']],
])('knows what the profile %j still needs', (profile, missing) => {
  expect(missingProfileFields(profile)).toEqual(missing);
});

it.each([
  [{ email_verified: 0, verified: true }, 'no'],
  [{ is_verified: 'yes', emailVerified: '1' }, 'si'],
  [{ is_verified: 'yes' }, 'no_se_sabe'],
  [null, 'no_se_sabe'],
])('reads %j', (user, state) => {
  expect(emailVerifiedState(user)).toBe(state);
});
