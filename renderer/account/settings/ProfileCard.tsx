import { useEffect, useRef, useState } from 'react';
import { whileWanted } from '../../core/answers';
import { logger } from '../../core/log';
import { apiClient, asRecord, readText, resolveAvatarUrl } from '../../core/net';
import { AuthStore } from '../../core/session';
import { Card } from '../../core/ui';
import { AvatarPicker, userHandle } from '../../people';
import './ProfileCard.css';

/** Who is signed in, with the picture that others see. */
export function ProfileCard() {
  const user = AuthStore((state) => state.user);
  const [picture, setPicture] = useState(user?.avatarUrl);
  const hasChosen = useRef(false);
  const username = user?.username;

  useEffect(() => {
    if (!username) return;
    return whileWanted(fetchPicture(username), (address) => {
      // What the person chose meanwhile is newer.
      if (address && !hasChosen.current) setPicture(address);
    });
  }, [username]);

  const takeChosen = (address: string) => {
    hasChosen.current = true;
    setPicture(address);
    if (user) keepPicture(user.id, address);
  };
  return (
    <Card>
      <div className="profile">
        <AvatarPicker
          avatarUrl={picture}
          userId={user?.id ?? ''}
          size={72}
          onAvatarUpdated={takeChosen}
        />
        <div className="profile-words">
          <h1 dir="auto">{userHandle({ ...user, userId: user?.id })}</h1>
          <p>{user?.email}</p>
        </div>
      </div>
    </Card>
  );
}

/** The picture that the service has now; the record of the session may be older. */
async function fetchPicture(username: string): Promise<string | undefined> {
  const answer = await apiClient.get(`/users/${encodeURIComponent(username)}`);
  const profile = asRecord(asRecord(answer.data).data);
  const address = answer.success
    ? readText(profile, 'profilePictureUrl', 'profile_picture_url')
    : undefined;
  if (address) logger.general.log('[AccountScreen] Avatar encontrado:', address);
  else logger.general.log('[AccountScreen] No hay avatar en el backend, userData:', profile);
  return address;
}

function keepPicture(userId: string, address: string): void {
  const { user, setUser } = AuthStore.getState();
  // Whoever signed out during the upload stays signed out.
  if (user?.id === userId) setUser({ ...user, avatarUrl: resolveAvatarUrl(address) });
}
