/*
 * Loads a number with its requirements, holds the answers being given and sends them as one
 * correction. Each answer is also put into the begun work, from which a new mount for the same
 * number takes it up again; a successful send clears it. Loading and sending run through the same
 * `requests`, and a result that is no longer current changes no state. Sending waits until loading
 * has succeeded and no upload is running.
 */
import { useEffect, useRef, useState } from 'react';
import { latestOnly } from '../../../core/answers';
import {
  type IdempotencyKeyRecord,
  idempotencyKeyFor,
  missingFieldsOf,
  type PhoneErrorCode,
  type PhoneNumber,
  type RequirementField,
  usePhoneNumbersApi,
} from '../../api';
import { begunWork, keepWork } from '../begunWork';
import { type NumberStatus, normalizeNumberStatus } from '../numberStatus';
import {
  buildRequirementAnswers,
  type RequirementAnswer,
  type RequirementValues,
} from './requirementRules';

interface Correctable {
  number: PhoneNumber;
  fields: RequirementField[];
  status: NumberStatus;
}

/** What is to be corrected for a number, and the way to send it. */
export function useCorrection(numberId: number) {
  const api = usePhoneNumbersApi();
  const [requests] = useState(latestOnly);
  const [loaded, setLoaded] = useState<Correctable | null>(null);
  const [error, setError] = useState<PhoneErrorCode | null>(null);
  // Kept answers are taken up only for the number they were given for; they are read once, at
  // mount.
  const [values, setValues] = useState<RequirementValues>(() => {
    const { correction } = begunWork();
    return correction?.numberId === numberId ? correction.values : new Map();
  });
  const [missing, setMissing] = useState<string[]>([]);
  const [uploading, setUploading] = useState<ReadonlySet<string>>(new Set());
  const [sending, setSending] = useState<'no' | 'now' | 'done'>('no');
  /** Also for an answer that comes with another one. */
  const latestValues = useRef(values);
  // A ref, because `sending` changes only with the next render: a second press before that would
  // still see 'no' and send twice.
  const isSending = useRef(false);
  // Kept between sends so that repeating the same answers after a failure can reuse the key.
  const key = useRef<IdempotencyKeyRecord | null>(null);

  useEffect(() => {
    const load = () => Promise.all([api.getNumber(numberId), api.getNumberRequirements(numberId)]);
    void requests.run(load).then((answer) => {
      if (!answer.current) return;
      const [number, requirements] = answer.value;
      if (!number.ok) setError(number.error);
      else if (!requirements.ok) setError(requirements.error);
      else if (!number.data) setError('not_found');
      else {
        const { status, fields } = requirements.data;
        // The status that comes with the requirements wins; the number's own one is used where
        // that is null or undefined.
        const known = normalizeNumberStatus(status ?? number.data.status);
        setLoaded({ number: number.data, fields, status: known });
      }
    });
    return requests.cancel;
  }, [api, requests, numberId]);

  async function send(): Promise<void> {
    if (isSending.current || !loaded || uploading.size > 0) return;
    isSending.current = true;
    setSending('now');
    setError(null);
    const requirements = buildRequirementAnswers(loaded.fields, values);
    key.current = idempotencyKeyFor(key.current, requirements);
    const correction = { idempotencyKey: key.current.key, requirements };
    const answer = await requests.run(() => api.correctRequirements(numberId, correction));
    // Released before the check below; otherwise a result that is dropped would leave send
    // blocked.
    isSending.current = false;
    if (!answer.current) return;
    if (answer.value.ok) keepWork({ correction: undefined });
    setSending(answer.value.ok ? 'done' : 'no');
    if (answer.value.ok) return;
    setError(answer.value.error);
    // Replaces the earlier marks with the fields named by this refusal.
    setMissing(missingFieldsOf(answer.value));
  }

  return {
    loaded,
    error,
    values,
    missing,
    sending,
    isUploading: uploading.size > 0,
    send,
    setAnswer(fieldId: string, answer: RequirementAnswer | null): void {
      // Starts from the ref, not from `values`: of two answers set before the next render, the
      // second would otherwise drop the first. The copy is what lets React see a change.
      const changed = new Map(latestValues.current).set(fieldId, answer);
      latestValues.current = changed;
      setValues(changed);
      keepWork({ correction: { numberId, values: changed } });
      // Any change to a field takes its mark away, even a blank one; whether it is answered isn't
      // asked here.
      setMissing((before) => before.filter((id) => id !== fieldId));
    },
    setFieldUploading(fieldId: string, isUploading: boolean): void {
      // Works on the latest set, so uploads that start or end together don't undo each other. It
      // returns a new set because React skips an update to the same object.
      setUploading((before) => {
        const after = new Set(before);
        if (isUploading) after.add(fieldId);
        else after.delete(fieldId);
        return after;
      });
    },
  };
}
