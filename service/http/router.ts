import type { Session, User } from '../data';
import type { Answer } from './answers';
import type { Call } from './call';

/** A call whose token was checked. */
export interface SignedInCall extends Call {
  user: User;
  session: Session;
}

type Method = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE';
type Handler<Kind extends Call> = (call: Kind) => Answer | Promise<Answer>;

type Route = { method: Method; pieces: string[] } & (
  | { open: true; handle: Handler<Call> }
  | { open: false; handle: Handler<SignedInCall> }
);

export type Router = ReturnType<typeof createRouter>;

export function createRouter() {
  const routes: Route[] = [];
  return {
    /** A call that needs no session. A piece of the path that begins with ":" is a parameter. */
    open(method: Method, path: string, handle: Handler<Call>): void {
      routes.push({ method, pieces: path.split('/'), open: true, handle });
    },

    /** A call of somebody who is signed in. */
    signedIn(method: Method, path: string, handle: Handler<SignedInCall>): void {
      routes.push({ method, pieces: path.split('/'), open: false, handle });
    },

    /** The first route that fits, in the order in which they were added. */
    find(method: string, path: string): { route: Route; params: Record<string, string> } | null {
      const pieces = path.split('/');
      for (const route of routes) {
        const params = route.method === method ? match(route.pieces, pieces) : null;
        if (params) return { route, params };
      }
      return null;
    },
  };
}

function match(wanted: string[], given: string[]): Record<string, string> | null {
  if (wanted.length !== given.length) return null;
  const params: Record<string, string> = {};
  for (const [index, piece] of wanted.entries()) {
    const value = given[index] ?? '';
    if (piece.startsWith(':') && value !== '') params[piece.slice(1)] = value;
    else if (piece !== value) return null;
  }
  return params;
}
