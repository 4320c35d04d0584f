import '../../renderer/app/main';
import { createRoot } from 'react-dom/client';
import {
  type RecordedNote,
  useMessagesStore,
  VoiceMessageBubble,
  VoiceMessageService,
  VoiceRecorder,
  voiceNoteToMp3,
} from '../../renderer/conversations';
import { currentAccountId } from '../../renderer/core/session';
import { directConversationId } from '../../renderer/store';

export interface Peer {
  id: string;
  username: string;
  language: string;
}

/** A chat of nothing but voice notes, in front of the running application. */
function VoiceChat({ peer }: { peer: Peer }) {
  const { messages, updateMessage, sendFileMessage } = useMessagesStore();

  async function send({ address, seconds: duration }: RecordedNote) {
    const service = VoiceMessageService.getInstance();
    const recording = service.getLastRecordedBlob();
    if (!recording) throw new Error('There is no recording');
    const note = await voiceNoteToMp3(recording);
    const file = new File([note], `voice_${Date.now()}.mp3`, { type: note.type });
    const { name, size, type } = file;
    await sendFileMessage(
      { receiverId: peer.id },
      { name, size, type, duration, open: async () => file },
    );
    service.revokeBlobUrl(address);
  }

  return (
    <>
      {messages.map((message) => (
        <VoiceMessageBubble key={message.id} message={message} onUpdateMessage={updateMessage} />
      ))}
      <VoiceRecorder onRecordingComplete={send} onRecordingCancelled={() => {}} />
    </>
  );
}

export async function openVoiceChat(peer: Peer): Promise<void> {
  const id = directConversationId(currentAccountId() ?? '', peer.id);
  const { setCurrentConversation, loadMessages } = useMessagesStore.getState();
  setCurrentConversation({ id, user_id: peer.id, username: peer.username });
  await loadMessages(id);
  const place = document.createElement('section');
  place.ariaLabel = 'voice chat';
  place.style.cssText = 'position: fixed; inset: 60px 40px auto; background: var(--sheet)';
  document.body.append(place);
  createRoot(place).render(<VoiceChat peer={peer} />);
}

Object.assign(window, { openVoiceChat });
