import type { Position } from '../../lib/geodesy.ts';

export type VesselClass = 'A' | 'B';

export interface AisPosition extends Position {
  kind: 'position';
  mmsi: number;
  vesselClass: VesselClass;
  sogKnots: number | null;
  cogDegreesTrue: number | null;
  /** Better than 10 metres, as the vessel states. */
  accuracyFlag: boolean;
  /** As sent; only vessels of class A send it. */
  navigationalStatus: number | null;
  name: string | null;
  shipType: number | null;
}

export interface AisStatic {
  kind: 'static';
  mmsi: number;
  vesselClass: VesselClass;
  name: string | null;
  callSign: string | null;
  shipType: number | null;
}

/** An aid to navigation. */
export interface AisAton extends Position {
  kind: 'aton';
  mmsi: number;
  aidType: number;
  name: string | null;
  accuracyFlag: boolean;
  /** There is nothing at its place but the report. */
  virtual: boolean;
  /** Null unless it floats and knows. */
  offPosition: boolean | null;
}

/** A station that is heard, but doesn't know where it is. */
export interface NoPosition {
  kind: 'noPosition';
  mmsi: number;
  navigationalStatus: number | null;
}

/** What one AIS message says, alike from every kind of receiver. */
export type AisReport = AisPosition | AisStatic | AisAton;
