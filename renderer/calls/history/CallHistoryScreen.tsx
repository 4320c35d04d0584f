/*
 * Shows the call history a page at a time, with the filters above and the page buttons below.
 * useCallHistory holds the calls, the page, the filter and the state of loading; the screen draws
 * them and hands the person's choices back. The message of a failure and the list are decided
 * apart, so calls that are still there stay visible beneath it. Days splits the page by day and
 * gives each row its group name, its handle and the way to a chat.
 */
import { PhoneOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { isAllowListedAccount } from '../../core/allowList';
import type { ChatRouteState } from '../../core/chatRouteState';
import { AuthStore } from '../../core/session';
import { serviceNow } from '../../core/times';
import { Button, Segments, Spinner } from '../../core/ui';
import { GroupsStore, useStrangerHandles } from '../../people';
import { AiCallPanel } from '../assistant';
import { CallHistoryRow } from './CallHistoryRow';
import type { CallHistoryEntry } from './callHistoryApi';
import { directConversationFor } from './describeHistoryCall';
import { groupHistoryByDay, historyDayLabel } from './historyDays';
import { type HistoryFilter, historyFilters, useCallHistory } from './useCallHistory';
import './CallHistoryScreen.css';

/**
 * The keys of historyFilters give both the choices and their order. Each key also names its text
 * under callHistory.filters, so a new filter needs one there.
 */
const FILTERS = Object.keys(historyFilters) as HistoryFilter[];

/** The person's calls, newest first. */
export function CallHistoryScreen() {
  const { t } = useTranslation();
  const myId = AuthStore((state) => state.user?.id);
  const history = useCallHistory();
  // The page counts from zero, and the footer adds one: page 0 is shown as 1.
  const { calls, page, isLoading, hasFailed } = history;
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is read from its beginning
  useEffect(() => {
    // The list's element stays the same from page to page and would otherwise keep the old scroll
    // position.
    list.current?.scrollTo(0, 0);
  }, [page, history.filter]);
  // Each page button is disabled when the hook gives no function for it, so whether a step is
  // possible is decided there and not here.
  return (
    <div className="call-history">
      <header className="call-history-header">
        <h1>{t('callHistory.title')}</h1>
        <Segments
          label={t('callHistory.title')}
          options={FILTERS.map((value) => ({ value, label: t(`callHistory.filters.${value}`) }))}
          value={history.filter}
          onChange={history.setFilter}
        />
      </header>
      {isAllowListedAccount(myId) && <AiCallPanel />}
      <div ref={list} className="call-history-list">
        {isLoading && <Spinner size={48} />}
        {hasFailed && <Failure isAlone={calls.length === 0} onRetry={history.retry} />}
        {!isLoading && calls.length > 0 && <Days calls={calls} myId={myId} />}
        {!isLoading && !hasFailed && calls.length === 0 && (
          <NoCalls isFiltered={history.filter !== 'all'} />
        )}
      </div>
      <footer className="call-history-pages" data-steps>
        <Button
          variant="outline"
          size="sm"
          disabled={!history.showPrevious}
          onClick={history.showPrevious}
        >
          {t('callHistory.previous')}
        </Button>
        <span>{t('callHistory.page', { number: page + 1 })}</span>
        <Button variant="outline" size="sm" disabled={!history.showNext} onClick={history.showNext}>
          {t('callHistory.next')}
        </Button>
      </footer>
    </div>
  );
}

function Days({ calls, myId }: { calls: CallHistoryEntry[]; myId: string | undefined }) {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  // A group that isn't in the store gives the row no name, and the row then makes a title from the
  // call's people.
  const groups = GroupsStore((state) => state.groups);
  // Asked for once for the whole page, not in each row. A call without a direct chat, such as a
  // group's, puts undefined in its place.
  const handleOf = useStrangerHandles(
    calls.map((call) => directConversationFor(call, myId)?.userId),
  );
  // The whole chat travels as route state, since the path carries only the conversation's id.
  const openChat = (chat: ChatRouteState) =>
    navigate(`/chat/${chat.conversationId}`, { state: chat });
  // Read once per render, so that all the headings are measured against the same moment.
  const today = new Date(serviceNow());
  // Each day is keyed by the id of its first call.
  return groupHistoryByDay(calls).map((day) => (
    <section key={day.calls[0]?.id}>
      <h2>{historyDayLabel(day.date, today, t, i18n.language)}</h2>
      <ul>
        {day.calls.map((call) => (
          <li key={call.id}>
            <CallHistoryRow
              call={call}
              myId={myId}
              groupName={groups.find(({ id }) => id === call.group_id)?.name}
              handleOf={handleOf}
              onAbrir={openChat}
            />
          </li>
        ))}
      </ul>
    </section>
  ));
}

/**
 * With no calls to show, the failure takes the look of the empty page; otherwise it is a notice
 * above the calls that are kept.
 */
function Failure({ isAlone, onRetry }: { isAlone: boolean; onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <div className={isAlone ? 'call-history-nothing' : 'call-history-failure'} role="alert">
      <p>{t('callHistory.loadFailed')}</p>
      <Button variant="outline" size="sm" onClick={onRetry}>
        {t('callHistory.retry')}
      </Button>
    </div>
  );
}

/**
 * A filter that finds nothing gets other words than an empty history, since there may be calls of
 * other kinds.
 */
function NoCalls({ isFiltered }: { isFiltered: boolean }) {
  const { t } = useTranslation();
  return (
    <div className="call-history-nothing">
      <PhoneOff size={28} />
      <h2>{t(isFiltered ? 'callHistory.emptyFiltered' : 'callHistory.empty')}</h2>
      <p>{t(isFiltered ? 'callHistory.emptyFilteredHint' : 'callHistory.emptyHint')}</p>
    </div>
  );
}
