import { FileText, MessagesSquare } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MessageBubble } from '../../chat';
import { isDarkColor, speakerColor } from '../../core/colors';
import { AuthStore } from '../../core/session';
import { formatTimeHM } from '../../core/times';
import { Badge, breakable, EmptyState, Spinner, useTheme } from '../../core/ui';
import { AdjuntoDeChat, type MeetingChatMessage } from '../../rooms';
import { SegmentedButton } from '../SegmentedButton';
import type { SharedFile } from './sharedFilesOf';
import { useMeetingArchive } from './useMeetingArchive';
import { WhenSeen } from './WhenSeen';
import './MeetingArchive.css';

/** What is left of a meeting's chat. */
export function MeetingArchive({ meetingId, hasChat }: { meetingId: string; hasChat: boolean }) {
  const { t } = useTranslation();
  const { messages, files, loading, truncated, error } = useMeetingArchive(meetingId, hasChat);
  const [showsFiles, setShowsFiles] = useState(false);
  return (
    <section className="card meeting-archive">
      <h2>
        <MessagesSquare size={18} />
        {t('meetings.archive.title')}
      </h2>
      <div className="segments segments-filling">
        <SegmentedButton active={!showsFiles} onClick={() => setShowsFiles(false)}>
          {t('meetings.archive.conversation')}
        </SegmentedButton>
        <SegmentedButton active={showsFiles} onClick={() => setShowsFiles(true)}>
          {t('meetings.archive.files')}
          {files.length > 0 && <Badge>{files.length}</Badge>}
        </SegmentedButton>
      </div>
      {loading ? (
        <Spinner size={32} />
      ) : (
        <>
          {(truncated || error) && <p>{t('meetings.archive.partial')}</p>}
          {showsFiles ? (
            <MeetingArchiveFiles files={files} />
          ) : (
            <MeetingArchiveMessages messages={messages} />
          )}
        </>
      )}
    </section>
  );
}

function MeetingArchiveMessages({ messages }: { messages: MeetingChatMessage[] }) {
  const { t } = useTranslation();
  if (messages.length === 0)
    return <EmptyState icon={<MessagesSquare size={28} />}>{t('call.chat.noMessages')}</EmptyState>;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled with the keys.
    <ul tabIndex={0} aria-label={t('meetings.archive.conversation')}>
      {messages.map((message) => (
        <li key={message.id}>
          <ArchivedMessage message={message} />
        </li>
      ))}
    </ul>
  );
}

function ArchivedMessage({ message }: { message: MeetingChatMessage }) {
  const { t } = useTranslation();
  const { author, text, attachment, sentAt } = message;
  const isMine = AuthStore((state) => state.user?.id) === author.id;
  const { colors } = useTheme().theme;
  const senderName = author.name || (author.kind === 'guest' && t('call.chat.guest'));
  const time = useTimeText();
  return (
    <MessageBubble
      isMine={isMine}
      bubbleColor={isMine ? colors.primary : colors.surface}
      timeColor={colors.textSecondary}
      time={time(sentAt)}
      senderName={!isMine && senderName}
      senderColor={speakerColor(author.name, { sobreFondoOscuro: isDarkColor(colors.surface) })}
    >
      {attachment && (
        <WhenSeen>
          <AdjuntoDeChat message={{ ...message, attachment }} />
        </WhenSeen>
      )}
      {text && (
        <p className="message-text" dir="auto">
          {breakable(text)}
        </p>
      )}
    </MessageBubble>
  );
}

function MeetingArchiveFiles({ files }: { files: SharedFile[] }) {
  const { t } = useTranslation();
  const time = useTimeText();
  if (files.length === 0)
    return <EmptyState icon={<FileText size={28} />}>{t('meetings.archive.noFiles')}</EmptyState>;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled with the keys.
    <ul tabIndex={0} aria-label={t('meetings.archive.files')}>
      {files.map((file) => (
        <li key={file.fileId} className="archived-file">
          <FileText size={18} />
          <div>
            {file.name && <strong dir="auto">{breakable(file.name)}</strong>}
            <p dir="auto">{[file.sharedBy, time(file.sharedAt)].filter(Boolean).join(' · ')}</p>
            <WhenSeen>
              <AdjuntoDeChat message={messageOf(file)} />
            </WhenSeen>
          </div>
        </li>
      ))}
    </ul>
  );
}

function messageOf({ messageId, sharedBy, sharedAt, ...attachment }: SharedFile) {
  return {
    id: messageId,
    meetingId: '',
    author: { id: '', name: sharedBy, kind: 'user' as const },
    text: '',
    sentAt: sharedAt,
    state: 'sent' as const,
    repliedToId: null,
    attachment,
  };
}

/** Nothing for a message whose time isn't known. */
function useTimeText(): (time: number) => string {
  const { i18n } = useTranslation();
  return (time) => (time > 0 ? formatTimeHM(time, i18n.language) : '');
}
