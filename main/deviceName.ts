import type { DesktopShell } from '../shell/desktopShell';

const LONGEST_NAME = 60;

/** What the person calls this computer, or null when it has no name of its own. */
export function registerDeviceName(shell: DesktopShell): void {
  shell.ipc.handle('aparato:nombre', () => {
    try {
      return deviceName(shell.app.hostName());
    } catch {
      return null;
    }
  });
}

export function deviceName(hostName: string): string | null {
  const name = hostName
    .trim()
    .replace(/\.local$/i, '')
    .trim();
  if (name === '' || name.toLowerCase() === 'localhost') return null;
  return name.slice(0, LONGEST_NAME);
}
