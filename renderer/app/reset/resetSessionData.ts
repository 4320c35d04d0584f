import { callStore, groupCallStore, translationBotService } from '../../calls';
import { forgetRecentEmojis } from '../../chat';
import {
  currentUserHelper,
  linkPreviewService,
  syncService,
  useMessagesStore,
} from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { noticeStore } from '../../core/notices';
import { volumeSettingsService } from '../../core/volumes';
import { actasJobsStore, hiddenActas, MeetingsStore } from '../../meetings';
import {
  avatarService,
  ContactsStore,
  contactsService,
  GroupsStore,
  groupsService,
} from '../../people';
import {
  clearMeetingChatDrafts,
  clearMeetingFileInfoCache,
  VoiceFingerprintStore,
} from '../../rooms';

/** Nothing of the person who leaves may reach the next one, in this window or on this computer. */
export function resetSessionData(): void {
  useMessagesStore.getState().olvidarLaInicializacion();
  GroupsStore.getState().olvidarLaInicializacion();
  currentUserHelper.reset();
  groupsService.olvidarLaSesion();
  syncService.olvidarLaSesion();

  ContactsStore.setState({
    contacts: [],
    frequentContacts: [],
    searchResults: [],
    bloqueados: null,
    presenciaEnLinea: null,
    error: null,
  });
  GroupsStore.setState({ groups: [], currentGroup: null, currentGroupMembers: [], error: null });
  MeetingsStore.setState({ meetings: [], error: null });
  useMessagesStore.setState({
    conversations: [],
    currentConversation: null,
    messages: [],
    error: null,
    hasMoreMessages: true,
  });
  VoiceFingerprintStore.setState({ fingerprints: [], error: null });
  callStore.getState().resetCall();
  groupCallStore.getState().resetGroupCall();
  noticeStore.getState().ocultar();

  contactsService.invalidateCache();
  avatarService.clearAllCache();
  linkPreviewService.clearCache();
  translationBotService.clearAllCache();
  volumeSettingsService.olvidarLosAjustesDeQuienSeVa();
  clearMeetingChatDrafts();
  clearMeetingFileInfoCache();
  forgetRecentEmojis();

  if (hasDesktop()) {
    desktopApi.cerrarLosAvisos().catch((error) => {
      logger.auth.warn('[Sesión] No se pudieron retirar los avisos:', error);
    });
    desktopApi.db.cerrarLaDeEstaCuenta().catch((error) => {
      logger.auth.warn('[Sesión] No se pudo cerrar la base:', error);
    });
  }
  logger.auth.info('[Sesión] Datos en memoria y cachés de servicio vaciados');
  hiddenActas.olvidarTodo();
  actasJobsStore.olvidarTodo();
}
