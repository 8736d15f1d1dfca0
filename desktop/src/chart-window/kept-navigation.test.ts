import { expect, it } from 'vitest';
import { describeNavigation, NavigationKeeper } from './kept-navigation.ts';

it('hands what was navigated to the page that a recovery loaded, once', () => {
  const keeper = new NavigationKeeper();
  keeper.pageStarted('app://dudariva/app/chart?c=1');
  expect(keeper.keep('{"following":true}', 18)).toBe(true);
  expect(keeper.keep('{"following":false}', 18)).toBe(false);
  expect(keeper.keep(null, 18)).toBe(false);
  expect(keeper.resume()).toEqual({ text: null, recovered: false });
  keeper.reloading('app://dudariva/app/chart?c=1');
  keeper.pageStarted('app://dudariva/app/chart?c=1');
  expect(keeper.resume()).toEqual({ text: '{"following":true}', recovered: true });
  expect(keeper.resume()).toEqual({ text: null, recovered: true });
  keeper.reloading('app://dudariva/app/chart?c=1');
  keeper.pageStarted('app://dudariva/account');
  expect(keeper.resume()).toEqual({ text: null, recovered: false });
});

it.each([
  [null, 'nothing was kept'],
  ['{"to', 'something it could not read'],
  ['[1]', 'something it could not read'],
  ['{"following":false}', 'nothing being navigated'],
  [
    '{"following":true,"leg":{"markId":null},"route":{}}',
    'FOLLOW, a GO TO point, the route it was following',
  ],
  ['{"leg":{"markId":"m1"}}', 'a leg to a saved mark'],
])('%j was %s', (text, words) => {
  expect(describeNavigation(text)).toBe(words);
});
