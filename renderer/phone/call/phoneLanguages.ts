export interface LanguageChoice {
  code: string;
  name: string;
}

/** Of languages that only telephone calls offer. */
const nativeLanguageNames: Readonly<Record<string, string>> = {
  hi: 'हिन्दी',
  nl: 'Nederlands',
  uk: 'Українська',
  ro: 'Română',
  et: 'Eesti',
  tr: 'Türkçe',
  sv: 'Svenska',
  el: 'Ελληνικά',
  cs: 'Čeština',
  ca: 'Català',
  da: 'Dansk',
  fi: 'Suomi',
  no: 'Norsk',
  hu: 'Magyar',
  he: 'עברית',
  id: 'Bahasa Indonesia',
  vi: 'Tiếng Việt',
  th: 'ไทย',
  bn: 'বাংলা',
  gl: 'Galego',
};

/** What somebody in a country most likely speaks; each country stands once. */
const languageCountries: Readonly<Record<string, string>> = {
  en: `US GB IE AU NZ CA JM BS BB TT BZ GY NG GH KE UG ZA ZM ZW BW MT SG PH IN PK GI IM JE GG BM KY
    VG VI AG DM GD KN LC VC TC AI MS FK SH LR SL GM MW NA SZ LS FJ PG SB VU WS TO KI NR TV PW FM MH
    GU MP AS PR SX IO CX CC NF CK NU TK`,
  es: 'ES MX AR CO PE VE CL EC GT CU BO DO HN PY SV NI CR PA UY GQ EH',
  pt: 'PT BR AO MZ CV GW ST TL MO',
  fr: `FR BE MC LU CH SN CI ML BF NE GN BJ TG CM GA CG CD CF TD MG DJ KM HT RE GP MQ GF YT PF NC WF
    PM BL MF SC MU BI RW`,
  de: 'DE AT LI',
  it: 'IT SM VA',
  nl: 'NL SR AW CW BQ',
  ru: 'RU BY KZ KG',
  uk: 'UA',
  pl: 'PL',
  ro: 'RO MD',
  et: 'EE',
  ar: 'SA AE EG MA DZ TN LY IQ JO LB SY KW QA BH OM YE SD PS MR',
  zh: 'CN TW HK',
  ja: 'JP',
  ko: 'KR KP',
  tr: 'TR',
  el: 'GR CY',
  sv: 'SE AX',
  no: 'NO SJ',
  da: 'DK FO GL',
  fi: 'FI',
  cs: 'CZ',
  sk: 'SK',
  hu: 'HU',
  bg: 'BG',
  hr: 'HR',
  sr: 'RS ME',
  sl: 'SI',
  lt: 'LT',
  lv: 'LV',
  he: 'IL',
  bn: 'BD',
  id: 'ID',
  ms: 'MY BN',
  th: 'TH',
  vi: 'VN',
  fa: 'IR',
};

/** Null from the service restricts nothing. */
export function phoneLanguageChoices(
  allowed: readonly string[] | null,
  offered: readonly LanguageChoice[],
): LanguageChoice[] {
  if (!allowed) return [...offered];
  const known = offered.filter(({ code }) => allowed.includes(code));
  const others = [...new Set(allowed)].filter((code) => !offered.some((one) => one.code === code));
  return [...known, ...others.map((code) => ({ code, name: nativeLanguageNames[code] ?? code }))];
}

export function suggestLanguageForCountry(
  country: string,
  choices: readonly LanguageChoice[],
): string | null {
  const [language] =
    Object.entries(languageCountries).find(([, countries]) =>
      countries.split(/\s+/).includes(country),
    ) ?? [];
  return choices.find(({ code }) => code === language)?.code ?? null;
}
