import type { DesktopShell } from '../../shell/desktopShell';
import type { Network } from './publicFetch';

/** What follows links and reads pages is half of all the code, so it comes with the first link. */
export function registerLinkPreviews(
  { ipc }: DesktopShell,
  options: { network?: Network; serviceOrigin?: string } = {},
): void {
  let loading: ReturnType<typeof load> | undefined;
  async function load() {
    const { createLinkPreviews } = await import('./linkPreviews');
    return createLinkPreviews(options);
  }
  const previews = () => {
    loading ??= load();
    return loading;
  };

  ipc.handle('download-preview-image', async (_page, address) =>
    (await previews()).downloadPicture(address),
  );
  ipc.handle('fetch-link-preview', async (_page, address) =>
    (await previews()).readPreview(address),
  );
}
