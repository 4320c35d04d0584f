/*
 * Opens a meeting's chat, mirrors what it reports into React state and offers actions on it. The
 * open handle lives in a ref, which the effect fills and empties, so the actions stay the same
 * across renders and reach whichever chat is open. A 'rejected' chat is opened again by raising
 * attempt, either when the socket connects or after a pause that grows with each failure.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { useOnSocketConnect } from '../../session';
import { type MeetingChatHandle, MeetingChatService } from '../service';
import type { MeetingChat } from './useMeetingChat';

type State = Pick<
  MeetingChat,
  'messages' | 'unavailable' | 'hayMasAntiguos' | 'trayendoAntiguos' | 'isUploading'
>;
type Actions = Pick<MeetingChat, 'send' | 'attach' | 'edit' | 'remove' | 'cargarMasAntiguos'>;

/**
 * More history is assumed until a fetched page says otherwise.
 */
const NOTHING: State = {
  messages: [],
  unavailable: null,
  hayMasAntiguos: true,
  trayendoAntiguos: false,
  isUploading: false,
};
const REJECTED = { ok: false, reason: 'rejected' } as const;
const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

/** Follows the messages of a meeting for as long as a screen needs them. */
export function useOpenChat(meetingId: string | undefined): { state: State; actions: Actions } {
  const [state, setState] = useState(NOTHING);
  const [attempt, setAttempt] = useState(0);
  /** Without a success in between. */
  const failures = useRef(0);
  const handle = useRef<MeetingChatHandle>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt opens the chat anew.
  useEffect(() => {
    if (!meetingId) return;
    const change = (news: Partial<State>) => setState((before) => ({ ...before, ...news }));
    change({ trayendoAntiguos: true });
    let isOpening = true;
    const opened = MeetingChatService.open(meetingId, {
      onMessages(messages) {
        // A later page may be on its way.
        change({ messages, unavailable: null, ...(isOpening && { trayendoAntiguos: false }) });
        isOpening = false;
        failures.current = 0;
      },
      onUnavailable(unavailable) {
        change({ unavailable, trayendoAntiguos: false });
        failures.current += 1;
      },
    });
    handle.current = opened;
    return () => {
      opened.close();
      handle.current = null;
      // The messages go, but the reason stays, so that it remains visible while a new attempt is
      // opening.
      setState(({ unavailable }) => ({ ...NOTHING, unavailable }));
    };
  }, [meetingId, attempt]);

  // Nobody has forbidden it: the service was only not to be had.
  const isToBeOpenedAgain = state.unavailable === 'rejected' && !state.trayendoAntiguos;
  useOnSocketConnect(meetingId, () => {
    if (isToBeOpenedAgain) setAttempt(attempt + 1);
  });
  useEffect(() => {
    if (!isToBeOpenedAgain) return;
    // Doubles from 2 seconds: the third failure in a row waits 2000 * 2 ** 2 = 8000 ms, and the
    // sixth would wait 64000 and is held to 60000.
    const pauseMs = Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (failures.current - 1));
    const timer = setTimeout(() => setAttempt(attempt + 1), pauseMs);
    // An attempt made on connecting clears the timer, so the two ways don't both open the chat.
    return () => clearTimeout(timer);
  }, [isToBeOpenedAgain, attempt]);

  const actions = useMemo((): Actions => {
    /** An answer may come when another chat is open. */
    const tell = (asked: MeetingChatHandle | null, news: Partial<State>) => {
      // Compares handles, not meetings, so an answer to a chat that was closed and opened anew is
      // dropped too.
      if (handle.current === asked) setState((before) => ({ ...before, ...news }));
    };
    /** Somebody may add files while others are still on their way. */
    const uploads = new Set<readonly File[]>();
    return {
      // With no chat open the optional call gives undefined, which becomes a plain refusal instead
      // of an error.
      send: async (...text) => (await handle.current?.send(...text)) ?? REJECTED,
      edit: async (id, text) => (await handle.current?.edit(id, text)) ?? REJECTED,
      remove: async (id) => (await handle.current?.remove(id)) ?? REJECTED,
      async attach(files) {
        const chat = handle.current;
        // One refusal for each file, so the results still match the files given.
        if (!chat) return files.map(() => ({ ok: false, refusal: 'failed' }));
        uploads.add(files);
        tell(chat, { isUploading: true });
        const results = await chat.attach(files);
        uploads.delete(files);
        // With two uploads running, the first to finish leaves one in the set and the sign stays
        // on.
        tell(chat, { isUploading: uploads.size > 0 });
        return results;
      },
      async cargarMasAntiguos() {
        const chat = handle.current;
        if (!chat) return;
        tell(chat, { trayendoAntiguos: true });
        const { hayMas } = await chat.cargarMasAntiguos();
        tell(chat, { hayMasAntiguos: hayMas, trayendoAntiguos: false });
      },
    };
  }, []);
  return { state, actions };
}
