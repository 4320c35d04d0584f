import { useEffect, useState } from 'react';
import { whileWanted } from '../../core/answers';
import { useBlobUrlState } from '../../people';

/**
 * The address of what `load` finds: the bytes of a file, or an address within the page. Undefined
 * while nothing is known, null when there is nothing. Loads anew when `load` changes; it never rejects.
 */
export function useLoadedFile(
  load: () => Promise<Blob | string | null | undefined>,
): string | null | undefined {
  const [address, hold] = useBlobUrlState();
  const [ended, setEnded] = useState<{ load: typeof load }>();

  useEffect(() => {
    return whileWanted(load(), (file) => {
      hold(file instanceof Blob ? URL.createObjectURL(file) : (file ?? undefined));
      setEnded({ load });
    });
  }, [load, hold]);

  return address ?? (ended?.load === load ? null : undefined);
}
