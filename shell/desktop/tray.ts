import type { Tray, TrayControl } from '../desktopShell';
import { createListeners } from '../listeners';
import type { BusObject, MessageBus } from './messageBus';
import { serveTrayMenu } from './trayMenu';
import { type PanelPicture, trayPicture } from './trayPicture';

/** Panels that show tray icons are told of them by this service. */
export const TRAY_WATCHER: BusObject = {
  service: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};

const PATH = '/StatusNotifierItem';
const INTERFACE = 'org.kde.StatusNotifierItem';

/** Panels only tell of single clicks. */
const DOUBLE_CLICK_MS = 400;

export function createTrayControl(bus: MessageBus, appName: string): TrayControl {
  return {
    isThere: () => bus.offers(TRAY_WATCHER.service),
    onThere: (listener) => bus.followService(TRAY_WATCHER.service, (owner) => owner && listener()),
    create({ path }): Tray {
      const events = createListeners<{ click: () => void; 'double-click': () => void }>();
      let tooltip = '';
      let picture: PanelPicture | undefined;
      let lastClickMs = Number.NEGATIVE_INFINITY;

      function click(): void {
        const nowMs = Date.now();
        const isDouble = nowMs - lastClickMs <= DOUBLE_CLICK_MS;
        lastClickMs = isDouble ? Number.NEGATIVE_INFINITY : nowMs;
        events.fire('click');
        if (isDouble) events.fire('double-click');
      }

      const menu = serveTrayMenu(bus);
      bus.serve(PATH, {
        name: INTERFACE,
        properties: {
          Id: { type: 's', access: 'read', value: appName },
          Title: { type: 's', access: 'read', value: appName },
          Category: { type: 's', access: 'read', value: 'Communications' },
          Status: { type: 's', access: 'read', value: 'Active' },
          // Without this, and without a menu's path, some panels answer a click with the menu.
          ItemIsMenu: { type: 'b', access: 'read', value: false },
          Menu: { type: 'o', access: 'read', value: menu.path },
          IconName: { type: 's', access: 'read', value: '' },
          IconPixmap: {
            type: 'a(iiay)',
            access: 'read',
            get() {
              picture ??= trayPicture(path);
              return [picture];
            },
          },
          ToolTip: { type: '(sa(iiay)ss)', access: 'read', get: () => ['', [], tooltip, ''] },
        },
        signals: { NewToolTip: {} },
        methods: {
          // Outside the panel's call, which would swallow a listener's failure.
          Activate: { in: { x: 'i', y: 'i' }, handler: () => void setImmediate(click) },
          SecondaryActivate: { in: { x: 'i', y: 'i' }, handler: () => {} },
          ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => {} },
          Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
        },
      });
      // Panels start late and restart.
      bus.followService(TRAY_WATCHER.service, (owner) => {
        if (owner) bus.call(TRAY_WATCHER, 'RegisterStatusNotifierItem', 's', PATH).catch(() => {});
      });

      return {
        setTooltip(text) {
          if (text === tooltip) return;
          tooltip = text;
          bus.emit(PATH, { interface: INTERFACE, member: 'NewToolTip' });
        },
        setMenu: (entries) => menu.setEntries(entries),
        onClick: (listener) => events.on('click', listener),
        onDoubleClick: (listener) => events.on('double-click', listener),
      };
    },
  };
}
