import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ChatModal, MessageInfoLine, MessageReaders } from '../../chat';
import { formatTimeHM } from '../../core/times';
import { fetchMeetingReadBy, type MeetingReadReceipt } from './fetchMeetingReadBy';

interface MeetingMessageInfoModalProps {
  visible: boolean;
  messageId: string | undefined;
  sentAt: number | undefined;
  nameFor(userId: string): string;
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

function Info({ messageId, sentAt, nameFor, onClose }: InfoProps) {
  const { t, i18n } = useTranslation();
  const [receipts, setReceipts] = useState<MeetingReadReceipt[]>();
  useEffect(() => {
    let isOver = false;
    void fetchMeetingReadBy(messageId).then((found) => {
      if (!isOver) setReceipts(found);
    });
    return () => {
      isOver = true;
    };
  }, [messageId]);

  const readers = receipts?.map(({ userId, readAt }) => ({
    id: userId,
    name: nameFor(userId),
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
      <MessageReaders readers={readers} />
    </ChatModal>
  );
}
