import { useTranslation } from 'react-i18next';
import type { Language } from '../../core/constants';
import { Badge } from '../../core/ui';
import { visibleUsername } from '../../people';
import './CallHeader.css';

export interface CallHeaderProps {
  username: string;
  /** Goes before the username. */
  nombreVisible?: string | null;
  /** What the other person speaks. */
  sourceLanguage?: Language;
  /** What this one hears. */
  targetLanguage?: Language;
  translationEnabled?: boolean;
}

/** Whom the call is with, and whether it is translated. */
export function CallHeader(props: CallHeaderProps) {
  const { sourceLanguage, targetLanguage, translationEnabled = false } = props;
  const { t } = useTranslation();
  const isPairShown = showLanguagePair(
    translationEnabled,
    sourceLanguage?.code,
    targetLanguage?.code,
  );
  return (
    <div className="call-header">
      <h1 dir="auto">{props.nombreVisible?.trim() || visibleUsername(props.username)}</h1>
      <div className="call-header-mode">
        {isPairShown && (
          <span>
            <bdi>{sourceLanguage?.name}</bdi> → <bdi>{targetLanguage?.name}</bdi>
          </span>
        )}
        <Badge variant={translationEnabled ? 'translation' : 'direct'}>
          {t(translationEnabled ? 'call.translationEnabled' : 'call.translationDisabled')}
        </Badge>
      </div>
    </div>
  );
}

export function showLanguagePair(translationEnabled: boolean, source = '', target = ''): boolean {
  const [from, to] = [source.trim(), target.trim()];
  return translationEnabled && from !== '' && to !== '' && from !== to;
}
