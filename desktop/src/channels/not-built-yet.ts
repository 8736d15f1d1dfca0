import { HOST_CHANNELS } from './channels.ts';

/**
 * Channels whose feature doesn't exist yet. Building it takes its entries out of here; one that is
 * left behind goes on refusing the page.
 */

const refuse = (): never => {
  throw new Error('this part of the application is not built yet');
};

export const NOT_BUILT_YET = {
  [HOST_CHANNELS.view]: refuse,
  [HOST_CHANNELS.act]: refuse,
};
