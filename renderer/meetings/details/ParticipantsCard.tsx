import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingParticipantRecord, MeetingRsvp } from '../../core/meetings';
import { AuthStore } from '../../core/session';
import { Avatar, Badge, Card } from '../../core/ui';
import { ContactsStore, contactUserId, StrangerHandle, useStrangerHandles } from '../../people';
import './ParticipantsCard.css';

export function ParticipantsCard({ people }: { people: MeetingParticipantRecord[] }) {
  const { t } = useTranslation();
  const names = useKnownNames();
  const handleOf = useStrangerHandles(people.map(({ userId }) => userId));
  return (
    <Card heading={`${t('meetings.details.participants')} (${people.length})`}>
      {people.map((person) => (
        <Participant
          key={person.key}
          person={person}
          knownName={names.get(person.userId)}
          handle={handleOf(person.userId, person.displayName ?? '')}
        />
      ))}
    </Card>
  );
}

interface ParticipantProps {
  person: MeetingParticipantRecord;
  knownName: string | undefined;
  /** Of a stranger. */
  handle: string | undefined;
}

function Participant({ person, knownName, handle }: ParticipantProps) {
  const { t } = useTranslation();
  const { displayName, email, avatarUrl, role, rsvp } = person;
  const about =
    role === 'organizer'
      ? t('meetings.details.organizer')
      : email && t('meetings.details.externalGuest');
  return (
    <div className="meeting-participant">
      <Avatar src={avatarUrl} fallback={displayName || email || '?'} size="sm" aria-hidden="true" />
      <div>
        <p dir="auto">
          {displayName || knownName || email || t('meetings.details.unknownParticipant')}
          <StrangerHandle handle={handle} />
        </p>
        {about && <p>{about}</p>}
      </div>
      {rsvp && <RsvpBadge rsvp={rsvp} />}
    </div>
  );
}

const BADGES = { accepted: 'success', tentative: 'warning', declined: 'danger' } as const;

function RsvpBadge({ rsvp }: { rsvp: MeetingRsvp }) {
  const { t } = useTranslation();
  return <Badge variant={BADGES[rsvp]}>{t(`meetings.rsvp.${rsvp}`)}</Badge>;
}

/** The service doesn't always tell them. */
function useKnownNames(): Map<string | undefined, string | undefined> {
  const contacts = ContactsStore((state) => state.contacts);
  const me = AuthStore((state) => state.user);
  return useMemo(
    () =>
      new Map([
        ...contacts.map((one) => [contactUserId(one), one.displayName || one.username] as const),
        [me?.id, me?.displayName || me?.username],
      ]),
    [contacts, me],
  );
}
