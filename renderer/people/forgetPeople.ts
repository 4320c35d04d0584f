import { avatarService } from './avatarService';
import { contactsService } from './contactsService';
import { ContactsStore } from './contactsStore';
import { groupsService } from './groupsService';
import { GroupsStore } from './groupsStore';

/** Nothing that the person who leaves knew of others reaches the next one. */
export function forgetPeople(): void {
  GroupsStore.getState().olvidarLaInicializacion();
  groupsService.olvidarLaSesion();
  ContactsStore.setState({
    contacts: [],
    areContactsKnown: false,
    frequentContacts: [],
    searchResults: [],
    bloqueados: null,
    presenciaEnLinea: null,
    error: null,
  });
  GroupsStore.setState({ groups: [], currentGroup: null, currentGroupMembers: [], error: null });
  contactsService.invalidateCache();
  avatarService.clearAllCache();
}
