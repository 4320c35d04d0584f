import type { AddressInfo } from 'node:net';
import {
  addAccountCalls,
  addAccountDeletionCalls,
  addIdentityCalls,
  addReferralCalls,
  addSessionCalls,
  createIdentityProvider,
  createSignIn,
  createTokens,
  type Letter,
} from './account';
import { addCallRequests, type CallTimes, createCalls } from './calls';
import { addConfigurationCalls } from './configuration';
import { openData } from './data';
import { createHttpServer, createRouter, ensureCertificate, openPlainDoor } from './http';
import { addGuestPage, createMeetings } from './meetings';
import {
  addFileCalls,
  addMapCalls,
  addMessageCalls,
  addSyncCalls,
  addTranslationCalls,
  addVoiceNoteCalls,
  createConversations,
} from './messaging';
import {
  addContactCalls,
  addGroupCalls,
  addPeopleCalls,
  addPictureCalls,
  createPeople,
  createPictures,
} from './people';
import { addPhoneNumberRequests, createPhone, createPhoneNumbers } from './phone';
import { addRecordingRequests, createRecordingJobs } from './recordings';
import { addReleaseFeed } from './releases';
import { createMediaRooms, type Rooms } from './rooms';
import { createSampleWorld } from './sampleWorld';
import {
  createPresenceBook,
  createSockets,
  serveCallsSocket,
  serveMessagingSocket,
} from './sockets';

export interface ServiceOptions extends Partial<CallTimes> {
  /** Where the data file lies. */
  dataFolder: string;
  /** 0 takes a free one. */
  port: number;
  /** Folder of the release feed. Without one there is none. */
  releasesFolder?: string;
  /** Folder of the built page for guests. Without one, meetings have no link of their own. */
  guestPageFolder?: string;
  /** Whether new accounts find people, a group and a conversation; they do unless told otherwise. */
  sampleWorld?: boolean;
  /** Whether the messaging socket resumes its state after a short break. */
  recovery?: boolean;
  confirmEmailAfterMs?: number;
  tokenLifetimeSeconds?: number;
  guestPassLifetimeMs?: number;
  assistantLimitMs?: number;
  untranslatedLimitMs?: number;
  /** How long a recording stays in each state on its way to its minutes. */
  jobStepMs?: number;
  /** Takes the place of the service's own. */
  mediaRooms?: Rooms;
  /** Takes the letters in place of the service's output. */
  sendMail?(letter: Letter): void;
}

export type Service = Awaited<ReturnType<typeof startService>>;

const CONFIRM_EMAIL_AFTER_MS = 4000;
const TOKEN_LIFETIME_SECONDS = 90 * 24 * 3600;
const RING_LIMIT_MS = 60_000;
const ABSENCE_LIMIT_MS = 20_000;
const ASSISTANT_LIMIT_MS = 30 * 60_000;
const GUEST_PASS_LIFETIME_MS = 12 * 3_600_000;
const UNTRANSLATED_LIMIT_MS = 3_600_000;
const JOB_STEP_MS = 900;
/** Long enough for the notice to leave before the connections end. */
const DRAIN_TIME_MS = 100;

export async function startService(options: ServiceOptions) {
  const data = openData(options.dataFolder);
  const { users, sessions, contacts, groups, messages, files, together } = data;
  const tokens = createTokens({
    signingKey: data.signingKey,
    lifetimeSeconds: options.tokenLifetimeSeconds ?? TOKEN_LIFETIME_SECONDS,
    users,
    sessions,
  });
  const router = createRouter();
  const server = createHttpServer({
    certificate: ensureCertificate(),
    router,
    checkToken: tokens.check,
  });
  const sockets = createSockets({
    server,
    tokens,
    findGuest: (token) => meetings.visitors.findGuest(token)?.identity ?? null,
    recovery: options.recovery ?? true,
  });
  const { events } = sockets;
  const absenceLimitMs = options.absenceLimitMs ?? ABSENCE_LIMIT_MS;
  const mediaRooms = createMediaRooms({
    server,
    router,
    signingKey: data.signingKey,
    keepPlaceMs: absenceLimitMs,
  });
  const rooms = options.mediaRooms ?? mediaRooms;

  let origin = '';
  let guestDoor: Awaited<ReturnType<typeof openPlainDoor>> | undefined;
  const pictures = createPictures(data.pictures, () => origin);
  const presence = createPresenceBook((userId, { isOnline }) => {
    if (!isOnline) users.markSeen(userId);
    people.tellPresence(userId, contacts.acquaintances(userId));
  });
  const people = createPeople({ users, contacts, messages, pictures, presence, events });
  const calls = createCalls({
    data,
    rooms,
    events,
    avatarOf: (user) => pictures.addressOf(user.picture_id),
    talksOnTelephone: (device) => phone.talksElsewhere(device),
    ringLimitMs: options.ringLimitMs ?? RING_LIMIT_MS,
    absenceLimitMs,
    assistantLimitMs: options.assistantLimitMs ?? ASSISTANT_LIMIT_MS,
  });
  const sendMail = options.sendMail ?? printLetter;
  const meetings = createMeetings({
    data,
    rooms,
    events,
    tokens,
    avatarOf: (user) => pictures.addressOf(user.picture_id),
    joinUrl: (code) => guestDoor && `http://${guestDoor.host}/j/${code}`,
    roomAddressFor: ({ headers: { host = '' } }) =>
      host === guestDoor?.host ? `ws://${host}` : rooms.addressFor(host),
    sendMail,
    guestPassLifetimeMs: options.guestPassLifetimeMs ?? GUEST_PASS_LIFETIME_MS,
    absenceLimitMs,
    untranslatedLimitMs: options.untranslatedLimitMs ?? UNTRANSLATED_LIMIT_MS,
  });
  const { visitors, chat: meetingChat } = meetings;
  const phoneNumbers = createPhoneNumbers({ data, events });
  const recordingJobs = createRecordingJobs({
    data,
    events,
    stepMs: options.jobStepMs ?? JOB_STEP_MS,
  });
  const phone = createPhone({
    data,
    rooms,
    events,
    directCalls: calls.direct,
    ringLimitMs: options.ringLimitMs ?? RING_LIMIT_MS,
    absenceLimitMs,
  });
  const signIn = createSignIn({
    sessions,
    tokens,
    events,
    onClosing({ id, user_id: userId }) {
      calls.endOnDevice(id);
      meetings.endOnDevice(id);
      phone.endOnDevice(id);
      presence.leave(userId, id);
    },
  });
  const identityProvider = createIdentityProvider(data.signingKey);
  const conversations = createConversations({
    users,
    contacts,
    groups,
    messages,
    files,
    together,
    events,
    introduce: people.introduce,
  });

  const sampleWorld =
    options.sampleWorld === false
      ? null
      : createSampleWorld({ data, conversations, calls, meetings, presence, events });

  addConfigurationCalls(router);
  addIdentityCalls(router, identityProvider);
  addAccountCalls(router, {
    users,
    tokens,
    signIn,
    identityProvider,
    people,
    pictures,
    confirmEmailAfterMs: options.confirmEmailAfterMs ?? CONFIRM_EMAIL_AFTER_MS,
    welcome: (user) => sampleWorld?.welcome(user),
  });
  addAccountDeletionCalls(router, {
    data,
    identityProvider,
    signIn,
    cancelMeetingsOf: meetings.cancelAllOf,
    origin: () => origin,
    sendMail,
  });
  addSessionCalls(router, sessions, signIn);
  addPictureCalls(router, { store: data.pictures, pictures, users, people });
  addPeopleCalls(router, { users, people, presence });
  addContactCalls(router, { users, contacts, people, events });
  addGroupCalls(router, {
    users,
    contacts,
    groups,
    messages,
    pictures,
    people,
    together,
    events,
    onMembersChange: calls.group.followGroup,
  });
  addMessageCalls(router, { conversations, visitors, meetingChat });
  addFileCalls(router, { files, groups, users, visitors, meetingFiles: meetings.files });
  meetings.addRequests(router);
  addTranslationCalls(router);
  addVoiceNoteCalls(router);
  addSyncCalls(router, { data, pictures, meetingSync: meetings.sync });
  addMapCalls(router);
  addReferralCalls(router, data.referrals);
  addCallRequests(router, { data, rooms, pictures, calls });
  addPhoneNumberRequests(router, { data, numbers: phoneNumbers });
  addRecordingRequests(router, { data, recordingJobs });
  phone.addRequests(router);
  if (options.releasesFolder) addReleaseFeed(router, options.releasesFolder);
  if (options.guestPageFolder) {
    const guestOrigin = () => `http://${guestDoor?.host}`;
    addGuestPage(router, { folder: options.guestPageFolder, origin: guestOrigin });
  }
  serveCallsSocket(sockets, {
    users,
    presence,
    onlineFor: (userId) =>
      contacts
        .acquaintances(userId)
        .filter((id) => presence.of(id).isOnline)
        .map((id) => ({ id, active: presence.of(id).active })),
    onDeviceGone: calls.missDevice,
    tellSpeaking: calls.direct.tellSpeaking,
  });

  serveMessagingSocket(sockets, {
    users,
    contacts,
    groups,
    messages,
    conversations,
    groupCallsRingingFor: calls.group.ringingFor,
    serveMeetings: meetings.serveSocket,
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  origin = `https://127.0.0.1:${port}`;
  if (options.guestPageFolder) guestDoor = await openPlainDoor(server, port + 1);

  return {
    origin,
    drain: sockets.drain,
    joinSpeaker: rooms.joinSpeaker,
    endCalls: calls.close,
    async close(): Promise<void> {
      sampleWorld?.close();
      phone.close();
      calls.close();
      meetings.close();
      phoneNumbers.close();
      recordingJobs.close();
      sockets.drain({ retry_after_ms: 1000 });
      await new Promise((resolve) => setTimeout(resolve, DRAIN_TIME_MS));
      mediaRooms.end();
      await sockets.close();
      await guestDoor?.close();
      data.close();
    },
  };
}

function printLetter({ to, text, link }: Letter): void {
  console.log(`Mail to ${to}: ${text} ${link}`);
}
