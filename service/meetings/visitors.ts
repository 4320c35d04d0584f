import type { Tokens } from '../account';
import type { Data, User } from '../data';
import { type Answer, bearerToken, type Call, refuse } from '../http';
import type { GuestPasses } from './guestPasses';

/** Who asks: somebody with an account, or a guest of one meeting. */
export interface Visitor {
  /** Under which they are known in meetings. */
  identity: string;
  /** Guests have none. */
  user: User | null;
  sessionId: string;
}

export interface VisitorCall extends Call {
  visitor: Visitor;
}

interface Needs {
  tokens: Tokens;
  passes: GuestPasses;
  meetings: Data['meetings'];
}

export type Visitors = ReturnType<typeof createVisitors>;

export function createVisitors({ tokens, passes, meetings }: Needs) {
  /** What the guest may do depends on the state in which the meeting has them. */
  function findGuest(token: string): Visitor | null {
    const pass = passes.read(token);
    if (!pass?.isValid) return null;
    const { identity, meetingId } = pass.guest;
    if (!meetings.person(meetingId, identity)) return null;
    return { identity, user: null, sessionId: identity };
  }

  function check(token: string): Visitor | string {
    const account = tokens.check(token);
    if (!account.ok) return findGuest(token) ?? account.reason;
    const { user, session } = account;
    return { identity: user.id, user, sessionId: session.id };
  }

  return {
    findGuest,

    /** For calls that guests may make, too. The handler decides what in them is theirs. */
    admit(handle: (call: VisitorCall) => Answer | Promise<Answer>) {
      return (call: Call): Answer | Promise<Answer> => {
        const visitor = check(bearerToken(call.headers));
        return typeof visitor === 'string'
          ? refuse(401, visitor, { success: false })
          : handle({ ...call, visitor });
      };
    },
  };
}
