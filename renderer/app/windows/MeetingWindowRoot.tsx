import i18next from 'i18next';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { handOverDrafts } from '../../chat';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { onDeadLines } from '../../core/onDeadLines';
import { messagingSocketService, reopenLines } from '../../core/sockets';
import { useConversation } from '../../core/sound';
import { Button, Spinner } from '../../core/ui';
import { MeetingRoomScreen, MeetingsStore, type MeetingWindowEntry } from '../../meetings';
import {
  areFilesUnderWay,
  preloadRoomClient,
  RoomGivesWay,
  UploadingNotice,
  whenFilesAreSent,
} from '../../rooms';
import './MeetingWindowRoot.css';

// Already while the texts are on their way: the room is joined as soon as the window is drawn.
preloadRoomClient();

type Opening =
  | { status: 'asking' }
  | { status: 'ready'; entry: MeetingWindowEntry }
  /** The person has left the room, and their files are still on the way to its chat. */
  | { status: 'sending' }
  | { status: 'lost' };

/** Fetches the meeting that the window was opened for, and shows its room. */
export function MeetingWindowRoot() {
  const { t } = useTranslation();
  const [opening, setOpening] = useState<Opening>({ status: 'asking' });

  useEffect(startMeetingWindow, []);
  useEffect(() => onDeadLines(() => reopenLines(messagingSocketService)), []);
  useConversation('meeting', opening.status === 'asking', closeWindow);
  useEffect(handOverDrafts, []);
  useEffect(() => {
    let isShown = true;
    void readEntry().then((entry) => {
      if (!isShown) return;
      setOpening(entry ? { status: 'ready', entry } : { status: 'lost' });
      if (entry) void MeetingsStore.getState().fetchMeeting(entry.meetingId);
    });
    return () => {
      isShown = false;
    };
  }, []);

  if (opening.status === 'ready') {
    const { meetingId } = opening.entry;
    const leave = () => {
      if (areFilesUnderWay()) setOpening({ status: 'sending' });
      void closeOnceSent(meetingId);
    };
    return (
      <div className="meeting-window">
        {/* The window has no title bar of its own. */}
        <div className="meeting-window-drag-bar" />
        <MeetingRoomScreen fromWindow={opening.entry} onLeave={leave} />
      </div>
    );
  }
  return (
    <main className="meeting-window-page stage">
      {opening.status === 'asking' && <Spinner size={48} />}
      {opening.status !== 'asking' && <RoomGivesWay />}
      {opening.status === 'sending' && <UploadingNotice />}
      {opening.status === 'lost' && (
        <>
          <p role="alert">{t('meetings.window.lost')}</p>
          <Button variant="outline" onClick={closeWindow}>
            {t('common.close')}
          </Button>
        </>
      )}
    </main>
  );
}

async function closeOnceSent(meetingId: string): Promise<void> {
  if (!(await whenFilesAreSent())) {
    const meeting = MeetingsStore.getState().meetings.find(({ id }) => id === meetingId);
    const title = meeting?.title || i18next.t('call.chat.title');
    const body = i18next.t('call.chat.attachFailed');
    await desktopApi.showNotification({ title, body }).catch(() => {});
  }
  closeWindow();
}

/** The room also works without the service's notices. */
function startMeetingWindow(): () => void {
  if (!messagingSocketService.isConnected()) {
    messagingSocketService.connect().catch((error) => {
      logger.general.error(
        '[Reunión] No se pudo abrir el socket de mensajería en la ventana:',
        error,
      );
    });
  }
  return MeetingsStore.getState().setupSocketListeners();
}

/** Nothing when the window was loaded anew after its meeting had ended. */
async function readEntry(): Promise<MeetingWindowEntry | null> {
  try {
    const entry = (await desktopApi.meetingWindow.getData()) as MeetingWindowEntry | null;
    if (entry?.session?.token) {
      // A page that comes back doesn't know what the person had switched off by then.
      return entry.isReturn ? { ...entry, micEnabled: false, cameraEnabled: false } : entry;
    }
    logger.general.warn('[Reunión] La ventana abrió sin sesión');
  } catch (error) {
    logger.general.error('[Reunión] No se pudo leer la sesión de la ventana:', error);
  }
  return null;
}

function closeWindow(): void {
  desktopApi.meetingWindow.close().catch((error) => {
    logger.general.error('[Reunión] No se pudo cerrar la ventana:', error);
  });
}
