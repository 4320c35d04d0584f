import { desktopApi, hasDesktop } from '../core/desktop';
import { isWindowActive } from '../core/helpers';
import { addListeners, type CallEvents, callSocketService } from '../core/sockets';
import { isInCall, onCallChanges } from './neededFromAbove';

/** Looking at something else for a moment is not going away. */
export const PRESENCE_AWAY_DELAY_MS = 30_000;

/** What this window says of its person. */
export interface PresenceAnnouncement {
  isOnline: boolean;
  /** The main window is in front, or they are talking with somebody. */
  active: boolean;
}

/** Keeps the service told whether the person is there, until the answer is called. */
export function announcePresence(): () => void {
  // The window may have been opened in the tray.
  let isHidden = isPageHidden();
  let lastAnnounced: PresenceAnnouncement | null = null;
  let awayTimer: ReturnType<typeof setTimeout> | undefined;

  const announce = (delante: boolean) => {
    const enLlamada = isInCall();
    const next = presenceFor({ escondida: isHidden, delante, enLlamada });
    if (!presenceChanged(lastAnnounced, next)) return;
    lastAnnounced = next;
    callSocketService.anunciarLaPresencia(next);
  };
  const announceAgain = () => {
    lastAnnounced = null;
    announce(isWindowActive());
  };
  const setInFront = (isInFront: boolean) => {
    clearTimeout(awayTimer);
    if (isInFront) announce(true);
    else awayTimer = setTimeout(announce, PRESENCE_AWAY_DELAY_MS, false);
  };
  const followFront = (isInFront: boolean) => {
    setInFront(isInFront);
    if (isInFront) callSocketService.requestOnlineUsers();
  };
  const setHidden = (hidden: boolean) => {
    isHidden = hidden;
    if (!callSocketService.isConnected()) return;
    if (hidden) {
      clearTimeout(awayTimer);
      announce(false);
    } else {
      setInFront(isWindowActive());
      callSocketService.requestOnlineUsers();
    }
  };
  const whenConnected =
    <Args extends unknown[]>(act: (...args: Args) => void) =>
    (...args: Args) => {
      if (callSocketService.isConnected()) act(...args);
    };

  const pageEvents = new AbortController();
  const followPage = whenConnected(() => followFront(isWindowActive()));
  const { signal } = pageEvents;
  document.addEventListener('visibilitychange', followPage, { signal });
  window.addEventListener('focus', followPage, { signal });
  window.addEventListener('blur', followPage, { signal });

  const removers = [
    addListeners<CallEvents>(callSocketService, {
      connect() {
        callSocketService.requestOnlineUsers();
        announceAgain();
      },
    }),
    // A call's window goes before the call is over. Without a window, nothing else tells of the end.
    onCallChanges(
      whenConnected(() => {
        if (isHidden || isInCall()) announce(isWindowActive());
        else setInFront(isWindowActive());
      }),
    ),
    () => pageEvents.abort(),
    () => clearTimeout(awayTimer),
  ];
  if (hasDesktop()) {
    removers.push(
      desktopApi.onPresenciaEscondida(setHidden),
      // A window can show behind another one, or behind the lock of the screen.
      desktopApi.onPresenciaDelante(
        whenConnected((isInFront) => followFront(isInFront && isWindowActive())),
      ),
      // Such a window speaks for the person, too, and says goodbye when it goes.
      desktopApi.callWindow.onCallWindowClosed(whenConnected(announceAgain)),
      desktopApi.meetingWindow.onWindowClosed(whenConnected(announceAgain)),
    );
  }
  if (callSocketService.isConnected()) {
    callSocketService.requestOnlineUsers();
    announceAgain();
  }
  return () => {
    for (const remove of removers) remove();
  };
}

/** For a connection that comes about before anything is announced. */
export function ownPresence(): PresenceAnnouncement {
  const [escondida, delante, enLlamada] = [isPageHidden(), isWindowActive(), isInCall()];
  return presenceFor({ escondida, delante, enLlamada });
}

function isPageHidden(): boolean {
  return document.visibilityState === 'hidden';
}

export function presenceFor(window: {
  escondida: boolean;
  delante: boolean;
  enLlamada: boolean;
}): PresenceAnnouncement {
  const { escondida, delante, enLlamada } = window;
  // Somebody who talks is there, whatever they look at, and whatever became of the window.
  if (enLlamada) return { isOnline: true, active: true };
  return { isOnline: !escondida, active: !escondida && delante };
}

export function presenceChanged(
  last: PresenceAnnouncement | null,
  next: PresenceAnnouncement,
): boolean {
  return last?.isOnline !== next.isOnline || last.active !== next.active;
}
