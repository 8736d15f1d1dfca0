import type { ReactNode } from 'react';
import type { SfName } from '../../ui/icons/SfIcon.tsx';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import './drawer.css';

/** A part of what a panel holds, under its own heading. */
export function DrawerSection({
  eyebrow,
  icon,
  children,
}: {
  eyebrow: string;
  icon?: SfName;
  children: ReactNode;
}) {
  return (
    <section className="mirl-drawer-section">
      <h3 className="mirl-drawer-eyebrow">
        {icon && <SfIcon name={icon} size={11} weight="semibold" />}
        {eyebrow}
      </h3>
      {children}
    </section>
  );
}
