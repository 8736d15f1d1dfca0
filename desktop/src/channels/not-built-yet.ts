import { HOST_CHANNELS, OVERNIGHT_CHANNELS, UPDATE_CHANNELS } from './channels.ts';

/**
 * Channels whose feature doesn't exist yet. Building it takes its entries out of here; one that is
 * left behind goes on refusing the page.
 */

const refuse = (): never => {
  throw new Error('this part of the application is not built yet');
};
const ignore = () => {};

export const NOT_BUILT_YET = {
  [UPDATE_CHANNELS.action]: ignore,

  [OVERNIGHT_CHANNELS.enqueue]: refuse,
  [OVERNIGHT_CHANNELS.pause]: refuse,
  [OVERNIGHT_CHANNELS.resume]: refuse,
  [OVERNIGHT_CHANNELS.cancel]: refuse,
  [OVERNIGHT_CHANNELS.setWindow]: refuse,
  [OVERNIGHT_CHANNELS.snapshot]: refuse,
  [OVERNIGHT_CHANNELS.settle]: refuse,
  [OVERNIGHT_CHANNELS.attach]: ignore,
  [OVERNIGHT_CHANNELS.detach]: ignore,
  [OVERNIGHT_CHANNELS.grantReply]: refuse,

  [HOST_CHANNELS.view]: refuse,
  [HOST_CHANNELS.act]: refuse,
};

/** Pushes that the chart window's bridge does nothing with yet. */
export const NOT_HEARD_YET = {
  [UPDATE_CHANNELS.view]: ignore,
};
