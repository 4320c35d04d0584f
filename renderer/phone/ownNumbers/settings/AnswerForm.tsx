/*
 * Shows the answering settings of a number and passes each change to the form object, which holds
 * the edits and saves them. The chosen mode decides what else is asked: forwarding adds a phone
 * number and a second language, and an assistant or a switched-off number needs no languages.
 * Nothing is saved until the form is submitted; progress and success come back through the same
 * form object.
 */
import { Check } from 'lucide-react';
import type { FormEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { useOfferedLanguages } from '../../../core/configuration';
import { Button, Card, Input, Select, SettingRow, Slider } from '../../../core/ui';
import { MAX_ORIGINAL_VOLUME, type PhoneNumber } from '../../api';
import { ChoiceList } from '../ChoiceList';
import { isAssistantMode, type NumberEdits, offeredAnswerModes } from './numberEdits';
import type { NumberSettingsForm } from './useNumberSettings';

interface AnswerFormProps {
  number: PhoneNumber;
  /**
   * The values as edited so far, not those of `number`; `number` serves here to tell which modes
   * there are and whether it has an assistant.
   */
  edits: NumberEdits;
  form: NumberSettingsForm;
}

/** Who answers the calls to a number, in which languages, and how loud the caller's own voice is. */
export function AnswerForm({ number, edits, form }: AnswerFormProps) {
  const { t } = useTranslation();
  const { mode, originalVolume } = edits;
  // Needs both: a number that can have an assistant still shows its language rows while set to
  // 'forward', and 'ai' on a number without one asks for the caller's language.
  const isAssistant = isAssistantMode(number) && mode === 'ai';
  const heading = t('phoneNumbers.settings.whereCallsGo');
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    void form.save();
  };
  return (
    <form className="own-numbers-step" autoComplete="off" onSubmit={submit}>
      <h2>{heading}</h2>
      <ChoiceList
        label={heading}
        options={offeredAnswerModes(number).map((value) => {
          // Changes the wording alone: the option's value stays 'ai', and that is what goes into
          // the edits.
          const name = value === 'ai' && isAssistantMode(number) ? 'assistant' : value;
          return {
            value,
            label: t(`phoneNumbers.settings.mode.${name}`),
            hint: t(`phoneNumbers.settings.modeHint.${name}`),
          };
        })}
        value={mode}
        onChange={(chosen) => form.edit({ mode: chosen })}
      />
      {mode === 'forward' && (
        <Input
          label={t('phoneNumbers.settings.forwardTo')}
          type="tel"
          dir="ltr"
          placeholder="+34600111222"
          value={edits.forwardTo}
          error={form.isFormatWrong ? t('phoneNumbers.phoneFormat') : null}
          onChange={(event) => form.edit({ forwardTo: event.target.value })}
        />
      )}
      {mode !== 'off' && !isAssistant && (
        <Card>
          <LanguageRow
            label={t('phoneNumbers.settings.callerLanguage')}
            value={edits.callerLanguage}
            onChange={(callerLanguage) => form.edit({ callerLanguage })}
          />
          {mode === 'forward' && (
            <LanguageRow
              label={t('phoneNumbers.settings.answerLanguage')}
              value={edits.answerLanguage}
              onChange={(answerLanguage) => form.edit({ answerLanguage })}
            />
          )}
        </Card>
      )}
      {originalVolume !== null && (
        <div>
          <Slider
            label={t('phoneNumbers.settings.originalVolume')}
            percent={originalVolume}
            max={MAX_ORIGINAL_VOLUME}
            valueText={t('phoneNumbers.settings.originalVolumeValue', { percent: originalVolume })}
            onChange={(volume) => form.edit({ originalVolume: volume })}
          />
          <p className="requirement-hint">{t('phoneNumbers.settings.originalVolumeHint')}</p>
        </div>
      )}
      <div className="number-save">
        {form.isSaved && (
          <span role="status">
            <Check size={16} />
            {t('phoneNumbers.settings.saved')}
          </span>
        )}
        <Button type="submit" variant="primary" isLoading={form.busyWith === 'saving'}>
          {t('phoneNumbers.settings.save')}
        </Button>
      </div>
    </form>
  );
}

/**
 * One language setting; the row keeps no choice of its own, so the caller has to pass the new code
 * back as `value`.
 */
interface LanguageRowProps {
  label: string;
  value: string;
  onChange: (code: string) => void;
}

function LanguageRow({ label, value, onChange }: LanguageRowProps) {
  const { t } = useTranslation();
  // Select wants value and label, so the code becomes what is stored and the name what is read.
  const languages = useOfferedLanguages().map(({ code, name }) => ({ value: code, label: name }));
  // A chosen language can't be taken back, only changed; one that is not on offer is called by its code.
  const other = { value, label: value || t('phoneNumbers.settings.languageDefault') };
  // An empty value is normally not among the offered codes, so it counts as not offered and gets
  // the default label.
  const isOffered = languages.some((language) => language.value === value);
  // With es and en on offer, a value of 'fr' gives fr, es, en, so the select can show what is set.
  // Once es is chosen the value is on offer, and the extra entry is gone from the next render on.
  const options = isOffered ? languages : [other, ...languages];
  return (
    <SettingRow
      label={label}
      control={<Select options={options} value={value} onChange={onChange} />}
    />
  );
}
