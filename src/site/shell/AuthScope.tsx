import { Outlet } from 'react-router';
import { MirlAuthProvider } from '../auth/MirlAuthContext.tsx';
import { ACCOUNT_TRACES } from './account-traces.ts';

/** One sign-in state for every screen that needs one, also while going from screen to screen. */
export default function AuthScope() {
  return (
    <MirlAuthProvider traces={ACCOUNT_TRACES}>
      <Outlet />
    </MirlAuthProvider>
  );
}
