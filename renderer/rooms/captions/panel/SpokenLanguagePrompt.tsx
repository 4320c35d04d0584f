/*
 * Asks the person which language he or she speaks and hands the answer to the caller. The choice
 * lives in local state until the button passes it to `onConfirm`; the cross calls `onDismiss` and
 * leaves the choice unsent. Neither of them hides the prompt, so whoever renders it has to take it
 * away.
 */
import { X } from 'lucide-react';
import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, IconButton } from '../../../core/ui';
import { useLanguageChoices } from './useLanguageChoices';
import './SpokenLanguagePrompt.css';

interface SpokenLanguagePromptProps {
  /** The name of who wants to know. */
  askedBy?: string;
  currentLanguage: string;
  /**
   * These stand in the list in the order given here. Absent or empty, nothing is narrowed and the
   * list has all offered languages.
   */
  allowedLanguages?: readonly string[];
  onConfirm(code: string): void;
  onDismiss(): void;
}

/** Somebody in the room wants to hear this person translated. */
export function SpokenLanguagePrompt(props: SpokenLanguagePromptProps) {
  const { askedBy, currentLanguage, allowedLanguages, onConfirm, onDismiss } = props;
  const { t } = useTranslation();
  const id = useId();
  const languages = useLanguageChoices(allowedLanguages);
  // Whoever is writing to the others goes on writing.
  const [isFillingIn] = useState(() => document.activeElement?.matches('input, textarea, select'));
  // Worked out on the first render only, so a later `currentLanguage` doesn't overwrite what has
  // been picked. The value has to be among the options: with 'es' as the current language and
  // ['fr', 'de'] allowed, it starts on 'fr'. If the list is empty, `currentLanguage` stays.
  const [language, setLanguage] = useState(() => {
    const isOffered = languages.some(({ value }) => value === currentLanguage);
    return isOffered ? currentLanguage : (languages[0]?.value ?? currentLanguage);
  });
  return (
    <section className="spoken-language-prompt" aria-labelledby={id}>
      <header>
        <h2 id={id}>{t('call.languageAlert.promptTitle')}</h2>
        <IconButton label={t('common.close')} onClick={onDismiss}>
          <X size={16} />
        </IconButton>
      </header>
      <p>
        {askedBy
          ? t('call.languageAlert.promptBodyNamed', { name: askedBy })
          : t('call.languageAlert.promptBody')}
      </p>
      <div className="spoken-language-prompt-answer">
        <select
          // biome-ignore lint/a11y/noAutofocus: one key answers the question that has just appeared.
          autoFocus={!isFillingIn}
          className="select"
          aria-labelledby={id}
          value={language}
          onChange={(event) => setLanguage(event.target.value)}
        >
          {languages.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
        <Button variant="primary" onClick={() => onConfirm(language)}>
          {t('call.languageAlert.confirm')}
        </Button>
      </div>
      <p className="spoken-language-prompt-hint">{t('call.languageAlert.promptHint')}</p>
    </section>
  );
}
