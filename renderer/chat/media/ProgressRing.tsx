import './ProgressRing.css';

export interface ProgressRingProps {
  /** 0 to 100. */
  progreso: number;
  /** Its diameter, in pixels. */
  tamano: number;
  etiqueta: string;
}

/** How far something has come, on whatever lies below it. */
export function ProgressRing({ progreso, tamano, etiqueta }: ProgressRingProps) {
  const percent = Math.round(Math.min(100, Math.max(0, progreso || 0)));
  return (
    <div
      role="progressbar"
      aria-label={etiqueta}
      aria-valuenow={percent}
      title={etiqueta}
      className="progress-ring"
      style={{ width: tamano, height: tamano }}
    >
      <svg viewBox="0 0 36 36" aria-hidden="true">
        <circle cx="18" cy="18" r="16" />
        <circle cx="18" cy="18" r="16" pathLength="100" strokeDasharray={`${percent} 100`} />
      </svg>
      {percent}%
    </div>
  );
}
