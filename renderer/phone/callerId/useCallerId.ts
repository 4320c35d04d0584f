import { useEffect, useState } from 'react';
import { latestOnly } from '../../core/answers';
import { toPlainDigits } from '../../core/helpers';
import { defaultCountryFromLocale, toE164 } from '../../core/phoneNumbers';
import { useLatest } from '../../rooms';
import {
  type CallerIdStatus,
  type CodeChannel,
  type PhoneApiFailure,
  type PhoneApiResult,
  usePhoneNumbersApi,
} from '../api';

/** A number to which a code is on its way. */
interface AskedNumber {
  phone: string;
  /** Null when nobody said how. */
  channel: CodeChannel | null;
}

/** Shows that a telephone is the person's own, with a code that only it receives. */
export function useCallerId(onChanged: () => void) {
  const api = usePhoneNumbersApi();
  const [newest] = useState(latestOnly);
  const [status, setStatus] = useState<CallerIdStatus | null>(null);
  const [failure, setFailure] = useState<Partial<PhoneApiFailure> | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [isChanging, setIsChanging] = useState(false);
  const [country, setCountry] = useState(() => defaultCountryFromLocale(navigator.language));
  const [phone, setPhone] = useState('');
  const [isBadPhone, setIsBadPhone] = useState(false);
  const [channel, setChannel] = useState<CodeChannel>('sms');
  const [asked, setAsked] = useState<AskedNumber | null>(null);
  const [code, setCode] = useState('');

  useEffect(() => {
    const load = async () => {
      const answer = await newest.run(api.getCallerId);
      if (!answer.current) return;
      if (!answer.value.ok) return setFailure(answer.value);
      const { countries, number } = answer.value.data;
      setStatus(answer.value.data);
      setCountry((now) => (countries.includes(now) ? now : (countries[0] ?? now)));
      if (number?.state === 'pending') setAsked(number);
    };
    void load();
    return newest.cancel;
  }, [api, newest]);

  /** One request at a time. Nothing comes back when it failed, or when nobody waits for it any more. */
  const run = async (ask: () => Promise<PhoneApiResult<CallerIdStatus>>) => {
    if (isBusy) return null;
    setIsBusy(true);
    setFailure(null);
    const answer = await newest.run(ask);
    if (!answer.current) return null;
    setIsBusy(false);
    if (!answer.value.ok) setFailure(answer.value);
    return answer.value;
  };

  /** Null for a text that is none. */
  const number = toE164(country, phone);
  const latestNumber = useLatest(number);

  const forgetAsked = () => {
    setAsked(null);
    setIsBadPhone(false);
  };

  return {
    status,
    failure,
    isBusy,
    isChanging,
    setIsChanging,
    country,
    phone,
    isBadPhone,
    channel,
    setChannel,
    asked,
    code,
    setCode,

    changeCountry(to: string): void {
      setCountry(to);
      forgetAsked();
    },

    changePhone(to: string): void {
      setPhone(to);
      forgetAsked();
    },

    async send(): Promise<void> {
      setIsBadPhone(number === null);
      if (!number) return;
      const answer = await run(() => api.sendCallerIdCode(number, channel));
      // The code went to another number than the one that stands there by now.
      if (!answer || latestNumber.current !== number) return;
      if (answer.ok) {
        setAsked({ phone: number, channel: answer.data.number?.channel ?? channel });
        setCode('');
      } else if (answer.error === 'code_sent_moments_ago') {
        // Perhaps by the request before, whose answer got lost.
        setAsked((now) => now ?? { phone: number, channel: null });
      }
    },

    async confirm(): Promise<void> {
      // Messages write it in groups, such as "123 456".
      const digits = toPlainDigits(code).replace(/\s/g, '');
      if (!asked || !digits) return;
      const answer = await run(() => api.confirmCallerId(asked.phone, digits));
      if (!answer) return;
      if (!answer.ok) {
        if (answer.error === 'number_not_asked') setAsked(null);
        return;
      }
      if (answer.data.number?.state === 'verified') onChanged();
      else setFailure({ error: 'unknown' });
    },

    async remove(): Promise<void> {
      if ((await run(api.removeCallerId))?.ok) onChanged();
    },
  };
}
