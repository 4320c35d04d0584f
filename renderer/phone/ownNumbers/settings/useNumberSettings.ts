/*
 * Holds one number, its edited settings and the progress of saving or giving it back, for the
 * settings screen. The number is read on mounting and again after a notice about it or a new
 * connection, and edits the person has made are kept over what comes in. Reads and changes go
 * through the same `requests`, so a newer one outdates an older one. A save sends only the
 * differences, then merges the answer into the form.
 */
import { useEffect, useRef, useState } from 'react';
import { latestOnly } from '../../../core/answers';
import { normalizeE164 } from '../../../core/phoneNumbers';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import {
  type PhoneApiResult,
  type PhoneErrorCode,
  type PhoneNumber,
  usePhoneNumbersApi,
} from '../../api';
import { editsOf, followNumber, type NumberEdits, numberSettingsChanges } from './numberEdits';

/** One number with its edited settings; saving and giving it back exclude each other. */
export function useNumberSettings(numberId: number) {
  const api = usePhoneNumbersApi();
  const [requests] = useState(latestOnly);
  const [number, setNumber] = useState<PhoneNumber | null>(null);
  const [edits, setEdits] = useState<NumberEdits | null>(null);
  const [error, setError] = useState<PhoneErrorCode | null>(null);
  const [isFormatWrong, setIsFormatWrong] = useState(false);
  const [isSaved, setIsSaved] = useState(false);
  const [busyWith, setBusyWith] = useState<'saving' | 'releasing' | null>(null);
  const [isReleased, setIsReleased] = useState(false);
  /** Also holds in the moment before the screen is drawn anew. */
  const isBusy = useRef(false);
  /** Since the last save began. */
  const isEdited = useRef(false);
  // The last number received, for code that runs after a wait and would otherwise see the state of
  // an older render. It is null until the first number arrives, which is how a read knows that
  // nothing is shown yet.
  const latest = useRef<PhoneNumber>(null);

  // Replaces the edits too, unlike a read after a notice, which keeps those that were touched.
  function show(shown: PhoneNumber): void {
    latest.current = shown;
    setNumber(shown);
    setEdits(editsOf(shown));
  }

  useEffect(() => {
    async function read(): Promise<void> {
      const answer = await requests.run(() => api.getNumber(numberId));
      if (!answer.current) return;
      const { value } = answer;
      const before = latest.current;
      if (value.ok && value.data) {
        const now = value.data;
        // Clears only the error of a failed first read. Once a number is shown, the error may come
        // from a save or a release, and a read in the background mustn't wipe it.
        if (!before) setError(null);
        latest.current = now;
        setNumber(now);
        setEdits((edits) =>
          edits && before ? followNumber(edits, editsOf(before), now) : editsOf(now),
        );
      } else if (!before) {
        // With a number on the screen, a failed read changes nothing. Before that it is shown, and
        // an answer without data counts as 'not_found'.
        setError(value.ok ? 'not_found' : value.error);
      }
    }
    const readAgain = () => {
      // A read begun during a save or a release would outdate its answer, and doAlone lifts the
      // busy mark only for an answer that still counts.
      if (!isBusy.current) void read();
    };
    void read();
    const unwatch = api.watchNumberNotices(({ phoneNumberId }) => {
      if (phoneNumberId === numberId) readAgain();
    });
    // Nobody repeats the notices of a sleep or a break.
    const stopListening = addListeners(messagingSocketService, { connect: readAgain });
    return () => {
      unwatch();
      stopListening();
      requests.cancel();
    };
  }, [api, requests, numberId]);

  /** Null while something else is under way, and for an answer that came too late to count. */
  async function doAlone<Data>(
    work: 'saving' | 'releasing',
    request: () => Promise<PhoneApiResult<Data>>,
  ): Promise<PhoneApiResult<Data> | null> {
    if (isBusy.current) return null;
    isBusy.current = true;
    setBusyWith(work);
    setError(null);
    setIsSaved(false);
    const answer = await requests.run(request);
    if (!answer.current) return null;
    isBusy.current = false;
    setBusyWith(null);
    if (!answer.value.ok) setError(answer.value.error);
    return answer.value;
  }

  return {
    number,
    edits,
    error,
    isFormatWrong,
    isSaved,
    busyWith,
    isReleased,

    edit(changes: Partial<NumberEdits>): void {
      isEdited.current = true;
      setIsSaved(false);
      setEdits((before) => before && { ...before, ...changes });
    },

    async save(): Promise<void> {
      if (isBusy.current || !number || !edits) return;
      // A telephone that can't be normalized becomes an empty string, which stops the save only in
      // the mode 'forward'.
      const forwardTo = normalizeE164(edits.forwardTo) ?? '';
      const isWrong = edits.mode === 'forward' && !forwardTo;
      setIsFormatWrong(isWrong);
      setIsSaved(false);
      if (isWrong) return;
      const changes = numberSettingsChanges(number, { ...edits, forwardTo });
      if (Object.keys(changes).length === 0) return setIsSaved(true);
      // Cleared just before the request, so that an edit made while waiting sets it again and the
      // end of this method doesn't report "saved".
      isEdited.current = false;
      const answer = await doAlone('saving', () => api.updateNumber(numberId, changes));
      if (!answer?.ok) return;
      const { data } = answer;
      if (data) {
        latest.current = data;
        setNumber(data);
        // `edits` are still those of the moment of saving. If 'off' was sent and 'forward' chosen
        // meanwhile, 'forward' stays, and what wasn't touched since takes the values of the
        // answer.
        setEdits((now) => now && followNumber(now, edits, data));
      }
      setIsSaved(!isEdited.current);
    },

    async release(): Promise<void> {
      const answer = await doAlone('releasing', () => api.releaseNumber(numberId));
      if (answer?.ok) return setIsReleased(true);
      if (answer?.error !== 'not_releasable') return;
      // The refusal shows that the number on the screen is out of date, so it is read again. The
      // error stays, since show() doesn't clear it.
      const present = await requests.run(() => api.getNumber(numberId));
      if (present.current && present.value.ok && present.value.data) show(present.value.data);
    },
  };
}

export type NumberSettingsForm = ReturnType<typeof useNumberSettings>;
