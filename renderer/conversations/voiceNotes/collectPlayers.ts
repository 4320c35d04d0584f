import { vi } from 'vitest';

/** All players that the page makes from now on, in their order. */
export function collectPlayers(): HTMLAudioElement[] {
  const players: HTMLAudioElement[] = [];
  const OwnAudio = Audio;
  vi.stubGlobal(
    'Audio',
    class extends OwnAudio {
      constructor(address?: string) {
        super(address);
        players.push(this);
      }
    },
  );
  return players;
}
