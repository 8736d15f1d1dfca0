import { Outlet } from 'react-router';
import { MirlAuthProvider } from './MirlAuthContext.tsx';

/** One sign-in state for every screen that needs one, also while going from screen to screen. */
export default function AuthScope() {
  return (
    <MirlAuthProvider>
      <Outlet />
    </MirlAuthProvider>
  );
}
