import i18next from 'i18next';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type fileService,
  openLocalFile,
  useSinglePlayer,
  VoicePlayerBar,
} from '../../../conversations';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { formatClock } from '../../../core/times';
import { useBlobUrlState } from '../../../people';

interface MeetingVoiceNoteProps {
  descargar(): ReturnType<typeof fileService.downloadFile>;
  esMia?: boolean;
}

/** Something spoken in the chat of a meeting. It is fetched when somebody wants to hear it. */
export function MeetingVoiceNote({ descargar, esMia = false }: MeetingVoiceNoteProps) {
  const { t } = useTranslation();
  const [address, hold] = useBlobUrlState();
  const [isLoading, setIsLoading] = useState(false);
  const player = useSinglePlayer(address ?? '', { playsAtOnce: true, onFailure: tellUnplayable });
  const { isPlaying, progress, duration } = player;

  const load = async () => {
    setIsLoading(true);
    const file = await fetchNote(descargar);
    setIsLoading(false);
    if (file) hold(file instanceof Blob ? URL.createObjectURL(file) : file);
  };
  return (
    <VoicePlayerBar
      isPlaying={isPlaying}
      isLoading={isLoading}
      progress={progress}
      duration={duration}
      isLocal={esMia}
      time={
        duration > 0
          ? `${formatClock(progress)} / ${formatClock(duration)}`
          : t('chat.messageTypes.audio')
      }
      onTogglePlay={address ? player.toggle : load}
    />
  );
}

/** Has said so when there is nothing to play. */
async function fetchNote(
  descargar: MeetingVoiceNoteProps['descargar'],
): Promise<Blob | string | undefined> {
  const answer = await descargar();
  if (!answer.success) {
    logger.messaging.error('[MeetingVoiceNote] La nota de voz no se pudo bajar');
    showErrorNotice(i18next.t('documentMessage.errorDownloading'));
    return undefined;
  }
  const local = await openLocalFile(answer.localPath);
  if (local.ok) return local.file;
  logger.messaging.error('[MeetingVoiceNote] No se pudo leer la nota de voz del disco');
  showErrorNotice(i18next.t('chat.voiceMessage.notAvailable'));
  return undefined;
}

function tellUnplayable(error: unknown): void {
  logger.messaging.error('[MeetingVoiceNote] No se pudo reproducir la nota de voz:', error);
  showErrorNotice(i18next.t('chat.voiceMessage.notAvailable'));
}
