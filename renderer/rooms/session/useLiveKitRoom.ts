import { useState } from 'react';
import { useLastingEffect } from '../../core/ui';
import { CallRoom, type CallRoomOptions, type CallRoomState, NO_ROOM } from './callRoom';
import { useLatest } from './useLatest';

interface LiveKitRoom
  extends CallRoomState,
    Pick<CallRoom, 'connect' | 'disconnect' | 'toggleMicrophone' | 'toggleCamera'> {}

/** The media room of a call between two people. It is left when its screen goes. */
export function useLiveKitRoom(options: CallRoomOptions): LiveKitRoom {
  const latestOptions = useLatest(options);
  const [state, setState] = useState(NO_ROOM);
  const [{ connect, disconnect, toggleMicrophone, toggleCamera }] = useState(
    () =>
      new CallRoom(
        () => latestOptions.current,
        (changes) => setState((before) => ({ ...before, ...changes })),
      ),
  );
  useLastingEffect(() => () => void disconnect());
  return { ...state, connect, disconnect, toggleMicrophone, toggleCamera };
}
