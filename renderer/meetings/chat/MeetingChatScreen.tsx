import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate, useParams } from 'react-router';
import { type ChatItem, ChatView, ForwardModal, TranslateToModal } from '../../chat';
import { readMeetingConversations } from '../../conversations';
import { AuthStore } from '../../core/session';
import { IconButton } from '../../core/ui';
import { ContactsStore, contactUserId } from '../../people';
import {
  CLOSED_CHAT_KEYS,
  MeetingImageGroup,
  renderMeetingBody,
  renderMeetingReply,
  UploadingNotice,
  useOpenMeetingChat,
} from '../../rooms';
import { readMeetingChatWords } from '../../store';
import { MeetingsStore } from '../store';
import { forwardMeetingText } from './forwardMeetingText';
import { MeetingMessageInfoModal } from './MeetingMessageInfoModal';
import { sendMeetingFiles } from './sendMeetingFiles';
import './MeetingChatScreen.css';

/** What was written in a meeting, also before it began and after it ended. */
export function MeetingChatScreen() {
  const { meetingId } = useParams();
  const myId = AuthStore((state) => state.user?.id) ?? '';
  return meetingId ? (
    <MeetingConversation key={`${myId} ${meetingId}`} meetingId={meetingId} myId={myId} />
  ) : null;
}

function MeetingConversation({ meetingId, myId }: { meetingId: string; myId: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const languageOf = useMemo(() => writerLanguageIn(meetingId), [meetingId]);
  const { adapter, isUploading, unavailable } = useOpenMeetingChat(meetingId, myId, languageOf);
  const { attach, getById, items, paginacion, translate } = adapter;
  const [translated, setTranslated] = useState<ChatItem | null>(null);
  const [forwarded, setForwarded] = useState<ChatItem | null>(null);
  const [explained, setExplained] = useState<ChatItem | null>(null);
  const renderReplyPreview = useMemo(() => renderMeetingReply({ getById }), [getById]);
  const title = useTitle(meetingId);
  const isCancelled = useMemo(
    () =>
      readMeetingConversations(myId).some(
        ({ id, status }) => id === meetingId && status === 'cancelled',
      ),
    [myId, meetingId],
  );
  const closed = unavailable
    ? CLOSED_CHAT_KEYS[unavailable]
    : isCancelled && 'meetings.details.cancelledNotice';

  return (
    <div className="meeting-chat">
      <header className="meeting-chat-header">
        <IconButton label={t('common.back')} onClick={() => navigate('/')}>
          <ArrowLeft size={18} />
        </IconButton>
        <h1 dir="auto">{title ?? t('meetings.archive.conversation')}</h1>
      </header>
      <ChatView
        adapter={adapter}
        draftOf={`meeting_${meetingId}`}
        renderBody={renderMeetingBody}
        renderReplyPreview={renderReplyPreview}
        onLoadMore={paginacion.cargarMas}
        hasMore={paginacion.hayMas}
        loadingMore={paginacion.trayendo}
        onTranslate={setTranslated}
        onForward={setForwarded}
        onInfo={setExplained}
        onDropFiles={(files) => sendMeetingFiles(attach, files)}
        // In a meeting a voice note is a file like any other.
        onSendVoice={({ audio }) => sendMeetingFiles(attach, [audio])}
        groupImages
        renderImageGroup={(group) => (
          <MeetingImageGroup
            items={group}
            adapter={adapter}
            onForward={setForwarded}
            onInfo={setExplained}
          />
        )}
        notice={isUploading && <UploadingNotice />}
        closed={closed ? t(closed) : undefined}
      />
      <TranslateToModal
        visible={translated !== null}
        onClose={() => setTranslated(null)}
        onElegir={(language) => {
          if (translated) void translate(translated, language);
        }}
      />
      <ForwardModal
        visible={forwarded !== null}
        messageCount={1}
        onClose={() => setForwarded(null)}
        onForward={(recipientIds) => {
          setForwarded(null);
          if (forwarded) void forwardMeetingText(forwarded.text, recipientIds);
        }}
      />
      <MeetingMessageInfoModal
        visible={explained !== null}
        meetingId={meetingId}
        messageId={explained?.id}
        sentAt={explained?.sentAt}
        authorName={(userId) => items.find(({ author }) => author.id === userId)?.author.name}
        onClose={() => setExplained(null)}
      />
    </div>
  );
}

/** What contacts prefer, and what the others said in the meeting that they speak. */
function writerLanguageIn(meetingId: string) {
  return async (writerId: string): Promise<string | undefined> => {
    const { contacts } = ContactsStore.getState();
    const contact = contacts.find((one) => contactUserId(one) === writerId);
    if (contact?.preferredLanguage) return contact.preferredLanguage;
    const meeting = await MeetingsStore.getState().fetchMeeting(meetingId);
    return meeting?.participants.find(({ userId }) => userId === writerId)?.spokenLanguage;
  };
}

/** Null when the meeting has none; empty until that is known. */
function useTitle(meetingId: string): string | null {
  const [title, setTitle] = useState<string | null>('');
  useEffect(() => {
    readMeetingChatWords().then(
      (words) => setTitle(words.get(meetingId)?.title || null),
      () => setTitle(null),
    );
  }, [meetingId]);
  return title;
}
