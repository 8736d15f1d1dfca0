import type { AlarmTone } from './alarms/alerts.ts';

interface Pattern {
  /** The pitches that successive beeps go through. */
  hz: readonly number[];
  beeps: number;
  beepMs: number;
  gapMs: number;
  everyMs: number;
}

const ALARM_TONES: Readonly<Record<AlarmTone, Pattern>> = {
  distress: { hz: [1200, 800], beeps: 6, beepMs: 250, gapMs: 0, everyMs: 1750 },
  approach: { hz: [1760], beeps: 3, beepMs: 120, gapMs: 90, everyMs: 2000 },
  lost: { hz: [660], beeps: 2, beepMs: 220, gapMs: 160, everyMs: 4000 },
};

export interface AlarmSpeaker {
  /** Again and again, until it is given another tone or null. */
  play(tone: AlarmTone | null): void;
  dispose(): void;
}

const LEAD_S = 0.02;
const RAMP_S = 0.005;
const LOUDNESS = 0.25;
/** By then the last beep is over. */
const CLOSE_AFTER_MS = 2000;

/** The alarms of the watch, made on the machine itself. */
export function createAlarmSpeaker(
  openOutput = () => (typeof AudioContext === 'undefined' ? null : new AudioContext()),
): AlarmSpeaker {
  let output: AudioContext | null = null;
  let sounding: AlarmTone | null = null;
  let repeat: ReturnType<typeof setInterval> | undefined;

  const sound = (pattern: Pattern) => {
    try {
      output ??= openOutput();
      if (!output) return;
      if (output.state === 'suspended') output.resume().catch(reportFailure);
      schedule(output, pattern);
    } catch (cause) {
      reportFailure(cause);
    }
  };
  const close = () => {
    output?.close().catch(() => undefined);
    output = null;
  };
  const play = (tone: AlarmTone | null) => {
    if (tone === sounding) return;
    sounding = tone;
    clearInterval(repeat);
    if (!tone) {
      // An open output plays silence, a hundred times a second.
      repeat = setTimeout(close, CLOSE_AFTER_MS);
      return;
    }
    const pattern = ALARM_TONES[tone];
    sound(pattern);
    repeat = setInterval(() => sound(pattern), pattern.everyMs);
  };
  return {
    play,
    dispose() {
      play(null);
      close();
    },
  };
}

const reportFailure = (cause: unknown) => console.error('AIS alarm sound failed', cause);

function schedule(output: AudioContext, { hz, beeps, beepMs, gapMs }: Pattern): void {
  const first = output.currentTime + LEAD_S;
  for (let beep = 0; beep < beeps; beep += 1) {
    const start = first + (beep * (beepMs + gapMs)) / 1000;
    const end = start + beepMs / 1000;
    const oscillator = output.createOscillator();
    const volume = output.createGain();
    oscillator.type = 'square';
    oscillator.frequency.value = hz[beep % hz.length]!;
    // Without the ramps each beep would begin and end with a click.
    volume.gain.setValueAtTime(0, start);
    volume.gain.linearRampToValueAtTime(LOUDNESS, start + RAMP_S);
    volume.gain.setValueAtTime(LOUDNESS, end - RAMP_S);
    volume.gain.linearRampToValueAtTime(0, end);
    oscillator.connect(volume).connect(output.destination);
    oscillator.start(start);
    oscillator.stop(end + 0.01);
  }
}
