import { Pencil, Reply } from 'lucide-react';
import { useCallback, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { quoteEssentials, quoteLine } from '../previews';
import type { ChatActionResult, ChatItem, ChatViewProps, VoiceNote } from '../types';
import { MessageComposer } from './MessageComposer';
import { MessageList } from './MessageList';
import { typingText } from './typingText';
import { useVoiceNotes } from './useVoiceNotes';
import './ChatView.css';

/** The messages of any chat, and the place to write. Each conversation gets a view of its own. */
export function ChatView(props: ChatViewProps) {
  const { adapter, selection, selectionBar } = props;
  const { t } = useTranslation();
  const [replyTo, setReplyTo] = useState<ChatItem | null>(null);
  const [begun, setCorrected] = useState<ChatItem | null>(null);
  // It may be deleted meanwhile.
  const corrected = begun && adapter.items.some(({ id }) => id === begun.id) ? begun : null;
  const [filesBegun, countFiles] = useReducer((count: number) => count + 1, 0);
  const isSelecting = selection?.active ?? false;
  const typing = typingText(adapter.typingNames, t);

  const startReply = useCallback((item: ChatItem) => {
    setCorrected(null);
    setReplyTo(item);
  }, []);
  const startEdit = useCallback((item: ChatItem) => {
    setReplyTo(null);
    setCorrected(item);
  }, []);

  return (
    <section className="chat-view">
      <MessageList
        {...props}
        filesBegun={filesBegun}
        onReply={startReply}
        onStartEdit={startEdit}
      />
      {typing && <p className="chat-view-typing">{typing}</p>}
      {isSelecting && selectionBar}
      {props.notice}
      <Writer
        {...props}
        isHidden={isSelecting || corrected !== null}
        replyTo={replyTo}
        setReplyTo={setReplyTo}
        onFiles={countFiles}
      />
      {corrected && (
        <MessageComposer
          key={corrected.id}
          initialText={corrected.text}
          hidden={isSelecting}
          placeholder={t('chat.editingMessage')}
          disabled={!adapter.canWrite}
          allowVoice={false}
          onType={adapter.onTyping}
          banner={{
            icon: <Pencil size={14} />,
            title: t('chat.editingMessage'),
            text: corrected.text,
            onCancel: () => setCorrected(null),
          }}
          onSend={async (text) => {
            const isDone =
              text === corrected.text.trim() ||
              (await succeeds(() => adapter.edit(corrected.id, text)));
            if (isDone) setCorrected((now) => (now === corrected ? null : now));
            return isDone;
          }}
        />
      )}
    </section>
  );
}

interface WriterProps extends ChatViewProps {
  isHidden: boolean;
  replyTo: ChatItem | null;
  setReplyTo(change: (now: ChatItem | null) => ChatItem | null): void;
  /** Files begin to go out. */
  onFiles(): void;
}

/** Where new messages are written. What is begun there outlasts a correction and a selection. */
function Writer(props: WriterProps) {
  const { adapter, isHidden, replyTo, setReplyTo, closed } = props;
  const { onPickAttachment, onDropFiles, onSendVoice, onFiles } = props;
  const { capabilities, canWrite } = adapter;
  const { t } = useTranslation();
  const sendVoice = (note: VoiceNote) => {
    onFiles();
    return onSendVoice?.(note) ?? Promise.resolve(false);
  };
  const voiceNotes = useVoiceNotes(props.draftOf, onSendVoice && sendVoice);
  const isOfMeeting = adapter.attach !== undefined;
  /** The answered message goes along with what is sent; the next message answers nothing. */
  const takeReplyId = () => {
    setReplyTo(() => null);
    return replyTo?.id ?? null;
  };
  /** In a meeting's chat files answer nothing, and the quote waits for a text. */
  const takeReplyIdForFile = () => (isOfMeeting ? null : takeReplyId());

  if (closed) return <p className="chat-view-closed">{closed}</p>;
  return (
    <>
      {voiceNotes.question}
      <MessageComposer
        draftOf={props.draftOf}
        hidden={isHidden}
        disabled={!canWrite}
        placeholder={t(canWrite ? 'call.chat.placeholder' : 'call.chat.readOnly')}
        focusFor={replyTo}
        onType={adapter.onTyping}
        banner={
          replyTo && {
            icon: <Reply size={14} />,
            title: (
              <>
                {t('chat.replyingTo')} <bdi>{replyTo.author.name || t('chat.you')}</bdi>
              </>
            ),
            text: quoteLine(quoteEssentials(replyTo), t),
            onCancel: () => setReplyTo(() => null),
          }
        }
        onSend={async (text, linkPreview) => {
          const replyToId = isOfMeeting ? (replyTo?.id ?? null) : takeReplyId();
          const isSent = await succeeds(() => adapter.send(text, { replyToId, linkPreview }));
          if (!isSent) setReplyTo((now) => now ?? replyTo);
          else if (isOfMeeting) setReplyTo((now) => (now === replyTo ? null : now));
          return isSent;
        }}
        onAttach={
          capabilities.attach && onPickAttachment
            ? async (source) => {
                const isTaken = await onPickAttachment(source, replyTo?.id ?? null);
                if (!isTaken) return;
                onFiles();
                setReplyTo((now) => (now === replyTo ? null : now));
              }
            : undefined
        }
        onAttachFiles={
          capabilities.attach && onDropFiles
            ? (files) => {
                onFiles();
                onDropFiles(files, takeReplyIdForFile());
              }
            : undefined
        }
        keepsText={isOfMeeting}
        choosesFiles={isOfMeeting}
        allowVoice={capabilities.voice && !isHidden && onSendVoice !== undefined}
        onVoiceRecorded={(note) =>
          void voiceNotes.take({ ...note, replyToId: takeReplyIdForFile() })
        }
      />
    </>
  );
}

async function succeeds(action: () => Promise<ChatActionResult>): Promise<boolean> {
  try {
    return (await action()).ok;
  } catch {
    return false;
  }
}
