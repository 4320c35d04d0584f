import { TriangleAlert } from 'lucide-react';
import { Button } from './Button';
import { translateOr } from './translateOr';
import './ErrorScreen.css';

interface ErrorScreenProps {
  error: unknown;
  componentStack: string;
  onReload: () => void;
  onReset: () => void;
}

/** Needs nothing that may itself have failed: no theme, no loaded texts. */
export function ErrorScreen({ error, componentStack, onReload, onReset }: ErrorScreenProps) {
  return (
    <div className="error-screen" role="alert">
      <TriangleAlert size={28} />
      <h1>{translateOr('common.error', 'Error')}</h1>
      <div className="error-screen-actions">
        <Button variant="outline" onClick={onReload}>
          {translateOr('updates.restartNow', 'Reiniciar ahora')}
        </Button>
        <Button variant="primary" onClick={onReset}>
          {translateOr('common.retry', 'Reintentar')}
        </Button>
      </div>
      <details>
        <summary>{String(error)}</summary>
        <pre>{componentStack.trim()}</pre>
      </details>
    </div>
  );
}
