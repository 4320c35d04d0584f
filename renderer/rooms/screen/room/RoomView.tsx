import { useTranslation } from 'react-i18next';
import { Button, Spinner } from '../../../core/ui';
import { RoomChatProvider } from './RoomChat';
import { RoomControlBar } from './RoomControlBar';
import { RoomNotices } from './RoomNotices';
import { RoomPictures } from './RoomPictures';
import { RoomSidePanel } from './RoomSidePanel';
import { RoomTranscriptProvider } from './RoomTranscript';
import type { RoomViewProps } from './roomViewProps';
import { useRoomState } from './useRoomState';
import './RoomView.css';

/** The room of a meeting, from joining it to the goodbye. */
export function RoomView(props: RoomViewProps) {
  const { session, title, onLeave } = props;
  const state = useRoomState(props);
  const { t } = useTranslation();
  switch (state.phase) {
    case 'replaced':
      return (
        <RoomEnd
          text={t('meetings.room.replacedByAnotherDevice')}
          onBack={() => onLeave({ replaced: true })}
        />
      );
    case 'dropped':
      return <RoomEnd text={t('meetings.room.disconnected')} onBack={() => onLeave()} />;
    case 'failed':
      return <RoomEnd text={t('meetings.errors.joinFailed')} onBack={() => onLeave()} />;
    case 'connecting':
      return (
        <main className="room room-message stage">
          <Spinner size={32} label="" />
          <p role="status">{t('meetings.room.connecting')}</p>
        </main>
      );
    case 'joined':
      return (
        <RoomTranscriptProvider
          room={state.room}
          listenLanguage={state.listening.language}
          myIdentity={session.myIdentity}
        >
          <RoomChatProvider state={state}>
            <main className="room">
              <section className="room-stage stage" aria-label={title}>
                <header className="room-header">
                  <h1 dir="auto">{title}</h1>
                  <p>
                    {t('meetings.details.participants')}: {state.others.length + 1}
                  </p>
                </header>
                <div className="room-pictures">
                  <RoomPictures state={state} />
                  <RoomNotices state={state} />
                </div>
                <RoomControlBar state={state} />
              </section>
              <RoomSidePanel state={state} />
            </main>
          </RoomChatProvider>
        </RoomTranscriptProvider>
      );
  }
}

function RoomEnd({ text, onBack }: { text: string; onBack(): void }) {
  const { t } = useTranslation();
  return (
    <main className="room room-message stage">
      <p role="alert">{text}</p>
      <Button variant="outline" onClick={onBack}>
        {t('common.back')}
      </Button>
    </main>
  );
}
