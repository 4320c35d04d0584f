import { type KeyboardEvent, memo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { arrowTarget } from '../../core/ui';
import { ConversationListItem } from './ConversationListItem';
import { conversationPath, type ListedConversation } from './listedConversations';
import { useRowsInSight } from './useRowsInSight';
import './ConversationList.css';

/** With the gap below it. */
const ROW_HEIGHT_PX = 53;

interface ConversationListProps {
  label: string;
  conversations: ListedConversation[];
  activePath: string;
  /** The row whose menu is open. */
  menuId: string | undefined;
  onOpen: (conversation: ListedConversation) => void;
  onMenu: (conversation: ListedConversation, button: Element) => void;
}

/** Draws only the rows that can be seen: there may be thousands. */
export function ConversationList(props: ConversationListProps) {
  const { label, conversations, activePath, menuId, onOpen, onMenu } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const { first, end } = useRowsInSight(scroller, ROW_HEIGHT_PX);
  const [focusedId, setFocusedId] = useState<string>();
  const tabStop = placeOfTabStop(conversations, focusedId, activePath);

  const moveWithKeys = (event: KeyboardEvent) => {
    const next = conversations[arrowTarget(event.key, tabStop, conversations.length) ?? -1];
    if (!next) return;
    event.preventDefault();
    // The row must be there before it can have the focus.
    flushSync(() => setFocusedId(next.id));
    const button = scroller.current?.querySelector<HTMLElement>('[tabindex="0"]');
    button?.focus({ preventScroll: true });
    button?.scrollIntoView({ block: 'nearest' });
  };

  return (
    <div ref={scroller} className="conversation-list">
      <ul
        aria-label={label}
        style={{ height: conversations.length * ROW_HEIGHT_PX }}
        onKeyDown={moveWithKeys}
      >
        {placesToDraw(first, end, tabStop).map((place) => {
          const conversation = conversations[place];
          return (
            conversation && (
              <Row
                key={conversation.id}
                conversation={conversation}
                place={place}
                count={conversations.length}
                isActive={conversationPath(conversation) === activePath}
                isTabStop={place === tabStop}
                isMenuOpen={conversation.id === menuId}
                onFocus={setFocusedId}
                onOpen={onOpen}
                onMenu={onMenu}
              />
            )
          );
        })}
      </ul>
    </div>
  );
}

interface RowProps extends Pick<ConversationListProps, 'onOpen' | 'onMenu'> {
  conversation: ListedConversation;
  place: number;
  count: number;
  isActive: boolean;
  isTabStop: boolean;
  isMenuOpen: boolean;
  onFocus: (id: string) => void;
}

/** Rows that stay in sight are not drawn again while the list scrolls. */
const Row = memo(function Row({ place, count, onFocus, onOpen, onMenu, ...item }: RowProps) {
  const { conversation } = item;
  return (
    <li
      aria-posinset={place + 1}
      aria-setsize={count}
      style={{ top: place * ROW_HEIGHT_PX }}
      onFocus={() => onFocus(conversation.id)}
    >
      <ConversationListItem
        {...item}
        onClick={() => onOpen(conversation)}
        onMenuClick={(event) => onMenu(conversation, event.currentTarget)}
      />
    </li>
  );
});

/** Tab leads to the row where the person was last, else to the open conversation. */
function placeOfTabStop(
  conversations: ListedConversation[],
  focusedId: string | undefined,
  activePath: string,
): number {
  const focused = conversations.findIndex(({ id }) => id === focusedId);
  if (focused >= 0) return focused;
  return Math.max(
    0,
    conversations.findIndex((conversation) => conversationPath(conversation) === activePath),
  );
}

/** In the order of the list. The one that Tab leads to is there even when it is out of sight. */
function placesToDraw(first: number, end: number, tabStop: number): number[] {
  const inSight = Array.from({ length: end - first }, (_, index) => first + index);
  if (tabStop < first) return [tabStop, ...inSight];
  return tabStop < end ? inSight : [...inSight, tabStop];
}
