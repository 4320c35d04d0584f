import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { logger } from '../../../core/log';
import {
  isAllowedByControl,
  isOrganizerOrCopresenter,
  type MeetingParticipantRecord,
} from '../../../core/meetings';
import { readName } from '../../../core/net';
import { useConversation } from '../../../core/sound';
import { useVideoEffects } from '../../camera';
import { useGuestTranslation, useRoomSubtitles } from '../../captions';
import { useDeclaredLanguages, useLatest, useRemoteParticipants } from '../../session';
import { useMeetingPeople } from '../people';
import { useScreenShare } from '../sharing';
import { roomPanelState, useSidePanel } from './roomPanelState';
import type { RoomViewProps } from './roomViewProps';
import { useGuestAnswers } from './useGuestAnswers';
import { useListenLanguage } from './useListenLanguage';
import { useRoomJoin } from './useRoomJoin';
import { useRoomVolumes } from './useRoomVolumes';
import { useRoomWatch } from './useRoomWatch';

export type RoomState = ReturnType<typeof useRoomState>;

/** All that the parts of a room's screen share. What is said in it has a state of its own. */
export function useRoomState(props: RoomViewProps) {
  const { session, meetingId, spokenLanguage, participantNames, knownLanguages } = props;
  const { onRoleChange } = props;
  const { myIdentity, myDisplayName, soyInvitado: isGuest } = session;
  const translationActive = props.translationEnabled ?? session.translationEnabled;
  const listening = useListenLanguage(props);
  const join = useRoomJoin(props, { listenLanguage: listening.language, translationActive });
  const { room, subscription, giveWay } = join;
  const { isElsewhere } = props;
  useEffect(() => {
    if (isElsewhere) giveWay();
  }, [isElsewhere, giveWay]);
  const others = useRemoteParticipants(room);
  const { microphone, camera } = join.isOn;
  const tellDevices = useEffectEvent(() => {
    const { microphone: micEnabled, camera: cameraEnabled } = join.getDeviceChoice();
    props.onDevicesChange?.({ micEnabled, cameraEnabled });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is told.
  useEffect(() => tellDevices(), [microphone, camera]);

  const names = useMemo(() => {
    const known = others.flatMap(({ identity, name }) => {
      const plain = readName(name);
      return plain ? [[identity, plain] as const] : [];
    });
    return new Map([...known, ...(participantNames ?? [])]);
  }, [others, participantNames]);
  const people = useMeetingPeople(meetingId, session);
  const { personas } = people;
  const declared = useDeclaredLanguages(room, others, {
    myIdentity,
    myDisplayName,
    spokenLanguage,
    translationActive,
    participantNames: useMemo(() => Object.fromEntries(names), [names]),
    serverLanguages: useMemo(
      () => withNewest(knownLanguages ?? new Map(), personas),
      [knownLanguages, personas],
    ),
  });
  useEffect(() => {
    for (const [identity, language] of Object.entries(declared.languages)) {
      subscription?.setParticipantLanguage(identity, language);
    }
  }, [subscription, declared.languages]);

  const { miPapel: myRole } = people;
  useEffect(() => onRoleChange?.(myRole), [myRole, onRoleChange]);
  const mayAnswerForGuests =
    meetingId !== undefined &&
    // Only the application can answer, and ask who is there.
    !isGuest &&
    isAllowedByControl(session.guestLanguageControl, { rol: myRole, esInvitado: isGuest });
  const guests = useGuestAnswers(useGuestTranslation(room, meetingId, translationActive));
  const subtitles = useRoomSubtitles(meetingId, isGuest, translationActive);
  const latestSubtitles = useLatest(subtitles);
  const [tileCaptionsOn, setTileCaptionsOn] = useState(true);
  useRoomWatch(props);

  const sidePanel = useSidePanel(translationActive);
  const available = {
    translation: true,
    chat: meetingId !== undefined,
    people: meetingId !== undefined && !isGuest && isOrganizerOrCopresenter(myRole),
  };
  const panel = {
    ...sidePanel,
    available,
    ...roomPanelState({
      ...sidePanel.choice,
      available,
      micOn: join.isOn.microphone,
      dropped: join.phase === 'dropped',
    }),
  };

  const hangUp = () => {
    props.onHangUp?.();
    join.leave();
    props.onLeave();
  };
  const isInRoom = join.phase === 'connecting' || join.phase === 'joined';
  useConversation('meeting', isInRoom, hangUp);
  const tellOpen = useEffectEvent(() => props.onOpenChange?.(isInRoom));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is told.
  useEffect(() => tellOpen(), [isInRoom]);
  // Some browsers cut the room's line before the page can say goodbye there: the others would look at a
  // still picture for long. Who is in the room with another page by now stays.
  const tellPageGone = useEffectEvent(() => props.onPageGone?.());
  useEffect(() => {
    if (!isInRoom) return;
    const tell = () => tellPageGone();
    addEventListener('pagehide', tell);
    return () => removeEventListener('pagehide', tell);
  }, [isInRoom]);

  return {
    props,
    ...join,
    isGuest,
    translationActive,
    /** What is said is shown in meetings, too, that nobody translates. */
    hasCaptions: translationActive || meetingId !== undefined,
    tileCaptionsOn,
    toggleTileCaptions: () => setTileCaptionsOn(!tileCaptionsOn),
    listening,
    others,
    names,
    declared,
    people,
    guests: mayAnswerForGuests ? guests : null,
    subtitles,
    panel,
    volumes: useRoomVolumes(subscription),
    screenShare: useScreenShare(room),
    background: useVideoEffects(room),
    async switchTranslation(on: boolean) {
      try {
        await props.onTranslationEnabledChange?.(on);
      } catch (error) {
        return logger.call.warn('[Sala] La traducción no cambia:', error);
      }
      const { estado, cambiar } = latestSubtitles.current;
      if (on && estado?.sePuedeCambiar && !estado.subtitulosPuestos) await cambiar(true);
    },
    /** The others hear of it only once the service translates into it, too. */
    async changeLanguage(language: string) {
      if (!(await listening.change(language))) return;
      // That also answers the question that may be open.
      declared.dismissAsk();
      props.onSpokenLanguageChange(language);
    },
    answerSpokenLanguage(language: string) {
      declared.dismissAsk();
      // Whoever asked hasn't heard the one that stands there already.
      if (language === spokenLanguage) declared.tellAgain();
      else props.onSpokenLanguageChange(language);
    },
    hangUp,
  };
}

/** What was told before a break may be old; who is there is read again after it. */
function withNewest(
  known: ReadonlyMap<string, string>,
  people: readonly MeetingParticipantRecord[],
): Record<string, string> {
  const newest = new Map(
    people.map((person) => [person.participantIdentity, person.spokenLanguage]),
  );
  const languages = [...known].map(([identity, told]) => [identity, newest.get(identity) || told]);
  return Object.fromEntries(languages);
}
