import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { logger } from '../../log';

export interface MediaPreviewState {
  videoRef: RefObject<HTMLVideoElement | null>;
  micEnabled: boolean;
  cameraEnabled: boolean;
  setMicEnabled: (on: boolean) => void;
  setCameraEnabled: (on: boolean) => void;
  /** Camera and microphone could not be had. */
  mediaDenied: boolean;
}

/** Holds camera and microphone open while `enabled`; the switches only silence their tracks. */
export function useMediaPreview(enabled = true): MediaPreviewState {
  const videoRef = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream>();
  const [micEnabled, setMicEnabled] = useState(true);
  const [cameraEnabled, setCameraEnabled] = useState(true);
  const [mediaDenied, setMediaDenied] = useState(false);

  // Before anyone can see or hear the tracks, so that no switch is late.
  const take = useEffectEvent((granted: MediaStream) => {
    switchTracks(granted, micEnabled, cameraEnabled);
    if (videoRef.current) videoRef.current.srcObject = granted;
    setStream(granted);
    setMediaDenied(false);
  });

  useEffect(() => {
    if (!enabled) return;
    let isStopped = false;
    let own: MediaStream | undefined;
    requestMedia().then(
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
  }, [enabled]);

  useEffect(() => {
    if (stream) switchTracks(stream, micEnabled, cameraEnabled);
  }, [stream, micEnabled, cameraEnabled]);

  return { videoRef, micEnabled, cameraEnabled, setMicEnabled, setCameraEnabled, mediaDenied };
}

/** Also rejects where the page has no devices to ask for at all. */
async function requestMedia(): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({ audio: true, video: true });
}

function switchTracks(stream: MediaStream, micEnabled: boolean, cameraEnabled: boolean): void {
  for (const track of stream.getAudioTracks()) track.enabled = micEnabled;
  for (const track of stream.getVideoTracks()) track.enabled = cameraEnabled;
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
