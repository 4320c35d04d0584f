import type { MeetingControl, MeetingRole } from './meetingValues';

/** Who somebody is in a meeting, for what he or she may do there. */
export interface MeetingStanding {
  rol?: MeetingRole;
  esInvitado: boolean;
}

export function isOrganizerOrCopresenter(role: MeetingRole | undefined): boolean {
  return role === 'organizer' || role === 'copresenter';
}

export function canChangeRoleOf(mine: MeetingRole | undefined, theirs: MeetingRole): boolean {
  return mine === 'organizer' && theirs !== 'organizer';
}

/** A right as at the join, but where the person's role decides it and has changed since. */
export function followRole(
  atEntry: boolean,
  [before, now]: [before: MeetingRole, now: MeetingRole],
  isAllowed: (role: MeetingRole) => boolean,
): boolean {
  return isAllowed(now) === isAllowed(before) ? atEntry : isAllowed(now);
}

/** A meeting that doesn't tell who may leaves it to everybody. */
export function isAllowedByControl(
  control: MeetingControl | undefined,
  { rol, esInvitado }: MeetingStanding,
): boolean {
  switch (control) {
    case undefined:
    case 'everyone':
    case 'anyone':
      return true;
    case 'accounts_only':
      return !esInvitado;
    case 'organizer':
      return isOrganizerOrCopresenter(rol);
    default:
      return false;
  }
}
