import { useCallback, useEffect, useRef, useState } from 'react';
import { useLastingEffect } from '../../core/ui';
import type { CallSession } from './callSource';
import {
  connecting,
  type ListeningWishes,
  MeetingRoom,
  type MeetingRoomScreen,
  type MeetingRoomState,
} from './meetingRoom';
import { useLatest } from './useLatest';

export type MeetingRoomOptions = ListeningWishes & Omit<MeetingRoomScreen, 'getWishes' | 'show'>;

interface MeetingRoomJoin extends MeetingRoomState {
  leave(): void;
  /** The same for who is in the room from somewhere else. */
  giveWay(): void;
  /** Whose cameras have a tile; all of them when nobody is named. */
  showTiles(identities: string[]): void;
}

/**
 * Joins the room of a meeting or of a group's call, anew with each new session, and keeps what one hears
 * as the person wants it.
 */
export function useMeetingRoom(session: CallSession, options: MeetingRoomOptions): MeetingRoomJoin {
  const { translationActive, listenLanguage } = options;
  const latest = useLatest(options);
  const [state, setState] = useState(connecting);
  const joined = useRef<MeetingRoom>(null);
  const tiles = useRef<string[]>([]);
  const { subscription } = state;

  useLastingEffect(() => {
    const meetingRoom = new MeetingRoom(session, {
      meetingId: latest.current.meetingId,
      inputDeviceId: latest.current.inputDeviceId,
      outputDeviceId: latest.current.outputDeviceId,
      devices: latest.current.devices,
      getWishes: () => latest.current,
      show: (changes) => setState((before) => ({ ...before, ...changes })),
      onConnectionFailed: (error) => latest.current.onConnectionFailed(error),
      onReconnected: () => latest.current.onReconnected(),
    });
    joined.current = meetingRoom;
    void meetingRoom.join();
    return () => meetingRoom.leave();
  }, session);

  useEffect(() => {
    subscription?.setTranslationEnabled(translationActive);
    subscription?.setMyLanguage(listenLanguage);
  }, [subscription, translationActive, listenLanguage]);
  useEffect(() => subscription?.setVisiblesEnLaRejilla(tiles.current), [subscription]);

  const leave = useCallback(() => {
    joined.current?.leave();
    setState((before) => ({ ...before, room: null, subscription: null }));
  }, []);
  const giveWay = useCallback(() => {
    joined.current?.leave();
    setState((before) => ({ ...before, phase: 'replaced', isReconnecting: false }));
  }, []);
  const showTiles = useCallback(
    (identities: string[]) => {
      tiles.current = identities;
      subscription?.setVisiblesEnLaRejilla(identities);
    },
    [subscription],
  );
  return { ...state, leave, giveWay, showTiles };
}
