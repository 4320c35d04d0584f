import type { Letter } from '../account';
import type { Data, Meeting, User } from '../data';
import { textOf } from '../http';
import type { GuestPasses } from './guestPasses';
import type { Notices } from './notices';
import type { Reminders } from './reminders';

interface Needs {
  data: Data;
  notices: Notices;
  reminders: Reminders;
  passes: GuestPasses;
  joinUrl(code: string): string | undefined;
  sendMail(letter: Letter): void;
}

/** More than a calendar can show, and few enough for one answer. */
const MAX_INVITED = 500;
const NO_MAIL = {
  emails_sent: false,
  emails_warning: 'No mail leaves this service. Its letters stand in its output.',
};

export type Invite = ReturnType<typeof createInvitations>;

/** Adds people to a meeting, and tells them. */
export function createInvitations({ data, notices, reminders, passes, joinUrl, sendMail }: Needs) {
  const { users, contacts, meetings, together } = data;

  function inviteUsers(meeting: Meeting, inviter: User, ids: string[]) {
    const known = ids.flatMap((id) => users.byId(id) ?? []).filter(({ id }) => id !== inviter.id);
    const allowed = known.filter(({ id }) => !contacts.isBlocked(id, inviter.id));
    const isBlocked = allowed.length < known.length;
    const newcomers = allowed.filter(({ id }) => !meetings.person(meeting.id, id));
    for (const { id } of newcomers) meetings.putPerson(meeting.id, id, { user_id: id });
    return { count: allowed.length, isBlocked, newcomers };
  }

  function inviteByMail(meeting: Meeting, addresses: string[]): string[] {
    const newcomers = addresses.filter((email) => !meetings.person(meeting.id, email));
    for (const email of newcomers) meetings.putPerson(meeting.id, email, { email });
    return newcomers;
  }

  return (meeting: Meeting, inviter: User, body: Record<string, unknown>) => {
    const addresses = readList(body.invite_emails).filter((text) => /^[^@\s]+@[^@\s]+$/.test(text));
    const [invited, newAddresses] = together(() => [
      inviteUsers(meeting, inviter, readList(body.invite_users)),
      inviteByMail(meeting, addresses),
    ]);
    for (const { id } of invited.newcomers) notices.tellOne(meeting, id, 'meeting_invited');
    reminders.catchUp(meeting, (identity) => invited.newcomers.some(({ id }) => id === identity));
    for (const email of newAddresses) {
      const address = joinUrl(meeting.join_code) ?? `tavio://meet/${meeting.join_code}`;
      const token = encodeURIComponent(passes.invite(meeting.id, email));
      sendMail({
        to: email,
        text: `You are invited to "${meeting.title}". To join, open this link:`,
        link: `${address}?t=${token}`,
      });
    }
    return {
      count: invited.count + addresses.length,
      isBlocked: invited.isBlocked,
      mail: newAddresses.length > 0 ? NO_MAIL : {},
    };
  };
}

function readList(value: unknown): string[] {
  const texts = Array.isArray(value) ? value.map(textOf).filter(Boolean) : [];
  return [...new Set(texts)].slice(0, MAX_INVITED);
}
