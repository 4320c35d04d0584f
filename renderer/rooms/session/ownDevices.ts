import { onSleep } from '../../core/onSleep';
import { watchDevices } from '../../core/sound';

export type MediaKind = 'microphone' | 'camera';
export type DeviceWishes = Readonly<Record<MediaKind, boolean>>;

/** A device that is off although the person wanted it. */
export interface DeviceTrouble {
  kind: MediaKind;
  /** The name of what went wrong. */
  failure: string;
  /** The person has just pressed its button. */
  isAnswer: boolean;
}

export interface DeviceNeeds {
  onTrouble(trouble: DeviceTrouble): void;
  /** The person's one microphone, for which no other may stand in. */
  microphoneId?: string;
  /** A microphone that was lost is on again once it is back. */
  comesBack?: boolean;
}

type Watcher = (kind: MediaKind, isPress: boolean) => void;

/**
 * What the person wants of their microphone and camera, from the first moment of a conversation, while
 * it rings, too. Buttons show it, and the room follows it as soon as it can.
 */
export class OwnDevices {
  private wishes: DeviceWishes;
  private readonly watchers = new Set<Watcher>();
  /** Who has the microphone instead. */
  private borrower: object | null = null;
  /** A microphone that failed, and whether it was seen to be gone. */
  private lost: { isGone: boolean } | null = null;

  constructor(
    first: DeviceWishes,
    private readonly needs: DeviceNeeds,
  ) {
    this.wishes = first;
  }

  getWishes = (): DeviceWishes => this.wishes;

  /** Hears of each change, and whether the person has pressed. */
  onChange = (watcher: Watcher): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  press = (kind: MediaKind): void => this.wish(kind, !this.wishes[kind], true);

  /**
   * Another conversation begins: what is said to one person isn't for the others. Answers how to give the
   * microphone back, which does nothing to who was muted already, once the person has pressed, or once yet
   * another one has taken it.
   */
  muteByOthers = (): (() => void) => {
    const borrower = this.wishes.microphone ? {} : null;
    this.wish('microphone', false);
    this.borrower = borrower;
    return () => {
      if (borrower && this.borrower === borrower) this.wish('microphone', true);
    };
  };

  /** The room has muted the person. */
  turnOff(kind: MediaKind): void {
    if (this.wishes[kind]) this.wish(kind, false);
  }

  /** The device can't be had. */
  fail(kind: MediaKind, failure: string, isAnswer = false): void {
    if (!this.wishes[kind]) return;
    this.wish(kind, false);
    if (kind === 'microphone') this.lost = { isGone: false };
    this.needs.onTrouble({ kind, failure, isAnswer });
  }

  /** As long as the conversation lasts: who comes back from a sleep is neither heard nor seen. */
  watch(): () => void {
    const stopSleepWatch = onSleep(() => {
      this.wish('microphone', false);
      this.wish('camera', false);
    });
    const stopDeviceWatch = watchDevices((devices) => this.lookForMicrophone(devices));
    return () => {
      stopDeviceWatch();
      stopSleepWatch();
    };
  }

  private lookForMicrophone(devices: MediaDeviceInfo[]): void {
    const { microphoneId, comesBack } = this.needs;
    const isThere = devices.some(
      ({ kind, deviceId }) => kind === 'audioinput' && (!microphoneId || deviceId === microphoneId),
    );
    if (!isThere) {
      this.fail('microphone', 'NotFoundError');
      if (this.lost) this.lost.isGone = true;
    } else if (comesBack && this.lost?.isGone) {
      this.wish('microphone', true);
    }
  }

  private wish(kind: MediaKind, isOn: boolean, isPress = false): void {
    if (kind === 'microphone') {
      this.borrower = null;
      this.lost = null;
    }
    this.wishes = { ...this.wishes, [kind]: isOn };
    for (const tell of [...this.watchers]) tell(kind, isPress);
  }
}
