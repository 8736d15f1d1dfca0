/*
 * Offers the desktop builds as links, led by the one for the visitor's machine. The first render
 * knows no platform and shows a card for each platform with a link; an effect then guesses from
 * the user agent, and a successful guess swaps the cards for buttons. Both views take their links
 * through the same filter.
 */
import { Fragment, useEffect, useState } from 'react';
import { type ButtonLook, buttonClass } from '../../ui/Button.tsx';
import {
  DESKTOP_DOWNLOADS,
  type DesktopDownload,
  type DesktopPlatform,
  downloadFor,
  guessDesktopPlatform,
  otherDownloads,
} from '../common/desktop-downloads.ts';
import styles from './DesktopDownloads.module.css';

/** A build without an address can't be offered, whatever the table says. */
const linksOf = ({ available, builds }: DesktopDownload) =>
  available ? builds.filter(({ href }) => href !== '') : [];

/** The builds for the visitor's machine first, or every one where that can't be told. */
export function DesktopDownloads() {
  // Null stands both for a guess not yet made and for one that found nothing, so the cards serve
  // either case.
  const [guess, setGuess] = useState<DesktopPlatform | null>(null);
  // An effect runs only in the browser, after the first render, so rendering itself never touches
  // navigator.
  useEffect(() => setGuess(guessDesktopPlatform(navigator.userAgent)), []);
  if (!guess) {
    return (
      <div className={styles.cards}>
        {DESKTOP_DOWNLOADS.filter((download) => linksOf(download).length > 0).map((download) => (
          <DownloadCard key={download.platform} download={download} />
        ))}
      </div>
    );
  }
  const download = downloadFor(guess);
  const links = linksOf(download);
  // Only the first remaining link is filled, so the order of the builds in the table decides which
  // one stands out.
  const look = (at: number): ButtonLook => (at === 0 ? 'filled' : 'outline');
  // Dropping platforms without links here is what lets the list below take the first link of each
  // without a check.
  const others = otherDownloads(guess).filter((other) => linksOf(other).length > 0);
  return (
    <div className={styles.fitting}>
      {links.length > 0 ? (
        <div className={styles.buttons}>
          {links.map(({ label, href }, at) => (
            <a key={href} href={href} className={buttonClass(look(at))}>
              Download for {download.builds.length === 1 ? download.name : label}
            </a>
          ))}
        </div>
      ) : (
        <p className={styles.none}>No {download.name} build yet</p>
      )}
      {links.length > 0 && <p>{download.note}</p>}
      {others.length > 0 && (
        <p>
          {links.length > 0 ? 'Also for' : 'There is one for'}{' '}
          {others.map((other, at) => (
            <Fragment key={other.platform}>
              {at > 0 && ' · '}
              <a href={linksOf(other)[0]!.href}>{other.name}</a>
            </Fragment>
          ))}
        </p>
      )}
    </div>
  );
}

function DownloadCard({ download }: { download: DesktopDownload }) {
  // The caller has already left out downloads without links, so at least one is expected here.
  const links = linksOf(download);
  return (
    <section>
      <h2>{download.name}</h2>
      {links.map(({ label, href }) => (
        <p key={href}>
          <a href={href}>{label}</a>
        </p>
      ))}
      <p>{download.note}</p>
    </section>
  );
}
