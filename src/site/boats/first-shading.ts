import { storedText, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { loadActiveBoat } from './active-boat.ts';

/** The first draught in force turns depth shading on, unless somebody has chosen to do without. */
export async function shadeFirstDraught(platform: HostPlatform, userId: string): Promise<void> {
  if (storedText(PREFERENCES.safetyDepthWash) !== null) return;
  // Whatever was saved before stays saved.
  const boat = await loadActiveBoat(platform, userId).catch(() => null);
  if (boat && boat.draftMeters !== null) writePreference(PREFERENCES.safetyDepthWash, true);
}
