import type { Meeting, MeetingPerson, Meetings } from '../data';
import type { Answer, Router, SignedInCall } from '../http';
import { FORBIDDEN, fail, NOT_FOUND } from './answers';
import type { VisitorCall, Visitors } from './visitors';

/** Where somebody is when they ask for something in a meeting. */
interface Place {
  meeting: Meeting;
  person: MeetingPerson;
}

type Method = Parameters<Router['open']>[0];
type Handler<Kind> = (call: Kind & Place) => Answer | Promise<Answer>;
type Right = (person: MeetingPerson, meeting: Meeting) => boolean;

const BASE = '/api/scheduled-meetings/:id';
const EVERYBODY: Right = () => true;

export type MeetingRouter = ReturnType<typeof createMeetingRouter>;

/** Calls about one meeting. They reach their handlers only from people who belong to it. */
export function createMeetingRouter(router: Router, visitors: Visitors, meetings: Meetings) {
  function findPlace(id = '', identity: string, unknown: Answer): Place | Answer {
    const meeting = meetings.byId(id);
    const person = meeting && meetings.person(id, identity);
    if (!meeting || !person) return unknown;
    if (person.state === 'waiting') return fail(409, 'IN_LOBBY');
    return person.state === 'denied' ? FORBIDDEN : { meeting, person };
  }

  function answer<Kind extends { params: Record<string, string> }>(
    call: Kind,
    identity: string,
    handle: Handler<Kind>,
    mayAsk: Right,
    unknown = NOT_FOUND,
  ): Answer | Promise<Answer> {
    const place = findPlace(call.params.id, identity, unknown);
    if ('status' in place) return place;
    if (!mayAsk(place.person, place.meeting)) return FORBIDDEN;
    return handle({ ...call, ...place });
  }

  return {
    /** For people with an account. `unknown` answers those who have nothing to do with the meeting. */
    members(
      method: Method,
      path: string,
      handle: Handler<SignedInCall>,
      mayAsk = EVERYBODY,
      unknown = NOT_FOUND,
    ): void {
      router.signedIn(method, BASE + path, (call) =>
        answer(call, call.user.id, handle, mayAsk, unknown),
      );
    },

    /** For guests as well. */
    everybody(method: Method, path: string, handle: Handler<VisitorCall>, mayAsk = EVERYBODY) {
      const admitted = visitors.admit((call) =>
        answer(call, call.visitor.identity, handle, mayAsk),
      );
      router.open(method, BASE + path, admitted);
    },
  };
}
