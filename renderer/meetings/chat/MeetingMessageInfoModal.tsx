import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ChatModal, MessageInfoLine, MessageReaders } from '../../chat';
import { whileWanted } from '../../core/answers';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { formatTimeHM } from '../../core/times';
import { ContactsStore, contactUserId } from '../../people';
import { MeetingsStore } from '../store';
import { fetchMeetingReadBy, type MeetingReadReceipt } from './fetchMeetingReadBy';

interface MeetingMessageInfoModalProps {
  visible: boolean;
  meetingId: string;
  messageId: string | undefined;
  sentAt: number | undefined;
  /** As who wrote in the chat. */
  authorName(userId: string): string | undefined;
  onClose(): void;
}

/** When a message of a meeting was sent, and who has read it. */
export function MeetingMessageInfoModal(props: MeetingMessageInfoModalProps) {
  const { visible, messageId, ...info } = props;
  return visible && messageId ? <Info key={messageId} messageId={messageId} {...info} /> : null;
}

interface InfoProps extends Omit<MeetingMessageInfoModalProps, 'visible'> {
  messageId: string;
}

function Info({ meetingId, messageId, sentAt, authorName, onClose }: InfoProps) {
  const { t, i18n } = useTranslation();
  const [receipts, setReceipts] = useState<MeetingReadReceipt[] | null>();
  const nameOf = useKnownNames(meetingId);
  useEffect(() => {
    let stopWaiting = () => {};
    const ask = () => {
      stopWaiting();
      stopWaiting = whileWanted(fetchMeetingReadBy(messageId), setReceipts);
    };
    ask();
    const stopListening = addListeners(messagingSocketService, { connect: ask });
    return () => {
      stopWaiting();
      stopListening();
    };
  }, [messageId]);

  const readers = receipts?.map(({ userId, readAt }) => ({
    id: userId,
    name: nameOf(userId) || authorName(userId) || t('common.unknownUser'),
    time: readAt && formatTimeHM(readAt, i18n.language),
  }));
  return (
    <ChatModal title={t('chat.messageInfo.title')} onClose={onClose}>
      {sentAt ? (
        <dl className="message-info">
          <MessageInfoLine name={t('chat.messageInfo.sent')}>
            {formatTimeHM(sentAt, i18n.language)}
          </MessageInfoLine>
        </dl>
      ) : null}
      {receipts === null ? <p>{t('bloqueos.error')}</p> : <MessageReaders readers={readers} />}
    </ChatModal>
  );
}

/** Of contacts, and of who takes part in the meeting. */
function useKnownNames(meetingId: string): (userId: string) => string | undefined {
  const contacts = ContactsStore((state) => state.contacts);
  const meeting = MeetingsStore(({ meetings }) => meetings.find(({ id }) => id === meetingId));
  useEffect(() => void MeetingsStore.getState().fetchMeeting(meetingId), [meetingId]);

  return (wanted) => {
    const contact = contacts.find((one) => contactUserId(one) === wanted);
    const participant = meeting?.participants.find(({ userId, participantIdentity }) =>
      [userId, participantIdentity].includes(wanted),
    );
    return contact?.displayName || contact?.username || participant?.displayName;
  };
}
