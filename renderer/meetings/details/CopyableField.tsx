import { Check, Copy, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames, IconButton } from '../../core/ui';
import type { CopyOutcome } from './useCopying';
import './CopyableField.css';

interface CopyableFieldProps {
  icon: ReactNode;
  label: string;
  display: string;
  outcome: CopyOutcome;
  onCopy(): void;
  /** Read out letter by letter. */
  isCode?: boolean;
}

export function CopyableField(props: CopyableFieldProps) {
  const { icon, label, display, outcome, onCopy, isCode } = props;
  const { t } = useTranslation();
  const texts = {
    copied: t('meetings.share.copied'),
    failed: t('meetings.share.copyFailed'),
    ready: t('meetings.share.copy'),
  };
  const state = outcome ?? 'ready';
  return (
    <div className="copyable-field">
      {icon}
      <div>
        <span>{label}</span>
        <span className={classNames(isCode && 'copyable-field-code')}>{display}</span>
      </div>
      <IconButton
        label={texts[state]}
        aria-description={label}
        className={`copyable-field-${state}`}
        onClick={onCopy}
      >
        <CopyMark outcome={outcome} />
      </IconButton>
    </div>
  );
}

export function CopyMark({ outcome }: { outcome: CopyOutcome }) {
  if (outcome === 'copied') return <Check size={16} />;
  return outcome === 'failed' ? <X size={16} /> : <Copy size={16} />;
}
