import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog, showDialog } from '../../core/ui';
import { offerPlace } from '../../core/windowPlace';

interface WindowGivesWayProps {
  /** What the window was opened for. */
  conversation: Parameters<typeof offerPlace>[0];
  wouldLose(): boolean;
}

/** The window of a conversation that is over makes room for the next one, but loses nothing unasked. */
export function WindowGivesWay({ conversation, wouldLose }: WindowGivesWayProps) {
  const { t } = useTranslation();
  const mayGo = useEffectEvent(async () => {
    if (!wouldLose()) return true;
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
  useEffect(() => offerPlace(conversation, () => mayGo()), [conversation]);
  return null;
}
