/*
 * Lets a person set how he or she is heard and what he or she hears in a translated room. All
 * values are controlled: they come in through the props, and each change goes straight back
 * through its callback, with nothing kept here. The microphone is shown in any case, whereas
 * language, voice and volumes appear only while translation is on.
 */
import type { Room } from 'livekit-client';
import { Languages } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import {
  Select,
  SettingRow,
  Slider,
  Switch,
  type VoiceGender,
  VoiceGenderPicker,
} from '../../../core/ui';
import { MicMeter } from './MicMeter';
import { useLanguageChoices } from './useLanguageChoices';
import './TranslationSettings.css';

export interface TranslationSettingsProps {
  /** In percent, as all volumes here. */
  translationVolume: number;
  onTranslationVolume(percent: number): void;
  /**
   * The lower end of the translation's slider, so the person can't drag it below this.
   */
  translationMin: number;
  originalVoiceEnabled: boolean;
  onOriginalVoiceEnabled(on: boolean): void;
  originalVoiceVolume: number;
  onOriginalVoiceVolume(percent: number): void;
  /**
   * The upper end of the original voice's slider. That slider passes no minimum, as the
   * translation's passes no maximum.
   */
  originalVoiceMax: number;
  room: Room | null;
  micActive: boolean;
  micMuted: boolean;
  /**
   * Without `onTranslationEnabled` there is no switch: a notice appears when this is false, and
   * nothing when it is true.
   */
  translationEnabled: boolean;
  /** The switch is for this person's translation, not for the whole meeting's. */
  esLaMia?: boolean;
  /** Absent where the person can't change it. */
  onTranslationEnabled?(on: boolean): void;
  /** In which the person speaks and listens. */
  language: string;
  /**
   * One code for both directions: there is no way here to speak one language and listen in
   * another.
   */
  onLanguage(code: string): void;
  voiceGender: VoiceGender | undefined;
  onVoiceGender(gender: VoiceGender): void;
}

/** How a person speaks and listens in a translated room. */
export function TranslationSettings(props: TranslationSettingsProps) {
  const { translationEnabled, onTranslationEnabled, esLaMia, micMuted } = props;
  const { t } = useTranslation();
  // Names the meter even while the microphone is muted; the row around it then says that it is
  // muted.
  const micLevel = t('call.panelSettings.micLevel');
  return (
    <section className="translation-settings">
      {onTranslationEnabled ? (
        <SettingRow
          label={t(esLaMia ? 'call.panelSettings.myTranslation' : 'call.panelSettings.translation')}
          control={<Switch checked={translationEnabled} onChange={onTranslationEnabled} />}
        />
      ) : (
        !translationEnabled && (
          <SettingRow
            icon={<Languages size={16} />}
            label={t('call.panelSettings.noLongerTranslated')}
          />
        )
      )}
      <SettingRow label={micMuted ? t('call.panelSettings.micMuted') : micLevel}>
        <MicMeter room={props.room} active={props.micActive} muted={micMuted} label={micLevel} />
      </SettingRow>
      {translationEnabled && <Voices {...props} />}
    </section>
  );
}

/**
 * A component of its own, so that its hooks run only while translation is on. It is unmounted when
 * translation goes off, which loses nothing, because the values live with the caller.
 */
function Voices(props: TranslationSettingsProps) {
  const { language, originalVoiceEnabled } = props;
  const { t } = useTranslation();
  // The current language is passed along so that the select has an option for its value even if
  // that language is not offered. For example, with 'xx' set and only 'es' and 'fr' offered, the
  // list reads 'xx', 'es', 'fr'.
  const languages = useLanguageChoices(undefined, language);
  // Used twice: as the words on the button and as the hidden label of the slider below it, which
  // would otherwise have no name for a screen reader.
  const originalVoice = t('call.panelSettings.originalVoice');
  return (
    <>
      <SettingRow
        label={t('call.panelSettings.speakAndListen')}
        control={<Select options={languages} value={language} onChange={props.onLanguage} />}
      />
      <VoiceGenderPicker
        label={t('call.panelSettings.voice')}
        hint={t('call.panelSettings.voiceHint')}
        maleLabel={t('guest.voiceMale')}
        femaleLabel={t('guest.voiceFemale')}
        value={props.voiceGender}
        onChange={props.onVoiceGender}
      />
      <Slider
        label={t('call.panelSettings.translationVolume')}
        percent={props.translationVolume}
        min={props.translationMin}
        onChange={props.onTranslationVolume}
      />
      <button
        type="button"
        className="setting-row"
        aria-pressed={originalVoiceEnabled}
        onClick={() => props.onOriginalVoiceEnabled(!originalVoiceEnabled)}
      >
        <span className="setting-row-words">{originalVoice}</span>
        <span className="setting-row-value">
          {t(originalVoiceEnabled ? 'call.panelSettings.on' : 'call.panelSettings.off')}
        </span>
      </button>
      {originalVoiceEnabled && (
        <>
          <Slider
            label={originalVoice}
            isLabelHidden
            percent={props.originalVoiceVolume}
            max={props.originalVoiceMax}
            onChange={props.onOriginalVoiceVolume}
          />
          <p className="translation-settings-hint">{t('call.panelSettings.originalVoiceHint')}</p>
        </>
      )}
    </>
  );
}
