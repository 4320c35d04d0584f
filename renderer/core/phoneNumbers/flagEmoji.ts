const FIRST_REGIONAL_INDICATOR = 0x1f1e6;

/** The flag of a country code in capitals; nothing for any other text. */
export function flagEmoji(country: string): string {
  if (!/^[A-Z]{2}$/.test(country)) return '';
  const distances = [...country].map((letter) => letter.charCodeAt(0) - 'A'.charCodeAt(0));
  return String.fromCodePoint(...distances.map((distance) => FIRST_REGIONAL_INDICATOR + distance));
}
