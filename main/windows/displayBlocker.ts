import type { DesktopShell, Remover, ShellWindow } from '../../shell/desktopShell';

/**
 * Keeps the display from sleeping for as long as a window asks for it. A page that goes away without
 * a word, by closing or reloading, asks no longer.
 */
export function registerDisplayBlocker(shell: DesktopShell): void {
  const askingWindows = new Map<ShellWindow, Remover[]>();
  let blocker: number | null = null;

  function update(): boolean {
    const isWanted = askingWindows.size > 0;
    const isRunning = blocker !== null && shell.power.isDisplayBlockerStarted(blocker);
    if (isWanted && !isRunning) blocker = shell.power.startDisplayBlocker();
    if (!isWanted && blocker !== null) {
      if (isRunning) shell.power.stopDisplayBlocker(blocker);
      blocker = null;
    }
    return isWanted;
  }

  function forget(window: ShellWindow): void {
    for (const remove of askingWindows.get(window) ?? []) remove();
    askingWindows.delete(window);
    update();
  }

  shell.ipc.handle('pantalla-despierta', (sender, on: unknown) => {
    if (typeof on !== 'boolean') return false;
    if (!on) {
      forget(sender);
    } else if (!askingWindows.has(sender)) {
      const leave = () => forget(sender);
      askingWindows.set(sender, [sender.on('closed', leave), sender.on('start-loading', leave)]);
    }
    return update();
  });
}
