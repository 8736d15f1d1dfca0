/**
 * Everything in this folder makes the renderer quicker and nothing else: without it the chart is the same.
 * A trial switches it off, before there is a map.
 */
let isOn = true;

export const isSpeedOn = (): boolean => isOn;

export function goWithoutSpeed(): void {
  isOn = false;
}
