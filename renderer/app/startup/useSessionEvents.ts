import { useEffect } from 'react';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { listen } from '../listen';
import { resetSessionData } from '../reset';
import { forgetStartup } from './startup';

export function useSessionEvents(): void {
  useEffect(() => listen<CustomEvent>(window, 'auth:invalid', signOut), []);
  useEffect(() => listen(window, 'auth:otra-cuenta', clearForOtherAccount), []);
}

function signOut({ detail: reason }: CustomEvent): void {
  void AuthStore.getState().laSesionYaNoVale(reason);
}

/** What the window holds belongs to another account than its token, which starts afresh by itself. */
function clearForOtherAccount(): void {
  logger.auth.warn('[App] El testigo era de otra cuenta: se vacía lo de la anterior');
  resetSessionData();
  forgetStartup();
}
