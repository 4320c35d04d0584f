import { useEffect, useMemo, useState } from 'react';
import { asRecord } from '../../core/net';
import { AuthStore } from '../../core/session';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { activeTypers, parseTyper, type Typer, updateTypers } from '../helpers';
import type { AuthorNames } from './conversationItem';

const START_EVERY_MS = 2500;
const STOP_AFTER_MS = 3000;
const PRUNE_EVERY_MS = 1500;
const NOBODY: string[] = [];

/** Who else is writing in a conversation with this person or group. */
export function useTypingNames(
  isGroup: boolean,
  target: string,
  myId: string,
  names: AuthorNames,
): string[] {
  const [typers, setTypers] = useState<Typer[]>([]);

  useEffect(() => {
    const parse = isGroup ? parseGroupTyping : parseDirectTyping;
    const hear = (isTyping: boolean) => (payload: unknown) => {
      const now = Date.now();
      const sign = parse(payload, target, now);
      if (sign) setTypers((before) => updateTypers(before, sign, isTyping, now));
    };
    const hearMessage = (message: unknown) => {
      const { sender_id } = asRecord(message);
      setTypers((before) => withoutTyper(before, sender_id));
    };
    // Of a group's members, the service only tells that they write.
    const stopListening = isGroup
      ? addListeners(messagingSocketService, {
          member_typing: hear(true),
          group_message: hearMessage,
        })
      : addListeners(messagingSocketService, {
          user_typing: hear(true),
          user_stop_typing: hear(false),
          new_message: hearMessage,
        });
    return () => {
      stopListening();
      setTypers([]);
    };
  }, [isGroup, target]);

  const isAnybodyTyping = typers.length > 0;
  useEffect(() => {
    if (!isAnybodyTyping) return;
    const prune = () => setTypers((before) => activeTypers(before, Date.now(), myId));
    const timer = setInterval(prune, PRUNE_EVERY_MS);
    return () => clearInterval(timer);
  }, [isAnybodyTyping, myId]);

  return useMemo(() => {
    // The same list each time: names change with every new message.
    if (typers.length === 0) return NOBODY;
    return activeTypers(typers, Date.now(), myId).map(
      ({ id, nombre }) => names(id)?.trim() || nombre,
    );
  }, [typers, myId, names]);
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
          }
        : {
            start: () => messagingSocketService.sendTyping(target),
            stop: () => messagingSocketService.sendStopTyping(target),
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

interface TypingSignals {
  typed(): void;
  end(): void;
}

/** Whoever has sent their message is not writing it any more. */
function withoutTyper(typers: Typer[], id: unknown): Typer[] {
  return typers.some((typer) => typer.id === id)
    ? typers.filter((typer) => typer.id !== id)
    : typers;
}

function createTypingSignals(send: { start(): void; stop(): void }): TypingSignals {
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
      if (now - startedAt > START_EVERY_MS) {
        send.start();
        startedAt = now;
      }
      clearTimeout(timer);
      timer = setTimeout(end, STOP_AFTER_MS);
    },
    end,
  };
}
