import { describe, expect, it } from 'vitest';
import { AddressFollower } from './address-follower.ts';

const HARBOUR = { lat: 41.5, lon: -70.6, zoom: 11 };
const BAY = { lat: 41.6, lon: -70.7, zoom: 12 };
const [harbour, bay] = ['?c=41.5,-70.6&z=11', '?c=41.6,-70.7&z=12'];

describe('the address of the chart', () => {
  it('that the page wrote itself moves nothing, however late it shows', () => {
    const follower = new AddressFollower(HARBOUR, harbour);
    follower.moved(BAY);
    follower.willWrite(bay, harbour);
    follower.moved(HARBOUR);
    follower.willWrite(harbour, bay);
    expect(follower.observe(bay)).toBeNull();
    expect(follower.observe(harbour)).toBeNull();
  });

  it('that a link or the back button brought moves the map, once', () => {
    const follower = new AddressFollower(HARBOUR, harbour);
    expect(follower.observe(`${bay}&m=1`)).toEqual({ view: BAY, sharedPoint: BAY });
    expect(follower.observe(bay)).toBeNull();
    expect(follower.observe(harbour)).toEqual({ view: HARBOUR, sharedPoint: null });
  });

  it('without a view says nothing', () => {
    const follower = new AddressFollower(null, '');
    expect(follower.observe('?c=91,0&z=3')).toBeNull();
    expect(follower.observe('?theme=rednight')).toBeNull();
  });
});
