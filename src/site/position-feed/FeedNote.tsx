import type { ReactNode } from 'react';
import './position-feed.css';

/** A sentence beside what is set. */
export const FeedNote = ({ children }: { children: ReactNode }) => (
  <p className="mirl-feed-note">{children}</p>
);
