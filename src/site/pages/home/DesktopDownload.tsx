/*
 * Offers the desktop builds, the visitor's own platform first. The button and the detail below it
 * each ask chooseDownload for the same visitor instead of sharing a result: the button links the
 * first build, and the detail names that one as plain text and links the remaining ones. Builds
 * for the other platforms follow, where they are available and have a link.
 */
import { Fragment, type ReactNode } from 'react';
import { buttonClass } from '../../ui/Button.tsx';
import { RouteLink } from '../../ui/RouteLink.tsx';
import { type DesktopBuild, downloadFor, otherDownloads } from '../common/desktop-downloads.ts';
import { chooseDownload, linkedBuilds, visitorsAgent } from './download-choice.ts';

/** The build for the visitor's machine. */
export function DownloadButton() {
  // With an empty list the href is undefined, and React then leaves the attribute out.
  const { platform, builds } = chooseDownload(visitorsAgent());
  return (
    <a href={builds[0]?.href} data-card-control className={buttonClass('filled', true)}>
      Download for {platform === 'mac' ? 'Mac' : downloadFor(platform).name}
    </a>
  );
}

/** Which build that is, and where the others are. */
export function DownloadDetail() {
  const { platform, builds } = chooseDownload(visitorsAgent());
  const { name } = downloadFor(platform);
  // The first build isn't linked again, as the button already does that. Outside the Mac this line
  // appears only if there is a choice: one Windows build gives no line, two give the first label
  // and a link to the second.
  const [first, ...rest] = builds;
  return (
    <>
      {(platform === 'mac' || rest.length > 0) && (
        <p>
          {first?.label}
          {rest.map((build) => (
            <Fragment key={build.href}>
              {' · '}
              <BuildLink name={name} build={build}>
                {build.label}
              </BuildLink>
            </Fragment>
          ))}
        </p>
      )}
      {platform !== 'mac' && (
        <p>
          {platform === 'windows' ? 'Unsigned' : 'Signed'}, and early —{' '}
          <RouteLink to="/mirl/desktop">what that means</RouteLink>
        </p>
      )}
      {otherDownloads(platform)
        .map((other) => ({ ...other, builds: linkedBuilds(other.platform) }))
        .filter((other) => other.available && other.builds.length > 0)
        .map((other) => (
          <p key={other.platform}>
            {other.builds.length > 1 && `${other.name} `}
            {other.builds.map((build, at) => (
              <Fragment key={build.href}>
                {at > 0 && <span aria-hidden="true"> · </span>}
                <BuildLink name={other.name} build={build}>
                  {other.builds.length > 1 ? build.label : other.name}
                </BuildLink>
              </Fragment>
            ))}
          </p>
        ))}
    </>
  );
}

/**
 * The aria-label replaces the visible text for a screen reader, since a build's label alone
 * doesn't say what is downloaded.
 */
const BuildLink = ({
  name,
  build,
  children,
}: {
  name: string;
  build: DesktopBuild;
  children: ReactNode;
}) => (
  <a href={build.href} aria-label={`Download DUDAriva for ${name} — ${build.label}`}>
    {children}
  </a>
);
