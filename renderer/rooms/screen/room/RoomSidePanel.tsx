import { MeetingChatPanel } from '../../meetingChat';
import { PeoplePanel } from '../people';
import { useRoomChat } from './RoomChat';
import { RoomTranslationPanel } from './RoomTranslationPanel';
import type { RoomState } from './useRoomState';

/** What the person has opened beside the pictures. */
export function RoomSidePanel({ state }: { state: RoomState }) {
  const { people, panel, props } = state;
  // Without a room there is nobody to hear or to lead, but what was begun in the chat can still be sent.
  if (state.phase !== 'joined' && panel.shown !== 'chat') return null;
  switch (panel.shown) {
    case 'translation':
      return <RoomTranslationPanel state={state} />;
    case 'people':
      return (
        <PeoplePanel
          people={people.personas}
          myRole={people.miPapel}
          myId={props.session.myIdentity}
          chatAbiertoA={people.chatAbiertoA}
          onAbrirChat={people.abrirleElChat}
          onCambiarPapel={people.cambiarleElPapel}
          onClose={panel.close}
        />
      );
    case 'chat':
      return <RoomChatPanel state={state} />;
    default:
      return null;
  }
}

function RoomChatPanel({ state }: { state: RoomState }) {
  const { panel, props } = state;
  const open = useRoomChat();
  if (!open || !props.meetingId) return null;
  return <MeetingChatPanel {...open} meetingId={props.meetingId} onClose={panel.close} />;
}
