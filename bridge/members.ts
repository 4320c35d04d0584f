import type {
  EventChannel,
  Events,
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
} from './channels';
import type { LogEntry } from './records';
import { encodePacket } from './wire';

/** Every member of `desktopApi`, by the name under which the pages know it. */
export const members = {
  cerrarLosAvisos: request('cerrar-los-avisos'),
  nombreDelAparato: request('aparato:nombre'),
  pantallaDespierta: request('pantalla-despierta'),
  borrarLosFicherosDeLaCuenta: request('borrar-los-ficheros-de-la-cuenta'),
  showNotification: request('show-notification'),
  onNotificationClick: event('notification-click'),
  setBadgeCount: request('set-badge-count'),
  showIncomingCall: request('show-incoming-call'),
  writeClipboard: request('clipboard-write'),
  ponerLosTextosDeLaBandeja: request('poner-textos-de-la-bandeja'),
  windowAction: request('window-action'),
  openImageDialog: request('open-image-dialog'),
  openDocumentDialog: request('open-document-dialog'),
  getFileSize: request('get-file-size'),
  comprimirVideo: request('compress-video'),
  alComprimirVideo: event('compress-video-progress', {
    // A percentage that is not a number would draw a broken progress bar.
    read: (progress): number | undefined => {
      const percent = Number(progress?.porcentaje ?? Number.NaN);
      return Number.isFinite(percent) ? percent : undefined;
    },
  }),
  descartarVideoComprimido: request('discard-compressed-video'),
  readFileAsBase64: request('read-file-as-base64'),
  fetchLinkPreview: request('fetch-link-preview'),
  descargarImagenDeVistaPrevia: request('download-preview-image'),
  saveTranslatedAudio: request('save-translated-audio'),
  readAudioFile: request('read-audio-file'),
  saveMediaFile: request('save-media-file'),
  readMediaFile: request('read-media-file'),
  mediaFileExists: request('media-file-exists'),
  openFileWithSystem: request('open-file-with-system'),
  saveFileDialog: request('save-file-dialog'),
  startRingtone: request('start-ringtone'),
  stopRingtone: request('stop-ringtone'),
  onPresenciaEscondida: event('presencia:escondida'),
  onPresenciaDelante: event('presencia:delante'),
  onVentanaVinoSola: event('ventana:vino-sola'),
  borrarElAlmacenLocalDeVerdad: request('almacen-local:borrar-de-verdad'),

  informesDeError: {
    estado: request('informes:estado'),
  },

  google: {
    abrirBucle: request('google:abrir-bucle'),
    esperar: request('google:esperar'),
    cancelar: request('google:cancelar'),
  },

  actas: {
    nuevaGrabacion: request('actas:nueva-grabacion'),
    anadirTrozo: request('actas:anadir-trozo'),
    leerRango: request('actas:leer-rango'),
    subirTrozo: request('actas:subir-trozo'),
    borrar: request('actas:borrar'),
    guardarElActa: request('actas:guardar-el-acta'),
    tamano: request('actas:tamano'),
    hayAudio: request('actas:hay-audio'),
  },

  callWindow: {
    open: request('call:open-window'),
    close: request('call:close-window'),
    getData: request('call:get-window-data'),
    isCallWindow: request('call:is-call-window'),
    onCallWindowClosed: event('call-window-closed'),
  },

  meetingWindow: {
    open: request('meeting:open-window'),
    close: request('meeting:close-window'),
    getData: request('meeting:get-window-data'),
    isOpen: request('meeting:has-window'),
    focus: request('meeting:focus-window'),
    isMeetingWindow: request('meeting:is-meeting-window'),
    onWindowClosed: event('meeting-window-closed'),
  },

  screenShare: {
    listSources: request('screen-share:list-sources'),
    choose: request('screen-share:choose'),
    cancel: request('screen-share:cancel'),
    access: request('screen-share:access'),
    openSettings: request('screen-share:open-settings'),
    tellWholeScreen: message('screen-share:whole-screen'),
  },

  autostart: {
    get: request('autostart:get'),
    set: request('autostart:set'),
  },

  localTranslationWindow: {
    open: request('local-translation:open-window'),
    close: request('local-translation:close-window'),
    isLocalTranslationWindow: request('local-translation:is-window'),
    onWindowClosed: event('local-translation-window-closed'),
    openParticipantWindow: request('local-translation:open-participant-window'),
    getParticipantData: request('local-translation:get-participant-data'),
    isParticipantWindow: request('local-translation:is-participant-window'),
    closeParticipantWindow: request('local-translation:close-participant-window'),
    closeAllParticipantWindows: request('local-translation:close-all-participant-windows'),
    onParticipantWindowClosed: event('participant-window-closed'),
    sendParticipantStatus: message('participant-status-update'),
    toggleParticipantMute: request('participant-toggle-mute'),
    onParticipantStatusUpdate: event('participant-status-update'),
    onToggleMute: event('toggle-mute'),
    onEndSession: event('end-session'),
    sendSessionEnded: message('session-ended'),
    requestEndSession: request('request-end-session'),
  },

  system: {
    onSystemResumed: event('system-resumed'),
    onSystemSuspended: event('system-suspended'),
  },

  deepLinks: {
    onDeepLink: event('deep-link', { announce: 'deep-link-ready' }),
  },

  log: {
    write: message(
      'log-write',
      (level: string, category: string, text: string, args?: unknown[]): LogEntry =>
        canCross(args)
          ? { level, category, message: text, args }
          : { level, category, message: `${text} [args not serializable]` },
    ),
    getLogPath: request('log-get-path'),
  },

  updater: {
    checkForUpdates: request('updater:check'),
    downloadUpdate: request('updater:download'),
    installUpdate: request('updater:install'),
    getVersion: request('updater:get-version'),
    onUpdateStatus: event('update-status'),
  },

  db: {
    openForUser: request('db-open-for-user'),
    cerrarLaDeEstaCuenta: request('db-cerrar-la-de-esta-cuenta'),
    insertMessage: request('db-insert-message'),
    getMessages: request('db-get-messages'),
    getMessage: request('db-get-message'),
    updateMessage: request('db-update-message'),
    deleteMessage: request('db-delete-message'),
    getConversations: request('db-get-conversations'),
    upsertConversation: request('db-upsert-conversation'),
    deleteConversation: request('db-delete-conversation'),
    insertGroup: request('db-insert-group'),
    getGroups: request('db-get-groups'),
    getGroup: request('db-get-group'),
    updateGroup: request('db-update-group'),
    deleteGroup: request('db-delete-group'),
    addGroupMember: request('db-add-group-member'),
    getGroupMembers: request('db-get-group-members'),
    removeGroupMember: request('db-remove-group-member'),
    deleteSharedFiles: request('db-delete-shared-files'),
    run: request('db-run'),
    get: request('db-get'),
    all: request('db-all'),
  },

  persistentStore: {
    set: request('persistent-store:set'),
    get: request('persistent-store:get'),
    delete: request('persistent-store:delete'),
  },
} as const;

/** The one object through which a page reaches the computer. */
export type DesktopApi = ApiOf<typeof members>;

export interface RequestMember<Channel extends RequestChannel = RequestChannel> {
  kind: 'request';
  channel: Channel;
}

export interface MessageMember<
  Channel extends MessageChannel = MessageChannel,
  Args extends unknown[] = never[],
> {
  kind: 'message';
  channel: Channel;
  pack: (...args: Args) => Messages[Channel];
}

export interface EventMember<Channel extends EventChannel = EventChannel, Value = unknown> {
  kind: 'event';
  channel: Channel;
  /** What the callback gets; absent: the event is not passed on. Without it: the value as sent. */
  read?: (value: Events[Channel]) => Value | undefined;
  /** Sent once the listener is in place. */
  announce?: MessageChannel;
  /** Only names the type. */
  value?: Value;
}

export type Member = RequestMember | MessageMember | EventMember;

type ApiOf<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends {
    kind: 'request';
    channel: infer Channel extends RequestChannel;
  }
    ? (...args: Parameters<Requests[Channel]>) => Promise<ReturnType<Requests[Channel]>>
    : Table[Name] extends { kind: 'message'; pack: (...args: infer Args) => unknown }
      ? (...args: Args) => void
      : Table[Name] extends { kind: 'event'; value?: infer Value }
        ? (callback: (value: Value) => void) => () => void
        : ApiOf<Table[Name]>;
};

function request<Channel extends RequestChannel>(channel: Channel): RequestMember<Channel> {
  return { kind: 'request', channel };
}

/** Whoever logs an object that contains itself, or a function, wants a line and no error. */
function canCross(value: unknown): boolean {
  try {
    encodePacket({ kind: 'message', channel: 'log-write', value });
    return true;
  } catch {
    return false;
  }
}

function message<Channel extends MessageChannel>(
  channel: Channel,
): MessageMember<Channel, [value: Messages[Channel]]>;
function message<Channel extends MessageChannel, Args extends unknown[]>(
  channel: Channel,
  pack: (...args: Args) => Messages[Channel],
): MessageMember<Channel, Args>;
function message(channel: MessageChannel, pack = (value: unknown) => value) {
  return { kind: 'message', channel, pack };
}

function event<Channel extends EventChannel>(
  channel: Channel,
  options?: { announce: MessageChannel },
): EventMember<Channel, Events[Channel]>;
function event<Channel extends EventChannel, Value>(
  channel: Channel,
  options: { read: (value: Events[Channel]) => Value | undefined },
): EventMember<Channel, Value>;
function event(channel: EventChannel, options = {}) {
  return { kind: 'event', channel, ...options };
}
