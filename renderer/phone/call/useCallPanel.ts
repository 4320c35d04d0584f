import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { whileWanted } from '../../core/answers';
import { useOfferedLanguages } from '../../core/configuration';
import { defaultCountryFromLocale, toE164 } from '../../core/phoneNumbers';
import { useProfileLanguage } from '../../core/session';
import { useLatest } from '../../rooms';
import { keepChoice, readChoice } from '../../store';
import { usePhoneNumbersApi } from '../api';
import { phoneLanguageChoices, suggestLanguageForCountry } from './phoneLanguages';
import { useCallSetup } from './useCallSetup';
import { useDestinationCheck } from './useDestinationCheck';
import { usePhoneCall } from './usePhoneCall';

const SETUP_REFRESH_MIN_MS = 2000;
const ENDED_SHOWN_MS = 1500;
const SETUP_PROBLEMS = ['caller_id_not_verified', 'caller_number_not_usable'];

const CALLER_NUMBER = 'caller number';

/** Never yet. */
const LONG_AGO = Number.NEGATIVE_INFINITY;

export type CallPanel = ReturnType<typeof useCallPanel>;

/** All that a call to a telephone needs before it can begin, and the call itself. */
export function useCallPanel(onBusyChange?: (isBusy: boolean) => void) {
  const api = usePhoneNumbersApi();
  const { call, hangUp, ...session } = usePhoneCall(api);
  const isBusy = useIsInSight(session.state !== 'idle');
  const { setup, failure, isLoading, reload } = useCallSetup(api);
  const isOpen = isBusy || setup?.canCallPhones === true;

  const [country, setCountry] = useState(() => defaultCountryFromLocale(navigator.language));
  const [dialed, setDialed] = useState('');
  const [isInvalid, setIsInvalid] = useState(false);
  /** What was said of the number before doesn't hold for this one. */
  const [isCorrected, setIsCorrected] = useState(false);
  const languages = useCallLanguages(setup?.languages ?? null, country);
  const { fromLanguage, toLanguage } = languages;
  const [chosenNumber, chooseCallerNumber] = useCallerNumber();
  const callerNumbers = setup?.numbers ?? [];
  const isListed = callerNumbers.some(({ number }) => number === chosenNumber);
  const callerNumber = (isListed && chosenNumber) || null;

  const destination = toE164(country, dialed);
  const [freshness, setFreshness] = useState(0);
  const check = useDestinationCheck(api, destination, isOpen && !isBusy, freshness, callerNumber);
  const isRefused = check.destination?.allowed === false;
  const isSameLanguage = fromLanguage !== '' && fromLanguage === toLanguage;

  const refreshedAtMs = useRef(LONG_AGO);
  const refresh = useCallback(() => {
    if (performance.now() - refreshedAtMs.current < SETUP_REFRESH_MIN_MS) return;
    refreshedAtMs.current = performance.now();
    reload();
    setFreshness((count) => count + 1);
  }, [reload]);
  const refreshNow = useCallback(() => {
    refreshedAtMs.current = LONG_AGO;
    refresh();
  }, [refresh]);

  const wasBusy = useRef(false);
  useEffect(() => {
    if (wasBusy.current && !isBusy) refreshNow();
    wasBusy.current = isBusy;
  }, [isBusy, refreshNow]);

  useEffect(() => {
    if (isBusy) return;
    const refreshIfSeen = () => document.visibilityState === 'visible' && refresh();
    window.addEventListener('focus', refresh);
    document.addEventListener('visibilitychange', refreshIfSeen);
    return () => {
      window.removeEventListener('focus', refresh);
      document.removeEventListener('visibilitychange', refreshIfSeen);
    };
  }, [isBusy, refresh]);

  useEffect(() => {
    onBusyChange?.(isBusy);
    return () => onBusyChange?.(false);
  }, [isBusy, onBusyChange]);

  const { problem } = session;
  const why = check.destination?.why;
  useEffect(() => {
    if (SETUP_PROBLEMS.includes(problem ?? '') || why === 'caller_number_not_usable') reload();
  }, [problem, why, reload]);

  const press = () => {
    if (isBusy || !isOpen || isRefused || isSameLanguage) return;
    setIsInvalid(destination === null);
    setIsCorrected(false);
    if (!destination || !fromLanguage || !toLanguage) return;
    void call({
      to: destination,
      fromLanguage,
      toLanguage,
      callerNumber: callerNumber ?? undefined,
    });
  };

  const correct = () => {
    setIsInvalid(false);
    setIsCorrected(true);
  };

  return {
    ...session,
    setup,
    failure,
    isLoading,
    isBusy,
    isOpen,
    isInvalid,
    isCorrected,
    country,
    dialed,
    destination,
    check,
    isSameLanguage,
    languages,
    callerNumbers,
    callerNumber,
    setCallerNumber: chooseCallerNumber,
    refreshNow,
    canCall:
      isOpen && !isRefused && !isSameLanguage && dialed !== '' && !!fromLanguage && !!toLanguage,
    call: press,

    hangUp: () => void hangUp(),

    changeCountry(to: string): void {
      setCountry(to);
      correct();
    },

    changeDialed(to: string): void {
      setDialed(to);
      correct();
    },
  };
}

/** Which number is shown to who is called: it holds until the person chooses another one. */
function useCallerNumber() {
  const [number, setNumber] = useState<string | null>();
  useEffect(
    () =>
      whileWanted(readChoice(CALLER_NUMBER), (kept) => {
        setNumber((chosen) => (chosen === undefined ? kept : chosen));
      }),
    [],
  );
  const choose = (chosen: string | null) => {
    setNumber(chosen);
    void keepChoice(CALLER_NUMBER, chosen);
  };
  return [number, choose] as const;
}

/** Where the button to hang up was, the next press would dial another number: the call stays for a moment. */
function useIsInSight(isUnderWay: boolean): boolean {
  const [isInSight, setIsInSight] = useState(isUnderWay);
  if (isUnderWay && !isInSight) setIsInSight(true);
  useEffect(() => {
    if (isUnderWay || !isInSight) return;
    const timer = setTimeout(() => setIsInSight(false), ENDED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isUnderWay, isInSight]);
  return isUnderWay || isInSight;
}

/** Who speaks what; the other person's language follows the country until somebody chooses it. */
function useCallLanguages(allowed: string[] | null, country: string) {
  const offered = useOfferedLanguages();
  const choices = useMemo(() => phoneLanguageChoices(allowed, offered), [allowed, offered]);
  const profileLanguage = useProfileLanguage() ?? '';
  const [from, setFrom] = useState('');
  const [to, setTo] = useState('');
  const [isToChosen, setIsToChosen] = useState(false);
  const ifAllowed = (code: string) => (!allowed || allowed.includes(code) ? code : '');
  const fromLanguage = ifAllowed(from || profileLanguage);
  const toLanguage = ifAllowed(to);

  const suggested = suggestLanguageForCountry(country, choices);
  const latestFrom = useLatest(fromLanguage);
  useEffect(() => {
    // Where people speak like the person themselves, nothing is left of the country before.
    if (!isToChosen) setTo(suggested && suggested !== latestFrom.current ? suggested : '');
  }, [suggested, isToChosen, latestFrom]);

  return {
    choices,
    fromLanguage,
    toLanguage,
    chooseFrom: setFrom,

    chooseTo(code: string): void {
      setTo(code);
      setIsToChosen(true);
    },

    swap(): void {
      setFrom(toLanguage);
      setTo(fromLanguage);
      setIsToChosen(true);
    },
  };
}
