import { Fragment, type KeyboardEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import type { TranslatedGuest } from '../guestNotices';
import type { UnknownSpeaker } from '../useGuestTranslation';
import { setterLabel } from './guestLabels';
import { useLanguageChoices } from './useLanguageChoices';
import './GuestsTranslationPanel.css';

export interface GuestsTranslationPanelProps {
  /** Who has spoken, and whom nobody translates. */
  speakers?: readonly UnknownSpeaker[];
  guests: readonly TranslatedGuest[];
  /** The language that the person last answered. */
  lastAnswer?: string;
  allowedLanguages?: readonly string[];
  onAnswer(id: string, language: string, name: string): void;
  onDismiss(id: string): void;
  /** An answer is on its way. */
  busy: boolean;
  participantNames: ReadonlyMap<string, string>;
  myIdentity: string;
  turnedOff?: { name: string } | null;
  cameBack?: { name: string } | null;
  refused: boolean;
}

/** Lets those who are in the meeting say which language its guests speak. */
export function GuestsTranslationPanel(props: GuestsTranslationPanelProps) {
  const { speakers = [], guests, lastAnswer, turnedOff, cameBack, refused, busy, onAnswer } = props;
  const { participantNames: names, myIdentity } = props;
  const { t } = useTranslation();
  const languages = useLanguageChoices(props.allowedLanguages);
  if (speakers.length === 0 && guests.length === 0 && !turnedOff && !cameBack && !refused)
    return null;

  const someone = t('call.guests.someone');
  const lastFirst = [
    ...languages.filter(({ value }) => value === lastAnswer),
    ...languages.filter(({ value }) => value !== lastAnswer),
  ];
  return (
    <section className="guests-translation">
      {refused && <p role="status">{t('call.guests.refused')}</p>}
      {turnedOff && (
        <p role="status">{t('call.guests.turnedOff', { name: turnedOff.name || someone })}</p>
      )}
      {cameBack && (
        <p role="status">{t('call.guests.cameBack', { name: cameBack.name || someone })}</p>
      )}
      {speakers.map(({ id, name }) => (
        <Fragment key={id}>
          <h3>{t('call.guests.speaking', { name: name || someone })}</h3>
          <div className="guests-translation-row">
            <LanguageList
              label={t('call.guests.whichLanguage')}
              placeholder={t('call.guests.choose')}
              languages={lastFirst}
              value=""
              disabled={busy}
              onChange={(language) => onAnswer(id, language, name)}
            />
            <Button variant="ghost" size="sm" onClick={() => props.onDismiss(id)}>
              {t('call.guests.dismiss')}
            </Button>
          </div>
        </Fragment>
      ))}
      {guests.map(({ id, name, language, set_by }) => {
        const setter = setterLabel(set_by, { myIdentity, names, t });
        return (
          <div key={id} className="guests-translation-row">
            <span dir="auto">
              {name.trim() || names.get(id)?.trim() || someone}
              {setter && ` · ${t('call.guests.setBy', { name: setter })}`}
            </span>
            <LanguageList
              label={t('call.guests.change')}
              languages={languages}
              value={language}
              disabled={busy}
              onChange={(code) => onAnswer(id, code, name)}
            />
          </div>
        );
      })}
    </section>
  );
}

interface LanguageListProps {
  label: string;
  /** Stays shown, whatever is chosen. */
  placeholder?: string;
  languages: readonly { value: string; label: string }[];
  value: string;
  disabled: boolean;
  onChange(code: string): void;
}

/** Answers once it is closed or left: the arrows also choose in a closed list, one after the other. */
function LanguageList(props: LanguageListProps) {
  const { label, placeholder, languages, value, disabled, onChange } = props;
  const [passing, setPassing] = useState<string>();
  const isPassing = useRef(false);
  const answer = (code = value) => {
    setPassing(undefined);
    if (code !== value) onChange(code);
  };
  const heedKey = ({ key }: KeyboardEvent) => {
    isPassing.current = key !== 'Enter' && key !== ' ';
    if (key === 'Enter') answer(passing);
  };
  const isMissing = value && !languages.some((language) => language.value === value);
  return (
    <select
      className="select"
      aria-label={label}
      value={passing ?? value}
      disabled={disabled}
      onKeyDown={heedKey}
      onKeyUp={() => {
        isPassing.current = false;
      }}
      onBlur={() => answer(passing)}
      onChange={({ target }) => (isPassing.current ? setPassing : answer)(target.value)}
    >
      {placeholder && (
        <option value="" disabled>
          {placeholder}
        </option>
      )}
      {isMissing && <option value={value}>{value}</option>}
      {languages.map((language) => (
        <option key={language.value} value={language.value}>
          {language.label}
        </option>
      ))}
    </select>
  );
}
