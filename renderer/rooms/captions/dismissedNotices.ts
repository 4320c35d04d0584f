import { useEffect, useState } from 'react';

/** Who is translated again meanwhile is told of anew, should the translation end once more. */
function keepStillPresent(
  identities: readonly string[],
  dismissed: ReadonlySet<string>,
): ReadonlySet<string> {
  return new Set(identities.filter((identity) => dismissed.has(identity)));
}

function withoutDismissed(identities: readonly string[], dismissed: ReadonlySet<string>): string[] {
  return identities.filter((identity) => !dismissed.has(identity));
}

/** The people whom nobody translates and of whom the listener hasn't been told yet. */
export function useUntranslatedNotice(untranslated: readonly string[]) {
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => setDismissed((before) => keepStillPresent(untranslated, before)), [untranslated]);
  return {
    identities: withoutDismissed(untranslated, dismissed),
    dismiss: () => setDismissed(new Set(untranslated)),
  };
}
