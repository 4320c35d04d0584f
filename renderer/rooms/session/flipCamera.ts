import type { LocalTrack, Room, Track } from 'livekit-client';
import { wait } from '../../core/helpers';

export type CameraFacing = 'user' | 'environment';

interface CameraFlip {
  sala: Room | null;
  /** Where the camera looks now. */
  mirandoA: CameraFacing;
  camaraEncendida: boolean;
  crearPista?(facing: CameraFacing): Promise<LocalTrack>;
  /** As the room calls the camera. */
  fuenteCamara?: Track.Source;
  esperar?(ms: number): Promise<void>;
  registrar?(message: string, error?: unknown): void;
}

/** Some computers give a camera back only a moment after it went dark. */
const RELEASE_MS = 200;

/** Answers where the camera looks now, or nothing when it did not turn. */
export async function flipCamera({
  sala,
  mirandoA,
  camaraEncendida,
  crearPista = createCameraTrack,
  fuenteCamara = 'camera' as Track.Source,
  esperar = wait,
  registrar = () => {},
}: CameraFlip): Promise<CameraFacing | undefined> {
  if (!sala) {
    registrar('Sin sala: no se gira');
    return undefined;
  }
  if (!camaraEncendida) {
    registrar('Cámara apagada: no se gira');
    return undefined;
  }
  const facing = mirandoA === 'user' ? 'environment' : 'user';
  const { localParticipant } = sala;
  for (const { track } of [...localParticipant.videoTrackPublications.values()]) {
    if (!track) continue;
    try {
      await localParticipant.unpublishTrack(track);
      track.stop();
    } catch (error) {
      registrar('No se pudo despublicar una pista de vídeo', error);
    }
  }
  try {
    await esperar(RELEASE_MS);
    await localParticipant.publishTrack(await crearPista(facing), { source: fuenteCamara });
    registrar(`Cámara girada a ${facing}`);
    return facing;
  } catch (error) {
    registrar('No se pudo girar la cámara', error);
    await localParticipant
      .setCameraEnabled(true)
      .catch((second) => registrar('Tampoco se pudo recuperar la cámara', second));
    return undefined;
  }
}

async function createCameraTrack(facingMode: CameraFacing): Promise<LocalTrack> {
  const { createLocalVideoTrack } = await import('livekit-client');
  return createLocalVideoTrack({ facingMode });
}
