import type { ParseKeys } from 'i18next';

interface PasswordRule {
  text: ParseKeys;
  isMet(password: string): boolean;
}

/** In the order in which the person sees them. */
export const PASSWORD_RULES: PasswordRule[] = [
  { text: 'register.passwordRules.minLength', isMet: (password) => password.length >= 8 },
  { text: 'register.passwordRules.lowercase', isMet: (password) => /[a-z]/.test(password) },
  { text: 'register.passwordRules.uppercase', isMet: (password) => /[A-Z]/.test(password) },
  { text: 'register.passwordRules.number', isMet: (password) => /[0-9]/.test(password) },
  { text: 'register.passwordRules.special', isMet: (password) => /[^A-Za-z0-9]/.test(password) },
];

export function isStrongPassword(password: string): boolean {
  return PASSWORD_RULES.every((rule) => rule.isMet(password));
}
