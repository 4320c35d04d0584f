import { shownName } from '../data';
import { ok, type Router, refuse, refuseInWords, textOf } from '../http';
import type { CallRooms } from './callRooms';
import { deviceOf, IN_A_CALL } from './device';
import type { GroupCall, GroupCalls } from './groupCalls';

const NO_SUCH_CALL = refuse(404, 'CALL_NOT_FOUND');

interface Needs {
  groupCalls: GroupCalls;
  rooms: CallRooms;
}

export function addGroupCallRequests(router: Router, { groupCalls, rooms }: Needs): void {
  router.signedIn('POST', '/api/calls/group/join', async (request) => {
    const { group_id: groupId, translation_enabled: wish = true } = await request.readJson();
    const device = deviceOf(request);
    const { user } = device;
    const call = groupCalls.join(device, textOf(groupId), wish === true);
    if (call === 'unknown') return refuseInWords(404, 'NOT_FOUND', 'noSuchGroup');
    if (call === 'busy') return refuse(409, IN_A_CALL);
    // Who only accepts the call was never asked.
    const isTranslated = call.isTranslated || wish === true;
    const language = user.preferred_language ?? 'en';
    return ok({
      call_session: { id: call.id },
      room_name: call.room,
      caller_token: rooms.pass({
        room: call.room,
        identity: user.id,
        name: shownName(user),
        spokenLanguage: language,
        listenLanguage: isTranslated ? language : '',
      }),
      livekit_url: rooms.addressFor(device.host),
      is_new_call: call.startedBy === user.id,
      translation_enabled: isTranslated,
      active_participants: toParticipants(call).filter(({ odoo_id }) => odoo_id !== user.id),
    });
  });

  router.signedIn('POST', '/api/calls/group/leave', async (request) => {
    const { user } = request;
    const callId = textOf((await request.readJson()).call_session_id);
    const left = groupCalls.leave(callId, deviceOf(request));
    // Whoever leaves twice is out all the same, and whoever never came has declined.
    if (!left) groupCalls.decline(callId, user.id);
    const { isEnded, remaining } = left ?? { isEnded: false, remaining: 0 };
    return ok({ call_ended: isEnded, active_participants_count: remaining });
  });

  router.signedIn('GET', '/api/calls/group/:id/status', ({ user, params }) => {
    const call = groupCalls.find(params.id ?? '', user.id);
    if (!call) return NO_SUCH_CALL;
    const { id, groupId, people } = call;
    return ok({ id, group_id: groupId, is_active: true, active_participants_count: people.size });
  });

  router.signedIn('GET', '/api/calls/group/:id/participants', ({ user, params }) => {
    const call = groupCalls.find(params.id ?? '', user.id);
    return call ? ok({ participants: toParticipants(call) }) : NO_SUCH_CALL;
  });
}

function toParticipants({ people }: GroupCall) {
  return [...people.values()].map(({ user }) => ({
    odoo_id: user.id,
    odoo_username: shownName(user),
    preferredLanguage: user.preferred_language,
  }));
}
