import { useEffect } from 'react';
import type { ParticipantWindowData } from '../../../bridge';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { asRecord, safeJsonParse } from '../../core/net';
import { MicrophoneArbiter } from '../../core/sound';
import { Participant } from './participant';

/** Draws nothing: nobody ever sees this window. */
export function ParticipantWindow(): null {
  useEffect(() => (hasDesktop() ? startParticipant() : undefined), []);
  return null;
}

/** Answers how to end it. */
function startParticipant(): () => void {
  const { localTranslationWindow: desktop } = desktopApi;
  let participant: Participant | undefined;
  let isOver = false;

  const end = async () => {
    isOver = true;
    await participant?.end();
  };
  const removers = [
    desktop.onToggleMute(() => participant?.toggleMute()),
    MicrophoneArbiter.onSilenced('inPerson', () => participant?.muteByOthers()),
    desktop.onEndSession(async () => {
      logger.livekit.log('[ParticipantWindow] Recibido comando end-session');
      await end();
      if (participant) desktop.sendSessionEnded(participant.number);
    }),
  ];
  void readParticipantData().then((data) => {
    if (isOver || !data) return;
    // The screen hears of the window's end, and ends the session for both.
    participant = new Participant(data, desktop.sendParticipantStatus, () => window.close());
    // A call may have begun while the window was still opening.
    if (MicrophoneArbiter.isSilenced('inPerson')) participant.muteByOthers();
    void participant.join();
  });

  return () => {
    for (const remove of removers) remove();
    void end();
  };
}

async function readParticipantData(): Promise<ParticipantWindowData | null> {
  try {
    const data = await desktopApi.localTranslationWindow.getParticipantData();
    if (data) return data;
  } catch (error) {
    logger.livekit.error('[ParticipantWindow] El proceso principal no dio los datos:', error);
  }
  const data = readDataFromAddress();
  if (data) logger.livekit.warn('[ParticipantWindow] Sin datos por IPC: usando los de la URL');
  else logger.livekit.error('[ParticipantWindow] No hay datos del participante por ningún camino');
  return data;
}

function readDataFromAddress(): ParticipantWindowData | null {
  const text = new URLSearchParams(location.search).get('participantData') ?? '';
  const data = asRecord(safeJsonParse(text) ?? safeJsonParse(decode(text)));
  return data.token ? (data as ParticipantWindowData) : null;
}

/** The record may have been encoded once more than the address asks for. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
