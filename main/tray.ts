import { dirname, join } from 'node:path';
import type { TrayTexts } from '../bridge';
import type { DesktopShell, Tray, TrayIcon } from '../shell/desktopShell';
import { isPicture } from './pictures';
import { quitForGood } from './quitting';

const LONGEST_LABEL = 100;

/**
 * The application's place while its main window is hidden. Its menu takes the main page's language
 * as soon as that has told its texts.
 */
export function registerTray(
  shell: DesktopShell,
  needs: { showMainWindow: () => void },
): {
  create(): void;
  /** What brings the main window forward, in the person's language. */
  openLabel(): string;
} {
  let tray: Tray | null = null;
  let openLabel = 'Mostrar Tavio';

  function setTexts(texts: TrayTexts): void {
    openLabel = texts.mostrar;
    tray?.setMenu([
      { label: texts.mostrar, click: needs.showMainWindow },
      'separator',
      { label: texts.salir, click: () => quitForGood(shell) },
    ]);
  }

  shell.ipc.handle('poner-textos-de-la-bandeja', (_sender, texts) => {
    if (!tray || !isLabel(texts?.mostrar) || !isLabel(texts.salir)) return false;
    setTexts(texts);
    return true;
  });

  return {
    openLabel: () => openLabel,
    create() {
      tray = shell.tray.create(findIcon(shell));
      tray.setTooltip('Tavio');
      setTexts({ mostrar: openLabel, salir: 'Salir' });
      tray.onClick(needs.showMainWindow);
      tray.onDoubleClick(needs.showMainWindow);
      console.log('✅ [MAIN] Tray icon creado');
    },
  };
}

function isLabel(text: unknown): boolean {
  return typeof text === 'string' && text.trim() !== '' && text.length <= LONGEST_LABEL;
}

function findIcon(shell: DesktopShell): TrayIcon {
  const { resources, pages, mainScript } = shell.app.paths;
  const scriptFolder = dirname(mainScript);
  const besideScriptFolder = join(scriptFolder, '..', 'resources');
  const isTemplate = shell.platform === 'darwin';
  const find = (folders: string[], names: string[]) =>
    folders.flatMap((folder) => names.map((name) => join(folder, name))).find(isPicture);

  if (shell.platform !== 'linux') {
    const base = isTemplate ? 'trayIconTemplate' : 'trayIconWindows';
    const path = find([resources, besideScriptFolder], [`${base}@2x.png`, `${base}.png`]);
    if (path) {
      const name = isTemplate ? 'Tray template icon encontrado' : 'Icono de bandeja de Windows';
      console.log(`✅ [MAIN] ${name}: ${path}`);
      return { path, isTemplate };
    }
  }

  const path = find([resources, pages, besideScriptFolder, scriptFolder], ['icon.png']);
  if (path) console.log(`✅ [MAIN] Icono de tray encontrado: ${path}`);
  else console.warn('[MAIN] Icono de tray no encontrado, creando icono por defecto');
  return { path, isTemplate };
}
