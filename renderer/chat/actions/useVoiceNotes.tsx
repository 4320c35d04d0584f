import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '../../core/ui';
import { quoteLine } from '../previews';
import type { ChatTarget } from './sendPickedFile';
import { sendPreparedNote, sendVoiceNote, type VoiceNote } from './sendVoiceNote';

/** Sends voice notes, and asks what becomes of one that did not go. */
export function useVoiceNotes(target: ChatTarget) {
  const { t } = useTranslation();
  const [unsent, setUnsent] = useState<readonly VoiceNote[]>([]);
  const [note] = unsent;
  const keep = (failed: VoiceNote | null) => {
    if (failed) setUnsent((notes) => [...notes, failed]);
  };
  const drop = () => setUnsent((notes) => notes.slice(1));

  const question: ReactNode = note && (
    <ConfirmDialog
      visible
      type="error"
      title={t('files.uploadErrors.uploadError')}
      message={quoteLine({ kind: 'audio', texto: '', seconds: note.duration }, t)}
      confirmText={t('common.retry')}
      onConfirm={() => {
        drop();
        void sendPreparedNote(note).then(keep);
      }}
      onCancel={drop}
    />
  );
  return {
    question,
    send: async (address: string, seconds: number, replyToId: string | null) =>
      keep(await sendVoiceNote(target, address, seconds, replyToId)),
  };
}
