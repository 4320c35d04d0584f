import { LoaderCircle, type LucideIcon, Wifi, WifiLow, WifiOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ConnectionQuality } from '../oneToOne/callStore';
import type { Tone } from './callStatusDisplay';
import './ConnectionQualityBadge.css';

/** What is excellent needs no words. */
const connectionQualityDisplay = {
  good: { key: 'call.goodConnection', tone: 'success', Icon: Wifi },
  poor: { key: 'call.poorConnection', tone: 'warning', Icon: WifiLow },
  reconnecting: { key: 'call.reconnecting', tone: 'warning', Icon: LoaderCircle },
  disconnected: { key: 'call.disconnected', tone: 'danger', Icon: WifiOff },
} as const satisfies Partial<
  Record<ConnectionQuality, { key: string; tone: Tone; Icon: LucideIcon }>
>;

export interface ConnectionQualityBadgeProps {
  quality: ConnectionQuality;
  isReconnecting?: boolean;
}

export function ConnectionQualityBadge({ quality, isReconnecting }: ConnectionQualityBadgeProps) {
  const { t } = useTranslation();
  const state = isReconnecting ? 'reconnecting' : quality;
  if (!isShown(state)) return null;
  const { key, tone, Icon } = connectionQualityDisplay[state];
  return (
    <p className={`connection-quality connection-quality-${state} call-tone-${tone}`} role="status">
      <Icon size={14} />
      {t(key)}
    </p>
  );
}

function isShown(quality: ConnectionQuality): quality is keyof typeof connectionQualityDisplay {
  return quality in connectionQualityDisplay;
}
