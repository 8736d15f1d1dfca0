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

import { code, degrees, signed, station, text, unsigned } from '../field.ts';

/** The fields that are read, by PGN. Positions are in degrees, courses in radians, the rest in SI. */
export const READ_SET = {
  60928: {
    manufacturerCode: code(21, 11, 3),
  },
  126996: {
    modelId: text(32, 256),
  },
  129025: {
    latitude: degrees(0, 32, 1e-7),
    longitude: degrees(32, 32, 1e-7),
  },
  129026: {
    sid: unsigned(0, 8),
    cogReference: code(8, 2, 1),
    cog: unsigned(16, 16, 1e-4),
    sog: unsigned(32, 16, 0.01),
  },
  129029: {
    sid: unsigned(0, 8),
    latitude: degrees(56, 64, 1e-16),
    longitude: degrees(120, 64, 1e-16),
    method: code(252, 4, 2),
    numberOfSvs: unsigned(264, 8),
    hdop: signed(272, 16, 0.01),
  },
  129038: {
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
  129039: {
    userId: station(8),
    longitude: degrees(40, 32, 1e-7),
    latitude: degrees(72, 32, 1e-7),
    positionAccuracy: code(104, 1, 0),
    cog: unsigned(112, 16, 1e-4),
    sog: unsigned(128, 16, 0.01),
    aisTransceiverInformation: code(163, 5, 2),
  },
  129040: {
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
  129542: {
    sid: unsigned(0, 8),
    stdOfLatError: unsigned(72, 16, 0.01),
    stdOfLonError: unsigned(88, 16, 0.01),
  },
  129794: {
    userId: station(8),
    callsign: text(72, 56),
    name: text(128, 160),
    typeOfShip: code(288, 8, 3),
    aisTransceiverInformation: code(592, 5, 2),
  },
  129809: {
    userId: station(8),
    name: text(40, 160),
    aisTransceiverInformation: code(200, 5, 2),
  },
  129810: {
    userId: station(8),
    typeOfShip: code(40, 8, 3),
    callsign: text(104, 56),
    aisTransceiverInformation: code(264, 5, 2),
  },
};
