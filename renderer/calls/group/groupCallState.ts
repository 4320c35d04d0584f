import i18next from 'i18next';
import { asRecord, readText } from '../../core/net';
import { GroupsStore } from '../../people';
import type { ConnectionQuality } from '../oneToOne/callStore/callState';

/** Somebody who came into the call while this window listened. */
export interface GroupCallParticipant {
  odooId: string;
  odooUsername: string;
  avatarUrl?: string;
  /** A date as text. */
  joinedAt: string;
  isActive: true;
}

/** A call that another member has started. */
export interface GroupInvitation {
  groupId: string;
  groupName: string;
  callSessionId: string;
  callerUserId: string;
  callerUsername: string;
}

/** The call of a group, as this window knows it. */
export interface GroupCallData {
  callState: 'idle' | 'joining' | 'waiting' | 'connected' | 'leaving' | 'ended';
  callSessionId: string | null;
  groupId: string | null;
  roomName: string | null;
  liveKitToken: string | null;
  liveKitRoomUrl: string | null;
  /** The others: as the service listed them, or as `GroupCallParticipant`. */
  participants: readonly unknown[];
  /** This person's join started the call. */
  isAdmin: boolean;
  translationEnabled: boolean;
  microphoneEnabled: boolean;
  cameraEnabled: boolean;
  connectionQuality: ConnectionQuality;
  /** The newest that waits for an answer. */
  incomingGroupCall: GroupInvitation | null;
  /** Those of other groups that came before it, and ring again once it is answered. */
  earlierInvitations: readonly GroupInvitation[];
  /** Why the last join came to nothing, where the person can do something about it. */
  joinProblem: string | null;
}

export const NO_GROUP_CALL: GroupCallData = {
  callState: 'idle',
  callSessionId: null,
  groupId: null,
  roomName: null,
  liveKitToken: null,
  liveKitRoomUrl: null,
  participants: [],
  isAdmin: false,
  translationEnabled: false,
  microphoneEnabled: true,
  cameraEnabled: true,
  connectionQuality: 'good',
  incomingGroupCall: null,
  earlierInvitations: [],
  joinProblem: null,
};

export interface GroupCallActions {
  /** False when the person isn't in the call. */
  joinGroupCall(
    groupId: string,
    translationEnabled?: boolean,
    voiceFingerprintId?: string,
  ): Promise<boolean>;
  leaveGroupCall(): Promise<void>;
  setMicrophoneEnabled(on: boolean): void;
  setCameraEnabled(on: boolean): void;
  setConnectionQuality(quality: ConnectionQuality): void;
  /** Null when the service doesn't tell. */
  getGroupCallStatus(id: string): Promise<unknown>;
  resetGroupCall(): void;
  /** Forgets an ended call after a while, but no invitation that came meanwhile. */
  programarReinicio(delayMs: number): void;
  setIncomingGroupCall(invitation: GroupInvitation): void;
  clearIncomingGroupCall(): void;
  /** Answered, or over: then the person has missed it. */
  forgetInvitation(groupId: string, how?: { isMissed: boolean }): void;
  /** Follows the calls of the person's groups until the answer is called. */
  setupSocketListeners(): () => void;
}

export type GroupCallState = GroupCallData & GroupCallActions;
export type SetGroupCall = (change: Partial<GroupCallState>) => void;
export type GetGroupCall = () => GroupCallState;

/** The state without its call; whoever else calls goes on ringing. */
export function withoutCall(state: GroupCallData): GroupCallData {
  const { incomingGroupCall, earlierInvitations } = state;
  return { ...NO_GROUP_CALL, incomingGroupCall, earlierInvitations };
}

/** Whether the person is in the call of some group, or about to be. */
export function isInGroupCall({ callState }: Pick<GroupCallData, 'callState'>): boolean {
  return callState !== 'idle' && callState !== 'ended';
}

/** All that ring here; the newest comes last. */
export function invitationsOf(state: GroupCallData): GroupInvitation[] {
  const { incomingGroupCall, earlierInvitations } = state;
  return incomingGroupCall ? [...earlierInvitations, incomingGroupCall] : [];
}

export function participantId(participant: unknown): string | undefined {
  return readText(asRecord(participant), 'odooId', 'odoo_id');
}

/** As the person's list of groups has it. */
export function groupNameOf(groupId: string | null | undefined, otherwise?: string): string {
  const group = GroupsStore.getState().groups.find(({ id }) => id === groupId);
  return group?.name || otherwise || i18next.t('common.unknownGroup');
}
