import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { Link } from 'react-router';
import { SURFACES } from '../pages/common/site-map.ts';
import { classes } from '../ui/classes.ts';
import { ChevronGlyph } from '../ui/glyphs.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import header from './SiteHeader.module.css';
import styles from './SurfacesMenu.module.css';
import {
  fetchSurfaceVersions,
  type SurfaceVersions,
  surfaceVersionLabel,
} from './surface-versions.ts';

const LIST_ID = 'site-nav-surfaces';

/** The header's menu of everything the product runs on, with the versions that are out. */
export function SurfacesMenu({ current }: { current: boolean }) {
  const [open, setOpen] = useState(false);
  const container = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const versions = useSurfaceVersions(open);
  const hasScreen = useHasScreen();

  useEffect(() => {
    if (!open) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      setOpen(false);
      button.current?.focus();
    };
    const closeOnPressOutside = (event: PointerEvent) => {
      if (event.target instanceof Node && !container.current?.contains(event.target)) {
        setOpen(false);
      }
    };
    document.addEventListener('keydown', closeOnEscape);
    document.addEventListener('pointerdown', closeOnPressOutside);
    return () => {
      document.removeEventListener('keydown', closeOnEscape);
      document.removeEventListener('pointerdown', closeOnPressOutside);
    };
  }, [open]);

  const closeWhenFocusLeaves = (event: FocusEvent) => {
    if (event.relatedTarget && !container.current?.contains(event.relatedTarget)) setOpen(false);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only watches the focus of what is inside
    <div ref={container} className={styles.menu} onBlur={closeWhenFocusLeaves}>
      <button
        ref={button}
        type="button"
        aria-haspopup="true"
        aria-expanded={open}
        aria-controls={LIST_ID}
        className={classes(header.navLink, styles.button, current && header.currentLink)}
        onClick={() => setOpen(!open)}
      >
        DUDAriva
        <span className={classes(styles.chevron, open && styles.turned)}>
          <ChevronGlyph size={16} />
        </span>
      </button>
      {open && (
        <ul id={LIST_ID} className={styles.list}>
          <li className={styles.overview}>
            <Link to="/mirl" onClick={() => setOpen(false)}>
              Overview
            </Link>
          </li>
          {SURFACES.filter(({ path }) => hasScreen(path)).map(({ path, name, short }) => (
            <li key={path}>
              <Link to={path} onClick={() => setOpen(false)}>
                <span>{name}</span>
                <small>
                  {short}
                  <span className={styles.version}>{surfaceVersionLabel(path, versions)}</span>
                </small>
              </Link>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/** Asked for once, when the menu first opens; closing it before the answer calls the question off. */
function useSurfaceVersions(open: boolean): SurfaceVersions | null {
  const [versions, setVersions] = useState<SurfaceVersions | null>(null);
  const asked = useRef(false);
  useEffect(() => {
    if (!open || asked.current) return;
    asked.current = true;
    const cancel = new AbortController();
    fetchSurfaceVersions(cancel.signal).then(
      (found) => {
        if (!cancel.signal.aborted) setVersions(found);
      },
      () => undefined,
    );
    return () => cancel.abort();
  }, [open]);
  return versions;
}
