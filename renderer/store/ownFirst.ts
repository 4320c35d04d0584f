import { asRecord } from '../core/net';
import { currentAccountId } from '../core/session';

/**
 * Members of groups in the order in which they are to be stored: with others alone in it, a group looks as if
 * the person had left it.
 */
export function ownFirst<Member>(members: readonly Member[]): Member[] {
  const myId = currentAccountId();
  const isOwn = (member: Member) => Number(asRecord(member).user_id === myId);
  return members.toSorted((one, other) => isOwn(other) - isOwn(one));
}
