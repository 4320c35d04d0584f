/*
 * Draws one call of the history as a row: the other side, the direction, the kind, the outcome or
 * length, and the time. describeHistoryCall turns the entry into what the row says, while
 * directConversationFor decides whether the row can be pressed. What needs the whole list or the
 * app, such as group names, handles and opening a chat, comes in from the parent.
 */
import type { TFunction } from 'i18next';
import { ArrowDownLeft, ArrowUpRight, Languages, Phone, PhoneMissed, Video } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ChatRouteState } from '../../core/chatRouteState';
import { Avatar, classNames } from '../../core/ui';
import { StrangerHandle } from '../../people';
import { formatCallDuration } from '../widgets';
import type { CallHistoryEntry } from './callHistoryApi';
import {
  describeHistoryCall,
  directConversationFor,
  type HistoryCallDescription,
} from './describeHistoryCall';
import { historyTimeLabel } from './historyDays';
import './CallHistoryRow.css';

export interface CallHistoryRowProps {
  call: CallHistoryEntry;
  myId: string | undefined;
  /** Of a call with a group that this person knows. */
  groupName?: string;
  /** Of the other person, by their id and name. */
  handleOf(userId: string, name: string): string | undefined;
  /** Opens the chat with the other person. */
  onAbrir(chat: ChatRouteState): void;
}

export function CallHistoryRow({ call, myId, groupName, handleOf, onAbrir }: CallHistoryRowProps) {
  const { t, i18n } = useTranslation();
  const about = describeHistoryCall(call, myId);
  const { outgoing, needsAttention, outcome } = about;
  // A group that this person knows goes by its own name; any other is titled by the people in it.
  const title = call.is_group ? groupName || groupTitle(about, t) : about.otherSide;
  const chat = directConversationFor(call, myId);
  // The missed icon takes the place of an arrow without hiding a direction, since only incoming
  // calls can be missed; the text for screen readers still says which way the call went.
  const Direction = needsAttention ? PhoneMissed : outgoing ? ArrowUpRight : ArrowDownLeft;
  const content = (
    <>
      <Avatar aria-hidden src={about.otherSideAvatar} fallback={title} />
      <span className="call-history-words">
        <span className="call-history-line">
          <span dir="auto" className="call-history-name">
            {title}
          </span>
          <StrangerHandle handle={chat && handleOf(chat.userId, title)} />
        </span>
        <span className="call-history-about">
          <Direction size={14} aria-hidden />
          <span className="only-heard">
            {t(outgoing ? 'callHistory.outgoing' : 'callHistory.incoming')}
          </span>
          <CallTypeIcon call={call} />
          <span>
            {outcome === 'answered'
              ? formatCallDuration(about.seconds)
              : t(`callHistory.outcome.${outcome}`)}
            {call.translated && (
              <>
                {' · '}
                <span className="call-history-translated">{t('callHistory.translated')}</span>
              </>
            )}
          </span>
        </span>
      </span>
      <time dateTime={call.created_at}>{historyTimeLabel(call.created_at, i18n.language)}</time>
    </>
  );
  const className = classNames('call-history-row', needsAttention && 'call-history-missed');
  // Without a chat to open, as for a group, the row is plain content and not a button that would
  // do nothing.
  if (!chat) return <div className={className}>{content}</div>;
  return (
    <button type="button" className={className} onClick={() => onAbrir(chat)}>
      {content}
    </button>
  );
}

export function CallTypeIcon({ call }: { call: CallHistoryEntry }) {
  // A call without a type counts as audio, and the last fallback catches a type that the service
  // sends but the map doesn't have.
  const Icon = TYPE_ICONS[call.type ?? 'audio'] ?? Phone;
  return <Icon size={14} aria-hidden />;
}

const TYPE_ICONS = { audio: Phone, video: Video, local_translation: Languages };

function groupTitle({ otherSide, othersCount }: HistoryCallDescription, t: TFunction): string {
  if (!otherSide) return t('callHistory.groupCall');
  // Below two there is nobody left to count. That includes zero, when the creator stands for a
  // group whose list names nobody else.
  if (othersCount < 2) return otherSide;
  // The named person is taken off the count: with three others, of whom Ana is the first, the text
  // gets Ana and 2.
  return t('callHistory.group', { name: otherSide, count: othersCount - 1 });
}
