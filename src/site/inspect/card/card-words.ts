import { formatDegreesMinutes } from '../../../lib/degrees.ts';
import { type DistanceUnits, formatDepth, formatDistance, isImperial } from '../../../lib/units.ts';
import type { InspectLight, InspectSectorRow } from '../inspect-sections.ts';
import { INSPECT_WORDS } from '../inspect-words.ts';
import type { ChartedDepth, Seabed } from '../water-here.ts';

/** "Depth area 2 m – 5 m  ·  nearest sounding 3.4 m at 120 m" */
export function chartedDepthWords(
  { shallowest, deepest, sounding }: ChartedDepth,
  units: DistanceUnits,
): string {
  const depth = (metres: number) => formatDepth(metres, units);
  const parts = [
    shallowest === null
      ? deepest !== null && `Depth area to ${depth(deepest)}`
      : shallowest < 0
        ? `Dries ${depth(-shallowest)}`
        : deepest === null
          ? `Depth area from ${depth(shallowest)}`
          : deepest === shallowest
            ? `Depth area ${depth(deepest)}`
            : `Depth area ${depth(shallowest)} – ${depth(deepest)}`,
    sounding &&
      `nearest sounding ${sounding.depth < 0 ? 'dries ' : ''}${depth(Math.abs(sounding.depth))} at ${formatDistance(sounding.distanceMetres, units)}`,
  ];
  return parts.filter(Boolean).join('  ·  ');
}

/** "Sand, Mud, soft" */
export const seabedWords = ({ surfaces, qualifier }: Seabed): string =>
  [...surfaces, ...(qualifier ? [qualifier.toLowerCase()] : [])].join(', ');

/** "045°–135°T · WHITE · 12 NM"; "135°–170°T · WHITE (obsc)" where the light is hidden. */
export function sectorRowText({
  start,
  end,
  colour,
  rangeNm,
  isObscured,
}: InspectSectorRow): string {
  const bearing = (degrees: number) => `${String(Math.round(degrees)).padStart(3, '0')}°`;
  const limits = `${bearing(start)}–${bearing(end)}T`;
  const lamp = colour?.toUpperCase();
  if (isObscured) return `${limits} · ${lamp ? `${lamp} ` : ''}(obsc)`;
  const range = rangeNm !== null && `${Number(rangeNm.toFixed(1))} NM`;
  return [limits, lamp, range].filter(Boolean).join(' · ');
}

export const lightNotationFor = (light: InspectLight, units: DistanceUnits): string | null =>
  isImperial(units) ? light.notationInFeet : light.notation;

export const formatInspectPosition = (lat: number, lon: number): string =>
  Number.isFinite(lat + lon) ? formatDegreesMinutes(lat, lon) : INSPECT_WORDS.noPosition;
