import { Pencil, Reply } from 'lucide-react';
import { useCallback, useEffect, useLayoutEffect, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { whileWanted } from '../../core/answers';
import { quoteEssentials, quoteLine } from '../previews';
import type { ChatActionResult, ChatAdapter, ChatItem, ChatViewProps, VoiceNote } from '../types';
import { forgetDraft, useDraft } from './drafts';
import { MessageComposer } from './MessageComposer';
import { MessageList } from './MessageList';
import { typingText } from './typingText';
import { useVoiceNotes } from './useVoiceNotes';
import './ChatView.css';

/** The messages of any chat, and the place to write. Each conversation gets a view of its own. */
export function ChatView(props: ChatViewProps) {
  const { adapter, selection, selectionBar, closed, draftOf } = props;
  const { t } = useTranslation();
  const [correctedId, setCorrectedId] = useDraft(draftOf && `corrected in ${draftOf}`);
  const [answeredId, setAnsweredId] = useDraft(draftOf && `answered in ${draftOf}`);
  // Either may be deleted meanwhile.
  const answered = useItem(adapter, answeredId);
  const corrected = closed ? undefined : adapter.items.find(({ id }) => id === correctedId);
  const [filesBegun, countFiles] = useReducer((count: number) => count + 1, 0);
  const isSelecting = selection?.active ?? false;
  const typing = typingText(adapter.typingNames, t);

  const startReply = useCallback(
    (item: ChatItem) => {
      setCorrectedId('');
      setAnsweredId(item.id);
    },
    [setCorrectedId, setAnsweredId],
  );
  const startEdit = useCallback(
    (item: ChatItem) => {
      setAnsweredId('');
      setCorrectedId(item.id);
    },
    [setCorrectedId, setAnsweredId],
  );
  const endCorrection = (ended: ChatItem) => {
    setCorrectedId((now) => (now === ended.id ? '' : now));
    forgetDraft(correctionOf(ended));
  };
  // Whoever comes back to it too late could not send it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: one that is being written stays.
  useLayoutEffect(() => {
    if (corrected && !adapter.canEdit(corrected)) endCorrection(corrected);
  }, [corrected?.id]);

  return (
    <section className="chat-view">
      <MessageList
        {...props}
        filesBegun={filesBegun}
        isInUse={isSelecting || answered !== undefined || corrected !== undefined}
        onReply={startReply}
        onStartEdit={startEdit}
      />
      {typing && <p className="chat-view-typing">{typing}</p>}
      {isSelecting && selectionBar}
      {props.notice}
      <Writer
        {...props}
        isHidden={isSelecting || corrected !== undefined}
        replyTo={answered}
        setReplyTo={setAnsweredId}
        onFiles={countFiles}
      />
      {corrected && (
        <MessageComposer
          key={corrected.id}
          draftOf={draftOf && correctionOf(corrected)}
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
            onCancel: () => endCorrection(corrected),
          }}
          onSend={async (text) => {
            const isDone =
              text === corrected.text.trim() ||
              (await succeeds(() => adapter.edit(corrected.id, text)));
            if (isDone) endCorrection(corrected);
            return isDone;
          }}
        />
      )}
    </section>
  );
}

/** Who comes back to a conversation finds only its newest messages there. */
function useItem({ items, findStored }: ChatAdapter, id: string): ChatItem | undefined {
  const [stored, setStored] = useState<ChatItem>();
  const loaded = items.find((item) => item.id === id);
  const isMissing = id !== '' && !loaded;
  useEffect(() => {
    if (isMissing && findStored) return whileWanted(findStored(id), setStored);
  }, [isMissing, findStored, id]);
  return loaded ?? (stored?.id === id ? stored : undefined);
}

interface WriterProps extends ChatViewProps {
  isHidden: boolean;
  replyTo: ChatItem | undefined;
  /** By its id; empty for none. */
  setReplyTo(change: (now: string) => string): void;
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
    setReplyTo(() => '');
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
        focusFor={replyTo?.id}
        onType={adapter.onTyping}
        banner={
          replyTo && {
            icon: <Reply size={14} />,
            title: (
              <>
                {t('chat.replyingTo')}{' '}
                <bdi>{(!replyTo.isMine && replyTo.author.name) || t('chat.you')}</bdi>
              </>
            ),
            text: quoteLine(quoteEssentials(replyTo), t),
            onCancel: () => setReplyTo(() => ''),
          }
        }
        onSend={async (text, linkPreview) => {
          const replyToId = isOfMeeting ? (replyTo?.id ?? null) : takeReplyId();
          const isSent = await succeeds(() => adapter.send(text, { replyToId, linkPreview }));
          if (!isSent) setReplyTo((now) => now || (replyToId ?? ''));
          else if (isOfMeeting) setReplyTo((now) => (now === replyToId ? '' : now));
          return isSent;
        }}
        onAttach={
          capabilities.attach && onPickAttachment
            ? async (source) => {
                const isTaken = await onPickAttachment(source, replyTo?.id ?? null);
                if (!isTaken) return;
                onFiles();
                setReplyTo((now) => (now === replyTo?.id ? '' : now));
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

/** What a message is to say instead is found again after a look at another conversation. */
function correctionOf({ id }: ChatItem): string {
  return `correction of ${id}`;
}

async function succeeds(action: () => Promise<ChatActionResult>): Promise<boolean> {
  try {
    return (await action()).ok;
  } catch {
    return false;
  }
}
