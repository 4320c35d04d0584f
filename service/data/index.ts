import { CONTACT_TABLES, createContacts } from './contacts';
import { openDataFile } from './dataFile';
import { createPictureStore, PICTURE_TABLES } from './pictures';
import { createSessions, SESSION_TABLES } from './sessions';
import { createUsers, USER_TABLES } from './users';

export type { BlockEntry, ContactEntry, Contacts } from './contacts';
export type { PictureStore } from './pictures';
export type { Session, Sessions } from './sessions';
export type { User, Users } from './users';

export type Data = ReturnType<typeof openData>;

/** Everything that the service keeps, by table. */
export function openData(folder: string) {
  const file = openDataFile(folder);
  const { database } = file;
  database.exec(USER_TABLES + SESSION_TABLES + CONTACT_TABLES + PICTURE_TABLES);
  return {
    id: file.id,
    signingKey: file.signingKey,
    users: createUsers(file),
    sessions: createSessions(file),
    contacts: createContacts(file),
    pictures: createPictureStore(file),
    /** All of the work is kept, or none of it. */
    together: <Result>(work: () => Result): Result => database.transaction(work)(),
    close: () => database.close(),
  };
}
