import type { BridgeResult, Opened, ParticipantWindowData } from '../../bridge';
import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { failureMessage } from '../failureMessage';
import { createGuardedWindow } from './appWindow';
import { createWindowSlot } from './windowSlot';

/** Time for the participants' pages to leave the room before their windows close. */
const GOODBYE_MS = 500;

/**
 * Each of the two people of an in-person translation is in the media room through a window that is
 * never shown, with a microphone and a headset of their own.
 */
export function registerParticipantWindows(
  shell: DesktopShell,
  needs: { mainWindow: () => ShellWindow | null },
): void {
  const slots = [
    createWindowSlot<ParticipantWindowData>(),
    createWindowSlot<ParticipantWindowData>(),
  ] as const;
  const slotOf = (participantNumber: number) => slots[participantNumber === 1 ? 0 : 1];
  const slotOfPage = (page: ShellWindow) => slots.find((slot) => slot.window() === page);
  const openWindows = () => slots.flatMap((slot) => slot.window() ?? []);

  async function open(
    opener: ShellWindow,
    data: ParticipantWindowData,
  ): Promise<BridgeResult<Opened>> {
    const { participantNumber } = data;
    const slot = slotOf(participantNumber);
    slot.data = data;
    if (slot.window()) {
      console.log(`🎧 [MAIN] La ventana de participante ${participantNumber} ya existe`);
      return { success: true, alreadyOpen: true };
    }

    const window = createGuardedWindow(shell, { width: 400, height: 300, show: false });
    let hasLoaded = false;
    slot.fill(window, () => {
      // Whoever opens it learns from the answer that it did not load.
      if (!hasLoaded) return;
      console.log(`🎧 [MAIN] Ventana de participante ${participantNumber} cerrada`);
      for (const screen of new Set([needs.mainWindow(), opener])) {
        screen?.send('participant-window-closed', { participantNumber });
      }
    });
    endWithOpener(opener, window);

    console.log(`🎧 [MAIN] Cargando ventana de participante ${participantNumber}`);
    try {
      await window.load({ participantWindow: String(participantNumber) });
      hasLoaded = true;
    } catch (error) {
      // Left in its place, the dead page would pass for an open one at the next attempt.
      await window.close();
      throw error;
    }
    return { success: true };
  }

  /**
   * Nothing on the screen could end the session any more, and its microphones would stay open. A page
   * that loads anew knows of no session either.
   */
  function endWithOpener(opener: ShellWindow, window: ShellWindow): void {
    const end = () => {
      for (const forget of removers) forget();
      slotOfPage(window)?.release();
      sayGoodbye([window])
        .then(() => window.close())
        .catch((error) => console.error('❌ [MAIN] Error cerrando ventanas:', error));
    };
    const removers = [opener.on('closed', end), opener.on('start-loading', end)];
    for (const forget of removers) window.on('closed', forget);
  }

  async function sayGoodbye(windows: ShellWindow[]): Promise<void> {
    if (windows.length === 0) return;
    for (const window of windows) window.send('end-session');
    await new Promise((resolve) => setTimeout(resolve, GOODBYE_MS));
  }

  shell.ipc.handle('local-translation:open-participant-window', async (sender, data) => {
    try {
      console.log(`🎧 [MAIN] Abriendo ventana de participante ${data.participantNumber}...`);
      return await open(sender, data);
    } catch (error) {
      console.error('❌ [MAIN] Error abriendo ventana de participante:', error);
      return { success: false, error: failureMessage(error, 'The window did not open') };
    }
  });

  shell.ipc.handle('local-translation:get-participant-data', (sender) => {
    const slot = slotOfPage(sender);
    console.log(
      slot
        ? `🎧 [MAIN] Datos para la ventana de participante ${slots.indexOf(slot) + 1}`
        : '🎧 [MAIN] Datos de participante pedidos por otra ventana',
    );
    return slot?.fetchData(sender) ?? null;
  });

  shell.ipc.handle('local-translation:is-participant-window', (sender) => {
    if (sender === slots[0].window()) return 1;
    return sender === slots[1].window() ? 2 : null;
  });

  shell.ipc.handle('local-translation:close-participant-window', async (_sender, number) => {
    console.log(`🎧 [MAIN] Cerrando ventana de participante ${number}...`);
    try {
      await slotOf(number).close();
      return { success: true };
    } catch (error) {
      console.error('❌ [MAIN] Error cerrando ventana de participante:', error);
      return { success: false, error: failureMessage(error, 'The window did not close') };
    }
  });

  shell.ipc.handle('local-translation:close-all-participant-windows', async () => {
    console.log('🎧 [MAIN] Cerrando todas las ventanas de participantes...');
    try {
      await Promise.all(slots.map((slot) => slot.close()));
      return { success: true };
    } catch (error) {
      console.error('❌ [MAIN] Error cerrando ventanas:', error);
      return { success: false, error: failureMessage(error, 'The windows did not close') };
    }
  });

  shell.ipc.on('participant-status-update', (_sender, status) => {
    if (status?.participantNumber !== 1 && status?.participantNumber !== 2) return;
    console.log(
      `🎧 [MAIN] Estado participante ${status.participantNumber}: ${status.status}, silenciado: ${status.isMuted}`,
    );
    for (const window of shell.windows.all()) {
      if (!slotOfPage(window)) window.send('participant-status-update', status);
    }
  });

  shell.ipc.handle('participant-toggle-mute', (_sender, number) => {
    console.log(`🎧 [MAIN] Toggle mute para participante ${number}`);
    const window = slotOf(number).window();
    if (!window) return { success: false, error: 'Ventana no encontrada' };
    window.send('toggle-mute');
    return { success: true };
  });

  shell.ipc.handle('request-end-session', async () => {
    console.log('🎧 [MAIN] Solicitando fin de sesión a ventanas de participantes...');
    await sayGoodbye(openWindows());
    console.log('🎧 [MAIN] Fin de sesión solicitado');
    return { success: true };
  });

  shell.ipc.on('session-ended', (_sender, participantNumber) => {
    console.log(`🎧 [MAIN] Sesión terminada por participante ${participantNumber}`);
  });
}
