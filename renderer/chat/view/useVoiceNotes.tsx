import i18next from 'i18next';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { create } from 'zustand';
import { VoiceMessageService, voiceNoteToMp3 } from '../../conversations';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { ConfirmDialog } from '../../core/ui';
import { watchAccount } from '../../store';
import { quoteLine } from '../previews';
import type { ChatViewProps, VoiceNote } from '../types';

interface KeptNote extends VoiceNote {
  id: string;
  conversationId: string | undefined;
  /** Else it was interrupted, and its speaker hasn't said yet that it shall go. */
  hasFailed: boolean;
}

/** The person has nothing else of what they said. Never on the disk, as drafts. */
const keptNotes = create<{ notes: readonly KeptNote[] }>()(() => ({ notes: [] }));

export function forgetVoiceNotes(): void {
  keptNotes.setState({ notes: [] });
}

/** Sends the voice notes of a conversation, and asks there what becomes of one that did not go. */
export function useVoiceNotes(
  conversationId: string | undefined,
  send: ChatViewProps['onSendVoice'],
) {
  const { t } = useTranslation();
  /** The person is asked about them when the conversation is opened again. */
  const [putOff, setPutOff] = useState<readonly KeptNote[]>([]);
  const isAsked = (one: KeptNote) => one.conversationId === conversationId && !putOff.includes(one);
  // In a meeting's room its chat takes none.
  const note = keptNotes(({ notes }) => send && notes.find(isAsked));
  // One may be ready, or fail, when its speaker has left the conversation, or Tavio.
  const [isSameAccount] = useState(watchAccount);

  const keep = (voiceNote: VoiceNote, hasFailed: boolean) => {
    if (!isSameAccount()) return;
    const kept = { ...voiceNote, id: crypto.randomUUID(), conversationId, hasFailed };
    keptNotes.setState(({ notes }) => ({ notes: [...notes, kept] }));
  };
  const sendOrKeep = async (voiceNote: VoiceNote) => {
    const isSent = await send?.(voiceNote).catch(() => false);
    if (!isSent) keep(voiceNote, true);
  };
  const drop = () =>
    keptNotes.setState(({ notes }) => ({ notes: notes.filter((one) => one !== note) }));

  const question: ReactNode = note && (
    <ConfirmDialog
      // A new dialog for each note: it takes no press that was meant for the one before.
      key={note.id}
      visible
      type={note.hasFailed ? 'error' : 'info'}
      title={t(note.hasFailed ? 'files.uploadErrors.uploadError' : 'voiceRecorder.interrupted')}
      message={quoteLine({ kind: 'audio', texto: '', seconds: note.seconds }, t)}
      confirmText={t(note.hasFailed ? 'common.retry' : 'common.send')}
      cancelText={t('common.delete')}
      onConfirm={() => {
        drop();
        void sendOrKeep(note);
      }}
      onCancel={drop}
      onClose={() => setPutOff([...putOff, note])}
    />
  );
  return {
    question,
    /** What was recorded last. */
    async take(recorded: Omit<VoiceNote, 'audio'> & { address: string; isInterrupted: boolean }) {
      const { address, isInterrupted, ...about } = recorded;
      const audio = await takeRecordedVoiceNote(address);
      if (!audio) return;
      if (isInterrupted) keep({ ...about, audio }, false);
      else await sendOrKeep({ ...about, audio });
    },
  };
}

/** As others can play it. Null when it can't be made so, which the person has been told. */
async function takeRecordedVoiceNote(address: string): Promise<File | null> {
  const service = VoiceMessageService.getInstance();
  const recording = service.getLastRecordedBlob();
  // The next note may be recorded while this one is on its way.
  service.clearLastRecordedBlob();
  service.revokeBlobUrl(address);
  try {
    if (!recording) throw new Error('No recorded audio blob available');
    logger.messaging.log('[ChatScreen] Original format:', recording.type);
    const audio = await voiceNoteToMp3(recording);
    logger.messaging.log('[ChatScreen] Audio comprimido a MP3');
    return new File([audio], `voice_${Date.now()}.mp3`, { type: 'audio/mpeg' });
  } catch (error) {
    logger.messaging.error('[ChatScreen] Audio conversion failed:', error);
    showErrorNotice(i18next.t('chat.audioConversionFailed'));
    return null;
  }
}
