import { breakable } from '../../core/ui';
import type { CallSubtitle } from '../oneToOne/callStore';
import './SubtitleOverlay.css';

export interface SubtitleOverlayProps {
  subtitle: Pick<CallSubtitle, 'text' | 'sourceLanguage' | 'language'> | null;
  isVisible: boolean;
  /** Who says it. */
  username?: string | null;
  position?: 'top' | 'bottom';
}

/** Its owner decides how long it stays. */
export function SubtitleOverlay(props: SubtitleOverlayProps) {
  const { subtitle, isVisible, username, position = 'top' } = props;
  if (!isVisible || !subtitle) return null;
  return (
    <div className={`subtitle-overlay subtitle-overlay-${position}`}>
      {username && (
        <p className="subtitle-overlay-speaker" dir="auto">
          {username}
        </p>
      )}
      <p className="subtitle-overlay-text" dir="auto">
        {breakable(subtitle.text)}
      </p>
      <p className="subtitle-overlay-languages">
        {subtitle.sourceLanguage} → {subtitle.language}
      </p>
    </div>
  );
}
