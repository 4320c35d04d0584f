import { useCallback, useState } from 'react';
import { showErrorNotice } from '../core/notices';
import { watchAccount } from '../store';

/** Tells of a failure also who has left the screen, but nobody who has signed in since. */
export function useErrorNotice(): (text: string) => void {
  const [isSameAccount] = useState(watchAccount);
  return useCallback(
    (text) => {
      if (isSameAccount()) showErrorNotice(text);
    },
    [isSameAccount],
  );
}
