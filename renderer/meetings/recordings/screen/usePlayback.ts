/*
 * Reads a recording whole from the disk, makes an object URL of it and tracks whether it is
 * loading or playing. Reading takes time, so starting, stopping and unmounting raise one shared
 * counter, and a read whose number is no longer the latest ends without touching the state.
 * Playback is refused while the recorder is at work, and silencing the player drops a read that
 * hasn't finished.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { MicrophoneArbiter } from '../../../core/sound';
import type { MeetingRecording } from '../../../store';
import { MeetingRecorder } from '../recorder';
import { withLength } from './withLength';

const PIECE_BYTES = 4 * 1024 * 1024;

type Playback =
  | { phase: 'silent' }
  | { phase: 'loading'; id: number }
  | { phase: 'playing'; id: number; url: string };

const SILENT: Playback = { phase: 'silent' };

/** Plays one recording at a time. */
export function usePlayback() {
  const { t } = useTranslation();
  const [playback, setPlayback] = useState<Playback>(SILENT);
  const latest = useRef(0);

  const url = playback.phase === 'playing' ? playback.url : undefined;
  // The cleanup holds the URL of the render it came from, so the old audio is let go once another
  // phase or URL takes over.
  useEffect(() => () => URL.revokeObjectURL(url ?? ''), [url]);
  useEffect(
    () => () => {
      latest.current += 1;
    },
    [],
  );

  function stop(): void {
    latest.current += 1;
    setPlayback(SILENT);
  }

  // What is still being read would begin in the middle of a call.
  const dropUnread = useEffectEvent(() => {
    if (playback.phase === 'loading') stop();
  });
  useEffect(() => MicrophoneArbiter.onSilenced('player', () => dropUnread()), []);

  async function play(recording: MeetingRecording): Promise<void> {
    const { id } = recording;
    if (MeetingRecorder.comoVa().grabando) {
      showErrorNotice(t('actas.record.recording'));
      return;
    }
    latest.current += 1;
    const turn = latest.current;
    setPlayback({ phase: 'loading', id });
    try {
      const audio = await readRecording(recording);
      // Another one was chosen meanwhile, or the person has gone.
      if (turn !== latest.current) return;
      setPlayback({ phase: 'playing', id, url: URL.createObjectURL(audio) });
    } catch (error) {
      logger.general.error('[Actas] No se pudo preparar la reproducción:', error);
      // A failed read that was already replaced must not silence the newer one or show a notice.
      if (turn !== latest.current) return;
      setPlayback(SILENT);
      showErrorNotice(t('actas.list.audioGone'));
    }
  }

  return {
    playback,
    stop,
    toggle: (recording: MeetingRecording) =>
      playback.phase !== 'silent' && playback.id === recording.id ? stop() : void play(recording),
  };
}

/** Piece by piece into the engine's store, which keeps large ones on the disk: it may last for hours. */
async function readRecording({ ruta, duracion }: MeetingRecording): Promise<Blob> {
  const pieces: Blob[] = [];
  let start = 0;
  // The true total comes with the first answer; 1 only lets the loop begin. A file of 10 MiB read
  // in full pieces starts at 0, 4 and 8 MiB.
  let total = 1;
  while (start < total) {
    const answer = await desktopApi.actas.leerRango(ruta, start, PIECE_BYTES);
    if (!answer.success) throw new Error(answer.error);
    if (answer.bytes.length === 0) throw new Error('No audio');
    const bytes = answer.bytes as Uint8Array<ArrayBuffer>;
    pieces.push(new Blob([start === 0 ? withLength(bytes, duracion) : bytes]));
    // Counts the bytes read from the file: the first piece may have grown by the 11 bytes of the
    // length field, which would shift later reads.
    start += answer.bytes.length;
    total = answer.total;
  }
  return new Blob(pieces, { type: 'audio/webm' });
}
