/** The records that cross the bridge and belong to no single screen. */

export type CallWindowType = 'audio' | 'video' | 'group';

/** Told to a page that has loaded anew in the middle of its conversation, after a crash, say. */
type IsReturn = true;

/** What a page hands over to open the call window, and what the call window's page reads back. */
export interface CallWindowRecord {
  type: CallWindowType;
  callSessionId: string;
  roomName: string;
  liveKitToken: string;
  liveKitRoomUrl: string;
  translationEnabled: boolean;
  /** Language of this side. */
  sourceLanguage: string;
  /** Language of the other side. */
  targetLanguage: string;
  isReturn?: IsReturn;
  [field: string]: unknown;
}

export interface MeetingWindowRecord {
  meetingId: string;
  isReturn?: IsReturn;
  [field: string]: unknown;
}

/** What one hidden window of the in-person session is opened with. */
export interface ParticipantWindowData {
  participantNumber: number;
  token: string;
  livekitUrl: string;
  roomName: string;
  language: string;
  otherLanguage: string;
  voiceGender?: string;
  inputDeviceId?: string;
  outputDeviceId?: string;
  isReturn?: IsReturn;
  [field: string]: unknown;
}

export interface ParticipantStatus {
  participantNumber: number;
  status: 'connecting' | 'connected' | 'reconnecting' | 'disconnected';
  isMuted: boolean;
}

export interface ScreenSource {
  /** Ids of screens begin with "screen:". */
  id: string;
  name: string;
  kind: 'screen' | 'window';
  /** PNG data address, 320 x 200 at most. */
  thumbnail: string;
  /** PNG data address of the owning application's icon. */
  appIcon?: string;
}

export interface AutostartState {
  available: boolean;
  enabled: boolean;
  /** macOS: the login item waits for the person's approval in the system settings. */
  needsApproval: boolean;
}

export interface ReleaseInfo {
  version: string;
  [field: string]: unknown;
}

export interface DownloadProgress {
  percent: number;
  bytesPerSecond: number;
  total: number;
  transferred: number;
}

export type UpdateStatus =
  | { status: 'checking' }
  | { status: 'available' | 'not-available' | 'downloaded'; info: ReleaseInfo }
  | { status: 'downloading'; progress: DownloadProgress }
  | { status: 'error'; error: string; reason?: UpdateFailureReason };

/** What went wrong, for words in the person's language. */
export type UpdateFailureReason = 'offline' | 'disk-full' | 'damaged' | 'unusable';

/** Only the address and its domain are known of a page that could not be read. */
export interface LinkPreview {
  url: string;
  title?: string;
  description?: string;
  /** Address of the page's picture. */
  image?: string;
  domain: string;
}

export interface NoticeRequest {
  title: string;
  body: string;
  silent?: boolean;
  /** Takes the place of the notice before about the same, and sounds only if that one was a while ago. */
  about?: string;
  /** The message that it shows. */
  messageId?: string;
  /** Another message, which was taken back: this notice only comes where that one's still stands. */
  insteadOf?: string;
  /** Handed back unchanged to the page when the notice is clicked. */
  navigateTo?: unknown;
  /** Something waits in the main window for an answer: it comes forward, unless it is open already. */
  needsWindow?: boolean;
}

export interface IncomingCallNotice {
  callerName: string;
  callType: string;
  /** As that of a notice. */
  about?: string;
  /** In the language of the page; without them the notice is in Spanish. */
  title?: string;
  body?: string;
}

export interface TrayTexts {
  mostrar: string;
  salir: string;
}

export interface LogEntry {
  level: string;
  category: string;
  message: string;
  args?: unknown[];
}
