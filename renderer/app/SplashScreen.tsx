import { Spinner } from '../core/ui';
import './SplashScreen.css';

/** The whole window, while nothing else can be said yet. */
export function SplashScreen() {
  return (
    <div className="splash">
      <Spinner size={96} />
    </div>
  );
}
