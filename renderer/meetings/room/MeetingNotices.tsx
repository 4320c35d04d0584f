import { type MeetingRoomEvents, TranslatorNotices } from '../../rooms';
import { LobbyPanel } from './LobbyPanel';
import type { Lobby } from './useLobby';

interface MeetingNoticesProps {
  told: MeetingRoomEvents;
  declaration: { failed: boolean };
  lobby: Lobby;
}

/** What the people of a meeting must know, over its room. */
export function MeetingNotices({ told, declaration, lobby }: MeetingNoticesProps) {
  return (
    <>
      <TranslatorNotices told={told} declarationFailed={declaration.failed} />
      <LobbyPanel
        waiting={lobby.waiting}
        deciding={lobby.deciding}
        lastError={lobby.lastError}
        onDismissError={lobby.dismissError}
        onAdmit={lobby.admit}
        onDeny={lobby.deny}
        onTakeBack={lobby.takeBackDenial}
      />
    </>
  );
}
