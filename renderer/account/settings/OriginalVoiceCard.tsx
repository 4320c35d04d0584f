import { Ear, Minus, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Card, CardNote, classNames, IconButton, SettingRow, Switch } from '../../core/ui';
import {
  ORIGINAL_VOICE_MAX_PERCENT,
  ORIGINAL_VOICE_MIN_PERCENT,
  useOriginalVoice,
} from './useOriginalVoice';
import './OriginalVoiceCard.css';

interface OriginalVoiceCardProps {
  heading?: string;
  /** Also draws the volume between its limits. */
  hasScale?: boolean;
}

export function OriginalVoiceCard({ heading, hasScale }: OriginalVoiceCardProps) {
  const { t } = useTranslation();
  const { enabled, volumePercent, setEnabled, quieter, louder } = useOriginalVoice();
  return (
    <Card heading={heading}>
      <SettingRow
        icon={<Ear size={18} />}
        label={t('settings.originalVoice.enable')}
        control={<Switch checked={enabled} onChange={setEnabled} />}
      />
      <div className={classNames('original-voice-volume', !enabled && 'original-voice-off')}>
        <SettingRow
          icon={<span className="original-voice-no-icon" />}
          label={t('settings.originalVoice.volume')}
        >
          <span className="original-voice-steps" data-steps>
            <Step label={t('common.volumeDown')} onClick={quieter}>
              <Minus size={16} />
            </Step>
            <output>{volumePercent}%</output>
            <Step label={t('common.volumeUp')} onClick={louder}>
              <Plus size={16} />
            </Step>
          </span>
        </SettingRow>
        {hasScale && <Scale percent={volumePercent} />}
      </div>
      <CardNote>{t('settings.originalVoice.info')}</CardNote>
    </Card>
  );
}

function Step(props: { label: string; onClick?: () => void; children: ReactNode }) {
  const { label, onClick, children } = props;
  return (
    <IconButton
      label={label}
      variant="outline"
      // A disabled button would lose the focus at the last step.
      aria-disabled={!onClick}
      onClick={onClick}
    >
      {children}
    </IconButton>
  );
}

function Scale({ percent }: { percent: number }) {
  const range = ORIGINAL_VOICE_MAX_PERCENT - ORIGINAL_VOICE_MIN_PERCENT;
  const share = Math.max(0, percent - ORIGINAL_VOICE_MIN_PERCENT) / range;
  return (
    <div className="original-voice-scale" aria-hidden="true">
      <div className="original-voice-track">
        <div style={{ width: `${100 * share}%` }} />
      </div>
      <span>{ORIGINAL_VOICE_MIN_PERCENT}%</span>
      <span>{ORIGINAL_VOICE_MAX_PERCENT}%</span>
    </div>
  );
}
