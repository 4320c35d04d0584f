/*
 * Draws the choice of languages for the screens that pass them in, and reports the chosen code
 * without keeping any state of the choice. An empty list is explained by the app configuration: a
 * spinner while it loads, otherwise a failure with a retry.
 */
import { Check, Globe } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useAppConfig } from '../../core/configuration';
import { FailedState, moveFocus, Spinner } from '../../core/ui';
import './LanguageList.css';

interface LanguageListProps {
  languages: readonly { code: string; name: string; translatedName?: string }[];
  /**
   * Compared exactly with each code: "en-GB" would not mark a language listed as "en".
   */
  selected: string;
  onChoose: (code: string) => void;
  disabled?: boolean;
}

/** The languages that the service offers, or why there are none. */
export function LanguageList({ languages, selected, onChoose, disabled }: LanguageListProps) {
  const { t } = useTranslation();
  const { isLoading, retry } = useAppConfig();
  // Gives the key handler its buttons. They are looked up anew at each key press, so moveFocus
  // gets those that are on the page at that moment.
  const list = useRef<HTMLDivElement>(null);
  if (languages.length === 0) {
    return isLoading ? (
      <Spinner size={20} className="language-list-spinner" />
    ) : (
      <FailedState icon={<Globe size={28} />} onRetry={() => void retry()}>
        {t('account.language.notLoaded')}
      </FailedState>
    );
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form.
    <div
      ref={list}
      role="group"
      aria-label={t('account.language.select')}
      className="language-list"
      onKeyDown={(event) => moveFocus(event, [...(list.current?.querySelectorAll('button') ?? [])])}
    >
      {languages.map(({ code, name, translatedName }) => (
        <button
          key={code}
          type="button"
          aria-pressed={code === selected}
          disabled={disabled}
          onClick={() => onChoose(code)}
        >
          <span>
            <span lang={code}>{name}</span>
            {translatedName && <small>{translatedName}</small>}
          </span>
          {code === selected && <Check size={16} />}
        </button>
      ))}
    </div>
  );
}
