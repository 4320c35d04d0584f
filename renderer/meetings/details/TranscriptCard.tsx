import { useEffect, useState } from 'react';
import type { MeetingRecord } from '../../core/meetings';
import { SubtitlesSection, useMeetingSubtitles } from '../../rooms';
import {
  MeetingTranscriptDownloads,
  type MeetingTranscriptStatus,
  readTranscriptStatus,
} from '../archive';

/** Whether what is said is written down, and what was. */
export function TranscriptCard({ meeting: { id, title } }: { meeting: MeetingRecord }) {
  const { estado, cambiar } = useMeetingSubtitles(id, true, { repitiendo: false });
  const [status, setStatus] = useState<MeetingTranscriptStatus>();
  useEffect(() => {
    let isLatest = true;
    setStatus(undefined);
    void readTranscriptStatus(id).then((read) => {
      if (isLatest) setStatus(read);
    });
    return () => {
      isLatest = false;
    };
  }, [id]);
  return (
    <div className="card meeting-transcript">
      <SubtitlesSection estado={estado} onCambiar={cambiar} />
      <MeetingTranscriptDownloads meetingId={id} status={status} title={title} />
    </div>
  );
}
