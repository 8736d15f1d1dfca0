/*
 * (C) 2009-2026, Kees Verruijt, Harlingen, The Netherlands.
 *
 * This file is part of CANboat.
 *
 * Licensed under the Apache License, Version 2.0 (the "License");
 * you may not use this file except in compliance with the License.
 * You may obtain a copy of the License at
 *
 *     http://www.apache.org/licenses/LICENSE-2.0
 *
 * Unless required by applicable law or agreed to in writing, software
 * distributed under the License is distributed on an "AS IS" BASIS,
 * WITHOUT WARRANTIES OR CONDITIONS OF ANY KIND, either express or implied.
 * See the License for the specific language governing permissions and
 * limitations under the License.
 *
 * Derived from CANboat's PGN database, version 8.3.0, and modified: a subset, in another form.
 */

import type { InstrumentKind } from '../../feeds/instrument-kinds.ts';
import {
  code,
  degrees,
  type NumberField,
  signed,
  station,
  type TextField,
  text,
  unsigned,
} from '../field.ts';

/** What is made of a message. */
export type PgnUse =
  /** The boat's own position and motion. */
  | 'read'
  | 'ais'
  | 'heading'
  /** AIS aids to navigation: the chart has its own. */
  | 'refused'
  /** AIS base stations, and aircraft on search and rescue. */
  | 'notDrawn'
  /** What devices say about themselves. */
  | 'identity'
  | 'transport';

export interface PgnRow {
  /** Messages without a name are counted together. */
  name?: string;
  /** Its messages come in several frames. */
  fast?: true;
  /** Messages without a use are not read. */
  use?: PgnUse;
  /** The kinds of data in it. */
  carries?: readonly InstrumentKind[];
  /** What is read of it. Positions are in degrees, courses in radians, the rest in SI. */
  fields?: Readonly<Record<string, NumberField | TextField>>;
}

/** Every message that is known, by its PGN: the one place in which to add another. */
export const PGN_CATALOGUE = {
  60160: {
    name: 'ISO Transport Protocol, Data Transfer',
    use: 'transport',
  },
  60416: {
    name: 'ISO Transport Protocol, Connection Management',
    use: 'transport',
  },
  60928: {
    name: 'ISO Address Claim',
    use: 'identity',
    fields: {
      manufacturerCode: code(21, 11, 3),
    },
  },
  126996: {
    name: 'Product Information',
    fast: true,
    use: 'identity',
    fields: {
      modelId: text(32, 256),
    },
  },
  127250: {
    name: 'Vessel Heading',
    use: 'heading',
    carries: ['heading'],
  },
  127488: {
    carries: ['engine'],
  },
  127489: {
    fast: true,
    carries: ['engine'],
  },
  128259: {
    carries: ['speed'],
  },
  128267: {
    carries: ['depth'],
  },
  129025: {
    name: 'Position, Rapid Update',
    use: 'read',
    carries: ['position'],
    fields: {
      latitude: degrees(0, 32, 1e-7),
      longitude: degrees(32, 32, 1e-7),
    },
  },
  129026: {
    name: 'COG & SOG, Rapid Update',
    use: 'read',
    carries: ['cog', 'sog'],
    fields: {
      sid: unsigned(0, 8),
      cogReference: code(8, 2, 1),
      cog: unsigned(16, 16, 1e-4),
      sog: unsigned(32, 16, 0.01),
    },
  },
  129029: {
    name: 'GNSS Position Data',
    fast: true,
    use: 'read',
    carries: ['position'],
    fields: {
      sid: unsigned(0, 8),
      latitude: degrees(56, 64, 1e-16),
      longitude: degrees(120, 64, 1e-16),
      method: code(252, 4, 2),
      numberOfSvs: unsigned(264, 8),
      hdop: signed(272, 16, 0.01),
    },
  },
  129038: {
    name: 'AIS Class A Position Report',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      longitude: degrees(40, 32, 1e-7),
      latitude: degrees(72, 32, 1e-7),
      positionAccuracy: code(104, 1, 0),
      cog: unsigned(112, 16, 1e-4),
      sog: unsigned(128, 16, 0.01),
      aisTransceiverInformation: code(163, 5, 2),
      /** 15, which means that it isn't stated, is a beacon's word for a test. */
      navStatus: code(200, 4, 0),
    },
  },
  129039: {
    name: 'AIS Class B Position Report',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      longitude: degrees(40, 32, 1e-7),
      latitude: degrees(72, 32, 1e-7),
      positionAccuracy: code(104, 1, 0),
      cog: unsigned(112, 16, 1e-4),
      sog: unsigned(128, 16, 0.01),
      aisTransceiverInformation: code(163, 5, 2),
    },
  },
  129040: {
    name: 'AIS Class B Extended Position Report',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      longitude: degrees(40, 32, 1e-7),
      latitude: degrees(72, 32, 1e-7),
      positionAccuracy: code(104, 1, 0),
      cog: unsigned(112, 16, 1e-4),
      sog: unsigned(128, 16, 0.01),
      typeOfShip: code(160, 8, 3),
      name: text(256, 160),
      aisTransceiverInformation: code(422, 5, 2),
    },
  },
  129041: {
    name: 'AIS Aids to Navigation (AtoN) Report',
    fast: true,
    use: 'refused',
  },
  129542: {
    name: 'GNSS Pseudorange Noise Statistics',
    fast: true,
    use: 'read',
    fields: {
      sid: unsigned(0, 8),
      stdOfLatError: unsigned(72, 16, 0.01),
      stdOfLonError: unsigned(88, 16, 0.01),
    },
  },
  129793: {
    name: 'AIS UTC and Date Report',
    fast: true,
    use: 'notDrawn',
  },
  129794: {
    name: 'AIS Class A Static and Voyage Related Data',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      callsign: text(72, 56),
      name: text(128, 160),
      typeOfShip: code(288, 8, 3),
      aisTransceiverInformation: code(592, 5, 2),
    },
  },
  129798: {
    name: 'AIS SAR Aircraft Position Report',
    fast: true,
    use: 'notDrawn',
  },
  129808: {
    name: 'DSC Call Information',
    fast: true,
  },
  129809: {
    name: 'AIS Class B static data (msg 24 Part A)',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      name: text(40, 160),
      aisTransceiverInformation: code(200, 5, 2),
    },
  },
  129810: {
    name: 'AIS Class B static data (msg 24 Part B)',
    fast: true,
    use: 'ais',
    carries: ['ais'],
    fields: {
      userId: station(8),
      typeOfShip: code(40, 8, 3),
      callsign: text(104, 56),
      aisTransceiverInformation: code(264, 5, 2),
    },
  },
  130306: {
    carries: ['wind'],
  },
} as const satisfies Readonly<Record<number, PgnRow>>;
