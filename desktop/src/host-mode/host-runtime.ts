import type { HostLook } from '../../../src/desktop-bridge/channel-values.ts';
import type { HostGpsRelay } from '../../../src/desktop-bridge/host-gps.ts';
import { toDegrees } from '../../../src/lib/geodesy.ts';
import { Listeners } from '../../../src/lib/listeners.ts';
import type { Power } from '../../shell/shell.ts';
import type { HostAction } from './commands/host-action.ts';
import { type HostState, isHostOn } from './host-state.ts';
import type { ComposedHost } from './hub-host.ts';
import { type HostView, hostView } from './hub-host-view.ts';
import { HostPositionFeed } from './position/hub-device-gps.ts';
import { HubFixTap } from './position/hub-fix-tap.ts';
import type { HostMechanism } from './system/hub-platform.ts';

const RELAY_EVERY_MS = 1000;
/** The chart page hasn't said yet how it looks: it might be night. */
const UNKNOWN_LOOK: HostLook = { theme: 'night', palette: 'standard' };

export interface HostRuntimeDependencies {
  mechanism: HostMechanism;
  joinOrigin: string;
  now(): number;
  formatDate(ms: number): string;
  power: Pick<Power, 'on' | 'keepAwake'>;
  /** Keep the instruments running while phones are served. */
  holdFeed(): void;
  releaseFeed(): void;
  /** Hands the tap what the instruments say; null for no longer. */
  setFixTap(tap: HubFixTap | null): void;
  compose(feed: HostPositionFeed): ComposedHost;
}

/** What the captain drives from the Host Mode window. */
export class HostRuntime {
  readonly host: ComposedHost;
  readonly #given: HostRuntimeDependencies;
  readonly #tap: HubFixTap;
  readonly #feed: HostPositionFeed;
  readonly #listeners = new Listeners();
  #isQrRevealed = false;
  #look: HostLook = UNKNOWN_LOOK;
  #holdsFeed = false;
  #sleepAgain = () => {};

  constructor(given: HostRuntimeDependencies) {
    this.#given = given;
    this.#tap = new HubFixTap(given.now);
    this.#feed = new HostPositionFeed(this.#tap, given.now);
    this.host = given.compose(this.#feed);
    const { lifecycle, networks, pairing, recording } = this.host;
    lifecycle.subscribe((state) => {
      this.#followState(state);
      this.#changed();
    });
    networks.onRequests(() => this.#changed());
    networks.subscribe(() => this.#changed());
    pairing.subscribe(() => {
      const picked = this.#feed.picked();
      if (picked !== null && !pairing.device(picked)) this.#feed.unpick();
      this.#changed();
    });
    const gps = pairing.devices().find(({ isGps }) => isGps);
    if (gps) this.#feed.pick(gps.deviceId, gps.name);
    this.#feed.onChange(() => {
      pairing.noteGps(this.#feed.picked());
      this.#changed();
    });
    recording.onChange(() => this.#changed());
    // The time that codes and requests are counted by stands still in a sleep.
    given.power.on('resume', () => {
      pairing.dropWaiting();
      this.#closeCode();
    });
  }

  setLook(look: HostLook): void {
    this.#look = look;
    this.#changed();
  }

  hosting(): boolean {
    return isHostOn(this.host.lifecycle.state);
  }

  /** Phones can't be served before the captain has answered. */
  asks(): boolean {
    const { lifecycle, networks } = this.host;
    const isBlocked = lifecycle.state.phase === 'explain-block';
    return this.hosting() && (isBlocked || networks.requests().length > 0);
  }

  readonly onChange = this.#listeners.add;

  view(): HostView {
    const { lifecycle, networks, pairing, recording, identity, connected, protection, hasUnsaved } =
      this.host;
    const { mechanism, formatDate, joinOrigin } = this.#given;
    return hostView({
      mechanism,
      joinOrigin,
      formatDate,
      state: lifecycle.state,
      identity: identity(),
      protection: protection(),
      hasUnsaved: hasUnsaved(),
      requests: networks.requests(),
      approvals: networks.rows(),
      code: pairing.code,
      isQrRevealed: this.#isQrRevealed,
      look: this.#look,
      pending: pairing.pending(),
      devices: pairing.devices(),
      captainCandidates: pairing.captainCandidates(),
      connected: connected(),
      picked: this.#feed.pickedGps(),
      crewMaySave: recording.crewMaySave(),
    });
  }

  async perform(action: HostAction): Promise<void> {
    const { lifecycle, networks, pairing, recording } = this.host;
    switch (action.kind) {
      case 'turn-on':
        networks.askAgain();
        return lifecycle.turnOn();
      case 'turn-off':
        return lifecycle.turnOff();
      case 'remove-block':
        return lifecycle.removeBlock();
      case 'open-connect':
        if (!this.hosting()) return;
        this.#isQrRevealed = false;
        return void pairing.openCode();
      case 'close-connect':
        return this.#closeCode();
      case 'show-qr':
        this.#isQrRevealed = action.show;
        return this.#changed();
      case 'allow-request':
        return void pairing.approve(action.requestId);
      case 'deny-request':
        return void pairing.deny(action.requestId);
      case 'remove-device':
        return void pairing.remove(action.deviceId);
      case 'make-captain':
        return void pairing.makeCaptain(action.deviceId);
      case 'serve': {
        const { answer, label } = action;
        const serve = answer === 'remember' ? { serve: answer, label } : { serve: answer };
        return networks.answer(action.requestId, serve);
      }
      case 'forget-network':
        return networks.forget(action.id);
      case 'pick-gps': {
        const device = pairing.device(action.deviceId);
        if (device) this.#feed.pick(device.deviceId, device.name);
        return;
      }
      case 'unpick-gps':
        return this.#feed.unpick();
      case 'crew-may-save':
        return recording.setCrewMaySave(action.on);
    }
  }

  /** The chart of this computer shows the phone's position, too, while phones get it. */
  relayToChart(send: (relay: HostGpsRelay) => void): () => void {
    const push = () => send(this.#relay());
    const ends = [this.#feed.subscribe(push), this.onChange(push)];
    const timer = setInterval(push, RELAY_EVERY_MS).unref();
    push();
    return () => {
      clearInterval(timer);
      for (const end of ends) end();
    };
  }

  /** The chart page's own position, when it reads a Signal K server. */
  pageFix(fix: unknown): boolean {
    return this.#tap.pageFix(fix);
  }

  close(): Promise<void> {
    return this.host.close();
  }

  #relay(): HostGpsRelay {
    const { fix } = this.#feed.current();
    if (!this.hosting() || fix?.source.tier !== 'phone') return { serving: false };
    const { accuracyBasis } = fix;
    if (accuracyBasis === null || accuracyBasis === 'gst') return { serving: false };
    const course = fix.courseOverGroundTrue;
    return {
      serving: true,
      fix: {
        label: fix.source.label,
        latitude: fix.latitude,
        longitude: fix.longitude,
        at: fix.at,
        accuracyM: fix.accuracyM,
        accuracyBasis,
        reportedRadiusM: fix.reportedRadiusM,
        tier: fix.quality,
        basis: fix.qualityBasis,
        speedMps: fix.speedOverGround,
        courseDegreesTrue: course === null ? null : toDegrees(course),
      },
    };
  }

  /** The instruments run and the computer stays awake for phones exactly while phones are served. */
  #followState(state: HostState): void {
    const { holdFeed, releaseFeed, setFixTap, power } = this.#given;
    const isOn = isHostOn(state);
    if (isOn === this.#holdsFeed) return;
    this.#holdsFeed = isOn;
    if (isOn) {
      holdFeed();
      setFixTap(this.#tap);
      this.#sleepAgain = power.keepAwake('Phones read the boat from this computer');
    } else {
      setFixTap(null);
      releaseFeed();
      this.#sleepAgain();
      this.#closeCode();
    }
  }

  #closeCode(): void {
    this.#isQrRevealed = false;
    this.host.pairing.closeCode();
  }

  #changed(): void {
    this.#listeners.tell();
  }
}
