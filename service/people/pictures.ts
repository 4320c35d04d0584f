import type { PictureStore, Users } from '../data';
import { bytes, ok, type Router, refuse, type SignedInCall } from '../http';
import type { People } from './people';

const MAX_PICTURE_BYTES = 5 * 1024 * 1024;
const PICTURE_PATH = '/api/pictures/';

export type Pictures = ReturnType<typeof createPictures>;

export function createPictures(store: PictureStore, origin: () => string) {
  const addressOf = (id: string | null) => id && origin() + PICTURE_PATH + id;
  return {
    /** Pictures travel as whole addresses: pages show them as they come. */
    addressOf,

    /** The id behind one of this service's own addresses; any other address has none. */
    idOf(address: string): string | null {
      const id = address.slice(address.lastIndexOf('/') + 1);
      return address === addressOf(id) && store.read(id) ? id : null;
    },

    /** Keeps the picture of an upload form; answers its id, or the refusal. */
    async receive({ readForm }: SignedInCall) {
      const file = (await readForm()).get('avatar');
      if (!(file instanceof File)) return { ok: false, refusal: refuse(400, 'NO_FILE') } as const;
      if (!/^image\/(jpeg|png|webp|gif)$/.test(file.type)) {
        return { ok: false, refusal: refuse(400, 'INVALID_FILE_TYPE') } as const;
      }
      if (file.size > MAX_PICTURE_BYTES) {
        return { ok: false, refusal: refuse(413, 'FILE_TOO_LARGE') } as const;
      }
      const content = new Uint8Array(await file.arrayBuffer());
      return { ok: true, id: store.add(file.type, content) } as const;
    },
  };
}

interface Needs {
  store: PictureStore;
  pictures: Pictures;
  users: Users;
  people: People;
}

export function addPictureCalls(router: Router, { store, pictures, users, people }: Needs): void {
  // Without a token, as an image element asks. Nobody can guess an id.
  router.open('GET', `${PICTURE_PATH}:id`, ({ params }) => {
    const picture = store.read(params.id ?? '');
    if (!picture) return refuse(404, 'NOT_FOUND');
    return bytes(picture.content, picture.type, { 'Cache-Control': 'max-age=31536000, immutable' });
  });

  router.signedIn('POST', '/api/users/profile/avatar', async (call) => {
    const received = await pictures.receive(call);
    if (!received.ok) return received.refusal;
    setOwnPicture(call, received.id);
    const profilePictureUrl = pictures.addressOf(received.id);
    return ok({ profilePictureUrl, data: { profilePictureUrl } });
  });

  router.signedIn('DELETE', '/api/users/profile/avatar', (call) => {
    setOwnPicture(call, null);
    return ok();
  });

  function setOwnPicture({ user }: SignedInCall, pictureId: string | null): void {
    users.update(user.id, { picture_id: pictureId });
    if (user.picture_id) store.remove(user.picture_id);
    people.announceProfile(user.id);
  }
}
