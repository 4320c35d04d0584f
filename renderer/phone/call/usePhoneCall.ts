/*
 * Ties one PhoneCallSession to the life of a component. The session reports its state through the
 * setter it was given, and the hook returns that state together with the session's own call and
 * hangUp.
 */
import { useEffect, useState } from 'react';
import type { PhoneNumbersApi } from '../api';
import { NO_PHONE_CALL, PhoneCallSession, type PhoneCallState } from './phoneCallSession';

export interface PhoneCallControls extends PhoneCallState {
  call: PhoneCallSession['call'];
  hangUp: PhoneCallSession['hangUp'];
}

/** Calls to telephones; whoever leaves the screen hangs up. */
export function usePhoneCall(api: PhoneNumbersApi): PhoneCallControls {
  const [shown, show] = useState<PhoneCallState>(NO_PHONE_CALL);
  // Built once by the initialiser, so the session keeps the api of the first render.
  const [session] = useState(() => new PhoneCallSession(api, show));
  useEffect(() => {
    session.open();
    return () => session.leave();
  }, [session]);
  return { ...shown, call: session.call, hangUp: session.hangUp };
}
