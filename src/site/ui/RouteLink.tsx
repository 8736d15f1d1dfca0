import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { useHasScreen } from './has-screen.ts';

/** A link within a sentence; plain words while its page is not there. */
export const RouteLink = ({ to, children }: { to: string; children: ReactNode }) =>
  useHasScreen()(to) ? <Link to={to}>{children}</Link> : children;
