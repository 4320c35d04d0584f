import { ConnectionQuality } from '@livekit/protocol';

/** One report covers a few packets only, and says little by itself. */
const REPORT_WEIGHT = 0.1;

/** Judges a connection by what is lost on the way to the client. */
export function createQualityWatch(tell: (quality: ConnectionQuality) => void) {
  let lostShare = 0;
  let told: ConnectionQuality | undefined;
  return {
    /** The client says how much it has missed lately, from 0 to 1. */
    note(share: number): void {
      lostShare += (share - lostShare) * REPORT_WEIGHT;
    },

    tellChange(): void {
      const quality = qualityFor(lostShare);
      if (quality !== told) tell(quality);
      told = quality;
    },

    /** A client that has come back no longer knows what it was told. */
    tellAgain(): void {
      told = undefined;
    },
  };
}

/** A few lost packets can't be heard; one in ten makes words hard to understand. */
function qualityFor(lostShare: number): ConnectionQuality {
  if (lostShare > 0.1) return ConnectionQuality.POOR;
  return lostShare > 0.02 ? ConnectionQuality.GOOD : ConnectionQuality.EXCELLENT;
}
