import { KeyRingStore } from '../core/session';
import { Spinner } from '../core/ui';
import { KeyRingScreen } from './KeyRingScreen';
import './SplashScreen.css';

/** The whole window, while nothing else can be said yet. */
export function SplashScreen() {
  const keyRing = KeyRingStore((state) => state.phase);
  if (keyRing === 'open' || keyRing === 'left-shut') {
    return (
      <div className="splash">
        <Spinner size={96} />
      </div>
    );
  }
  return <KeyRingScreen phase={keyRing} />;
}
