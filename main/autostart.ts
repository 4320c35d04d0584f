import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { AutostartState } from '../bridge';
import type { DesktopShell, LoginItem } from '../shell/desktopShell';

const HIDDEN_START_ARGUMENT = '--hidden';

export interface AutostartNeeds {
  platform: string;
  environment: Record<string, string | undefined>;
  home: string;
  executable: string;
  loginItem: LoginItem;
  /** Only an installed application has a place from which it can start again. */
  isPackaged: boolean;
}

/** Start at login, in the background: only the tray icon shows. */
export interface Autostart {
  readonly available: boolean;
  isOn(): boolean;
  needsApproval(): boolean;
  set(on: boolean): void;
}

export function registerAutostart(
  shell: DesktopShell,
  environment: AutostartNeeds['environment'],
): void {
  const autostart = createAutostart({
    platform: shell.platform,
    environment,
    home: shell.app.paths.home,
    executable: shell.app.paths.executable,
    loginItem: shell.app.loginItem,
    isPackaged: shell.app.isPackaged,
  });

  function readState(): AutostartState {
    try {
      return {
        available: autostart.available,
        enabled: autostart.isOn(),
        needsApproval: autostart.needsApproval(),
      };
    } catch (error) {
      console.error('❌ [Autostart] No se ha podido leer el arranque automático:', error);
      return { available: false, enabled: false, needsApproval: false };
    }
  }

  shell.ipc.handle('autostart:get', readState);
  shell.ipc.handle('autostart:set', (_sender, on: unknown) => {
    if (typeof on !== 'boolean') {
      console.warn('❌ [Autostart] Se ha pedido con algo que no es un sí o un no:', typeof on);
      return readState();
    }
    try {
      autostart.set(on);
    } catch (error) {
      console.error('❌ [Autostart] No se ha podido cambiar el arranque automático:', error);
    }
    return readState();
  });
}

/** Whether this start is the one at login, or asks to be like it. */
export function startedHidden(shell: DesktopShell): boolean {
  if (shell.app.args.includes(HIDDEN_START_ARGUMENT)) return true;
  if (shell.platform === 'linux') return false;
  const { wasOpenedAtLogin, wasOpenedAsHidden } = shell.app.loginItem.read();
  return wasOpenedAtLogin || wasOpenedAsHidden;
}

function createAutostart(needs: AutostartNeeds): Autostart {
  if (!needs.isPackaged) return nowhere;
  switch (needs.platform) {
    case 'darwin':
    case 'win32':
      return loginItemAutostart(needs.loginItem);
    case 'linux':
      return desktopFileAutostart(needs);
    default:
      return nowhere;
  }
}

const nowhere: Autostart = {
  available: false,
  isOn: () => false,
  needsApproval: () => false,
  set: () => undefined,
};

function loginItemAutostart(loginItem: LoginItem): Autostart {
  const needsApproval = () => loginItem.read().status === 'requires-approval';
  return {
    available: true,
    isOn: () => loginItem.read().openAtLogin || needsApproval(),
    needsApproval,
    set: (on) => loginItem.write({ openAtLogin: on, args: [HIDDEN_START_ARGUMENT] }),
  };
}

function desktopFileAutostart({ environment, home, executable }: AutostartNeeds): Autostart {
  const configFolder = environment.XDG_CONFIG_HOME || join(home, '.config');
  const file = join(configFolder, 'autostart', 'tavio.desktop');
  return {
    available: true,
    isOn: () => existsSync(file),
    needsApproval: () => false,
    set(on) {
      if (!on) {
        rmSync(file, { force: true });
        return;
      }
      mkdirSync(dirname(file), { recursive: true });
      // An AppImage runs from a place of its own, which is gone at the next login.
      writeFileSync(file, desktopEntry(environment.APPIMAGE || executable));
    },
  };
}

function desktopEntry(program: string): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Tavio',
    `Exec=${escapeValue(quoteProgram(program))} ${HIDDEN_START_ARGUMENT}`,
    // Lets the desktop skip the entry once the program has been moved or deleted.
    `TryExec=${escapeValue(program)}`,
    'Terminal=false',
    'X-GNOME-Autostart-enabled=true',
    '',
  ].join('\n');
}

/** As the first word of a desktop entry's command line, where "%" begins a field. */
function quoteProgram(path: string): string {
  return `"${path.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;
}

/** Every value of a desktop entry is read with escapes, and ends with its line. */
function escapeValue(text: string): string {
  return text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
}
