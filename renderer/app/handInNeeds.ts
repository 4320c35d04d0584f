import { ConversationCallButtons, callStore } from '../calls';
import { ConversationCalls } from '../chat';
import { useMessagesStore } from '../conversations';
import * as people from '../people';
import { fetchMissingPeople } from '../store';

/** Gives the features of the main window what they need of the ones above them. */
export function handInNeeds(): void {
  fetchMissingPeople.handIn((ids) => people.contactsService.getUsersInfoByIds(ids));
  people.onGroupsChanged.handIn(() => useMessagesStore.getState().loadConversations());
  people.isInCall.handIn(() => callStore.getState().callState !== 'idle');
  ConversationCalls.handIn(ConversationCallButtons);
}
