import type { RequirementField } from '../../api';

/** An address whose parts are named as in the answer. */
export type Address = Record<'street' | 'city' | 'postal_code' | 'province' | 'country', string>;

export function looksLikePostalCode(text: string): boolean {
  return /^\d[\d\s-]*$/.test(text.trim());
}

/** Where the address of a number from this area begins. */
export function addressFromArea(area: string, country: string): Address {
  const place = area.trim();
  const isPostalCode = looksLikePostalCode(place);
  return {
    street: '',
    city: isPostalCode ? '' : place,
    postal_code: isPostalCode ? place : '',
    province: '',
    country,
  };
}

/** What the area and the country of the number already say. */
export function lockedAddressParts(
  { sameAreaAsNumber }: RequirementField,
  area: string,
): (keyof Address)[] {
  if (!sameAreaAsNumber || !area.trim()) return ['country'];
  return ['country', looksLikePostalCode(area) ? 'postal_code' : 'city'];
}
