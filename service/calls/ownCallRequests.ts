import { isLanguage } from '../configuration';
import { ok, type Router, refuse, textOf } from '../http';
import type { CallRooms } from './callRooms';
import { deviceOf } from './device';
import type { OwnCalls } from './ownCalls';

/** Those in which the assistant speaks. */
const ASSISTANT_LANGUAGES = 'es en fr de it pt ca nl pl ru ar zh ja ko'.split(' ');

interface Needs {
  ownCalls: OwnCalls;
  rooms: CallRooms;
}

export function addOwnCallRequests(router: Router, { ownCalls, rooms }: Needs): void {
  router.signedIn('POST', '/api/calls/local-translation', async (request) => {
    const body = await request.readJson();
    const [first, second] = [1, 2].map((one) => textOf(body[`participant${one}_language`]));
    if (!first || !second || !isLanguage(first) || !isLanguage(second)) {
      return refuse(400, 'BAD_LANGUAGE', { success: false });
    }
    const device = deviceOf(request);
    const { call, passes } = ownCalls.startInPerson(device, [first, second]);
    const createdAt = new Date().toISOString();
    return ok({
      success: true,
      session: { id: call.id, room_name: call.room, status: 'active', created_at: createdAt },
      livekit_url: rooms.addressFor(device.host),
      participant1: { token: passes[0] },
      participant2: { token: passes[1] },
    });
  });

  router.signedIn('POST', '/api/calls/local-translation/end', async ({ user, readJson }) => {
    ownCalls.end(textOf((await readJson()).session_id), user);
    return ok({ success: true });
  });

  router.signedIn('POST', '/api/ai-calls', async (request) => {
    const language = textOf((await request.readJson()).language);
    if (!ASSISTANT_LANGUAGES.includes(language)) return refuse(400, 'BAD_LANGUAGE');
    const device = deviceOf(request);
    const { call, pass, endsAt } = ownCalls.startWithAssistant(device, language);
    const url = rooms.addressFor(device.host);
    return ok({
      call: { room: call.room, token: pass, url, language, ends_at: endsAt.toISOString() },
    });
  });

  router.signedIn('POST', '/api/ai-calls/:room/end', ({ user, params }) => {
    ownCalls.end(params.room ?? '', user);
    return ok();
  });
}
