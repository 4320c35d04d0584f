import { useEffect, useRef, useState } from 'react';
import { normalizeE164 } from '../../../core/phoneNumbers';
import {
  latestOnly,
  type PhoneApiResult,
  type PhoneErrorCode,
  type PhoneNumber,
  usePhoneNumbersApi,
} from '../../api';
import { editsOf, type NumberEdits, numberSettingsChanges } from './numberEdits';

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
  const isShown = useRef(false);
  const canBeEdited = useRef(false);

  function show(shown: PhoneNumber): void {
    isShown.current = true;
    canBeEdited.current = shown.answerModes.length > 0;
    setNumber(shown);
    setEdits(editsOf(shown));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: `show` only writes into states.
  useEffect(() => {
    async function read(): Promise<void> {
      const answer = await requests.run(() => api.getNumber(numberId));
      if (!answer.current) return;
      const { value } = answer;
      if (isShown.current) {
        if (!value.ok || !value.data) return;
        // What is being edited stays. A number that was only on its way had nothing to edit.
        if (canBeEdited.current) setNumber(value.data);
        else show(value.data);
      } else if (value.ok && value.data) {
        setError(null);
        show(value.data);
      } else {
        setError(value.ok ? 'not_found' : value.error);
      }
    }
    void read();
    const unwatch = api.watchNumberNotices(({ phoneNumberId }) => {
      if (phoneNumberId === numberId && !isBusy.current) void read();
    });
    return () => {
      unwatch();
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

    edit: (changes: Partial<NumberEdits>) =>
      setEdits((before) => before && { ...before, ...changes }),

    async save(): Promise<void> {
      if (isBusy.current || !number || !edits) return;
      const forwardTo = normalizeE164(edits.forwardTo) ?? '';
      const isWrong = edits.mode === 'forward' && !forwardTo;
      setIsFormatWrong(isWrong);
      if (isWrong) return;
      const changes = numberSettingsChanges(number, { ...edits, forwardTo });
      if (Object.keys(changes).length === 0) return setIsSaved(true);
      setIsSaved(false);
      const answer = await doAlone('saving', () => api.updateNumber(numberId, changes));
      if (!answer?.ok) return;
      if (answer.data) show(answer.data);
      setIsSaved(true);
    },

    async release(): Promise<void> {
      const answer = await doAlone('releasing', () => api.releaseNumber(numberId));
      if (answer?.ok) return setIsReleased(true);
      if (answer?.error !== 'not_releasable') return;
      const present = await requests.run(() => api.getNumber(numberId));
      if (present.current && present.value.ok && present.value.data) show(present.value.data);
    },
  };
}

export type NumberSettingsForm = ReturnType<typeof useNumberSettings>;
