import { Mic } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { isolateText } from '../../core/language';
import './SpeakingIndicator.css';

export interface SpeakingIndicatorProps {
  isVisible: boolean;
  username?: string | null;
}

export function SpeakingIndicator({ isVisible, username }: SpeakingIndicatorProps) {
  const { t } = useTranslation();
  if (!isVisible) return null;
  return (
    <span className="speaking-indicator">
      <Mic size={14} />
      {username
        ? t('call.isSpeaking', { name: isolateText(username) })
        : t('call.someoneIsSpeaking')}
    </span>
  );
}
