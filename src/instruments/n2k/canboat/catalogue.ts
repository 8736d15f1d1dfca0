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

/** What each PGN that is counted by its name is called; `fast`: its messages come in frames. */
export const PGN_CATALOGUE: ReadonlyMap<number, { description: string; fast: boolean }> = new Map([
  [60160, { fast: false, description: 'ISO Transport Protocol, Data Transfer' }],
  [60416, { fast: false, description: 'ISO Transport Protocol, Connection Management' }],
  [60928, { fast: false, description: 'ISO Address Claim' }],
  [126996, { fast: true, description: 'Product Information' }],
  [127250, { fast: false, description: 'Vessel Heading' }],
  [129025, { fast: false, description: 'Position, Rapid Update' }],
  [129026, { fast: false, description: 'COG & SOG, Rapid Update' }],
  [129029, { fast: true, description: 'GNSS Position Data' }],
  [129038, { fast: true, description: 'AIS Class A Position Report' }],
  [129039, { fast: true, description: 'AIS Class B Position Report' }],
  [129040, { fast: true, description: 'AIS Class B Extended Position Report' }],
  [129041, { fast: true, description: 'AIS Aids to Navigation (AtoN) Report' }],
  [129542, { fast: true, description: 'GNSS Pseudorange Noise Statistics' }],
  [129793, { fast: true, description: 'AIS UTC and Date Report' }],
  [129794, { fast: true, description: 'AIS Class A Static and Voyage Related Data' }],
  [129798, { fast: true, description: 'AIS SAR Aircraft Position Report' }],
  [129808, { fast: true, description: 'DSC Call Information' }],
  [129809, { fast: true, description: 'AIS Class B static data (msg 24 Part A)' }],
  [129810, { fast: true, description: 'AIS Class B static data (msg 24 Part B)' }],
]);
