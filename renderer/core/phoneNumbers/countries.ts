import { foldForSearch } from '../helpers';
import { countryCallingCodes } from './countryCallingCodes';

const FALLBACK_COUNTRY = 'ES';

/** The country of a language tag such as "es-MX". */
export function defaultCountryFromLocale(locale: string): string {
  const country = locale.split(/[-_]/)[1]?.toUpperCase() ?? '';
  return Object.hasOwn(countryCallingCodes, country) ? country : FALLBACK_COUNTRY;
}

/** By name, code or calling code; those whose name begins with the search come first. */
export function searchCountries(query: string, names: (country: string) => string): string[] {
  const search = foldForSearch(query).trim().replace(/^\+/, '');
  const found = Object.keys(countryCallingCodes).flatMap((country) => {
    const name = names(country);
    const folded = foldForSearch(name);
    const isMeant =
      folded.includes(search) ||
      country.toLowerCase() === search ||
      countryCallingCodes[country]?.startsWith(search);
    return isMeant ? [{ country, name, isFirst: folded.startsWith(search) }] : [];
  });
  return found
    .sort(
      (one, other) =>
        Number(other.isFirst) - Number(one.isFirst) || one.name.localeCompare(other.name),
    )
    .map(({ country }) => country);
}
