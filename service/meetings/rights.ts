import type { Meeting, MeetingPerson } from '../data';

const CONTROLS = ['everyone', 'accounts_only', 'organizer', 'anyone'];

export function isControl(value: unknown): value is string {
  return CONTROLS.includes(String(value));
}

type Person = Pick<MeetingPerson, 'role' | 'user_id'>;

export function isOrganizer({ role }: Person): boolean {
  return role === 'organizador';
}

/** Whoever runs the meeting: its organizer, and those who were asked to help. */
export function isModerator({ role }: Person): boolean {
  return role !== 'asistente';
}

export function isAllowed(control: string, person: Person): boolean {
  if (control === 'organizer') return isModerator(person);
  return control !== 'accounts_only' || person.user_id !== null;
}

type Writer = Person & Pick<MeetingPerson, 'can_chat' | 'can_attach'>;

/** What was decided for one person holds over the meeting's rule. */
export function mayChat(meeting: Pick<Meeting, 'chat_control'>, person: Writer): boolean {
  return Boolean(person.can_chat ?? isAllowed(meeting.chat_control, person));
}

export function mayAttach(
  meeting: Pick<Meeting, 'chat_control' | 'files_control'>,
  person: Writer,
): boolean {
  const isOpen = Boolean(person.can_attach ?? isAllowed(meeting.files_control, person));
  return isOpen && mayChat(meeting, person);
}
