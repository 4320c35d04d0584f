/*
 * Checks who may act under a meeting's controls and whose role somebody may change. Both tests
 * filter a fixed list through the function and compare what is left, so the expected names and
 * roles must keep the order of that list.
 */
import { expect, it } from 'vitest';
import { canChangeRoleOf, isAllowedByControl } from './meetingRights';
import type { MeetingControl, MeetingRole } from './meetingValues';

it('lets act whom the meeting allows', () => {
  const people = {
    organizer: { rol: 'organizer', esInvitado: false },
    copresenter: { rol: 'copresenter', esInvitado: false },
    attendee: { rol: 'attendee', esInvitado: false },
    guest: { rol: 'attendee', esInvitado: true },
    'somebody without a role': { esInvitado: false },
  } as const;
  const everybody = Object.keys(people);
  // "nobody" is no MeetingControl, hence the cast below; it stands for an unknown word, which must
  // allow no one.
  const allowed = [undefined, 'everyone', 'anyone', 'accounts_only', 'organizer', 'nobody'].map(
    (control) => [
      control,
      Object.entries(people).flatMap(([name, person]) =>
        isAllowedByControl(control as MeetingControl | undefined, person) ? [name] : [],
      ),
    ],
  );
  // Having no role doesn't make somebody a guest: accounts_only lets that person act, organizer
  // doesn't.
  expect(allowed).toEqual([
    [undefined, everybody],
    ['everyone', everybody],
    ['anyone', everybody],
    ['accounts_only', everybody.filter((name) => name !== 'guest')],
    ['organizer', ['organizer', 'copresenter']],
    ['nobody', []],
  ]);
});

// Even an organizer can't change another organizer, and a copresenter changes nobody.
it.each<[mine: MeetingRole | undefined, whose: MeetingRole[]]>([
  ['organizer', ['copresenter', 'attendee']],
  ['copresenter', []],
  ['attendee', []],
  [undefined, []],
])('lets the role "%s" change those of %j', (mine, whose) => {
  const roles: MeetingRole[] = ['organizer', 'copresenter', 'attendee'];
  expect(roles.filter((theirs) => canChangeRoleOf(mine, theirs))).toEqual(whose);
});
