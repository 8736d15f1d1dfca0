import { useState } from 'react';
import styles from './RemoteImage.module.css';

/** A picture from elsewhere that is gone when it cannot be loaded, so that what is under it shows. */
export function RemoteImage({ src }: { src: string }) {
  const [failed, setFailed] = useState<string | null>(null);
  if (!src.trim() || failed === src) return null;
  return (
    <span className={styles.picture}>
      <img
        src={src}
        alt=""
        loading="lazy"
        decoding="async"
        referrerPolicy="no-referrer"
        onError={() => setFailed(src)}
      />
    </span>
  );
}
