import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { compactJws, p256Key } from '../../desktop/src/host-mode/phone.fixture.ts';
import { BoatPhone } from './phone/boat-phone.ts';

const SILENT_CONNECTIONS = 100;
const REQUESTS_AT_ONCE = 6;

/**
 * A stranger on the boat's Wi-Fi does what he can to shut the others out: he holds all connections that
 * he can get, guesses codes, and asks to be let in as "iPhone" without end.
 */
export function pester(link: string, localAddress: string): void {
  const [, host = '', port] = /a=([\d.]+):(\d+)/.exec(link) ?? [];
  const wrongLink = link.replace(/k=\w+/, `k=${'Z'.repeat(20)}`);
  const { key } = p256Key();
  const again = async (act: (phone: BoatPhone, pass: string) => Promise<void>) => {
    for (;;) {
      const phone = new BoatPhone('iPhone');
      const pass = compactJws(key, { alg: 'ES256' }, { cnf: { jkt: phone.thumbprint } });
      await act(phone, pass).catch(() => sleep(50));
    }
  };
  const hold = async () => {
    const socket = connect({ host, port: Number(port), localAddress }).on('error', () => {});
    await new Promise((resolve) => socket.on('close', resolve));
  };
  for (let i = 0; i < SILENT_CONNECTIONS; i++) void again(hold);
  void again((phone, pass) => phone.join(wrongLink, pass));
  for (let i = 0; i < REQUESTS_AT_ONCE; i++)
    void again((phone, pass) => phone.pairAt(`${host}:${port}`, pass, () => {}));
}
