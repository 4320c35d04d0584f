import { decodeJwtPayload } from '../net';

const MAX_EVENTS = 50;

interface OutgoingEvent {
  event: string;
  data: unknown;
  /** Whose window it was when this was said. */
  userId: unknown;
}

/** What waits for a connection. Of too many events the oldest go. */
export class OutgoingQueue {
  private pendingEvents: OutgoingEvent[] = [];

  add(event: string, data: unknown, token: string | null): void {
    this.pendingEvents.push({ event, data, userId: userOf(token) });
    if (this.pendingEvents.length > MAX_EVENTS) this.pendingEvents.shift();
  }

  /** Empties the queue. Nothing that one account said goes out over the connection of another. */
  take(token: string | null): OutgoingEvent[] {
    const events = this.pendingEvents;
    this.pendingEvents = [];
    return events.filter(({ userId }) => userId === userOf(token));
  }
}

function userOf(token: string | null): unknown {
  const { userId, sub, id } = (token && decodeJwtPayload(token)) || {};
  return userId ?? sub ?? id;
}
