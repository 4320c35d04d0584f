import type { Data } from '../data';
import { ok, type Router } from '../http';
import type { Pictures } from '../people';
import type { CallRooms } from './callRooms';
import type { Calls } from './calls';
import { deviceOf } from './device';
import { addDirectCallRequests } from './directCallRequests';
import { addGroupCallRequests } from './groupCallRequests';
import { addCallHistoryRequests } from './history';
import { addOwnCallRequests } from './ownCallRequests';
import { addVoiceFingerprintRequests } from './voiceFingerprints';

interface Needs {
  data: Data;
  rooms: CallRooms;
  pictures: Pictures;
  calls: Calls;
}

/** What windows ask of calls. */
export function addCallRequests(router: Router, { data, rooms, pictures, calls }: Needs): void {
  const { users, calls: rows } = data;
  addDirectCallRequests(router, { users, calls: rows, directCalls: calls.direct });
  addGroupCallRequests(router, { groupCalls: calls.group, rooms });
  addOwnCallRequests(router, { ownCalls: calls.own, rooms });
  addCallHistoryRequests(router, { users, calls: rows, pictures });
  addVoiceFingerprintRequests(router, data.voiceFingerprints);

  router.signedIn('POST', '/api/calls/end-active', (request) => {
    calls.endAllOf(deviceOf(request));
    return ok({ success: true });
  });
}
