import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog, showDialog } from '../../core/ui';
import { offerPlace } from '../../core/windowPlace';

interface GivingWay {
  /** Nothing else gets its place then. */
  isTalking?: boolean;
  /** Ends what only rings. */
  hangUp?(): unknown;
  /** Whether there is something that the person may want to keep. */
  wouldLose?(): boolean;
}

/**
 * The window of a conversation makes room for the next one, unless somebody talks there. It loses nothing
 * unasked.
 */
export function useGivingWay(
  conversation: Parameters<typeof offerPlace>[0],
  { isTalking, hangUp, wouldLose }: GivingWay,
): void {
  const { t } = useTranslation();
  const mayGo = useEffectEvent(async () => {
    if (isTalking) return false;
    await hangUp?.();
    if (!wouldLose?.()) return true;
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
}
