import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from '../../core/ui';
import type { MeetingRoomEvents } from '../session';
import './TranslatorNotices.css';

interface TranslatorNoticesProps {
  told: Pick<MeetingRoomEvents, 'unsupportedLanguages' | 'translationFailures'>;
  /** The translator doesn't know what this person speaks. */
  declarationFailed: boolean;
}

/** Whom a meeting doesn't translate, though it should. They name nobody. */
export function TranslatorNotices({ told, declarationFailed }: TranslatorNoticesProps) {
  const { t } = useTranslation();
  return (
    <>
      {declarationFailed && <Notice kind="error">{t('meetings.room.declareFailed')}</Notice>}
      {told.unsupportedLanguages.length > 0 && (
        <Notice kind="warning">{t('meetings.room.unsupportedLanguage')}</Notice>
      )}
      {told.translationFailures.length > 0 && (
        <Notice kind="error">{t('meetings.room.translationFailed')}</Notice>
      )}
    </>
  );
}

function Notice({ kind, children }: { kind: 'warning' | 'error'; children: ReactNode }) {
  return (
    <p role="status" className={classNames('translator-notice', `translator-notice-${kind}`)}>
      <TriangleAlert size={16} />
      {children}
    </p>
  );
}
