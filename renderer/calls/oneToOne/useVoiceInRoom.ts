import { useEffect, useMemo, useState } from 'react';

/** Longer than any pause in a sentence. */
const SILENT_AFTER_MS = 2000;

/**
 * Whether the other person's voice reaches the room. They say by themselves that they speak, but whose
 * line is dead can't take it back.
 */
export function useVoiceInRoom() {
  const [isThere, setIsThere] = useState(true);
  const { note, stop } = useMemo(() => {
    let silence: ReturnType<typeof setTimeout> | undefined;
    const stop = () => {
      clearTimeout(silence);
      silence = undefined;
    };
    const note = (isSpeaking: boolean) => {
      if (isSpeaking) {
        stop();
        setIsThere(true);
        return;
      }
      // One's own voice is told, too, and lengthens no silence of theirs.
      silence ??= setTimeout(() => setIsThere(false), SILENT_AFTER_MS);
    };
    return { note, stop };
  }, []);
  useEffect(() => stop, [stop]);
  return { isThere, note };
}
