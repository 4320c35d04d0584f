import { useCallback, useState } from 'react';
import { showErrorNotice } from '../core/notices';
import { useIsShown, useToast } from '../core/ui';
import { watchAccount } from '../store';

/** A screen's own toast for its failures. Who has left the screen hears of them all the same. */
export function useErrorToast() {
  const { toast, hideToast, showError: showHere } = useToast();
  const isShown = useIsShown();
  const [isSameAccount] = useState(watchAccount);
  const showError = useCallback(
    (text: string) => {
      if (isShown()) showHere(text);
      else if (isSameAccount()) showErrorNotice(text);
    },
    [isShown, isSameAccount, showHere],
  );
  return { toast, hideToast, showError };
}
