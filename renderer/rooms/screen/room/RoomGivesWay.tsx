import { areFilesUnderWay } from '../../meetingChat';
import { useGivingWay } from '../useGivingWay';
import { useTranscript } from './RoomTranscript';

/** For the window of a meeting that is over. */
export function RoomGivesWay() {
  const { isSaved } = useTranscript();
  useGivingWay('meeting', { wouldLose: () => !isSaved() || areFilesUnderWay() });
  return null;
}
