import { act } from 'react';
import { createRoot } from 'react-dom/client';

interface HookScreenProps<Props, Result> {
  useIt(props: Props): Result;
  props: Props;
  shown: { current: Result };
}

/** Runs a hook as a screen would, until `unmount`. `shown.current` is its newest answer. */
export async function renderHook<Props, Result>(
  useIt: (props: Props) => Result,
  props: NoInfer<Props>,
) {
  (globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;
  const root = createRoot(document.createElement('div'));
  const shown = {} as { current: Result };
  const rerender = (next: Props) =>
    act(async () => root.render(<HookScreen useIt={useIt} props={next} shown={shown} />));
  await rerender(props);
  return { shown, rerender, unmount: () => act(async () => root.unmount()) };
}

function HookScreen<Props, Result>({ useIt, props, shown }: HookScreenProps<Props, Result>) {
  shown.current = useIt(props);
  return null;
}
