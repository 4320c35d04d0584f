/*
 * Turns language codes into options for a select, keeping the order of `allowed` or else of the
 * offered languages. A code that isn't offered serves as its own label.
 */
import { useOfferedLanguages } from '../../../core/configuration';

interface LanguageChoice {
  value: string;
  label: string;
}

/** What a list of languages offers. `allowed` narrows it; `current` is always among them. */
export function useLanguageChoices(
  allowed?: readonly string[],
  current?: string,
): LanguageChoice[] {
  const offered = useOfferedLanguages();
  const languages = allowed?.length
    ? allowed.map(
        (code) => offered.find((language) => language.code === code) ?? { code, name: code },
      )
    : offered;
  const choices = languages.map(({ code, name }) => ({ value: code, label: name }));
  // An empty `current` adds nothing, as it is falsy.
  const isMissing = current && !choices.some(({ value }) => value === current);
  return isMissing ? [{ value: current, label: current }, ...choices] : choices;
}
