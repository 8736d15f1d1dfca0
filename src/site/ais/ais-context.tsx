import {
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { readNmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { neededContext } from '../ui/needed-context.ts';
import { type AisPicture, NO_AIS } from './ais-feed.ts';
import { AisLookout, type AisSight } from './ais-lookout.ts';
import { createAlarmSpeaker } from './alarm-speaker.ts';
import { ownFixForAis } from './own-fix.ts';
import { type OwnMmsiChoice, ownMmsiChoice } from './own-mmsi.ts';
import { useProfileMmsi } from './profile-mmsi.ts';

/** What the user has chosen on the chart or in the list; null for nothing. */
export interface AisSelection {
  vessel: number | null;
  aid: number | null;
}

export interface Ais {
  /** Null in a browser: the vessels come from the boat's instruments. */
  lookout: AisLookout | null;
  ownMmsi: OwnMmsiChoice;
  selection: AisSelection;
  /** A chosen vessel comes before a chosen aid, which shows again when the vessel is let go. */
  select(selection: Partial<AisSelection>): void;
}

export const [AisContext, useAis] = neededContext<Ais>(
  'Only the chart screen knows of other vessels',
);

/** One part of what is known now; the caller is drawn anew only when that part changes. */
export function useAisSight<Part>(select: (sight: AisSight) => Part, none: Part): Part {
  const { lookout } = useAis();
  return useSyncExternalStore(lookout?.subscribe ?? subscribeToNothing, () =>
    lookout ? select(lookout.get()) : none,
  );
}

export const useAisPicture = () => useAisSight(({ picture }) => picture, NO_AIS);

/** What of it stands on the chart: beacons alone are listened for while the layer is off. */
export function useShownAis(): AisPicture {
  const picture = useAisPicture();
  return picture.isLayerShown ? picture : NO_AIS;
}

const subscribeToNothing = () => () => {};

/** Looks out for other vessels for as long as the chart screen is there. */
export function AisProvider({ children }: { children: ReactNode }) {
  const { userId } = useChartScreen();
  const position = useBoatPosition();
  const [lookout] = useState(() => {
    const bridge = readNmeaBridge();
    if (!bridge) return null;
    const ownShip = () => ownFixForAis(position.get());
    return new AisLookout({ bridge, ownShip, speaker: createAlarmSpeaker() });
  });
  const profile = useProfileMmsi(userId, lookout !== null);
  const [typedMmsi] = usePreference(PREFERENCES.aisOwnMmsi);
  const ownMmsi = useMemo(() => ownMmsiChoice(typedMmsi, profile), [typedMmsi, profile]);
  const [isLayerShown] = usePreference(PREFERENCES.aisTargets);
  const [cpaNm] = usePreference(PREFERENCES.aisCpaLimitNm);
  const [tcpaMin] = usePreference(PREFERENCES.aisTcpaLimitMin);

  useEffect(() => lookout?.start(), [lookout]);
  useEffect(() => {
    const limits = { cpaMetres: cpaNm * METRES_PER_NM, tcpaSeconds: tcpaMin * 60 };
    lookout?.setTerms({ isLayerShown, ownMmsi: ownMmsi.mmsi, limits });
  }, [lookout, isLayerShown, ownMmsi, cpaNm, tcpaMin]);

  const [selection, setSelection] = useState<AisSelection>({ vessel: null, aid: null });
  const select = useCallback(
    (changes: Partial<AisSelection>) => setSelection((before) => ({ ...before, ...changes })),
    [],
  );
  const ais = useMemo<Ais>(
    () => ({ lookout, ownMmsi, selection, select }),
    [lookout, ownMmsi, selection, select],
  );
  return <AisContext value={ais}>{children}</AisContext>;
}
