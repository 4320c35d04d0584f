import './StrangerHandle.css';

/** Beside a name, which is cut off before it. */
export function StrangerHandle({ handle }: { handle: string | undefined }) {
  if (!handle) return null;
  return (
    <span className="stranger-handle">
      · <bdi>{handle}</bdi>
    </span>
  );
}
