import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import {
  type DeepLinkDestination,
  deepLinkTarget,
  rememberDeepLink,
  takeRememberedDeepLink,
} from './deepLinks';

/** They lead on by themselves once the person is in. */
const SIGN_IN_SCREENS = ['/login', '/register', '/recuperar', '/verifica', '/bienvenida'];

/** Takes who follows a link to a meeting there, after the sign-in if need be. */
export function useDeepLinks(): void {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  const isIn = isAuthenticated && !SIGN_IN_SCREENS.includes(pathname);
  const visit = useEffectEvent(({ path, state }: DeepLinkDestination) => navigate(path, { state }));

  useEffect(() => {
    if (!hasDesktop()) return;
    return desktopApi.deepLinks.onDeepLink((link) => {
      const destination = deepLinkTarget(link);
      if (!destination) return;
      if (AuthStore.getState().isAuthenticated) return visit(destination);
      logger.general.log('[DeepLink] Sin sesión: se guarda el destino');
      rememberDeepLink(destination);
    });
  }, []);

  useEffect(() => {
    if (!isIn) return;
    const destination = takeRememberedDeepLink();
    if (!destination) return;
    logger.general.log('[DeepLink] Recuperando destino guardado:', destination.path);
    visit(destination);
  }, [isIn]);
}
