import { MessagesSquare } from 'lucide-react';
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames, EmptyState, Spinner } from '../../core/ui';
import { ChatMessageItem } from '../items';
import { groupConsecutiveImages } from '../media';
import type { ChatItem, ChatViewProps } from '../types';
import { useDuplicateReport } from './duplicateIds';
import { ScrollKeeper } from './ScrollKeeper';
import { createStretches } from './stretches';
import { useJump } from './useJump';
import { useLettingGo } from './useLettingGo';
import { useReadOut } from './useReadOut';
import './MessageList.css';

/** In pixels from the top: so near, older messages are fetched. */
const NEAR_TOP = 80;

export interface MessageListProps extends ChatViewProps {
  /** How often the person has sent files from here. */
  filesBegun: number;
  /** Messages are being chosen, answered or corrected. */
  isInUse: boolean;
  onReply(item: ChatItem): void;
  onStartEdit(item: ChatItem): void;
}

export function MessageList(props: MessageListProps) {
  const { adapter, selection, renderImageGroup, hasMore, loadingMore, onLoadMore, closed } = props;
  const { items } = adapter;
  const { t } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  const { jumpTo, isJumping, highlightedId } = useJump({
    list,
    items,
    hasMore,
    loadingMore,
    onLoadMore,
  });
  useDuplicateReport(items);

  const ids = useMemo(() => items.map(({ id }) => id), [items]);
  const ownFileIds = useMemo(
    () => items.filter(({ isMine, attachment }) => isMine && attachment).map(({ id }) => id),
    [items],
  );
  const isFolded = Boolean(props.groupImages && renderImageGroup && !selection?.active);
  const [toStretches] = useState(createStretches<Row>);
  const stretches = useMemo(
    () => toStretches(toRows(items, isFolded)),
    [toStretches, items, isFolded],
  );

  useLettingGo({
    list,
    items,
    stretches,
    isInUse: props.isInUse || isJumping,
    onKeepFrom: props.onKeepFrom,
  });

  const loadNearTop = () => {
    if (!list.current || list.current.scrollTop >= NEAR_TOP) return;
    if (items.length > 0 && hasMore && !loadingMore) onLoadMore?.();
  };
  // A page of pictures may fold into one low row, which leaves nothing to scroll.
  const oldestSeen = useRef<string>(undefined);
  useEffect(() => {
    if (loadingMore || ids[0] === oldestSeen.current) return;
    oldestSeen.current = ids[0];
    loadNearTop();
  });

  const isComing = items.length === 0 && Boolean(loadingMore || props.isOpening);
  const isReadOut = useReadOut(ids, isComing);

  return (
    <div className="chat-view-list">
      {loadingMore && (
        <div className="chat-view-loading" role="status">
          <Spinner size={14} label="" />
          {t('common.loading')}
        </div>
      )}
      <ScrollKeeper
        list={list}
        ids={ids}
        quietIds={ownFileIds}
        filesBegun={props.filesBegun}
        className="chat-view-messages"
        role="log"
        aria-live={isReadOut ? undefined : 'off'}
        aria-label={t('call.chat.title')}
        aria-busy={loadingMore}
        tabIndex={0}
        onScroll={loadNearTop}
        onKeyDown={moveAmongMessages}
      >
        {items.length === 0 && !loadingMore && !closed && (
          <EmptyState className="chat-view-empty" icon={<MessagesSquare size={28} />}>
            {t(adapter.attach ? 'call.chat.empty' : 'call.chat.noMessages')}
          </EmptyState>
        )}
        {stretches.map((stretch) => (
          <div key={stretch.number} className="chat-stretch">
            {stretch.rows.map(({ key, messages, isNewTurn }) => (
              <div
                key={key}
                data-message-ids={messages.map(({ id }) => id).join(' ')}
                className={classNames(
                  'chat-row',
                  isNewTurn && 'chat-row-turn',
                  messages.some(({ id }) => id === highlightedId) && 'chat-row-highlighted',
                )}
              >
                {messages.length === 1 && messages[0] ? (
                  <MessageRow {...props} item={messages[0]} jumpTo={jumpTo} />
                ) : (
                  renderImageGroup?.(messages)
                )}
              </div>
            ))}
          </div>
        ))}
      </ScrollKeeper>
    </div>
  );
}

function MessageRow(props: MessageListProps & { item: ChatItem; jumpTo(id: string): void }) {
  const { item, adapter, selection, renderReplyPreview, jumpTo } = props;
  const { reply, edit } = adapter.capabilities;
  const { repliedToId } = item;
  const quoted = repliedToId ? adapter.getById(repliedToId) : undefined;
  const isSelecting = selection?.active ?? false;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the quote shows the quoted message, too.
  const replyPreview = useMemo(
    () =>
      repliedToId &&
      renderReplyPreview?.(item, isSelecting ? undefined : () => jumpTo(repliedToId)),
    [item, repliedToId, quoted, renderReplyPreview, isSelecting, jumpTo],
  );
  return (
    <ChatMessageItem
      item={item}
      adapter={adapter}
      renderBody={props.renderBody}
      replyPreview={replyPreview}
      selection={selection}
      onReply={reply ? props.onReply : undefined}
      onStartEdit={edit ? props.onStartEdit : undefined}
      onTranslate={props.onTranslate}
      onForward={props.onForward}
      onInfo={props.onInfo}
      onDelete={props.onDelete}
    />
  );
}

interface Row {
  key: string;
  /** More than one are a run of pictures. */
  messages: ChatItem[];
  /** Somebody else begins to speak. */
  isNewTurn: boolean;
}

function toRows(items: ChatItem[], isFolded: boolean): Row[] {
  const runs = isFolded
    ? groupConsecutiveImages(items).map((entry) =>
        entry.kind === 'single' ? [entry.item] : entry.items,
      )
    : items.map((item) => [item]);
  let speaker: ChatItem | undefined;
  return runs.map((messages) => {
    const [first] = messages;
    const isNewTurn = first?.isMine !== speaker?.isMine || first?.author.id !== speaker?.author.id;
    speaker = first;
    return { key: `${messages.length > 1 ? 'group_' : ''}${first?.id}`, messages, isNewTurn };
  });
}

/** The arrows lead from message to message, each of which waits with its options or its mark. */
export function moveAmongMessages(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('.message-options, .message-mark'),
  ];
  const current = stops.indexOf(event.target as HTMLElement);
  if (!step || (current < 0 && event.target !== event.currentTarget)) return;
  event.preventDefault();
  stops[current < 0 ? stops.length - 1 : current + step]?.focus();
}
