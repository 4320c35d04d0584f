/**
 * The desktop's language with the country where its person telephones. Many people in Italy have an English
 * desktop, and the engine's own texts are English in most installations.
 */
export function desktopLocale(
  environment: NodeJS.ProcessEnv = process.env,
  ownLocale = new Intl.DateTimeFormat().resolvedOptions().locale,
): string {
  const { language, region } = new Intl.Locale(ownLocale);
  const { LC_ALL, LC_TELEPHONE } = environment;
  const country = countryIn(LC_ALL) ?? countryIn(LC_TELEPHONE) ?? region;
  return country ? `${language}-${country}` : language;
}

/** Such as "it_IT.UTF-8"; "C" names none. */
function countryIn(locale: string | undefined): string | undefined {
  return locale?.match(/^[a-z]{2,3}_([A-Z]{2})\b/)?.[1];
}
