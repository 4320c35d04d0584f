import type { UpdateFailureReason, UpdateStatus } from '../bridge';
import type { DesktopShell } from '../shell/desktopShell';
import { failureMessage } from './failureMessage';
import { quitting } from './quitting';

const FIRST_CHECK_AFTER_MS = 5_000;
const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1_000;
/** The network may be back by then. */
const NEXT_TRY_AFTER_MS = 10 * 60 * 1_000;

/** While one of these is the last word, another check would disturb what is under way. */
const BUSY_STATUSES = ['checking', 'available', 'downloading', 'downloaded'];

/** Keeps an installed application current, and tells every window what it is doing. */
export function startUpdater(shell: DesktopShell, feedAddress: string): void {
  if (shell.app.isStoreBuild) {
    console.log('📦 [AutoUpdater] Versión de la Microsoft Store: de actualizar se encarga ella');
    return;
  }
  const { updates } = shell;
  let lastStatus: UpdateStatus['status'] | null = null;

  function tell(status: UpdateStatus): void {
    lastStatus = status.status;
    for (const window of shell.windows.all()) window.send('update-status', status);
  }

  let nextCheck: ReturnType<typeof setTimeout> | undefined;
  function checkIn(delayMs: number): void {
    clearTimeout(nextCheck);
    nextCheck = setTimeout(() => {
      checkIn(CHECK_INTERVAL_MS);
      if (lastStatus !== null && BUSY_STATUSES.includes(lastStatus)) return;
      console.log('🔄 [AutoUpdater] Looking for a new version...');
      updates.check().catch((error) => {
        console.error('❌ [AutoUpdater] The check failed:', error);
      });
    }, delayMs);
  }

  updates.setFeed(feedAddress);
  updates.on('checking', () => {
    console.log('🔄 [AutoUpdater] Comprobando actualizaciones...');
    tell({ status: 'checking' });
  });
  updates.on('available', (info) => {
    console.log('✅ [AutoUpdater] Actualización disponible:', info.version);
    tell({ status: 'available', info });
  });
  updates.on('not-available', (info) => {
    console.log('ℹ️ [AutoUpdater] No hay actualizaciones disponibles');
    tell({ status: 'not-available', info });
  });
  updates.on('progress', (progress) => {
    console.log(`⬇️ [AutoUpdater] Descargando: ${progress.percent.toFixed(1)}%`);
    tell({ status: 'downloading', progress });
  });
  updates.on('downloaded', (info) => {
    console.log('✅ [AutoUpdater] Actualización descargada:', info.version);
    tell({ status: 'downloaded', info });
  });
  updates.on('error', (error) => {
    console.error('❌ [AutoUpdater] Error:', error.message);
    const reason = reasonOf(error);
    tell({ status: 'error', error: error.message, reason });
    // Whatever else went wrong would go wrong again, each time after a whole download.
    if (reason === 'offline') checkIn(NEXT_TRY_AFTER_MS);
  });

  shell.ipc.handle('updater:check', async () => {
    console.log('🔄 [AutoUpdater] Comprobación manual de actualizaciones...');
    try {
      return { success: true, data: await updates.check() };
    } catch (error) {
      console.error('❌ [AutoUpdater] Error comprobando:', error);
      return { success: false, error: failureMessage(error, 'The check failed') };
    }
  });
  shell.ipc.handle('updater:download', async () => {
    console.log('⬇️ [AutoUpdater] Iniciando descarga manual...');
    try {
      await updates.download();
      return { success: true };
    } catch (error) {
      console.error('❌ [AutoUpdater] Error descargando:', error);
      return { success: false, error: failureMessage(error, 'The download failed') };
    }
  });
  shell.ipc.handle('updater:install', () => {
    console.log('🔄 [AutoUpdater] Instalando actualización y reiniciando...');
    quitting.isQuitting = true;
    try {
      updates.quitAndInstall({ silent: false, restart: true });
      return { success: true };
    } catch (failure) {
      quitting.isQuitting = false;
      console.error('❌ [AutoUpdater] No se pudo instalar:', failure);
      const error = failureMessage(failure, 'The update did not install');
      tell({ status: 'error', error });
      return { success: false, error };
    }
  });

  checkIn(FIRST_CHECK_AFTER_MS);
  shell.app.onBeforeQuit(() => clearTimeout(nextCheck));
}

function reasonOf(
  error: Error & { reason?: UpdateFailureReason },
): UpdateFailureReason | undefined {
  // The disk fills up while the archive is written, or unpacked by another program.
  const isFull = /ENOSPC|No space left/.test(`${error} ${error.cause}`);
  return isFull ? 'disk-full' : error.reason;
}
