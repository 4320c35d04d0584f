import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import {
  GuestsTranslationPanel,
  NoTranslationNotice,
  SpokenLanguagePrompt,
  useUntranslatedNotice,
} from '../../captions';
import { useAudioUnlock } from '../../session';
import { ScreenShareNotices } from '../sharing';
import { RoomCaption } from './RoomCaption';
import type { RoomState } from './useRoomState';
import './RoomNotices.css';

/** What lies over the pictures: one notice below the other, and captions and questions at the bottom. */
export function RoomNotices({ state }: { state: RoomState }) {
  const { props, names, guests, panel, listening, declared, failedSwitch } = state;
  const { spokenLanguage, allowedLanguages, session } = props;
  const { t } = useTranslation();
  const audio = useAudioUnlock(state.room);
  const untranslated = useUntranslatedNotice(state.untranslated);
  return (
    <>
      <div className="room-notices">
        {audio.blocked && (
          <Button variant="primary" onClick={audio.unlock}>
            {t('meetings.room.enableAudio')}
          </Button>
        )}
        {state.isReconnecting && (
          <p className="room-notice" role="status">
            {t('meetings.room.reconnecting')}
          </p>
        )}
        {failedSwitch && (
          <PassingNotice onDismiss={state.dismissFailedSwitch}>
            {t(`meetings.room.${failedSwitch === 'microphone' ? 'micFailed' : 'cameraFailed'}`)}
          </PassingNotice>
        )}
        {listening.isRejected && (
          <PassingNotice onDismiss={listening.dismissRejection}>
            {t('meetings.room.listenLanguageRejected')}
          </PassingNotice>
        )}
        {props.overlay}
        <ScreenShareNotices share={state.screenShare} />
        {guests && panel.shown !== 'translation' && (
          <GuestsTranslationPanel
            {...guests}
            guests={guests.list}
            allowedLanguages={allowedLanguages}
            participantNames={names}
            myIdentity={session.myIdentity}
          />
        )}
        <NoTranslationNotice
          nombres={untranslated.identities.map((identity) => names.get(identity) || identity)}
          onDismiss={untranslated.dismiss}
        />
      </div>
      {state.hasCaptions && <RoomCaption state={state} />}
      {declared.askedBy !== null && (
        <SpokenLanguagePrompt
          askedBy={declared.askedBy}
          currentLanguage={spokenLanguage}
          allowedLanguages={allowedLanguages}
          onConfirm={state.answerSpokenLanguage}
          onDismiss={declared.dismissAsk}
        />
      )}
    </>
  );
}

/** Goes with a click. */
function PassingNotice({ onDismiss, children }: { onDismiss(): void; children: ReactNode }) {
  return (
    <div role="alert">
      <button type="button" className="room-notice" onClick={onDismiss}>
        {children}
      </button>
    </div>
  );
}
