import type { BridgeResult } from '../../../bridge';
import { desktopApi } from '../../core/desktop';

export interface FileOpener {
  /** Otherwise the page only starts a download. */
  handsItToTheSystem: boolean;
  open(address: string, fileName?: string): Promise<BridgeResult>;
}

/** How this window opens a file, if it can. */
export function getFileOpener(
  openWithSystem:
    | ((path: string) => Promise<BridgeResult>)
    | undefined = desktopApi.openFileWithSystem,
  hasDocument = typeof document !== 'undefined',
): FileOpener | null {
  if (openWithSystem) {
    return { handsItToTheSystem: true, open: (path) => openWithSystem(path) };
  }
  return hasDocument ? { handsItToTheSystem: false, open: startDownload } : null;
}

async function startDownload(address: string, fileName = 'archivo'): Promise<BridgeResult> {
  if (!/^(blob|https?):/i.test(address)) {
    return { success: false, error: 'NOT_A_DOWNLOADABLE_URL' };
  }
  const link = Object.assign(document.createElement('a'), {
    href: address,
    download: fileName || 'archivo',
    rel: 'noopener',
    hidden: true,
  });
  try {
    document.body.append(link);
    link.click();
    return { success: true };
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : String(error) };
  } finally {
    link.remove();
  }
}
