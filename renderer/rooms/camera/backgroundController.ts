import type { LocalParticipant, LocalVideoTrack, Room, Track } from 'livekit-client';
import { theBackgroundUrl } from './backgroundAssets';
import { type BackgroundEffect, pictureOf } from './backgroundEffects';
import type {
  BackgroundMode,
  BackgroundProcessor,
  BackgroundProcessorFactory,
} from './backgroundProcessor';

export interface BackgroundEffectController {
  readonly available: boolean;
  /** Fails when the effect can't be shown. */
  show(effect: BackgroundEffect): Promise<void>;
  dispose(): Promise<void>;
}

/** In pixels of the camera. */
const BLUR_RADII = { soft: 14, strong: 28 };

const CAMERA = 'camera' as Track.Source.Camera;

/**
 * Puts effects on the room's camera, in the order in which they are asked for. `onFailure` hears of one
 * that was shown and then could not go on.
 */
export function createBackgroundEffectController(
  room: Room,
  factory: BackgroundProcessorFactory,
  onFailure: (reason: unknown) => void = () => {},
): BackgroundEffectController {
  const { localParticipant } = room;
  const { publishTrack } = localParticipant;
  const available = factory.supported();
  let processor: BackgroundProcessor | undefined;
  let lastTurn: Promise<unknown> = Promise.resolve();

  if (available) {
    localParticipant.publishTrack = publishCovered;
    factory.preload?.().catch(() => {
      // The first effect loads what it needs by itself.
    });
  }

  /** Turns never overlap, and a failed one does not hold up the next. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    const turn = lastTurn.then(work);
    lastTurn = turn.catch(() => {});
    return turn;
  }

  async function show(effect: BackgroundEffect): Promise<void> {
    if (effect === 'none') {
      await processor?.switchTo({ mode: 'disabled' });
    } else if (processor) {
      await processor.switchTo(modeFor(effect));
    } else {
      processor = await install(modeFor(effect));
    }
  }

  async function install(mode: BackgroundMode): Promise<BackgroundProcessor> {
    const made = await factory.makeProcessor((reason) => {
      // While it is being installed, the failure reaches who asked for the effect.
      if (processor === made) lose(made, reason);
    });
    room.on('localTrackPublished', coverLateCamera);
    try {
      // For a camera that is turned on later.
      room.options.videoCaptureDefaults = { ...room.options.videoCaptureDefaults, processor: made };
      await cameraOf(room)?.setProcessor(made);
      await made.switchTo(mode);
      return made;
    } catch (error) {
      await remove(made);
      throw error;
    }
  }

  /** Nobody sees the room behind the person before the effect hides it, wherever the camera comes from. */
  async function publishCovered(
    ...[track, options]: Parameters<LocalParticipant['publishTrack']>
  ): ReturnType<LocalParticipant['publishTrack']> {
    if ('source' in track && track.source === CAMERA) {
      await inTurn(() => cover(track as LocalVideoTrack));
    }
    // The room may have been left meanwhile.
    const isCurrent = localParticipant.publishTrack === publishCovered;
    const publish = isCurrent ? publishTrack : localParticipant.publishTrack;
    return publish.call(localParticipant, track, options);
  }

  async function cover(camera: LocalVideoTrack): Promise<void> {
    const used = processor;
    if (!used || camera.getProcessor() === used) return;
    await camera.setProcessor(used).catch((reason) => lose(used, reason));
  }

  /** A camera that was already on its way when the effect was chosen comes without it. */
  function coverLateCamera(): void {
    void inTurn(async () => {
      const camera = cameraOf(room);
      if (!processor || !camera || camera.getProcessor() === processor) return;
      await camera.pauseUpstream();
      await cover(camera);
      await camera.resumeUpstream();
    });
  }

  /** Nobody sees the room instead: the next press on the camera shows the person as they are. */
  function lose(used: BackgroundProcessor, reason: unknown): void {
    void inTurn(async () => {
      await cameraOf(room)?.mute();
      // After what the camera's end says by itself: this is why.
      onFailure(reason);
      await remove(used);
    });
  }

  /** The camera itself goes on as it is. */
  async function remove(failed: BackgroundProcessor): Promise<void> {
    const camera = cameraOf(room);
    if (camera?.getProcessor() === failed) await camera.stopProcessor().catch(() => {});
    await letGoOf(failed);
  }

  async function letGoOf(used: BackgroundProcessor): Promise<void> {
    if (processor === used) processor = undefined;
    room.off('localTrackPublished', coverLateCamera);
    const defaults = room.options.videoCaptureDefaults;
    if (defaults?.processor === used) defaults.processor = undefined;
    await used.destroy().catch(() => {});
  }

  return {
    available,
    show: (effect) => inTurn(() => show(effect)),
    dispose() {
      if (localParticipant.publishTrack === publishCovered) {
        localParticipant.publishTrack = publishTrack;
      }
      return inTurn(async () => processor && letGoOf(processor));
    },
  };
}

function cameraOf({ localParticipant }: Room): LocalVideoTrack | undefined {
  return localParticipant.getTrackPublication(CAMERA)?.videoTrack as LocalVideoTrack | undefined;
}

function modeFor(effect: Exclude<BackgroundEffect, 'none'>): BackgroundMode {
  const picture = pictureOf(effect);
  if (picture) return { mode: 'virtual-background', imagePath: theBackgroundUrl(picture) };
  return {
    mode: 'background-blur',
    blurRadius: effect === 'strong' ? BLUR_RADII.strong : BLUR_RADII.soft,
  };
}
