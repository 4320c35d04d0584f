import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { ALL_LANGUAGES, type Language } from '../constants';
import { AppConfigContext } from './AppConfigProvider';

const NarrowedLanguages = createContext<readonly Language[]>([]);

/** Narrows the language pickers below it. Without codes it narrows nothing. */
export function LanguageCodesProvider(props: {
  codes?: readonly string[] | null;
  children: ReactNode;
}) {
  const { codes, children } = props;
  const languages = useMemo(
    () => ALL_LANGUAGES.filter(({ code }) => codes?.includes(code)),
    [codes],
  );
  return <NarrowedLanguages value={languages}>{children}</NarrowedLanguages>;
}

/** What a language picker shows; never empty, also where no configuration can be had. */
export function useOfferedLanguages(): readonly Language[] {
  const narrowed = useContext(NarrowedLanguages);
  const available = useContext(AppConfigContext)?.availableLanguages ?? [];
  return [narrowed, available].find((languages) => languages.length > 0) ?? ALL_LANGUAGES;
}
