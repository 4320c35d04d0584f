import { ChevronDown, ChevronUp, Ear, Languages, type LucideIcon } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '../../core/ui';
import { ORIGINAL_VOICE_VOLUME_LIMITS, TRANSLATION_VOLUME_LIMITS } from '../../core/volumes';
import './VolumeControls.css';

/** In percent. */
const STEP = 5;

export interface VolumeControlsProps {
  originalVoiceEnabled: boolean;
  /** In percent, as the translation's. */
  originalVoiceVolume: number;
  onOriginalVoiceVolumeChange(percent: number): void;
  translationVolume: number;
  onTranslationVolumeChange(percent: number): void;
}

/** How loud the other person's own voice is, and how loud its translation. */
export function VolumeControls(props: VolumeControlsProps) {
  const { originalVoiceEnabled, originalVoiceVolume, translationVolume } = props;
  const { t } = useTranslation();
  return (
    <>
      <VolumeStepper
        side="left"
        Icon={Ear}
        name={t('call.volumeOriginalShort')}
        upLabel={t('call.volumeOriginalUp')}
        downLabel={t('call.volumeOriginalDown')}
        percent={originalVoiceVolume}
        limits={ORIGINAL_VOICE_VOLUME_LIMITS}
        isOff={!originalVoiceEnabled}
        onChange={props.onOriginalVoiceVolumeChange}
      />
      <VolumeStepper
        side="right"
        Icon={Languages}
        name={t('call.volumeTranslationShort')}
        upLabel={t('call.volumeTranslationUp')}
        downLabel={t('call.volumeTranslationDown')}
        percent={translationVolume}
        limits={TRANSLATION_VOLUME_LIMITS}
        onChange={props.onTranslationVolumeChange}
      />
    </>
  );
}

interface VolumeStepperProps {
  side: 'left' | 'right';
  Icon: LucideIcon;
  name: string;
  upLabel: string;
  downLabel: string;
  percent: number;
  limits: { min: number; max: number };
  isOff?: boolean;
  onChange(percent: number): void;
}

function VolumeStepper(props: VolumeStepperProps) {
  const { side, Icon, name, percent, limits, isOff = false } = props;
  const { t } = useTranslation();
  // What was stored may lie between two steps.
  const change = (by: number) => props.onChange(Math.round((percent + by) / STEP) * STEP);
  return (
    <div className={`volume-stepper volume-stepper-${side}`} data-steps>
      <Icon size={20} />
      <span className="volume-stepper-name">{name}</span>
      <IconButton
        label={props.upLabel}
        disabled={isOff || percent >= limits.max}
        onClick={() => change(STEP)}
      >
        <ChevronUp size={18} />
      </IconButton>
      <output>{isOff ? t('call.volumeOffShort') : `${percent}%`}</output>
      <IconButton
        label={props.downLabel}
        disabled={isOff || percent <= limits.min}
        onClick={() => change(-STEP)}
      >
        <ChevronDown size={18} />
      </IconButton>
    </div>
  );
}
