import { useTranslation } from 'react-i18next';
import { transcriptFileName } from '../../captions';
import { useTranscript } from './RoomTranscript';
import { saveTextFile } from './saveTextFile';
import type { RoomState } from './useRoomState';

/** Saves what has been said in the room; nothing where nobody has said anything. */
export function useSaveTranscript({ names, props }: RoomState): (() => void) | undefined {
  const { t, i18n } = useTranslation();
  const { entries, toText } = useTranscript();
  if (entries.length === 0) return undefined;
  return () => {
    const { myDisplayName, roomName } = props.session;
    const text = toText(i18n.language || 'es', names, myDisplayName, t('call.people.guest'));
    saveTextFile(transcriptFileName(roomName), text);
  };
}
