/*
 * Shows the switches and pickers for what a meeting allows, from the passcode to who controls the
 * chat. It holds no state: values come from the form, and a choice goes back as a partial change.
 * Two dependencies between the settings are kept here: the lobby can be switched only while guests
 * are allowed, and translation brings subtitles along.
 */
import { useTranslation } from 'react-i18next';
import type { MeetingControl } from '../../core/meetings';
import { Card, Segments, SettingRow, Switch } from '../../core/ui';
import type { ControlName, MeetingForm } from './meetingForm';

/**
 * The order on the screen. Each name is at once a key of the form's controls and the end of a text
 * key, so a new one needs a text as well.
 */
const CONTROLS: ControlName[] = [
  'translationControl',
  'chatControl',
  'filesControl',
  'guestLanguageControl',
];

interface MeetingOptionsProps {
  form: MeetingForm;
  /**
   * The passcode can be switched only for a new meeting; for an existing one the switch is
   * disabled and gets another hint.
   */
  isNew: boolean;
  onChange(changes: Partial<MeetingForm>): void;
}

/** Who may come in, and what may be done inside. */
export function MeetingOptions({ form, isNew, onChange }: MeetingOptionsProps) {
  const { t } = useTranslation();
  // Switching translation on while subtitles are off switches them on, too, and marks them as
  // chosen, since a save leaves out subtitles that nobody chose. Switching it off leaves the
  // subtitles alone. Forbidding guests disables the lobby switch but keeps its value.
  const { guestsAllowed, translationEnabled, controls } = form;
  return (
    <Card heading={t('meetings.composer.options')} className="composer-options">
      <ComposerSwitch
        label={t('meetings.composer.requirePasscode')}
        hint={t(
          isNew
            ? 'meetings.composer.requirePasscodeHint'
            : 'meetings.composer.passcodeOnlyOnCreate',
        )}
        checked={form.requirePasscode}
        disabled={!isNew}
        onChange={(requirePasscode) => onChange({ requirePasscode })}
      />
      <ComposerSwitch
        label={t('meetings.composer.guestsAllowed')}
        hint={t('meetings.composer.guestsAllowedHint')}
        checked={guestsAllowed}
        onChange={(isOn) => onChange({ guestsAllowed: isOn })}
      />
      <ComposerSwitch
        label={t('meetings.composer.lobby')}
        hint={t('meetings.composer.lobbyHint')}
        checked={form.lobbyEnabled}
        disabled={!guestsAllowed}
        onChange={(lobbyEnabled) => onChange({ lobbyEnabled })}
      />
      <ComposerSwitch
        label={t('meetings.composer.translation')}
        hint={t('meetings.composer.translationHint')}
        checked={translationEnabled}
        onChange={(isOn) =>
          onChange({
            translationEnabled: isOn,
            ...(isOn && !form.subtitles && { subtitles: true, areSubtitlesChosen: true }),
          })
        }
      />
      <ComposerSwitch
        label={t('call.subtitles.title')}
        hint={t(
          translationEnabled
            ? 'meetings.composer.subtitlesWithTranslation'
            : 'meetings.composer.subtitlesHint',
        )}
        checked={form.subtitles}
        onChange={(subtitles) => onChange({ subtitles, areSubtitlesChosen: true })}
      />
      {CONTROLS.map((name) => (
        <ControlValuePicker
          key={name}
          label={t(`meetings.composer.${name}`)}
          value={controls[name]}
          onChange={(value) => onChange({ controls: { ...controls, [name]: value } })}
        />
      ))}
    </Card>
  );
}

interface ComposerSwitchProps {
  label: string;
  hint: string;
  checked: boolean;
  disabled?: boolean;
  onChange(isOn: boolean): void;
}

function ComposerSwitch({ label, hint, ...rest }: ComposerSwitchProps) {
  const control = <Switch label={label} {...rest} />;
  return <SettingRow label={label} description={hint} control={control} />;
}

interface ControlValuePickerProps {
  label: string;
  /**
   * Undefined when the meeting's record doesn't tell it; no option matches then.
   */
  value: MeetingControl | undefined;
  onChange(value: MeetingControl): void;
}

function ControlValuePicker({ label, value, onChange }: ControlValuePickerProps) {
  const { t } = useTranslation();
  // The texts are named after the translation control but serve all four pickers.
  const options = [
    { value: 'organizer', label: t('meetings.composer.translationControlOrganizer') },
    { value: 'accounts_only', label: t('meetings.composer.translationControlAccounts') },
    { value: 'everyone', label: t('meetings.composer.translationControlAnyone') },
  ] as const;
  // The visible label is hidden from screen readers, as Segments gets the same text as its own
  // label.
  return (
    <div className="composer-control">
      <span aria-hidden="true">{label}</span>
      <Segments<MeetingControl>
        label={label}
        options={options}
        value={value}
        onChange={onChange}
        fill
      />
    </div>
  );
}
