import { watchAccount } from '../store';
import { callStore, isInNewCall } from './oneToOne/callStore';
import { refuseSecondCall } from './refuseSecondCall';
import { clearPlace } from './window/callWindowPlace';

/** For a call that another screen or window places: it would ring before anybody could say no. */
export async function mayBeginCall(): Promise<boolean> {
  const isSameAccount = watchAccount();
  if (refuseSecondCall() || !(await clearPlace())) return false;
  // The question may have stood for a while.
  return isSameAccount() && !isInNewCall(callStore.getState());
}
