import { Mic } from 'lucide-react';
import './SpeakingIndicator.css';

export interface SpeakingIndicatorProps {
  isVisible: boolean;
  username?: string | null;
}

export function SpeakingIndicator({ isVisible, username }: SpeakingIndicatorProps) {
  if (!isVisible) return null;
  return (
    <span className="speaking-indicator">
      <Mic size={14} />
      {username ? (
        <span>
          <bdi>{username}</bdi> está hablando...
        </span>
      ) : (
        'Está hablando...'
      )}
    </span>
  );
}
