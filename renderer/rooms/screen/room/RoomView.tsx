import { Download } from 'lucide-react';
import { type ReactNode, useImperativeHandle } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Spinner } from '../../../core/ui';
import { RoomChatProvider } from './RoomChat';
import { RoomChatControl } from './RoomChatControl';
import { RoomControlBar } from './RoomControlBar';
import { RoomGivesWay } from './RoomGivesWay';
import { RoomNotices } from './RoomNotices';
import { RoomPictures } from './RoomPictures';
import { RoomSidePanel } from './RoomSidePanel';
import { RoomTranscriptProvider, useTranscript } from './RoomTranscript';
import type { RoomViewProps } from './roomViewProps';
import { type RoomState, useRoomState } from './useRoomState';
import { useSaveTranscript } from './useSaveTranscript';
import './RoomView.css';

/** The room of a meeting, from joining it to the goodbye. */
export function RoomView(props: RoomViewProps) {
  const { session, onLeave } = props;
  const state = useRoomState(props);
  const { t } = useTranslation();
  switch (state.phase) {
    case 'connecting':
      return (
        <main className="room room-message stage">
          <Spinner size={32} label="" />
          <p role="status">{t('meetings.room.connecting')}</p>
        </main>
      );
    case 'failed':
      return (
        <main className="room">
          <RoomEnd text={t('meetings.errors.joinFailed')} onBack={() => onLeave()} />
          {!state.isGuest && <RoomGivesWay />}
        </main>
      );
    case 'replaced':
    case 'dropped':
    case 'joined':
      return (
        <RoomTranscriptProvider
          room={state.room}
          listenLanguage={state.listening.language}
          myIdentity={session.myIdentity}
        >
          <RoomChatProvider state={state}>
            <main className="room">
              <RoomStage state={state} />
              <RoomSidePanel state={state} />
              <RoomWords state={state} />
              {state.phase !== 'joined' && !state.isGuest && <RoomGivesWay />}
            </main>
          </RoomChatProvider>
        </RoomTranscriptProvider>
      );
  }
}

function RoomStage({ state }: { state: RoomState }) {
  const { title, onLeave } = state.props;
  const { t } = useTranslation();
  if (state.phase === 'replaced') {
    return (
      <RoomEnd
        text={t('meetings.room.replacedByAnotherDevice')}
        onBack={() => onLeave({ replaced: true })}
      >
        <Leftovers state={state} />
      </RoomEnd>
    );
  }
  if (state.phase === 'dropped') {
    return (
      <RoomEnd text={t('meetings.room.disconnected')} onBack={() => onLeave()}>
        <Leftovers state={state} />
      </RoomEnd>
    );
  }
  return (
    <section className="room-stage stage" aria-label={title}>
      <header className="room-header">
        <h1 dir="auto">{title}</h1>
        <p>
          {t('common.labelAndValue', {
            label: t('meetings.details.participants'),
            value: state.others.length + 1,
          })}
        </p>
      </header>
      <div className="room-pictures">
        <RoomPictures state={state} />
        <RoomNotices state={state} />
      </div>
      <RoomControlBar state={state} />
    </section>
  );
}

/** What can still be done in a room that was lost. */
function Leftovers({ state }: { state: RoomState }) {
  const { t } = useTranslation();
  const saveTranscript = useSaveTranscript(state);
  return (
    <>
      {saveTranscript && (
        <Button variant="link" onClick={saveTranscript}>
          <Download size={16} />
          {t('call.translationPanel.download')}
        </Button>
      )}
      {state.panel.available.chat && <RoomChatControl panel={state.panel} />}
    </>
  );
}

/** Hands out what was said, for who keeps it longer than the room. */
function RoomWords({ state }: { state: RoomState }) {
  const { isSaved } = useTranscript();
  const save = useSaveTranscript(state);
  useImperativeHandle(state.props.words, () => ({ isSaved, save: () => save?.() }));
  return null;
}

interface RoomEndProps {
  text: string;
  onBack(): void;
  children?: ReactNode;
}

function RoomEnd({ text, onBack, children }: RoomEndProps) {
  const { t } = useTranslation();
  return (
    <section className="room-stage room-message stage">
      <p role="alert">{text}</p>
      <Button variant="outline" onClick={onBack}>
        {t('common.back')}
      </Button>
      {children}
    </section>
  );
}
