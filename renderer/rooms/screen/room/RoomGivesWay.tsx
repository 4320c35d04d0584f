import { areFilesUnderWay } from '../../meetingChat';
import { WindowGivesWay } from '../WindowGivesWay';
import { useTranscript } from './RoomTranscript';

/** For the window of a meeting that is over. */
export function RoomGivesWay() {
  const { isSaved } = useTranscript();
  return (
    <WindowGivesWay conversation="meeting" wouldLose={() => !isSaved() || areFilesUnderWay()} />
  );
}
