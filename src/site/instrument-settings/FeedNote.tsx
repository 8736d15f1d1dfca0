import type { ReactNode } from 'react';
import './position-feed.css';

/** A sentence that explains a setting. */
export const FeedNote = ({ children }: { children: ReactNode }) => (
  <p className="mirl-feed-note">{children}</p>
);
