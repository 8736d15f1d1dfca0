import { HOST_CHANNELS, UPDATE_CHANNELS } from './channels.ts';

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

  [HOST_CHANNELS.view]: refuse,
  [HOST_CHANNELS.act]: refuse,
};

/** Pushes that the chart window's bridge does nothing with yet. */
export const NOT_HEARD_YET = {
  [UPDATE_CHANNELS.view]: ignore,
};
