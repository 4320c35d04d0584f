import { type KeyboardEvent, memo, useState } from 'react';
import { arrowTarget } from '../../core/ui';
import { isBlocked } from '../blocks';
import { type Contact, contactUserId } from '../contact';
import { ContactsStore } from '../contactsStore';
import { ContactRow, type ContactRowProps } from './ContactRow';
import './ContactList.css';

interface ContactListProps
  extends Pick<ContactRowProps, 'isSearching' | 'onOpen' | 'onCall' | 'onToggleBlock'> {
  people: Contact[];
  onAdd: (contact: Contact) => void;
}

/** In as many columns as there is room for. Tab leads to one row, the arrows to the others. */
export function ContactList({ people, onAdd, ...rowProps }: ContactListProps) {
  const blocked = ContactsStore((state) => state.bloqueados);
  const [focusedId, setFocusedId] = useState<string>();
  const focused = people.findIndex(({ odooId }) => odooId === focusedId);
  const tabStop = Math.max(0, focused);
  return (
    <ul className="contact-list" onKeyDown={(event) => moveBetweenRows(event, tabStop)}>
      {people.map((contact, place) => (
        <Row
          key={contact.odooId}
          {...rowProps}
          contact={contact}
          isTabStop={place === tabStop}
          isBlocked={isBlocked(blocked, contactUserId(contact))}
          onAdd={rowProps.isSearching && contact.isContact === false ? onAdd : undefined}
          onFocus={setFocusedId}
        />
      ))}
    </ul>
  );
}

/** The others are not drawn again while the focus moves from row to row. */
const Row = memo(function Row({
  onFocus,
  ...row
}: ContactRowProps & { onFocus: (id: string) => void }) {
  return (
    <li onFocus={() => onFocus(row.contact.odooId)}>
      <ContactRow {...row} />
    </li>
  );
});

function moveBetweenRows(event: KeyboardEvent<HTMLElement>, current: number): void {
  const rows = [...event.currentTarget.children] as HTMLElement[];
  const columns = rows.filter(({ offsetTop }) => offsetTop === rows[0]?.offsetTop).length;
  const line = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  const next = line ? current + line * columns : arrowTarget(event.key, current, rows.length);
  if (next === undefined) return;
  event.preventDefault();
  rows[next]?.querySelector('button')?.focus();
}
