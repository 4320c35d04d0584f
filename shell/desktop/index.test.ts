import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { createDesktopServices } from '.';

afterEach(() => vi.unstubAllEnvs());

it('works on a computer without any of the services, and names them', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bare-'));
  for (const name of ['DBUS_SESSION_BUS_ADDRESS', 'XDG_RUNTIME_DIR']) vi.stubEnv(name, undefined);
  vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', `unix:path=${folder}/none`);
  const services = createDesktopServices({
    appName: 'Tavio',
    userData: folder,
    resources: folder,
    args: [],
    isInMenu: false,
    nativeWindowId: () => null,
    fallback: { open: async () => null, save: async () => null },
  });

  const tray = services.tray.create({ isTemplate: false });
  tray.setTooltip('Tavio');
  tray.setMenu(['separator']);
  const failed = vi.fn();
  const notice = services.notices.create({ title: 'Ana', body: 'Hola', silent: true });
  notice.on('failed', failed);
  notice.show();
  notice.close();
  services.power.stopDisplayBlocker(services.power.startDisplayBlocker());

  expect(await services.missingServices()).toEqual([
    'session bus',
    'tray icons',
    'notifications',
    'key store',
    'suspend and resume',
  ]);
  await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce());
  await services.close();
  rmSync(folder, { recursive: true, force: true });
});
