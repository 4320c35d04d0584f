import type { DesktopApi, EventMember, Member, members } from '../../bridge';
import type { Connection } from './connection';

type Table = { readonly [name: string]: Member | Table };

/** Makes the object of the pages from the table of its members. Frozen, since all scripts share it. */
export function createDesktopApi(table: typeof members, connection: Connection): DesktopApi {
  return createGroup(table as unknown as Table, connection) as unknown as DesktopApi;
}

function createGroup(table: Table, connection: Connection): object {
  return Object.freeze(
    Object.fromEntries(
      Object.entries(table).map(([name, entry]) => [
        name,
        isMember(entry) ? createMember(entry, connection) : createGroup(entry, connection),
      ]),
    ),
  );
}

function isMember(entry: Member | Table): entry is Member {
  return typeof entry.kind === 'string';
}

function createMember(member: Member, connection: Connection): unknown {
  switch (member.kind) {
    case 'request':
      return (...args: unknown[]) => {
        if (member.channel === 'local-translation:get-participant-data') {
          console.log('🎧 [PRELOAD] getParticipantData');
        }
        return connection.request(member.channel, args);
      };
    case 'message':
      return (...args: never[]) => connection.tell(member.channel, member.pack(...args));
    case 'event':
      return (callback: (value: unknown) => void) => subscribe(member, callback, connection);
  }
}

function subscribe(
  { channel, read, announce }: EventMember,
  callback: (value: unknown) => void,
  connection: Connection,
): () => void {
  const remove = connection.on(channel, (value) => {
    const shown = read ? read(value as never) : value;
    if (!read || shown !== undefined) callback(shown);
  });
  if (announce) connection.tell(announce, undefined);
  return remove;
}
