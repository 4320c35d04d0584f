import { useCallback, useEffect, useMemo, useState } from 'react';
import { asRecord } from '../../core/net';
import { AuthStore } from '../../core/session';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { activeTypers, parseTyper, type Typer, updateTypers } from '../helpers';
import type { AuthorNames } from './conversationItem';

const START_EVERY_MS = 2500;
const STOP_AFTER_MS = 3000;
const PRUNE_EVERY_MS = 1500;
/** The same list each time: names change with every new message. */
const NOBODY: string[] = [];
const NO_TYPERS: Typer[] = [];

/** Who else is writing in a conversation with this person or group. */
export function useTypingNames(
  isGroup: boolean,
  target: string,
  myId: string,
  names: AuthorNames,
): string[] {
  const listen = useCallback<ListenForTypers>(
    (hear) => {
      const parse = isGroup ? parseGroupTyping : parseDirectTyping;
      const hearSign = (isTyping: boolean) => (payload: unknown) =>
        hear(parse(payload, target, Date.now()), isTyping);
      // Whoever has sent their message is not writing it any more.
      const hearMessage = (message: unknown) =>
        hear(parseTyper({ user_id: asRecord(message).sender_id }, Date.now()), false);
      // Of a group's members, the service only tells that they write.
      return isGroup
        ? addListeners(messagingSocketService, {
            member_typing: hearSign(true),
            group_message: hearMessage,
          })
        : addListeners(messagingSocketService, {
            user_typing: hearSign(true),
            user_stop_typing: hearSign(false),
            new_message: hearMessage,
          });
    },
    [isGroup, target],
  );
  const typers = useTypers(listen, myId);
  return useMemo(
    () =>
      typers.length > 0 ? typers.map(({ id, nombre }) => names(id)?.trim() || nombre) : NOBODY,
    [typers, names],
  );
}

/** Null for a sign that says nothing here. */
type ListenForTypers = (hear: (sign: Typer | null, isTyping: boolean) => void) => () => void;

/** Those who are writing now, but for oneself. `listen` answers how to stop it. */
export function useTypers(listen: ListenForTypers, myId: string): Typer[] {
  const [typers, setTypers] = useState(NO_TYPERS);

  useEffect(() => {
    const stopListening = listen((sign, isTyping) => {
      if (!sign) return;
      setTypers((before) => {
        const isNews = isTyping || before.some(({ id }) => id === sign.id);
        return isNews ? updateTypers(before, sign, isTyping, sign.desde) : before;
      });
    });
    return () => {
      stopListening();
      setTypers(NO_TYPERS);
    };
  }, [listen]);

  const isAnybodyTyping = typers.length > 0;
  useEffect(() => {
    if (!isAnybodyTyping) return;
    const prune = () => setTypers((before) => activeTypers(before, Date.now(), myId));
    const timer = setInterval(prune, PRUNE_EVERY_MS);
    return () => clearInterval(timer);
  }, [isAnybodyTyping, myId]);

  return useMemo(
    () => (typers.length > 0 ? activeTypers(typers, Date.now(), myId) : NO_TYPERS),
    [typers, myId],
  );
}

/** To be told whenever the person types or sends what they typed: the others learn of it. */
export function useTypingSignals(isGroup: boolean, target: string, myId: string): TypingSignals {
  const signals = useMemo(() => {
    const group = { group_id: target, user_id: myId };
    return createTypingSignals(
      isGroup
        ? {
            start: () =>
              messagingSocketService.sendGroupTyping({
                ...group,
                username: AuthStore.getState().user?.username ?? '',
              }),
            stop: () => messagingSocketService.sendGroupStopTyping(group),
            everyMs: START_EVERY_MS,
          }
        : {
            start: () => messagingSocketService.sendTyping(target),
            stop: () => messagingSocketService.sendStopTyping(target),
            everyMs: START_EVERY_MS,
          },
    );
  }, [isGroup, target, myId]);

  useEffect(() => signals.end, [signals]);
  return signals;
}

export function parseDirectTyping(payload: unknown, peerId: string, now: number): Typer | null {
  const typer = parseTyper(payload, now);
  return typer?.id === peerId ? typer : null;
}

export function parseGroupTyping(payload: unknown, groupId: string, now: number): Typer | null {
  return asRecord(payload).group_id === groupId ? parseTyper(payload, now) : null;
}

export interface TypingSignals {
  typed(): void;
  end(): void;
}

interface TypingNotices {
  start(): void;
  stop(): void;
  /** So often the others are told at most that somebody still writes. */
  everyMs: number;
}

export function createTypingSignals(send: TypingNotices): TypingSignals {
  let startedAt = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const end = () => {
    clearTimeout(timer);
    if (startedAt > 0) send.stop();
    startedAt = 0;
  };
  return {
    typed() {
      const now = Date.now();
      if (now - startedAt >= send.everyMs) {
        send.start();
        startedAt = now;
      }
      clearTimeout(timer);
      timer = setTimeout(end, STOP_AFTER_MS);
    },
    end,
  };
}
