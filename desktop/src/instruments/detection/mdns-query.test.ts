/*
 * Builds DNS packets byte by byte and checks the query encoder, the response decoder and the
 * collecting of services against them. The small helpers nest: texts make names, names and data
 * make records, and records behind a header make a packet. The refusal cases each bend one part of
 * such a packet and expect null instead of an exception.
 */
import { describe, expect, it } from 'vitest';
import { collectServices, decodeResponse, encodeQuery } from './mdns-query.ts';

const u16 = (value: number) => [value >> 8, value & 255];
const text = (value: string) => [value.length, ...Buffer.from(value, 'latin1')];
const name = (value: string) => [...value.split('.').flatMap(text), 0];
/**
 * After the owner come type, class 1, four bytes of lifetime and the data length. The decoder
 * finds the data 10 bytes after the name's end.
 */
const record = (owner: readonly number[], type: number, data: readonly number[]) => [
  ...owner,
  ...[...u16(type), ...u16(1), 0, 0, 0, 120],
  ...u16(data.length),
  ...data,
];
/**
 * `extra` raises the last record count in the header without adding a record, so the header can
 * promise more than the packet holds.
 */
const answer = (records: readonly (readonly number[])[], { flags = 0x8400, extra = 0 } = {}) =>
  Uint8Array.from([
    ...[...u16(7), ...u16(flags), ...u16(0), ...u16(records.length), ...u16(0), ...u16(extra)],
    ...records.flat(),
  ]);

const SERVICE = '_signalk-ws._tcp.local';
const INSTANCE = `Lady\u0007 Jane.${SERVICE}`;

it('asks for services in one small packet', () => {
  const query = encodeQuery(7, [SERVICE, '_signalk-http._tcp.local', '_nmea-0183._tcp.local']);
  // 12 header bytes, then 28, 30 and 27 for the three questions.
  expect(query).toHaveLength(97);
  expect([...query.slice(0, 12)]).toEqual([0, 7, 0, 0, 0, 3, 0, 0, 0, 0, 0, 0]);
  expect([...query.slice(12, 40)]).toEqual([...name(SERVICE), 0, 12, 0, 1].slice(0, 28));
});

it('reads what a server announces', () => {
  // Keys are compared in lower case and the first one wins, so `vname=Other` is ignored. An entry
  // without a key is dropped, and `roles` without `=` gets an empty value.
  const txt = ['VName=Lady Jane', 'vname=Other', 'swname=trial', '=none', 'roles'];
  const packet = answer([
    record(name(SERVICE), 12, name(INSTANCE)),
    record(name(INSTANCE), 33, [0, 0, 0, 0, ...u16(3000), ...name('boat.local')]),
    record(name(INSTANCE), 16, txt.flatMap(text)),
    record(name('boat.local'), 28, Array(16).fill(0)),
    record(name('boat.local'), 1, [192, 168, 1, 5]),
    // A name that goes on at the packet's first one.
    record([0xc0, 12], 12, name(`no place.${SERVICE}`)),
  ]);
  const { id, records } = decodeResponse(packet)!;
  expect(id).toBe(7);
  // The instance is in lower case because names are lowered when read, while TXT values keep their
  // case. `no place` has no SRV record and is left out.
  expect(collectServices(records, [SERVICE])).toEqual([
    {
      type: SERVICE,
      instance: 'lady jane',
      port: 3000,
      addresses: ['192.168.1.5'],
      txt: new Map([
        ['vname', 'Lady Jane'],
        ['swname', 'trial'],
        ['roles', ''],
      ]),
    },
  ]);
  expect(collectServices(records, ['_other._tcp.local'])).toEqual([]);
});

describe('refuses', () => {
  const address = record(name('boat.local'), 1, [10, 0, 0, 1]);
  // Most cases throw inside the decoder, which turns that into null; a packet without the response
  // flag is turned away before its records are read.
  it.each<[string, Uint8Array]>([
    ['a question', answer([address], { flags: 0 })],
    ['a packet cut short', answer([address]).slice(0, -1)],
    ['a count of records that are not there', answer([address], { extra: 1 })],
    ['an address of another length', answer([record(name('b'), 1, [10, 0, 1])])],
    ['a service without its place', answer([record(name('b'), 33, [0, 0, 0, 0, 0, 80])])],
    ['a text longer than its record', answer([record(name('b'), 16, [9, 65])])],
    ['a name that leads to itself', answer([record([0xc0, 12], 1, [10, 0, 0, 1])])],
    ['a label of a reserved kind', answer([record([0x41, 65, 0], 1, [10, 0, 0, 1])])],
    [
      'a name without end',
      answer([record(name(Array(130).fill('a').join('.')), 1, [10, 0, 0, 1])]),
    ],
    ['a huge packet', answer(Array(400).fill(address))],
    ['a header cut short', answer([]).slice(0, 11)],
  ])('%s', (_what, packet) => {
    expect(decodeResponse(packet)).toBeNull();
  });

  it('no more than it has to: 64 records are enough', () => {
    // 70 records of 26 bytes stay far below the packet limit, so here the surplus is cut off and
    // the packet is not refused.
    expect(decodeResponse(answer(Array(70).fill(address)))?.records).toHaveLength(64);
  });
});
