import type { ReactNode, Ref } from 'react';
import type { MeetingRole } from '../../../core/meetings';
import type { MediaChoice, VoiceGender } from '../../../core/ui';
import type { SpokenWords } from '../../captions';
import type { RoomSession } from '../../session';

/** Absent when the person hung up, or has lost the room. */
export interface RoomLeaving {
  /** The same person came in from somewhere else. */
  replaced?: true;
  /** The meeting is over, or the person was sent away. */
  ended?: true;
}

/** What a screen tells the room that it shows, and what it hears from it. */
export interface RoomViewProps {
  /** Another one is joined anew. */
  session: RoomSession;
  title: string;
  /** What was asked for; the session tells in which language the service lets the person listen. */
  listenLanguage: string;
  spokenLanguage: string;
  onSpokenLanguageChange(language: string): void;
  /** Answers whether the service lets the person listen in it; nothing when it gave no answer. */
  onListenLanguageChange(language: string): Promise<boolean | undefined>;
  /** Absent until the person has chosen one. */
  voiceGender: VoiceGender | undefined;
  onVoiceGenderChange(gender: VoiceGender): void;
  /** Whether the meeting translates now; what the session says unless given. */
  translationEnabled?: boolean;
  /** Absent where the person can't change it. */
  onTranslationEnabledChange?(on: boolean): Promise<void> | void;
  /** The switch is for this person's translation, not for the whole meeting's. */
  translationSwitchIsMine?: boolean;
  /** Without one there is neither chat nor people panel. */
  meetingId?: string;
  /** The languages that the person may choose; all that are offered unless given. */
  allowedLanguages?: readonly string[];
  /** By identity. They count more than the names that the room knows. */
  participantNames?: ReadonlyMap<string, string>;
  /** What the service says that each person speaks, by identity. */
  knownLanguages?: ReadonlyMap<string, string>;
  initialMicEnabled?: boolean;
  initialCameraEnabled?: boolean;
  /** What the person has decided: a device that can't be had counts as on. */
  onDevicesChange?(choice: MediaChoice): void;
  words?: Ref<SpokenWords>;
  /** The person goes on somewhere else, whether the room has noticed it or not. */
  isElsewhere?: boolean;
  /** The screen's own notices, over the pictures. */
  overlay?: ReactNode;
  /** The room is over for this person. */
  onLeave(how?: RoomLeaving): void;
  onConnectionFailed?(error: unknown): void;
  /** At first, and whenever somebody gives the person another one. */
  onRoleChange?(role: MeetingRole): void;
  /** After a loss. */
  onReconnected?(): void;
  /** Whether the person is in the room, or on their way into it. */
  onOpenChange?(isOpen: boolean): void;
  /** The person's page goes, and takes them out of the room. */
  onPageGone?(): void;
  /** The person hung up; `onLeave` follows. */
  onHangUp?(): void;
}
