import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { latestOnly, whileWanted } from '../../../core/answers';
import { phoneFailure, usePhoneNumbersApi } from '../../api';
import { begunWork, keepWork } from '../begunWork';
import type { RequirementAnswer } from '../requirements';
import { seenNumbers } from '../seenNumbers';
import { orderKeys } from './orderKeys';
import { orderOutcome } from './orderOutcome';
import { useIsOrderPending } from './useIsOrderPending';
import {
  afterOrder,
  buildOrder,
  NOTHING_ANSWERED,
  needsForm,
  stepBefore,
  WIZARD_START,
  type WizardState,
} from './wizardState';

export interface GetANumberProps {
  onClose: () => void;
  /** Told while an order is on its way. */
  onBusyChange?: (isBusy: boolean) => void;
}

export type GetANumber = ReturnType<typeof useGetANumber>;

/** The way to a number: the state of the wizard, and what can be done in it. */
export function useGetANumber({ onClose, onBusyChange }: GetANumberProps) {
  const api = usePhoneNumbersApi();
  const [loads] = useState(latestOnly);
  const [keys] = useState(orderKeys);
  const [state, setState] = useState(resume);
  /** The present state also for what goes on after a request. */
  const now = useRef(state);
  const isOpen = useRef(false);
  const isOrderPending = useIsOrderPending();

  function change(changes: Partial<WizardState>): void {
    now.current = { ...now.current, ...changes };
    setState(now.current);
    const isBegun = now.current.step !== 'offer' && now.current.step !== 'done';
    keepWork({ order: isBegun ? now.current : undefined });
  }

  /** Null for an answer that came too late to count. */
  async function load<Value>(request: () => Promise<Value>): Promise<Value | null> {
    change({ loading: true, error: null });
    const answer = await loads.run(request);
    if (!answer.current) return null;
    change({ loading: false });
    return answer.value;
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each wizard; its functions only read what doesn't change.
  useEffect(() => {
    isOpen.current = true;
    void load(api.listCountries).then((countries) => {
      if (countries?.ok) change({ offers: countries.data });
      else if (countries) change({ error: countries.error });
      if (now.current.step === 'pick' && !now.current.available) void loadAvailable();
    });
    // Only a note beside some countries: nobody waits for it, or hears that it failed.
    const stopWaiting = whileWanted(api.listApprovals(), (approvals) => {
      if (approvals.ok) change({ approvals: approvals.data });
    });
    return () => {
      isOpen.current = false;
      loads.cancel();
      stopWaiting();
    };
  }, [api, loads]);

  const { ordering } = state;
  const tellBusy = useEffectEvent((isBusy: boolean) => onBusyChange?.(isBusy));
  useEffect(() => {
    tellBusy(ordering);
    return () => tellBusy(false);
  }, [ordering]);

  /** What the service is asked about; the area only where it counts. */
  function search() {
    const { country, offer, area } = now.current;
    return {
      country,
      type: offer?.type ?? '',
      near: offer?.needsLocalAddress ? area : undefined,
    };
  }

  async function loadAvailable(): Promise<void> {
    change({ available: null, choice: null });
    const answer = await load(() => api.listAvailable(search()));
    if (!answer) return;
    if (answer.ok) return change({ available: answer.data });
    change({ error: answer.error });
    if (answer.error === 'near_unknown') change({ step: 'near' });
  }

  return {
    state,
    /** An order is on its way that a wizard sent which is closed by now, or that nobody answered. */
    mayBeInProgress:
      (isOrderPending && !ordering) || (state.isUnanswered && !state.canRetry && !ordering),
    isOrderPending,

    chooseOffer(country: string, type: string): void {
      const types = now.current.offers?.find((one) => one.country === country)?.types;
      const offer = types?.find((one) => one.type === type);
      if (!offer) return;
      change({ ...NOTHING_ANSWERED, country, offer, area: '', lastArea: '', notice: null });
      change({ step: offer.needsLocalAddress ? 'near' : 'pick' });
      if (!offer.needsLocalAddress) void loadAvailable();
    },

    setArea: (area: string) => change({ area }),

    submitArea(): void {
      const { offer, lastArea } = now.current;
      const area = now.current.area.trim();
      if (!offer || !area) return;
      if (area !== lastArea) change(NOTHING_ANSWERED);
      change({ area, lastArea: area, step: 'pick' });
      void loadAvailable();
    },

    setChoice: (choice: string) => change({ choice }),

    async continueFromPick(): Promise<void> {
      const { offer, choice, loading } = now.current;
      if (!offer || !choice || loading) return;
      if (!offer.needsDocuments) return change({ step: 'confirm' });
      const answer = await load(() => api.getRequirements(search()));
      if (!answer) return;
      if (!answer.ok) return change({ error: answer.error });
      change({ requirements: answer.data });
      change({ step: needsForm(now.current) ? 'requirements' : 'confirm' });
    },

    setField(fieldId: string, answer: RequirementAnswer | null): void {
      const { values, missing } = now.current;
      change({
        values: new Map(values).set(fieldId, answer),
        missing: missing.filter((id) => id !== fieldId),
      });
    },

    openConfirm: () => change({ step: 'confirm' }),

    async submit(): Promise<void> {
      const order = buildOrder(now.current);
      if (!order || now.current.ordering || keys.isPending()) return;
      change({ notice: null, canRetry: false, error: null, ordering: true });
      const send = async () => {
        const { key } = keys.keyFor(order);
        keys.markSent();
        const answer = await api
          .orderNumber({ ...order, idempotencyKey: key })
          .catch(() => phoneFailure('unknown'));
        return { key, answer };
      };
      // While the answer is on its way, the list may show the very number that is being ordered.
      const seenBefore = new Set(seenNumbers);
      // Only what was ordered before can bring an old order: a new number may have an id from before.
      const isRepeated = keys.holds(order);
      let { key, answer } = await send();
      const isOldOrder = answer.ok && answer.data !== null && seenBefore.has(answer.data.id);
      if (isRepeated && isOldOrder && keys === orderKeys()) {
        // Its answer had got lost, or nobody was there to hear it. Whoever knows of it wants another number.
        keys.forget(key);
        ({ key, answer } = await send());
      }
      const outcome = orderOutcome(answer);
      // Who left before they were told may order the same again: that must give them this number.
      const isUntold = outcome.next === 'done' && !isOpen.current;
      if (outcome.next === 'retry_same_key' || isUntold) keys.markAnswered(key);
      else keys.forget(key);
      if (!isOpen.current) {
        if (isUntold && keys === orderKeys()) keepWork({ order: undefined });
        return;
      }
      change({ ordering: false, ...afterOrder(now.current, outcome) });
      if (outcome.next === 'pick_again') void loadAvailable();
    },

    back(): void {
      if (now.current.ordering) return;
      // What a step was still loading must not lead on from another one.
      loads.cancel();
      change({ error: null, notice: null, loading: false, canRetry: false });
      const step = stepBefore(now.current);
      if (step) change({ step });
      else onClose();
    },
  };
}

/** Where the person was before they looked at something else; what was under way then isn't any more. */
function resume(): WizardState {
  return { ...WIZARD_START, ...begunWork().order, loading: false, ordering: false, error: null };
}
