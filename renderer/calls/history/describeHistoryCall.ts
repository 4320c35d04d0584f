/*
 * Works out what the history says of a call, from its entry and the id of the person looking. The
 * outcome comes from the status, the answer time and the direction; the other side is found one
 * way for groups and another for calls between two. directConversationFor uses the same outcome to
 * decide whether the chat should propose calling back.
 */
import type { ChatRouteState } from '../../core/chatRouteState';
import { resolveAvatarUrl } from '../../core/net';
import { formatPhoneNumber, isE164 } from '../../core/phoneNumbers';
import { directConversationId } from '../../store';
import { shownName } from '../widgets';
import type { CallHistoryEntry, CallPerson } from './callHistoryApi';

export type CallOutcome = 'missed' | 'rejected' | 'unanswered' | 'answered' | 'ongoing';

interface OtherSide {
  /** Who stands for the call; empty when nobody is known. */
  otherSide: string;
  otherSideAvatar: string | undefined;
  othersCount: number;
}

export interface HistoryCallDescription extends OtherSide {
  outcome: CallOutcome;
  outgoing: boolean;
  needsAttention: boolean;
  /** How long an answered call was. */
  seconds: number;
}

/**
 * These win over an answer time, so a call that was answered and is still active is ongoing, not
 * answered.
 */
const GOING_ON = ['active', 'ringing', 'pending'];

/** What a row says of a call, seen from one of the people in it. */
export function describeHistoryCall(
  call: CallHistoryEntry,
  myId: string | undefined,
): HistoryCallDescription {
  const outcome = outcomeOf(call);
  return {
    ...callOtherSide(call, myId),
    outcome,
    outgoing: call.outgoing === true,
    needsAttention: outcome === 'missed',
    seconds: isAnswered(call) ? (call.duration_seconds ?? 0) : 0,
  };
}

export function callOtherSide(call: CallHistoryEntry, myId: string | undefined): OtherSide {
  const { others, shown } = call.is_group ? groupSide(call, myId) : directSide(call, myId);
  return {
    otherSide: shown ? nameOf(shown) : '',
    otherSideAvatar: resolveAvatarUrl(shown?.avatar_url),
    othersCount: others,
  };
}

/** The chat with the other person, which proposes to call back once the call is over; none for a group. */
export function directConversationFor(
  call: CallHistoryEntry,
  myId: string | undefined,
): ChatRouteState | undefined {
  const other = calledOrCalling(call);
  // No chat without both ids, nor with oneself, as when the entry names this person on the other
  // end.
  if (call.is_group || !myId || !other?.id || other.id === myId) return undefined;
  return {
    conversationId: directConversationId(myId, other.id),
    username: other.name,
    userId: other.id,
    isGroup: false,
    ...(outcomeOf(call) !== 'ongoing' && {
      sugerirLlamada: call.type === 'video' ? 'video' : 'audio',
    }),
  };
}

function nameOf({ name }: CallPerson): string {
  // A name that is really a phone number is written as one; a missing name is left to shownName.
  return isE164(name ?? '') ? formatPhoneNumber(name) : shownName(name);
}

function outcomeOf(call: CallHistoryEntry): CallOutcome {
  if (GOING_ON.includes(call.status ?? '')) return 'ongoing';
  if (call.status === 'rejected') return 'rejected';
  if (isAnswered(call)) return 'answered';
  // Nobody answered, so the direction decides. An entry that doesn't say it was outgoing counts as
  // incoming, and so as missed.
  return call.outgoing ? 'unanswered' : 'missed';
}

function isAnswered({ answered_at }: CallHistoryEntry): boolean {
  return typeof answered_at === 'string' && answered_at !== '';
}

function calledOrCalling(call: CallHistoryEntry) {
  return call.outgoing ? call.with : call.created_by;
}

function directSide(call: CallHistoryEntry, myId: string | undefined) {
  // Looks for somebody other than this person in both fields, whichever way the call went. When
  // that finds nobody, or the own id is unknown, the direction picks the person, who may then be
  // oneself.
  const notMe = myId && [call.with, call.created_by].find((person) => person && person.id !== myId);
  const shown = notMe || calledOrCalling(call);
  return { shown, others: shown ? 1 : 0 };
}

function groupSide({ participants, created_by }: CallHistoryEntry, myId: string | undefined) {
  // Without an own id the creator is taken for this person and left out of the others.
  const me = myId || created_by?.id;
  const others = (participants ?? []).filter(({ id }) => id !== me);
  const creator = created_by?.id === me ? null : created_by;
  // The creator stands in only when the list has nobody else, and isn't counted: for a call that
  // Ana made with Ben, Ana sees Ben and a count of 1; with an empty list, Ben sees Ana and a count
  // of 0.
  return { shown: others[0] ?? creator, others: others.length };
}
