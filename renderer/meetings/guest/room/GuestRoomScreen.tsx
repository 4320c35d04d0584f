import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MeetingsApi } from '../../../core/meetings';
import { DialogHost } from '../../../core/ui';
import {
  type RoomLeaving,
  RoomView,
  type RoomViewProps,
  TranslatorNotices,
  useDeclareSpokenLanguage,
} from '../../../rooms';
import type { MeetingRoomEvents, RoomSession } from '../../../rooms/entrance';
import { type PassState, usePassState } from '../api';
import type { GuestEntry, GuestPreferences } from '../guestEntry';
import './GuestRoomScreen.css';

export interface GuestRoomScreenProps {
  guest: GuestEntry;
  session: RoomSession;
  title: string;
  translationEnabled: boolean;
  told: MeetingRoomEvents;
  words: RoomViewProps['words'];
  isElsewhere: boolean;
  onPreferencesChange(changes: Partial<GuestPreferences>): void;
  onListenLanguageChange: RoomViewProps['onListenLanguageChange'];
  /** The room came back after a loss. */
  onReconnected(): void;
  /** The guest is out of the room, whatever the reason. */
  onLeave(how?: RoomLeaving): void;
  onOpenChange: RoomViewProps['onOpenChange'];
  onPageGone: RoomViewProps['onPageGone'];
  /** The guest wants to be out; `onLeave` follows. */
  onHangUp(): void;
}

/** The same room that members see, with what only a guest has to know. */
export default function GuestRoomScreen(props: GuestRoomScreenProps) {
  const { guest, session, told, translationEnabled, onPreferencesChange, onLeave } = props;
  const { meetingId, guestJwt, preferences } = guest;
  const { spokenLanguage, listenLanguage, voiceGender } = preferences;
  const [reconnections, setReconnections] = useState(0);
  const declaration = useDeclareSpokenLanguage({
    meetingId: guestJwt && meetingId,
    language: spokenLanguage,
    voice: voiceGender,
    isTranslating: translationEnabled,
    reconnections,
    declare: (...spoken) => new MeetingsApi().declareLanguage(...spoken),
  });
  const passState = usePassState(guest.guestJwtExpiresAt);

  return (
    <div className="guest-room">
      {passState !== 'ok' && <PassBanner state={passState} onRejoin={() => onLeave()} />}
      <RoomView
        session={session}
        meetingId={meetingId}
        title={props.title}
        listenLanguage={listenLanguage}
        spokenLanguage={spokenLanguage}
        translationEnabled={translationEnabled}
        voiceGender={voiceGender}
        participantNames={told.participantNames}
        knownLanguages={told.declaredLanguages}
        initialMicEnabled={preferences.micEnabled}
        initialCameraEnabled={preferences.cameraEnabled}
        words={props.words}
        isElsewhere={props.isElsewhere}
        onDevicesChange={onPreferencesChange}
        overlay={<TranslatorNotices told={told} declarationFailed={declaration.failed} />}
        onSpokenLanguageChange={(language) => onPreferencesChange({ spokenLanguage: language })}
        onVoiceGenderChange={(gender) => onPreferencesChange({ voiceGender: gender })}
        onListenLanguageChange={props.onListenLanguageChange}
        onReconnected={() => {
          setReconnections((count) => count + 1);
          props.onReconnected();
        }}
        onLeave={onLeave}
        onOpenChange={props.onOpenChange}
        onPageGone={props.onPageGone}
        onHangUp={props.onHangUp}
      />
      <DialogHost />
    </div>
  );
}

function PassBanner(props: { state: Exclude<PassState, 'ok'>; onRejoin(): void }) {
  const { state, onRejoin } = props;
  const { t } = useTranslation();
  return (
    <p className={`guest-pass guest-pass-${state}`} role="status">
      {t(state === 'expired' ? 'guest.passExpired' : 'guest.passExpiring')}{' '}
      <button type="button" onClick={onRejoin}>
        {t('guest.passRejoin')}
      </button>
    </p>
  );
}
