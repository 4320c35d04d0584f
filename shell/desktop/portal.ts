import type { BusObject } from './messageBus';

/** The desktop's service for file dialogs and much else; each of its interfaces may be absent. */
export const PORTAL: Omit<BusObject, 'interface'> = {
  service: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
};

/** What is under way at the portal has an object of its own. */
export const portalRequest = (path: string): BusObject => ({
  service: PORTAL.service,
  path,
  interface: 'org.freedesktop.portal.Request',
});
