import { Outlet } from 'react-router';
import './AppFrame.css';

/** What stands around every signed-in screen. */
export function AppFrame() {
  return (
    <div className="app-frame">
      <div className="app-frame-title-bar" />
      <main className="app-frame-sheet">
        <Outlet />
      </main>
    </div>
  );
}
