import { isRecord } from '../../../src/lib/unknown-values.ts';
import type { HostView } from '../../src/host-mode/hub-host-view.ts';

/** Null for what can't be drawn as a whole. */
export const asHostView = (value: unknown): HostView | null => (isHostView(value) ? value : null);

function isHostView(value: unknown): value is HostView {
  if (!isRecord(value)) return false;
  const { notForNavigation, hostName, testBuild, banner, gps, crewSave, connect } = value;
  return (
    [notForNavigation, hostName].every(isText) &&
    (!testBuild || hasTexts(testBuild, 'title', 'body')) &&
    hasTexts(banner, 'title', 'body') &&
    (!gps || hasTexts(gps, 'line', 'stop')) &&
    (!crewSave ||
      (hasTexts(crewSave, 'line', 'press') &&
        isRecord(crewSave) &&
        typeof crewSave.on === 'boolean')) &&
    hasLists(value, 'serve', 'approved') &&
    hasLists(connect, 'pending', 'devices', 'captainCandidates')
  );
}

const isText = (value: unknown): value is string => typeof value === 'string';
const hasTexts = (value: unknown, ...names: string[]): boolean =>
  isRecord(value) && names.every((name) => isText(value[name]));
const hasLists = (value: unknown, ...names: string[]): boolean =>
  isRecord(value) && names.every((name) => Array.isArray(value[name]));
