import type { ScreenSource } from '../../../../bridge';
import { desktopApi, hasDesktop } from '../../../core/desktop';

/** Where a shared screen comes from. */
interface ScreenShareAdapter {
  /** The page shows what there is to share; elsewhere the browser does. */
  picksHere: boolean;
  /** "granted", or why not. */
  access(): Promise<string>;
  listSources(): Promise<ScreenSource[]>;
  /** The next capture gets this source. */
  choose(sourceId: string): Promise<{ success: boolean; error?: string }>;
  cancel(): Promise<unknown>;
  openSettings(): Promise<unknown>;
}

const pageAdapter: ScreenShareAdapter = {
  picksHere: false,
  access: async () => 'granted',
  listSources: async () => [],
  choose: async () => ({ success: true }),
  cancel: async () => {},
  openSettings: async () => {},
};

/** Null where nothing can be shared. */
export function pickScreenShareAdapter(): ScreenShareAdapter | null {
  if (hasDesktop() && desktopApi.screenShare) {
    return { picksHere: true, ...desktopApi.screenShare };
  }
  return navigator.mediaDevices && 'getDisplayMedia' in navigator.mediaDevices ? pageAdapter : null;
}
