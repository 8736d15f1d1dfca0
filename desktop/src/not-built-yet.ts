/*
 * Maps channels to one of two shared handlers: one throws, the other does nothing. Neither looks
 * at its arguments or keeps any state, so any number of entries can share them. The choice decides
 * what a caller notices, an error or silence.
 */
import {
  DISPLAY_CHANNELS,
  FILE_CHANNELS,
  FULL_SCREEN_CHANNELS,
  HEARTBEAT_CHANNEL,
  HOST_CHANNELS,
  NAV_LIGHTS_CHANNELS,
  NAVIGATION_CHANNELS,
  NMEA_CHANNELS,
  OVERNIGHT_CHANNELS,
  PAGE_FAILED_CHANNEL,
  READY_CHANNELS,
  SURFACE_CHANNEL,
  UPDATE_CHANNELS,
  VISIBILITY_CHANNELS,
  WELCOME_CHANNELS,
} from './channels.ts';

/**
 * Channels whose feature doesn't exist yet. Building it takes its entries out of here; one that is
 * left behind goes on refusing the page.
 */

const refuse = (): never => {
  // Throwing keeps the caller from taking an undefined for a real result. As the return type is
  // `never`, the function fits wherever a handler with some other result is expected.
  throw new Error('this part of the application is not built yet');
};
/**
 * The caller gets undefined and no error, and nothing is logged, so a message dropped here leaves
 * no trace.
 */
const ignore = () => {};

/**
 * The keys come from the channel constants, so a renamed channel string is followed without an
 * edit here. Keys must differ: if two constants held the same string, the later entry would
 * replace the earlier one. One feature can use both handlers: for navigation, `keep` is ignored
 * while `resume` refuses.
 */
export const NOT_BUILT_YET = {
  [FILE_CHANNELS.read]: refuse,
  [FILE_CHANNELS.readRange]: refuse,
  [FILE_CHANNELS.size]: refuse,
  [FILE_CHANNELS.write]: refuse,
  [FILE_CHANNELS.openWrite]: refuse,
  [FILE_CHANNELS.writeChunk]: refuse,
  [FILE_CHANNELS.closeWrite]: refuse,
  [FILE_CHANNELS.keepWrite]: refuse,
  [FILE_CHANNELS.partialSize]: refuse,
  [FILE_CHANNELS.abortWrite]: refuse,
  [FILE_CHANNELS.remove]: refuse,
  [FILE_CHANNELS.exists]: refuse,
  [FILE_CHANNELS.freeSpace]: refuse,
  [FILE_CHANNELS.digest]: refuse,
  [FILE_CHANNELS.sweepPartials]: refuse,

  [UPDATE_CHANNELS.action]: ignore,
  [WELCOME_CHANNELS.complete]: refuse,
  [WELCOME_CHANNELS.openLocationSettings]: refuse,
  [READY_CHANNELS.chartLink]: ignore,
  [READY_CHANNELS.openFile]: ignore,
  [SURFACE_CHANNEL]: ignore,
  [PAGE_FAILED_CHANNEL]: ignore,
  [HEARTBEAT_CHANNEL]: ignore,
  [NAVIGATION_CHANNELS.keep]: ignore,
  [NAVIGATION_CHANNELS.resume]: refuse,
  [VISIBILITY_CHANNELS.page]: ignore,
  [VISIBILITY_CHANNELS.state]: refuse,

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

  [NMEA_CHANNELS.discover]: refuse,
  [NMEA_CHANNELS.stopDiscovery]: refuse,
  [NMEA_CHANNELS.mode]: refuse,
  [NMEA_CHANNELS.setMode]: refuse,
  [NMEA_CHANNELS.inventory]: refuse,
  [NMEA_CHANNELS.lookAgain]: refuse,
  [NMEA_CHANNELS.pick]: refuse,
  [NMEA_CHANNELS.lookOnNetwork]: refuse,

  [HOST_CHANNELS.view]: refuse,
  [HOST_CHANNELS.act]: refuse,

  [NAV_LIGHTS_CHANNELS.notify]: refuse,
  [FULL_SCREEN_CHANNELS.state]: refuse,
  [FULL_SCREEN_CHANNELS.exit]: refuse,
  [FULL_SCREEN_CHANNELS.night]: ignore,
  [DISPLAY_CHANNELS.einkCandidates]: refuse,
};

/** Pushes that the chart window's bridge does nothing with yet. */
export const NOT_HEARD_YET = {
  [UPDATE_CHANNELS.view]: ignore,
};
