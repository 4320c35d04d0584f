import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog, showDialog } from '../../../core/ui';
import { offerPlace } from '../../../core/windowPlace';
import { areFilesUnderWay } from '../../meetingChat';
import { useTranscript } from './RoomTranscript';

/** The window of a meeting that is over makes room for the next one, but loses nothing unasked. */
export function RoomGivesWay() {
  const { t } = useTranslation();
  const { isSaved } = useTranscript();
  const mayGo = useEffectEvent(async () => {
    if (isSaved() && !areFilesUnderWay()) return true;
    return new Promise<boolean>((resolve) => {
      showDialog((close) => {
        const answer = (isYes: boolean) => () => {
          close();
          resolve(isYes);
        };
        return (
          <ConfirmDialog
            visible
            type="warning"
            title={t('common.close')}
            message={t('meetings.window.unsent')}
            confirmText={t('common.close')}
            onConfirm={answer(true)}
            onCancel={answer(false)}
          />
        );
      });
    });
  });
  useEffect(() => offerPlace(() => mayGo()), []);
  return null;
}
