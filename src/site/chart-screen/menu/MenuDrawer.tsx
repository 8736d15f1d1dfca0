/*
 * Draws what the menu drawer holds: the chart as the current page, a button for each further view,
 * the destinations that are absent, and a section for reporting and the account. A press goes from
 * a row to the handler its section made, which asks for the drawer to close and then runs the
 * action the parent passed in. Nothing here keeps state of its own: statuses and views come as
 * props, and the account row reads the identity from a hook. One chip draws the status for both
 * kinds of row, which differ in who speaks its text.
 */
import { initialsOf, useSignedInIdentity } from '../../auth/signed-in-identity.ts';
import type { DrawerStatus } from '../../chart-frame/menu/menu-statuses.ts';
import { absentDestinations, MENU_COPY } from '../../chart-frame/menu/menu-words.ts';
import { DrawerSection } from '../../chart-frame/panels/DrawerSection.tsx';
import { registryClient } from '../../device/host-words.ts';
import { SfIcon, type SfName } from '../../ui/icons/SfIcon.tsx';
import { RemoteImage } from '../../ui/RemoteImage.tsx';

/** An entry of the menu: its words in a row, and what it does. */
export interface MenuView {
  id: string;
  label: string;
  icon: SfName;
  /**
   * Left out counts as null and draws no chip; the menu fills in the null, since a row requires
   * the prop.
   */
  status?: DrawerStatus | null;
  open(): void;
}

export function DrawerMenu({
  onRequestClose,
  chartStatus,
  views,
}: {
  onRequestClose(): void;
  /** What is said beside the chart itself. */
  chartStatus: DrawerStatus | null;
  views: readonly MenuView[];
}) {
  // Worked out anew on each render. An empty list takes the whole section away, eyebrow included,
  // not just its entries.
  const absent = absentDestinations(registryClient);
  return (
    <>
      <DrawerSection eyebrow={MENU_COPY.viewsEyebrow} icon="square.grid.2x2.fill">
        <div className="mirl-drawer-row" aria-current="page" data-testid="menu.current">
          <SfIcon name="map.fill" size={16} weight="semibold" />
          <span className="mirl-drawer-label">{MENU_COPY.navLabel}</span>
          <StatusChip status={chartStatus} />
          <span className="mirl-drawer-note">{MENU_COPY.navCurrent}</span>
        </div>
        {views.map(({ id, label, icon, status = null, open }) => (
          <DrawerRow
            key={id}
            icon={icon}
            label={label}
            testId={`menu.${id}`}
            status={status}
            onClick={() => {
              // The drawer is asked to close first, so whatever `open` sets comes after that
              // request and isn't undone by it.
              onRequestClose();
              open();
            }}
          />
        ))}
      </DrawerSection>
      {absent.length > 0 && (
        <DrawerSection eyebrow={MENU_COPY.absentEyebrow}>
          <ul data-testid="menu.absent">
            {absent.map(({ destination, reason }) => (
              <li key={destination} className="mirl-drawer-absent">
                <strong>{destination}</strong>
                <p>{reason}</p>
              </li>
            ))}
          </ul>
        </DrawerSection>
      )}
    </>
  );
}

export function DrawerAccountSection({
  onRequestClose,
  onAccount,
  onReport,
}: {
  onRequestClose(): void;
  onAccount(): void;
  /**
   * Without this handler the report row isn't drawn at all, rather than shown disabled.
   */
  onReport?(): void;
}) {
  return (
    <DrawerSection eyebrow={MENU_COPY.accountEyebrow} icon="person.crop.circle">
      {onReport && (
        <DrawerRow
          icon="ladybug"
          label={MENU_COPY.report}
          testId="menu.report"
          status={null}
          onClick={() => {
            onRequestClose();
            onReport();
          }}
        />
      )}
      <AccountRow
        onOpen={() => {
          onRequestClose();
          onAccount();
        }}
      />
    </DrawerSection>
  );
}

export function AccountRow({ onOpen }: { onOpen(): void }) {
  const identity = useSignedInIdentity();
  // `||` and not `??`, so that an empty name falls through to the email, and an empty email to the
  // fallback words.
  const primary = identity
    ? identity.name || identity.email || MENU_COPY.accountSignedInFallback
    : MENU_COPY.accountSignedOut;
  const provider = identity?.provider ? `VIA ${identity.provider.toUpperCase()}` : null;
  // Signed out, the second line is the hint. Signed in without a provider it is null, and the line
  // is left out.
  const secondary = identity ? provider : MENU_COPY.accountSignedOutHint;
  // The label replaces the button's contents for a screen reader, so it has to repeat both visible
  // lines. `filter(Boolean)` drops a null second line: without a provider it reads `name — open
  // words`, with no empty place between two dashes.
  const spoken = [primary, secondary, MENU_COPY.accountOpenProfile].filter(Boolean).join(' — ');
  return (
    <button
      type="button"
      className="mirl-drawer-account mirl-focus"
      aria-label={spoken}
      data-testid="menu.account"
      onClick={onOpen}
    >
      <span className="mirl-drawer-avatar" aria-hidden="true">
        {(identity && initialsOf(identity)) ?? '—'}
        {identity?.avatarUrl && <RemoteImage src={identity.avatarUrl} />}
      </span>
      <span className="mirl-drawer-label">
        {primary}
        {secondary && <span className="mirl-drawer-note">{secondary}</span>}
      </span>
      <SfIcon name="chevron.right" size={12} />
    </button>
  );
}

export function DrawerRow({
  icon,
  label,
  testId,
  status,
  onClick,
}: {
  icon: SfName;
  label: string;
  testId: string;
  status: DrawerStatus | null;
  onClick(): void;
}) {
  // With a status the spoken name is `label — text`; without one, `undefined` omits the attribute
  // and the button is named by its contents.
  return (
    <button
      type="button"
      className="mirl-drawer-row mirl-drawer-row-action mirl-focus"
      aria-label={status ? `${label} — ${status.text}` : undefined}
      data-testid={testId}
      onClick={onClick}
    >
      <SfIcon name={icon} size={16} weight="semibold" />
      <span className="mirl-drawer-label">{label}</span>
      <StatusChip status={status} spokenByRow />
      <SfIcon name="chevron.right" size={12} />
    </button>
  );
}

export function StatusChip({
  status,
  spokenByRow = false,
}: {
  status: DrawerStatus | null;
  /**
   * Set where the row's own label already says the text, so that the chip is hidden from screen
   * readers there. The current row has no such label and leaves it unset, so its chip is read as
   * ordinary text.
   */
  spokenByRow?: boolean;
}) {
  if (!status) return null;
  return (
    <span
      className="mirl-drawer-status"
      data-tier={status.tier}
      aria-hidden={spokenByRow || undefined}
    >
      {status.text}
    </span>
  );
}
