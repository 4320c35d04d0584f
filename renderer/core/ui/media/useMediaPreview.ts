import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { logger } from '../../log';
import { onSleep } from '../../onSleep';

export interface MediaPreviewState {
  videoRef: RefObject<HTMLVideoElement | null>;
  micEnabled: boolean;
  cameraEnabled: boolean;
  setMicEnabled: (on: boolean) => void;
  setCameraEnabled: (on: boolean) => void;
  /** Neither camera nor microphone could be had. */
  mediaDenied: boolean;
  /** The one of them that could not be had. */
  missingDevice: 'microphone' | 'camera' | null;
}

/** What the person wants of their devices. */
export type MediaChoice = Pick<MediaPreviewState, 'micEnabled' | 'cameraEnabled'>;

const BOTH_ON: MediaChoice = { micEnabled: true, cameraEnabled: true };

/**
 * Holds camera and microphone open while `enabled`; the switches only silence their tracks. What is off at
 * first isn't opened before its switch is pressed.
 */
export function useMediaPreview(enabled = true, atFirst = BOTH_ON): MediaPreviewState {
  const videoRef = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream>();
  const [micEnabled, setMicEnabled] = useState(atFirst.micEnabled);
  const [cameraEnabled, setCameraEnabled] = useState(atFirst.cameraEnabled);
  const [wanted, setWanted] = useState<Devices>({ audio: false, video: false });
  const { audio, video } = wanted;
  if ((micEnabled && !audio) || (cameraEnabled && !video)) {
    setWanted({ audio: audio || micEnabled, video: video || cameraEnabled });
  }
  const [mediaDenied, setMediaDenied] = useState(false);
  const missingDevice = stream ? missingIn(stream, wanted) : null;
  /** Somebody may have allowed since what they had refused. What is off by now isn't opened. */
  const askAgain = (changes: Partial<MediaChoice>, kind = missingDevice) => {
    if (!mediaDenied && (!missingDevice || missingDevice !== kind)) return;
    const choice = { micEnabled, cameraEnabled, ...changes };
    setWanted({ audio: choice.micEnabled, video: choice.cameraEnabled });
  };

  // Before anyone can see or hear the tracks, so that no switch is late.
  const take = useEffectEvent((granted: MediaStream) => {
    switchTracks(granted, micEnabled, cameraEnabled);
    if (videoRef.current) videoRef.current.srcObject = granted;
    setStream(granted);
    setMediaDenied(false);
  });

  useEffect(() => {
    if (!enabled || !(wanted.audio || wanted.video)) return;
    let isStopped = false;
    let own: MediaStream | undefined;
    requestMedia(wanted).then(
      (granted) => {
        if (isStopped) return stopTracks(granted);
        own = granted;
        take(granted);
      },
      (cause) => {
        logger.call.warn('[Previa] Sin acceso a cámara o micrófono:', cause);
        if (!isStopped) setMediaDenied(true);
      },
    );
    return () => {
      isStopped = true;
      if (own) stopTracks(own);
      setStream(undefined);
    };
  }, [enabled, wanted]);
  const heedPermission = useEffectEvent(() => askAgain({}));
  useEffect(() => watchPermissions(() => heedPermission()), []);

  // Who opens their laptop again hasn't looked into the mirror yet.
  useEffect(
    () =>
      onSleep(() => {
        setMicEnabled(false);
        setCameraEnabled(false);
      }),
    [],
  );
  useEffect(() => {
    if (stream) switchTracks(stream, micEnabled, cameraEnabled);
  }, [stream, micEnabled, cameraEnabled]);

  return {
    videoRef,
    micEnabled,
    cameraEnabled,
    setMicEnabled(on) {
      setMicEnabled(on);
      if (on) askAgain({ micEnabled: on }, 'microphone');
    },
    setCameraEnabled(on) {
      setCameraEnabled(on);
      if (on) askAgain({ cameraEnabled: on }, 'camera');
    },
    mediaDenied,
    missingDevice,
  };
}

interface Devices {
  audio: boolean;
  video: boolean;
}

/** Also rejects where the page has no devices to ask for at all. */
async function requestMedia(wanted: Devices): Promise<MediaStream> {
  const { mediaDevices } = navigator;
  try {
    return await mediaDevices.getUserMedia(wanted);
  } catch (cause) {
    if (!wanted.audio || !wanted.video) throw cause;
    // Together they fail where only one of them is missing.
    const tracks: MediaStreamTrack[] = [];
    for (const device of [{ audio: true }, { video: true }]) {
      const alone = await mediaDevices.getUserMedia(device).catch(() => null);
      tracks.push(...(alone?.getTracks() ?? []));
    }
    if (tracks.length === 0) throw cause;
    return new MediaStream(tracks);
  }
}

/** Hears when a device is allowed after it was refused, in browsers that tell it. */
function watchPermissions(listener: () => void): () => void {
  const watching = new AbortController();
  for (const name of ['microphone', 'camera'] as const) {
    const heed = (permission: PermissionStatus) => {
      const tell = () => permission.state !== 'denied' && listener();
      permission.addEventListener('change', tell, { signal: watching.signal });
    };
    navigator.permissions?.query({ name }).then(heed, () => {});
  }
  return () => watching.abort();
}

function missingIn(stream: MediaStream, wanted: Devices): MediaPreviewState['missingDevice'] {
  if (wanted.audio && stream.getAudioTracks().length === 0) return 'microphone';
  return wanted.video && stream.getVideoTracks().length === 0 ? 'camera' : null;
}

function switchTracks(stream: MediaStream, micEnabled: boolean, cameraEnabled: boolean): void {
  for (const track of stream.getAudioTracks()) track.enabled = micEnabled;
  for (const track of stream.getVideoTracks()) track.enabled = cameraEnabled;
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
