/*
 * Shows one of four views of a group's call, asked for in a fixed order: the error, the farewell,
 * the connecting message, the room. The route state and the groups store give the id and the name,
 * from which one call source is made; useGroupCallSession joins through it and gives back the
 * session, the problem and the end. The room reports through hangUp, end and fail, and lends its
 * words through a ref, so that the farewell can still offer them once the room is gone.
 */
import { Download } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { useConversation } from '../../../core/sound';
import { Button, Spinner } from '../../../core/ui';
import { GroupsStore } from '../../../people';
import { type SpokenWords, TIME_TO_SAVE_MS, useGivingWay } from '../../../rooms';
import { GroupCallSource } from '../GroupCallSource';
import { GroupCallRoom } from './GroupCallRoom';
import { useGroupCallSession } from './useGroupCallSession';
import './GroupCallScreen.css';

export interface GroupCallRouteState {
  groupId?: string;
  groupName?: string;
  callSessionId?: string;
  translationEnabled?: boolean;
  voiceFingerprintId?: string;
  initialMicEnabled?: boolean;
  initialCameraEnabled?: boolean;
  inputDeviceId?: string;
  outputDeviceId?: string;
}

/** The call of a group, joined by whoever opens it. */
export function GroupCallScreen() {
  // The router holds null where a screen was opened without state; the empty object lets each
  // field take its default.
  const route: GroupCallRouteState = useLocation().state ?? {};
  const { groupId = '', callSessionId, translationEnabled = false, voiceFingerprintId } = route;
  const { t } = useTranslation();
  const ownName = GroupsStore(({ groups }) => groups.find(({ id }) => id === groupId)?.name);
  // An empty name falls through as a missing one does: the store's name comes first, then the one
  // the opener passed along, then the translated stand-by.
  const groupName = ownName || route.groupName || t('common.unknownGroup');
  // Kept from the first render on, so that joining and leaving go through the same source. A group
  // name that changes later reaches the views, but not this source.
  const [source] = useState(() =>
    GroupCallSource({
      groupId,
      groupName,
      callSessionId,
      translationEnabled,
      voiceFingerprintId,
    }),
  );
  const words = useRef<SpokenWords>(null);
  const call = useGroupCallSession(source, route, words);
  const { session, problem, isOver, unsavedWords, hangUp, close } = call;
  const isTalking = problem === null && !isOver;
  useConversation('call', isTalking, hangUp);
  // Without unsaved words the comparison sees undefined, which is not false, so nothing counts as
  // lost.
  useGivingWay('call', { isTalking, wouldLose: () => unsavedWords?.isSaved() === false });

  // The room is left with its screen, at once; the service may take a moment.
  if (problem !== null) return <GroupCallErrorView error={problem} onGoBack={close} />;
  // A failure leaves the call too and so sets isOver as well; asked for before the problem, this
  // would hide the reason behind the farewell.
  if (isOver) {
    return <GroupCallOver text={call.farewell} unsavedWords={unsavedWords} onClose={close} />;
  }
  if (!session) return <GroupCallConnectingView groupName={groupName} />;
  return (
    <GroupCallRoom
      session={session}
      groupName={groupName}
      route={route}
      connecting={<GroupCallConnectingView groupName={groupName} />}
      ref={words}
      onHangUp={hangUp}
      onOver={call.end}
      onFailed={call.fail}
    />
  );
}

/** Closes by itself, but leaves who wants to keep what was said the time to save it. */
function GroupCallOver(props: { text: string; unsavedWords: SpokenWords | null; onClose(): void }) {
  const { unsavedWords, onClose } = props;
  const { t } = useTranslation();
  const [isSaving, setIsSaving] = useState(false);
  // The parent passes a new function on each render; the effect event calls the latest one without
  // starting the timer again.
  const close = useEffectEvent(onClose);
  // The timer runs only once there are words to save. A press on download ends it for good, and
  // from then on the screen waits for the person to close it.
  const isWaiting = unsavedWords !== null && !isSaving;
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(close, TIME_TO_SAVE_MS);
    return () => clearTimeout(timer);
  }, [isWaiting]);
  const save = () => {
    setIsSaving(true);
    unsavedWords?.save();
  };
  return (
    <main className="group-call-message stage">
      <p role="status">{props.text}</p>
      {unsavedWords && (
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.close')}
          </Button>
          <Button variant="link" onClick={save}>
            <Download size={16} />
            {t('call.translationPanel.download')}
          </Button>
        </>
      )}
    </main>
  );
}

function GroupCallConnectingView({ groupName }: { groupName: string }) {
  const { t } = useTranslation();
  return (
    <main className="group-call-message stage">
      <Spinner size={48} label="" />
      <p role="status">{t('groups.call.connectingTo', { groupName })}</p>
    </main>
  );
}

function GroupCallErrorView({ error, onGoBack }: { error: string; onGoBack(): void }) {
  const { t } = useTranslation();
  return (
    <main className="group-call-message stage">
      <span className="group-call-mark" aria-hidden>
        !
      </span>
      <h1>{t('groups.call.errorConnecting')}</h1>
      <p role="alert">{error}</p>
      <Button variant="outline" onClick={onGoBack}>
        {t('groups.call.goBack')}
      </Button>
    </main>
  );
}
