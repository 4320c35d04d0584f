/** Where the people of a call hear and see each other. */
export interface MediaRooms {
  /** The address that a client gets, on the host under which the service was asked. */
  addressFor(host: string): string;
  /** Makes the room if it isn't there. */
  open(room: {
    name: string;
    translated: boolean;
    /** Somebody left, or a broken connection did not come back in time. */
    onLeft?(identity: string, remaining: string[]): void;
    onJoined?(identity: string): void;
    onEmpty?(): void;
  }): void;
  /** A signed pass for one person. */
  pass(person: {
    room: string;
    identity: string;
    name: string;
    spokenLanguage: string;
    listenLanguage: string;
    canPublish?: boolean;
    metadata?: string;
    attributes?: Record<string, string>;
  }): string;
  /** Who is in the room now, people only. */
  people(room: string): string[];
  /** Sends a data packet of the service (no sender) to everybody, or to some. */
  send(room: string, topic: string, payload: object, to?: string[]): void;
  /** Puts one of the sample people in the room, who says phrases of their language. */
  joinSpeaker(
    room: string,
    speaker: { identity: string; name: string; language: string },
  ): { leave(): void };
  remove(room: string, identity: string): void;
  close(room: string): void;
}
