import { ArrowLeftRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { flagEmoji, phoneNumberInText } from '../../core/phoneNumbers';
import { IconButton, Select } from '../../core/ui';
import type { CallerNumberOption } from '../api';
import type { CallPanel } from './useCallPanel';
import './CallSettings.css';

const AUTOMATIC = '';

/** In which languages the two speak, and which number the other person sees. */
export function CallSettings({ panel }: { panel: CallPanel }) {
  const { t } = useTranslation();
  const { languages, callerNumbers, callerNumber, isBusy, isOpen } = panel;
  const { fromLanguage, toLanguage } = languages;
  const isLocked = isBusy || !isOpen;
  return (
    <div className="call-settings">
      <div className="call-settings-languages">
        <LanguageList
          label={t('phoneNumbers.call.youSpeak')}
          value={fromLanguage}
          choices={languages.choices}
          isLocked={isLocked}
          onChange={languages.chooseFrom}
        />
        <IconButton
          label={t('phoneNumbers.call.swap')}
          disabled={isLocked || !fromLanguage || !toLanguage}
          onClick={languages.swap}
        >
          <ArrowLeftRight size={16} />
        </IconButton>
        <LanguageList
          label={t('phoneNumbers.call.theySpeak')}
          value={toLanguage}
          choices={languages.choices}
          isLocked={isLocked}
          onChange={languages.chooseTo}
        />
      </div>
      {callerNumbers.length > 0 && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the list inside is one.
        <label className="call-settings-number">
          <span>{t('phoneNumbers.call.callerNumber')}</span>
          <Select
            options={[
              { value: AUTOMATIC, label: t('phoneNumbers.call.callerNumberAuto') },
              ...callerNumbers.map((option) => ({ value: option.number, label: nameOf(option) })),
            ]}
            value={callerNumber ?? AUTOMATIC}
            disabled={isLocked}
            onChange={(number) => panel.setCallerNumber(number || null)}
          />
        </label>
      )}
    </div>
  );

  function nameOf({ number, country, mine }: CallerNumberOption): string {
    const whose = t(`phoneNumbers.call.callerNumber${mine ? 'Mine' : 'Account'}`);
    return `${flagEmoji(country)} ${phoneNumberInText(number)} · ${whose}`;
  }
}

interface LanguageListProps {
  label: string;
  value: string;
  choices: CallPanel['languages']['choices'];
  isLocked: boolean;
  onChange: (code: string) => void;
}

function LanguageList({ label, value, choices, isLocked, onChange }: LanguageListProps) {
  const { t } = useTranslation();
  const options = choices.map(({ code, name }) => ({ value: code, label: name }));
  const nothing = { value: '', label: t('phoneNumbers.call.chooseLanguage') };
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the list inside is one.
    <label>
      <span>{label}</span>
      <Select
        options={value ? options : [nothing, ...options]}
        value={value}
        disabled={isLocked}
        onChange={onChange}
      />
    </label>
  );
}
