import { type ReactNode, useContext, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { UNSAFE_NavigationContext as NavigationContext } from 'react-router';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { MicrophoneArbiter } from '../../core/sound';

/**
 * A call that lives in a screen would end with it: whoever wants to look something up meanwhile is told
 * to hang up first. The end of the session leads away all the same.
 */
export function CallKeepsScreen({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const context = useContext(NavigationContext);
  const guarded = useMemo(() => {
    const { navigator } = context;
    const unlessInCall =
      <Where extends unknown[]>(go: (...where: Where) => void) =>
      (...where: Where) => {
        const isKept = MicrophoneArbiter.keepsScreen() && AuthStore.getState().isAuthenticated;
        if (isKept) showErrorNotice(t('actas.record.micBusyCall'));
        else go(...where);
      };
    const keeping = {
      push: unlessInCall(navigator.push),
      replace: unlessInCall(navigator.replace),
      go: unlessInCall(navigator.go),
    };
    return { ...context, navigator: Object.assign(Object.create(navigator), keeping) };
  }, [context, t]);
  return <NavigationContext.Provider value={guarded}>{children}</NavigationContext.Provider>;
}
